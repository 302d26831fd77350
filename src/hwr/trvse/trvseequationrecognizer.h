#pragma once

#include <atomic>
#include <ostream>

#include "hwr/enginecalls.h"
#include "hwr/recognizer.h"
#include "hwr/trvse/trvseequationparser.h"

namespace nivu {
class TRVEngine;
}

namespace kx {

class TRVSEEngine;

/// Reads handwritten formulas: sends the symbols of a field to the engine's math recogniser and
/// makes a tree of segments of the answer.
///
/// The engine's input lives from run to run: as long as a field only grows, just its new symbols
/// are sent. Those under the Transient tag, which a calculation added, never are.
class TRVSEEquationRecognizer : public virtual Recognizer {
public:
    explicit TRVSEEquationRecognizer(TRVSEEngine* engine);
    ~TRVSEEquationRecognizer() override;

    bool init() override;
    void attachResource(nivu::TRVResource* resource) override;
    void detachResources() override;
    /// Ink that can't be read becomes the symbol "?".
    InkField recognize(const InkField& field) override;
    bool cancel() override;
    bool canceled() const { return mCancelRequested; }
    /// Whether the last run left a result.
    bool canBuildField() const;

    void setMode(Mode mode) override { mConfig.mode = mode; }
    void setProgressCallback(ProgressCallback callback, void* user) override;
    /// Without effect: formulas are read at any size.
    void setCoordinateResolution(float) override {}

    Mode getMode() const override { return mConfig.mode; }
    nivu::TRVResource* getAlphabetKnowledge() const override { return mAlphabetKnowledge; }
    nivu::TRVResource* getGrammar() const override { return mGrammar; }

    friend std::ostream& operator<<(std::ostream& stream,
                                    const TRVSEEquationRecognizer& recognizer);

private:
    struct Config {
        Mode mode = Equation;
        nivu::List<nivu::TRVResource*> attachedResources;
        ProgressCallback progressCallback = nullptr;
        void* progressUserData = nullptr;
    };

    _kxReference* handle() const;

    InkField recognizePrivate(const InkField& field, bool mayRetry);
    /// What to make of a field that was not read: tries once more with a "?" for all but the known
    /// ink. Without such, all becomes a "?"; with such, a cancelled run gives nothing.
    InkField recognizeUnread(const InkField& field, const InkRange& known);

    // Input
    /// Empties the input when the field does not go on from there: ink is gone, a symbol has grown,
    /// or what could not be read comes back as new. Returns the ink that is as it was.
    InkRange dropOutdatedInput(const InkField& field);
    void buildEquationInput(const InkField& field);
    void addSymbol(const Segment& symbol);
    /// As one known character, whatever its ink.
    void addWhole(const Segment& symbol, const nivu::Rect& box);
    void addParts(const Segment& symbol);
    // Both return whether the engine took it.
    bool addStroke(const InkItem& item);
    bool addCharacter(const InkItem& item, const nivu::Char& character, float score);
    void clear();

    void recognizerEquationRun();
    static kxProgressCallback notifyRecognizerProgressFunc;
    /// Empty when there is no result or it makes no sense.
    InkField buildField() const;

    nivu::TRVEngine* const mEngine;  ///< outlives this
    Config mConfig;
    engineapi::Object mRecognizer;
    engineapi::Object mInput;
    nivu::TRVResource* mAlphabetKnowledge = nullptr;
    nivu::TRVResource* mGrammar = nullptr;
    std::atomic<bool> mCancelRequested = false;
    int mRunCount = 0;

    // What the engine's input holds
    nivu::List<InkItemExtended> mItems;
    InkRange mSentRange;

    InkRange mUnreadRange;  ///< symbols that can't be read; each is sent as a known "?"
};

/// The recogniser of formulas that the engine makes.
class TRVSEHandwritingCalcRecognizer : public TRVSEEquationRecognizer,
                                       public virtual HandwritingRecognizer {
public:
    using TRVSEEquationRecognizer::TRVSEEquationRecognizer;
};

}  // namespace kx
