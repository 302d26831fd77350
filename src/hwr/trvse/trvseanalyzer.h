#pragma once

#include <atomic>
#include <ostream>

#include "hwr/analyzer.h"
#include "hwr/enginecalls.h"

namespace nivu {
class TRVEngine;
}

namespace kx {

class TRVSEEngine;

/// Tells which ink of a field is text, by the engine's ink analyzer.
///
/// The engine gets strokes in time order, and for a character in boxes a stroke of its size, which
/// stays text whatever the engine says of it.
class TRVSEAnalyzer : public virtual Analyzer {
public:
    explicit TRVSEAnalyzer(TRVSEEngine* engine);
    ~TRVSEAnalyzer() override;

    bool init() override;
    void attachResource(nivu::TRVResource* resource) override;
    void detachResources() override;
    /// Appends to the lists what each stretch of ink is; also reads the pending strokes.
    void analyze(const InkField& field, nivu::List<AnalyzerTagName>& tags,
                 nivu::List<InkRange>& ranges) override;
    bool cancel() override;
    void setProgressCallback(ProgressCallback callback, void* user) override;
    /// Without effect: strokes are compared with each other.
    void setCoordinateResolution(float) override {}

    friend std::ostream& operator<<(std::ostream& stream, const TRVSEAnalyzer& analyzer);

private:
    struct Config {
        nivu::List<nivu::TRVResource*> attachedResources;
        ProgressCallback progressCallback = nullptr;
        void* progressUserData = nullptr;
    };

    _kxReference* handle() const;

    // Input
    void buildDocument(const InkField& field);
    /// Sends strokes and characters in boxes, strokes among them in time order.
    void buildDocumentSub(const nivu::List<Segment>& inputs);
    void addStroke(const InkItem& item, const IntegerRange& points, const nivu::String& label,
                   const InkRange& ink);
    void addCharacter(const Segment& character);
    void clear();

    void analyzerRun();
    static kxProgressCallback notifyAnalyzerProgressFunc;

    // Results
    void buildTags(nivu::List<AnalyzerTagName>& tags, nivu::List<InkRange>& ranges) const;
    /// Makes text of the characters in boxes that are none.
    void fixTags(nivu::List<AnalyzerTagName>& tags, nivu::List<InkRange>& ranges) const;
    static AnalyzerTagName transcodeTagName(int code);

    nivu::TRVEngine* const mEngine;  ///< outlives this
    Config mConfig;
    engineapi::Object mAnalyzer;
    engineapi::Object mInput;
    std::atomic<bool> mCancelRequested = false;
    int mRunCount = 0;

    // The input of the run that is going on
    nivu::List<InkRange> mInputRanges;  ///< the ink that each of the engine's units stands for
    nivu::List<InkRange> mCharBoxRanges;
};

}  // namespace kx
