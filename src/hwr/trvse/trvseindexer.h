#pragma once

#include <atomic>
#include <ostream>

#include "hwr/enginecalls.h"
#include "hwr/indexer.h"

namespace kx {

class TRVSEEngine;

/// Makes an index of the text in a field with the engine's indexer, and finds text in it.
///
/// Engine and index speak of the components of the input: strokes, or parts of them, and
/// characters in boxes. A search gets the field again and walks along it as the indexing did, to
/// find out which ink each component stands for.
class TRVSEIndexer : public virtual Indexer {
public:
    explicit TRVSEIndexer(TRVSEEngine* engine);
    ~TRVSEIndexer() override;

    bool init() override;
    void attachAnalyzer(Analyzer* analyzer) override;
    bool attachResource(nivu::TRVResource* resource) override;
    void detachResources() override;
    void index(const InkField& field) override;
    void index(const InkField& field, const nivu::String& path) override;
    void index(const InkField& field, WriteCallback write, void* user, short option) override;
    nivu::List<SearchResult> search(const InkField& field, const nivu::String& query) override;
    nivu::List<SearchResult> search(const InkField& field, const nivu::String& query,
                                    const nivu::String& path) override;
    nivu::List<SearchResult> search(const InkField& field, const nivu::String& query,
                                    ReadCallback read, void* user) override;
    bool isIndexBroken() const override { return mIsIndexBroken; }
    void setIndexingProgressCallback(ProgressCallback callback, void* user) override;
    void setSearchProgressCallback(ProgressCallback callback, void* user) override;
    void setCanceledCallback(CanceledCallback callback, void* user) override;
    void cancel(bool notify) override;
    bool canceled() const override { return mCanceled; }

    friend std::ostream& operator<<(std::ostream& stream, const TRVSEIndexer& indexer);

private:
    _kxReference* handle() const;

    // Indexing
    /// Fills the analyzer index.
    InkRange getTextRangeCallingAnalyzer(const InkField& field);
    InkRange getTextRangeFromExistingAnalyzerIndex(const InkField& field) const;
    /// Also notes what each component stands for, with `mappingOnly` nothing else.
    void buildIndexingInput(const InkField& field, const InkRange& text, bool mappingOnly);
    void addStroke(const InkItem& item, const IntegerRange& range);
    void addCharacter(const nivu::List<Candidate>& candidates, const nivu::Rect& box);
    void clear();
    void runIndexing();
    static kxProgressCallback notifyIndexingProgressFunc;
    static kxProgressCallback notifyInkSearchProgressFunc;
    bool notifyProgress(const char* logText, SharedCallback<ProgressCallback>& callback,
                        uint32_t done, uint32_t total);
    void notifyInkSearchCanceled();

    // The stored index: how many entries the analyzer index has, the entries, then what the engine
    // makes of its index. All numbers have 32 bits, the lowest byte first.
    void storeIndex(const nivu::String& path) const;
    void storeIndex(WriteCallback write, void* user) const;
    bool storeAnalyzerIndex(WriteCallback write, void* user) const;
    void loadIndex(const nivu::String& path);
    void loadIndex(ReadCallback read, void* user);

    // Searching
    nivu::List<SearchResult> searchIndex(const InkField& field, const nivu::String& query);
    /// Words that follow each other, each maybe inside a longer one. Null when there is no word.
    engineapi::Object compileQuery(_kxReference* charset, const nivu::String& text,
                                   bool caseSensitive, bool accentSensitive, bool wildcards) const;
    nivu::List<SearchResult> readResults(_kxReference* finder) const;
    InkRange inkOf(const std::vector<_kxRangeElement>& range) const;
    void appendInkOf(InkRange& ink, const _kxRangeElement& element) const;

    TRVSEEngine* const mEngine;  ///< outlives this
    engineapi::Object mIndexer;
    engineapi::Object mInput;
    engineapi::Object mIndex;  ///< of the last indexing or loading, null when it failed
    bool mIsIndexBroken = false;
    nivu::List<nivu::TRVResource*> mAttachedResources;
    Analyzer* mAnalyzer = nullptr;  ///< not owned; may be missing
    /// Which of the field's items are no text, by their places in the top-level segment.
    nivu::List<int> mAnalyzerIndex;
    nivu::List<ItemRange> mComponents;  ///< each one stretch of an item
    std::atomic<bool> mCanceled = false;
};

/// The indexer that the engine makes.
class TRVSEHandwritingIndexer : public TRVSEIndexer, public virtual HandwritingIndexer {
public:
    using TRVSEIndexer::TRVSEIndexer;
};

}  // namespace kx
