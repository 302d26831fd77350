#pragma once

#include "recognizer.h"
#include "resource.h"

/// What reading a text goes by.
namespace kelantor {

/// The labels around what is circled. Their glyphs are circles.
constexpr const char* openSurrounding = "\U000F0000";
constexpr const char* closeSurrounding = "\U000F0001";
inline bool isSurrounding(const std::string& label) {
    return label == openSurrounding || label == closeSurrounding;
}

struct TextKnowledge {
    /// Fails with missingAlphabetKnowledge.
    explicit TextKnowledge(const AttachmentTarget& target);

    bool allows(const std::string& label) const;

    const Alphabet& alphabet;
    const std::vector<const Lexicon*> lexicons;
    const std::vector<const SubsetKnowledge*> subsets;
};

/// Tells the progress of a run by the components that were read.
class Steps {
public:
    /// `reported` percent are told already.
    Steps(Progress& progress, uint32_t reported, size_t total)
        : progress(progress), reported(reported), total(total) {}

    void next();

private:
    Progress& progress;
    uint32_t reported;
    const size_t total;
    size_t done = 0;
};

}  // namespace kelantor
