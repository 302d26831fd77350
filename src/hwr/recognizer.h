#pragma once

#include "core/string.h"
#include "ink/field/inkfield.h"

namespace nivu {
struct TRVResource;
}

namespace kx {

/// The id of the recognisers that only tell gestures from writing. It is more than a name: these
/// keep off the rules for one language, dump no input and log shorter timings.
inline constexpr const char* oracleId = "oracle";

/// Turns the ink of a field into a recognised field.
///
/// One run at a time, on the thread that calls; only `cancel` may come from another. Without an
/// engine an implementation gives empty results.
class Recognizer {
public:
    /// What the attached alphabet knowledge is for.
    enum Mode {
        NoMode = 0,
        Cursive = 1,
        Cursive2 = 2,
        Isolated = 3,
        Mode4 = 4,
        Equation = 5,
        Shape = 6
    };
    enum Modifiers { ChineseCharactersAsWords = 1 };
    /// What a stretch of ink is; further values are those of the engine.
    enum HwrTagName { NoTag = 0, TextLine = 1, ErasedText = 5, Erasure = 6 };
    using ProgressCallback = void (*)(int done, int total, void* user);

    virtual ~Recognizer() = default;

    virtual bool init() = 0;
    virtual void attachResource(nivu::TRVResource* resource) = 0;
    virtual void detachResources() = 0;
    /// Appends to the lists what each stretch of ink is.
    virtual void tag(const InkField& field, nivu::List<HwrTagName>& tags,
                     nivu::List<InkRange>& ranges);
    virtual InkField recognize(const InkField& field) = 0;
    /// Ends the run that is going on; it gives an empty field.
    virtual bool cancel() = 0;

    /// The name in log lines; `oracleId` also switches rules. To be set before `init`.
    virtual void setId(const nivu::String& id) { this->id = id; }
    virtual void setSpeedQualityCompromise(int compromise);
    virtual void setCandidateListSize(Candidate::Type type, unsigned int size);
    virtual void setModifier(Modifiers modifier, bool on);
    virtual void setMode(Mode mode) = 0;
    virtual void setAbortIfNotGesture(bool abort);
    virtual void setCharactersEnabled(const nivu::String& characters, bool enabled);
    virtual void setSpecialCharactersEnabled(bool enabled);
    virtual void setCircledCharactersEnabled(bool enabled);
    virtual void setStrictAlienCharactersEnabled(bool enabled);
    virtual void setTaggingEnabled(bool enabled);
    virtual void setProgressCallback(ProgressCallback callback, void* user) = 0;
    virtual void setCoordinateResolution(float resolution) = 0;
    virtual void prefixReco(bool enabled);

    virtual Mode getMode() const = 0;
    /// The field with the ink tagged that the alphabet cannot write.
    virtual InkField autoTagAlien(const InkField& field);
    virtual nivu::TRVResource* getAlphabetKnowledge() const = 0;
    virtual nivu::TRVResource* getGrammar() const;

protected:
    nivu::String id;
};

/// What the engine's factories hand out.
class HandwritingRecognizer : public virtual Recognizer {};

}  // namespace kx
