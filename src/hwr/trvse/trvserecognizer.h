#pragma once

#include <atomic>
#include <ostream>
#include <span>

#include "hwr/enginecalls.h"
#include "hwr/recognizer.h"
#include "hwr/trvse/engineinput.h"

namespace nivu {
class TRVEngine;
}

namespace kx {

class TRVSEEngine;

/// Reads handwritten text: sends the ink of a field to the engine's text recogniser or tagger and
/// makes a field, or a list of tags, of the answer.
///
/// What is set before `init` and before an alphabet knowledge is attached shapes the engine's
/// objects. The engine's input is made anew for every run: it counts units, and components within
/// them, and the lists at the end tell which ink each component stands for.
class TRVSERecognizer : public virtual Recognizer {
public:
    struct Config {
        int speedQualityCompromise = -1;  ///< negative: the engine's own
        unsigned int candidateListSizes[3] = {1, 2, 2};
        nivu::Flags<Modifiers> modifiers;
        Mode mode = NoMode;
        bool abortIfNotGesture = false;
        bool circledCharactersEnabled = true;
        bool strictAlienCharactersEnabled = false;
        bool taggingEnabled = false;
        bool prefixReco = false;
        nivu::String disabledCharacters;  ///< each once
        nivu::List<nivu::TRVResource*> attachedResources;
        ProgressCallback progressCallback = nullptr;
        void* progressUserData = nullptr;
        float coordinateResolution = 0;  ///< 0: the engine's own

        /// Ignores types other than text, word and character.
        void setCandidateListSize(Candidate::Type type, unsigned int size);
        /// The deepest level of result trees: 0 texts, 1 words, 2 characters.
        int recognitionResultDepth() const;
    };

    explicit TRVSERecognizer(nivu::TRVEngine* engine);
    ~TRVSERecognizer() override;

    bool init() override;
    void attachResource(nivu::TRVResource* resource) override;
    void detachResources() override;
    /// Also reads the pending strokes.
    void tag(const InkField& field, nivu::List<HwrTagName>& tags,
             nivu::List<InkRange>& ranges) override;
    InkField recognize(const InkField& field) override;
    bool cancel() override;

    void setSpeedQualityCompromise(int compromise) override;
    void setCandidateListSize(Candidate::Type type, unsigned int size) override;
    void setModifier(Modifiers modifier, bool on) override;
    void setMode(Mode mode) override;
    void setAbortIfNotGesture(bool abort) override;
    // The next alphabet knowledge that is attached takes these into account.
    void setCharactersEnabled(const nivu::String& characters, bool enabled) override;
    void setSpecialCharactersEnabled(bool enabled) override;
    void setCircledCharactersEnabled(bool enabled) override;
    void setStrictAlienCharactersEnabled(bool enabled) override;
    void setTaggingEnabled(bool enabled) override;
    void setProgressCallback(ProgressCallback callback, void* user) override;
    void setCoordinateResolution(float resolution) override;
    void prefixReco(bool enabled) override;

    InkField autoTagAlien(const InkField& field) override;
    Mode getMode() const override;
    nivu::TRVResource* getAlphabetKnowledge() const override;
    nivu::TRVResource* getGrammar() const override;

    friend std::ostream& operator<<(std::ostream& stream, const TRVSERecognizer& recognizer);

private:
    enum InputKind {
        ByInk = 0,  ///< as the types of its items say
        Character,
        AlienCharacter,
        String,
        AlienString
    };
    /// A segment, or else strokes to be read.
    struct InputInfo {
        Segment segment;
        InputKind kind = ByInk;
        nivu::List<ItemRange> strokes = {};
    };

    /// The metrics of one line of writing; those of known text are averages where no word tells.
    struct LineInfo {
        LineInfo() = default;
        LineInfo(float baseline, float skew, float midlineShift)
            : baseline(baseline), baselineSkew(skew), midlineShift(midlineShift) {}
        void reset() { *this = LineInfo(); }
        void updateWith(const Segment& word);
        void computeIfUndefined();

        float baseline = Segment::baselineUndefined;
        float baselineSkew = Segment::baselineSkewUndefined;
        float midlineShift = Segment::midlineShiftUndefined;
        float anchorX = Segment::baselineUndefined;  ///< where a skewed baseline is taken from
        float baselineSum = 0;
        float midlineShiftSum = 0;
        int baselineCount = 0;
        int midlineShiftCount = 0;
        bool hasStrokes = false;  ///< the engine measures it
    };
    struct LayoutInfo {
        InkLayout inkLayout;
        nivu::List<LineInfo> lineInfos;
        int currentLine = 0;
    };
    struct Component {
        InkItem::Type type;
        int firstRange, rangeCount;  ///< in `mComponentInk`
    };
    struct InputBuilder;

    _kxReference* handle() const;

    // Making and configuring
    template <class Value>
    void setProperty(int32_t property, Value value, const char* logText);
    void configureRecognizer();
    void configureTagsSensitivity();
    void configurePredictor();
    void useAlphabetKnowledge(nivu::TRVResource* resource, const nivu::String& name);
    void disableCharacters(const nivu::String& characters);

    // Input
    void buildInput(const InkField& field, bool tagging);
    void saveLineInfo(LineInfo line);
    void clear();
    /// Writes the entries into the engine's input and empties the list.
    void buildInputUnit(nivu::List<InputInfo>& entries, uint32_t unitType, bool sortStrokes,
                        const InkLayout& layout);
    void startRecognitionUnit(uint32_t unitType);
    template <auto Operation, class... Values>
    void addGuides(const char* logText, Values... values);
    void setGuideBox(const nivu::Rect& box);
    void setMultipleGuideLines(const InkLayout& layout);
    /// False when there was nothing to send.
    bool addStroke(const InkItem& item, const IntegerRange& range);
    void addString(const nivu::String& label);
    void addAlienString();
    void addCharacter(const nivu::List<ScoredLabel>& readings, const nivu::Rect& box);
    void addAlienCharacter(const Segment& segment);

    // Runs
    void recognizerRun();
    void taggerRun();
    void run(_kxReference* target, kxProgressCallback* progress, const char* logText);
    static kxProgressCallback notifyRecognizerProgressFunc;
    static kxProgressCallback notifyTaggerProgressFunc;

    // Results
    void buildTags(nivu::List<HwrTagName>& tags, nivu::List<InkRange>& ranges) const;
    HwrTagName transcodeTagName(int kind) const;
    /// The ink that a range of the engine's input stands for.
    InkRange transcodeInkRange(const std::vector<_kxRangeElement>& range, int level,
                               bool whitespace, bool emptyLabel) const;
    IntegerRange componentsOf(int unit) const;
    std::span<const ItemRange> inkOfComponent(int component) const;
    void appendInkOf(nivu::List<ItemRange>& ink, const _kxRangeElement& element, int level,
                     bool whitespace) const;
    void appendComponent(nivu::List<ItemRange>& ink, int component, const IntegerRange& points,
                         int level, bool withStrokes, bool withHolders) const;
    bool canBuildField() const;
    InkField buildField(const InkLayout& layout) const;
    nivu::List<LineInfo> linesOf(const InkLayout& layout) const;
    /// Of the whole text when `source`, an iterator on one of the engine's segments, is null.
    Segment buildSegment(_kxReference* source, int level, int deepestLevel,
                         LayoutInfo& layoutInfo) const;
    void setLineMetrics(Segment& segment, bool isWhitespace, bool isLineBreak,
                        LayoutInfo& layoutInfo) const;
    Candidate buildCandidate(_kxReference* source, int level, int deepestLevel,
                             LayoutInfo& layoutInfo) const;

    static const char dbgSegLevels[3][10];

    nivu::TRVEngine* const mEngine;  ///< outlives this
    Config mConfig;
    engineapi::Object mPredictor;
    engineapi::Object mTagger;
    engineapi::Object mRecognizer;
    engineapi::Object mInput;
    nivu::TRVResource* mAlphabetKnowledge = nullptr;
    nivu::List<nivu::TRVResource*> mTaggerResources;
    std::atomic<bool> mCancelRequested = false;
    int mRunCount = 0;

    // The input of the run that is going on
    nivu::List<Component> mComponents;
    nivu::List<ItemRange> mComponentInk;  ///< of one after the other
    nivu::List<int> mUnitStarts;          ///< the first component of each unit
    StrokePoints mSentPoints;             ///< of the last stroke
    LayoutInfo mSavedLayoutInfo;          ///< the lines of the text that is there
};

/// The text recogniser that the engine makes.
class TRVSEHandwritingRecognizer : public TRVSERecognizer, public virtual HandwritingRecognizer {
public:
    explicit TRVSEHandwritingRecognizer(TRVSEEngine* engine);
};

}  // namespace kx
