#pragma once

#include "textlines.h"
#include "textrecognizer.h"

/// Reading the characters of one line.
namespace kelantor {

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

/// A character as it was read.
struct Letter {
    TextSegment segment;
    Box box = {};
    bool isKnown = false;
    /// Not 0: with its neighbours of the same number it is a word of its own.
    size_t circle = 0;
    std::optional<_kxTextLine> line = {};  ///< of strokes

    const TextCandidate& selected() const { return segment.candidates[segment.selected]; }
    bool isBlank() const;
    bool isLineBreak() const { return isBlank() && selected().label.front() == '\n'; }
};

/// A blank that nobody sent: it has no range.
Letter blankOf(const char* label);

struct UnitToRead {
    const TextUnit& unit;
    size_t index;
    /// What the last component is when it is a gesture; else empty.
    std::string gesture = {};
};

/// The characters of a line in the order of reading, with the blanks between them.
std::vector<Letter> readLine(const UnitToRead& unit, const LineComponents& line,
                             const TextKnowledge& knowledge, Steps& steps);

/// The strokes of a unit as one character, and what is known in it.
std::vector<Letter> readCharacter(const UnitToRead& unit, const TextKnowledge& knowledge,
                                  Steps& steps);

}  // namespace kelantor
