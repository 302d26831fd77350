/*
 * Tests the indexing of handwriting and the search in an index, from plain words to damaged data
 * and threads. stored() catches the bytes of an index in memory, and search() reads them with a
 * second indexer, so that the first one's state can't help. Such an index begins with a count and
 * a list of stroke positions for what is no text, followed by the engine's data. Answers about
 * drawings come from the real analyzer or from ScriptedAnalyzer, and progress callbacks stop a run
 * at a chosen report.
 */
#include "hwr/trvse/trvseindexer.h"

#include <atomic>
#include <cstring>
#include <filesystem>
#include <thread>

#include "ink/inkdump.h"
#include "support/device.h"
#include "support/enginehook.h"
#include "support/inkbuilders.h"
#include "support/memory.h"
#include "support/recognizertest.h"
#include "support/scratchfile.h"

using engineapi::Reference;
using kx::Analyzer;
using kx::Indexer;
using kx::InkField;
using kx::InkItem;
using kx::InkRange;
using kx::InkTag;
using kx::SearchResult;
using kx::Segment;
using support::Memory;
using support::PenInk;
using support::Writer;

namespace {

using Items = nivu::List<InkItem>;

struct InkIndexer : support::SharedEngineTest {
    InkIndexer() {
        attachTo(*analyzer, "analyzer");
        prepare(*indexer);
    }
    ~InkIndexer() override {
        indexer->setIndexingProgressCallback(nullptr, nullptr);
        indexer->setSearchProgressCallback(nullptr, nullptr);
        indexer->setCanceledCallback(nullptr, nullptr);
    }

    static void prepare(Indexer& indexer) {
        EXPECT_TRUE(indexer.init());
        attachTo(indexer, "en_US-ak-cur");
    }
    static std::unique_ptr<Indexer> newIndexer() {
        return kx::engineFactory.engine()->createHandwritingIndexer();
    }
    static std::unique_ptr<Analyzer> newAnalyzer() {
        std::unique_ptr<Analyzer> analyzer(kx::engineFactory.engine()->createAnalyzer());
        EXPECT_TRUE(analyzer->init());
        return analyzer;
    }

    /// The index of a field as it is stored.
    std::string stored(const InkField& field) {
        Memory memory;
        indexer->index(field, Memory::write, &memory, 0);
        return memory.bytes;
    }
    /// Searches in a stored index with another indexer.
    nivu::List<SearchResult> search(const std::string& index, const InkField& field,
                                    const nivu::String& query) {
        Memory memory = {index};
        // Gets neither init() nor a resource: a stored index must be enough for searching.
        const std::unique_ptr<Indexer> other = newIndexer();
        return other->search(field, query, Memory::read, &memory);
    }

    // Declared first and therefore destroyed last, because attachAnalyzer() hands the indexer a
    // bare pointer to it.
    const std::unique_ptr<Analyzer> analyzer = newAnalyzer();
    const std::unique_ptr<Indexer> indexer = newIndexer();
};

/// Gives the answers that it was told.
struct ScriptedAnalyzer : Analyzer {
    bool init() override { return true; }
    void attachResource(nivu::TRVResource*) override {}
    void detachResources() override {}
    void analyze(const InkField&, nivu::List<AnalyzerTagName>& tags,
                 nivu::List<InkRange>& ranges) override {
        tags = this->tags;
        ranges = this->ranges;
    }
    bool cancel() override { return true; }
    void setProgressCallback(ProgressCallback, void*) override {}
    void setCoordinateResolution(float) override {}

    nivu::List<AnalyzerTagName> tags;
    nivu::List<InkRange> ranges;
};

SearchResult result(const char* label, int occurrence, const Items& ink) {
    SearchResult result;
    result.setLabel(label);
    result.setOccurrence(occurrence);
    result.setInputRange(InkField::fromItemList(ink).topLevelSegment().inkRange());
    return result;
}

/// The results without their scores, which must be good ones.
nivu::List<SearchResult> checked(nivu::List<SearchResult> results) {
    for (SearchResult& result : results) {
        EXPECT_GT(result.getScore(), 0.5f);
        EXPECT_LE(result.getScore(), 1);
        // Set to 0 so that whole results can be compared with those of result(), which sets no
        // score.
        result.setScore(0);
    }
    return results;
}

/// How many entries a stored index has about what is no text.
int32_t entryCount(const std::string& index) {
    // -1 stands for an index too short to hold a count, so a failed run is not mistaken for one
    // without drawings.
    int32_t count = -1;
    if (index.size() >= sizeof count)
        std::memcpy(&count, index.data(), sizeof count);
    return count;
}

std::string number(int32_t number) {
    return {reinterpret_cast<const char*>(&number), sizeof number};
}

}  // namespace

namespace kx {
// Must be in namespace kx, where GoogleTest finds it by argument-dependent lookup and uses it for
// failure messages.
void PrintTo(const SearchResult& result, std::ostream* stream) {
    *stream << result.getOccurrence() << ' ' << result.getLabel() << ' ' << result.getInputRange();
}
}  // namespace kx

TEST_F(InkIndexer, FindsWhatAPersonWrote) {
    Writer writer;
    const auto write = [&](const char* text) { return support::strokes(writer.write(text)); };
    // The writer moves on with each call, so the words have to be written in reading order;
    // declarators in one declaration are evaluated from left to right.
    const Items blue = write("blue "), ink = write("ink "), and_ = write("and\n"),
                more = write("more "), ink2 = write("ink");
    Items all;
    for (const Items& word : {blue, ink, and_, more, ink2})
        all.extend(word);
    Items inkAnd = ink, moreInk = more;
    inkAnd.extend(and_);
    moreInk.extend(ink2);
    const InkField field = InkField::fromItemList(all);
    // A query may hit the inside of words and still returns whole ones: "re i" gives "more ink"
    // with the ink of both. Case, accents and surplus blanks don't count, and every word must be
    // there, so "ink paper" finds nothing. Hits are numbered from 1: the second "ink" has
    // occurrence 2.
    const struct {
        const char* query;
        nivu::List<SearchResult> results;
    } cases[] = {
        {"ink", {result("ink", 1, ink), result("ink", 2, ink2)}},
        {"BLÜ", {result("blue", 1, blue)}},
        {"  ink   and ", {result("ink and", 1, inkAnd)}},
        {"re i", {result("more ink", 1, moreInk)}},
        {"paper", {}},
        {"ink paper", {}},
        {"  ", {}},
        {"", {}},
    };
    const support::ScratchFile file;
    const nivu::String path = file.path;
    indexer->index(field, path);
    const std::string index = stored(field);
    for (const auto& c : cases) {
        EXPECT_EQ(checked(indexer->search(field, c.query)), c.results) << c.query;
        EXPECT_EQ(checked(newIndexer()->search(field, c.query, path)), c.results) << c.query;
        EXPECT_EQ(checked(search(index, field, c.query)), c.results) << c.query;
    }
    EXPECT_EQ(index.substr(0, 4), number(0));
    EXPECT_TRUE(std::filesystem::remove(path.c_str()));
}

TEST_F(InkIndexer, FindsWordsDownToTheFootOfAPage) {
    constexpr int lineCount = 50;
    for (const support::Device device : support::everyDevice) {
        Writer writer;
        Items all;
        for (int i = 0; i < lineCount; ++i)
            all.extend(support::strokes(told(writer.write("blue ink\n"), device)));
        const InkField field = InkField::fromItemList(all);
        indexer->index(field);
        // Every line holds each word once, so a line lost at the foot of the page turns 50 hits
        // into 49.
        for (const char* word : {"blue", "ink"})
            EXPECT_EQ(indexer->search(field, word).size(), lineCount) << word << " by " << device;
    }
}

TEST_F(InkIndexer, LeavesDrawingsAndAlienInkOut) {
    indexer->attachAnalyzer(analyzer.get());
    Writer writer;
    Items items =
        support::strokes({writer.draw({0, 300, 300, 300}), writer.draw({0, 400, 300, 400}),
                          writer.draw({0, 300, 0, 400})});
    const Items alien = support::strokes(writer.write("aa "));
    const Items text = support::strokes(writer.write("handwriting"));
    const int drawings = items.size();
    items.extend(alien);
    items.extend(text);
    InkField field = InkField::fromItemList(items);
    field.setTag(InkTag(InkTag::Alien, InkField::fromItemList(alien).topLevelSegment().inkRange()));
    const std::string index = stored(field);
    // Four numbers of four bytes: three drawings, then their positions 0, 1 and 2. The alien
    // strokes are hidden without an entry of their own.
    EXPECT_EQ(index.substr(0, 16), number(drawings) + number(0) + number(1) + number(2));
    EXPECT_EQ(checked(search(index, field, "writ")),
              nivu::List<SearchResult>{result("handwriting", 1, text)});
    EXPECT_EQ(search(index, field, "aa").size(), 0);
}

TEST_F(InkIndexer, AsksTheAnalyzerFromElevenStrokesOn) {
    ScriptedAnalyzer critic;
    indexer->attachAnalyzer(&critic);
    const struct {
        const char* text;
        int drawings;
    } cases[] = {{"0123456789", 0}, {"0123456789a", 11}};
    // The critic calls all ink a drawing. With ten strokes nobody asks it and the index has no
    // entries; with eleven, each stroke gets one.
    for (const auto& c : cases) {
        const InkField field = support::field(c.text);
        critic.tags = {Analyzer::NonText};
        critic.ranges = {field.topLevelSegment().inkRange()};
        EXPECT_EQ(entryCount(stored(field)), c.drawings) << c.text;
        critic.tags.clear();
        critic.ranges.clear();
        EXPECT_EQ(entryCount(stored(field)), 0) << "an analysis that failed hides nothing";
    }
}

TEST_F(InkIndexer, FindsTheInkBehindStrokesInPieces) {
    Writer writer;
    const Items first = support::strokes(writer.write("lll lll lll "));
    const Items last = support::strokes(writer.write("ink"));
    Items all = first;
    all.extend(last);
    const InkField field = InkField::fromItemList(all);
    InkField tagged = field;
    // Takes points 5 to 8 out of the second stroke, so that the pieces to be indexed and the
    // strokes of the field no longer match one to one. The hit on "ink", which lies behind them,
    // must still lead back to the right strokes.
    tagged.setTag(InkTag(InkTag::Alien, kx::ItemRange(first[1], {5, 8})));
    ScriptedAnalyzer splitter;
    splitter.tags = {Analyzer::Text, Analyzer::NonText};
    const kx::ItemRange drawing(first[1], {5, 8});
    splitter.ranges = {field.topLevelSegment().inkRange().substracted(drawing), drawing};
    for (const InkField& ink : {field, tagged}) {
        indexer->attachAnalyzer(&splitter);
        EXPECT_EQ(checked(search(stored(ink), ink, "ink")),
                  nivu::List<SearchResult>{result("ink", 1, last)});
    }
}

TEST_F(InkIndexer, FindsCharactersInBoxes) {
    const Segment boxes = support::boxedWord("Tête", 200, 80);
    const InkField field = InkField::fromItemList(support::strokes(Writer().write("ink")))
                               .grafted(InkField::fromSegment(boxes));
    EXPECT_EQ(checked(search(stored(field), field, "tete")),
              nivu::List<SearchResult>{result("Tête", 1, boxes.items())});
}

TEST_F(InkIndexer, SurvivesWrongAndShortStreams) {
    const Items ink = support::strokes(Writer().write("ink"));
    const InkField field = InkField::fromItemList(ink);
    const nivu::List<SearchResult> found = {result("ink", 1, ink)};
    // The count is 0 here, so the engine's data begins right after its four bytes.
    const std::string index = stored(field), engineData = index.substr(4);
    for (size_t size = 0; size < index.size(); ++size)
        EXPECT_EQ(search(index.substr(0, size), field, "ink").size(), 0) << size;
    // A wrong count or position costs no result as long as the engine's data can be reached: -1
    // reads as no entries, and positions outside are passed over. INT32_MAX entries run into the
    // end of the data instead, and nothing is found.
    const struct {
        const char* what;
        std::string bytes;
        int resultCount;
    } cases[] = {
        {"a negative count", number(-1) + engineData, 1},
        {"places outside", number(3) + number(-1) + number(3) + number(INT32_MAX) + engineData, 1},
        {"a count without entries", number(INT32_MAX) + engineData, 0},
        {"nonsense", number(0) + "nonsense", 0},
    };
    for (const auto& c : cases)
        EXPECT_EQ(search(c.bytes, field, "ink").size(), c.resultCount) << c.what;

    // A null channel can't load anything and drops the index in memory, unlike the missing file
    // below, which leaves the new index in use.
    indexer->search(field, "ink", nullptr, nullptr);
    EXPECT_EQ(indexer->search(field, "ink").size(), 0) << "the index did not outlive the load";
    indexer->index(field);
    EXPECT_EQ(checked(indexer->search(field, "ink", nivu::String("/no/such/file"))), found);

    Memory memory = {index};
    const auto channel = [](void* buffer, size_t size, void* user) {
        const size_t count = Memory::read(buffer, size, user);
        return count == 0 ? size_t(-1) : count;
    };
    EXPECT_EQ(checked(indexer->search(field, "ink", channel, &memory)), found)
        << "a channel that ends with -1";
}

TEST_F(InkIndexer, StopsWritingWhenThatFails) {
    struct Full {
        int room, calls;
    };
    const auto write = [](const void*, size_t size, void* user) {
        auto& full = *static_cast<Full*>(user);
        // Takes the first room writes whole and cuts the next one by a byte. The count room + 1
        // then proves that nothing is written after a short write.
        return full.calls++ < full.room ? size : size - 1;
    };
    ScriptedAnalyzer critic;
    const InkField field = support::field("0123456789a");
    critic.tags = {Analyzer::NonText, Analyzer::Text};
    critic.ranges = {field.items()[0],
                     field.topLevelSegment().inkRange().substracted(field.items()[0])};
    indexer->attachAnalyzer(&critic);
    for (int room = 0; room < 3; ++room) {
        Full full = {room, 0};
        indexer->index(field, write, &full, 0);
        EXPECT_EQ(full.calls, room + 1);
    }
}

TEST_F(InkIndexer, FindsNothingOutsideTheField) {
    using Occurrences = engineapi::OccurrenceIteratorInterface;
    static int16_t moved;
    const Items ink = support::strokes(Writer().write("ink"));
    const InkField field = InkField::fromItemList(ink);
    const std::string index = stored(field);
    const nivu::List<SearchResult> elsewhere = search(index, InkField(), "ink");
    ASSERT_EQ(elsewhere.size(), 1);
    EXPECT_EQ(elsewhere[0].getInputRange().rangeCount(), 1) << "the engine's own positions";

    support::EngineHook hook;
    auto& occurrences = hook.operations<Occurrences>(engine());
    occurrences.inputRange = [](Reference, Reference, _kxInputRange* range) {
        // The start moves up by moved and the end down: 1 gives 1 and 2, -30000 gives -30000 and
        // 30003, 30000 gives 30000 and -29997. All of them fit into int16_t. Without elements to
        // fill, only the count is set.
        if (range->elements)
            *range->elements = {1, moved, moved, 1, static_cast<int16_t>(3 - moved), 0};
        range->count = 1;
        return true;
    };
    // A range that reaches beyond the field is cut to it, and a reversed one becomes empty, though
    // the result itself stays. With moved = 1 the start also lies one point into its stroke, so
    // point 0 is lost.
    const struct {
        int16_t moved;
        int first, pointsLost, count;
    } cases[] = {{0, 0, 0, 4}, {1, 1, 1, 2}, {-30000, 0, 0, 4}, {30000, 0, 0, 0}};
    for (const auto& c : cases) {
        moved = c.moved;
        const nivu::List<SearchResult> results = search(index, field, "ink");
        ASSERT_EQ(results.size(), 1);
        InkRange expected = result("", 0, ink.mid(c.first, c.count)).getInputRange();
        if (c.pointsLost > 0)
            expected = expected.substracted(kx::ItemRange(ink[c.first], {0, c.pointsLost - 1}));
        EXPECT_EQ(results[0].getInputRange(), expected) << c.moved;
    }
}

TEST_F(InkIndexer, StopsAtAnyReport) {
    struct Run {
        int stopAt, reports = 0, canceled = 0;
    };
    static Run run;
    const auto progress = [](int, int, void*) { return run.reports++ != run.stopAt; };
    indexer->setIndexingProgressCallback(progress, nullptr);
    indexer->setSearchProgressCallback(progress, nullptr);
    indexer->setCanceledCallback([](void*) { ++run.canceled; }, nullptr);
    const InkField field = InkField::fromItemList(support::strokes(Writer().write("ink")));
    const support::ScratchFile file;
    const nivu::String path = file.path;
    // Stops at each report in turn until a run ends before its turn comes. With five reports,
    // stopAt 0 to 4 stop it, and stopAt 5 sees 5 <= 5 and leaves the loop with a complete index,
    // which the searches below use.
    for (run = {.stopAt = 0};; run = {.stopAt = run.stopAt + 1}) {
        indexer->index(field, path);
        if (run.reports <= run.stopAt)
            break;
        EXPECT_EQ(run.reports, run.stopAt + 1);
        EXPECT_EQ(run.canceled, 1);
        EXPECT_TRUE(indexer->canceled());
        EXPECT_FALSE(std::filesystem::exists(path.c_str())) << run.stopAt;
        // The search isn't stopped here, as reports is already past stopAt; it finds nothing
        // because the index is gone.
        EXPECT_EQ(indexer->search(field, "ink").size(), 0);
    }
    // At the end stopAt equals the number of reports, so indexing makes at least four and a
    // search, below, at least two.
    EXPECT_GT(run.stopAt, 3);
    EXPECT_TRUE(std::filesystem::remove(path.c_str()));
    for (run = {.stopAt = 0};; run = {.stopAt = run.stopAt + 1}) {
        const int found = indexer->search(field, "ink").size();
        if (run.reports <= run.stopAt) {
            EXPECT_EQ(found, 1);
            break;
        }
        EXPECT_EQ(found, 0) << run.stopAt;
        EXPECT_EQ(run.canceled, 1);
    }
    EXPECT_GT(run.stopAt, 1);
}

TEST_F(InkIndexer, StopsDuringTheAnalysis) {
    indexer->attachAnalyzer(analyzer.get());
    const InkField field = support::field("0123456789a");
    analyzer->setProgressCallback(
        [](int done, int, void* indexer) {
            // done is 0 in the first report; a later one would show that the cancel was not
            // heeded.
            EXPECT_EQ(done, 0) << "the analysis goes on";
            static_cast<Indexer*>(indexer)->cancel(false);
        },
        indexer.get());
    // A stop by cancel(false) must stay silent, even though it leaves the stored index empty.
    indexer->setCanceledCallback([](void*) { FAIL() << "nobody asked for it"; }, nullptr);
    EXPECT_EQ(stored(field), "");
    analyzer->setProgressCallback(nullptr, nullptr);
    EXPECT_NE(stored(field), "");
}

TEST_F(InkIndexer, IsNothingWithoutAnEngine) {
    kx::TRVSEIndexer orphan(nullptr);
    EXPECT_FALSE(orphan.init());
    EXPECT_FALSE(orphan.attachResource(nullptr));
    Memory memory;
    orphan.index(support::field("ink"), Memory::write, &memory, 0);
    EXPECT_EQ(memory.bytes, "");
    EXPECT_EQ(orphan.search(support::field("ink"), "ink", Memory::read, &memory).size(), 0);
}

using InkIndexerThreads = InkIndexer;

TEST_F(InkIndexerThreads, CallbacksComeAndGoWhileOthersIndex) {
    /// What a callback gets; nobody may touch it when it is gone.
    struct User {
        // Marks the object as gone, so that a late call fails the check in progress.
        ~User() { isThere = false; }
        int reports = 0;
        bool isThere = true;
    };
    const auto progress = [](int, int, void* user) {
        EXPECT_TRUE(static_cast<User*>(user)->isThere);
        ++static_cast<User*>(user)->reports;
        return true;
    };
    const InkField field = InkField::fromItemList(support::strokes(Writer().write("ink")));
    std::atomic<bool> isDone = false;
    std::thread indexing([&] {
        while (!isDone)
            EXPECT_NE(stored(field), "");
    });
    int reports = 0;
    // The indexers made here never index anything. The reports come from the indexing thread, so
    // the loop ends only because callbacks are shared by all indexers.
    while (reports < 100) {
        const auto user = std::make_unique<User>();
        Indexer& other = *newIndexer().release();
        other.setIndexingProgressCallback(progress, user.get());
        std::this_thread::yield();
        // Has to wait until no call is using user any more: after it, reports is read without a
        // lock and user is destroyed.
        Indexer::removeCallbacks(user.get());
        reports += user->reports;
        delete &other;
    }
    isDone = true;
    indexing.join();
}

TEST_F(InkIndexerThreads, CancelComesAtAnyMoment) {
    indexer->attachAnalyzer(analyzer.get());
    const InkField field = InkField::fromItemList(support::strokes(Writer().write("ink on paper")));
    const std::string whole = stored(field);
    std::atomic<bool> isDone = false;
    std::thread canceling([&] {
        while (!isDone)
            indexer->cancel(true);
    });
    for (int i = 0; i < 20; ++i) {
        const std::string index = stored(field);
        // A cancelled run stores nothing at all, never a part of the index.
        EXPECT_TRUE(index.empty() || index == whole) << index;
    }
    isDone = true;
    canceling.join();
    // Cancels from before this run must not reach into it.
    EXPECT_EQ(stored(field), whole);
}
