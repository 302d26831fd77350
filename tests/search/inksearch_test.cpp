/*
 * Builds indexes of handwritten ink, searches in them, and checks what the listener hears about
 * it. In the fixture the ink goes through indexOf, which returns the bytes of the index, and these
 * go back in through find, which returns the hits of a single report. Callbacks come on a worker
 * thread while the caller waits for its call to end, and much here is about that: callbacks that
 * use the same search or another one, listeners that are replaced during a run, and several
 * callers at once. The remaining tests cover bad resources, bad indexes, refused progress and the
 * listener's own callback functions.
 */
#include "search/inksearch.h"

#include <atomic>
#include <filesystem>
#include <functional>
#include <future>
#include <latch>
#include <random>
#include <thread>

#include "hwr/enginecalls.h"
#include "support/collectedlog.h"
#include "support/inkbuilders.h"
#include "support/java/fakejava.h"
#include "support/memory.h"
#include "support/recognizertest.h"
#include "support/scratchfile.h"

using kx::InkField;
using kx::InkRange;
using kx::InkSearch;
using support::Memory;
using Error = kx::InputMethod::Error;

namespace {

using Items = nivu::List<kx::InkItem>;
using Hits = nivu::List<kx::SearchResult>;

/// Notes what it hears, and then does what the test wants.
struct Listener : kx::InkSearchListener {
    void configured(InkSearch*, Error error) override {
        outcomes.push_back(error);
        whenConfigured();
    }
    // Both kinds of progress ask the same hook, so a test that refuses progress stops builds and
    // searches alike.
    bool indexingProgress(int, int) override { return whenInProgress(); }
    bool searchProgress(int, int) override { return whenInProgress(); }
    void searchCallBack(Hits& hits) override {
        // The hits are copied before the hook runs, so a hook that removes the listener or starts
        // another run cannot disturb what has been noted.
        searches.push_back(hits);
        thread = std::this_thread::get_id();
        whenFound();
    }
    void searchCanceled() override { ++cancels; }

    std::vector<Error> outcomes;
    std::vector<Hits> searches;
    std::thread::id thread;
    std::atomic<int> cancels = 0;
    // The defaults do nothing and let every run go on, so a test sets only the hooks that it
    // needs.
    std::function<void()> whenConfigured = [] {}, whenFound = [] {};
    std::function<bool()> whenInProgress = [] { return true; };
};

kx::InputMethodConfig configWith(const std::vector<std::string>& resources) {
    kx::InputMethodConfig config;
    config.addResourceDir(ENGINE_RESOURCES);
    for (const std::string& resource : resources)
        config.addResource(resource);
    return config;
}

const std::string english = "en_US-ak-cur.res";

// Puts the items into a field of their own and takes its whole range. Hits found in a larger field
// are compared with such ranges.
InkRange inkOf(const Items& items) {
    return InkField::fromItemList(items).topLevelSegment().inkRange();
}

Items joined(std::initializer_list<Items> lists) {
    Items all;
    for (const Items& list : lists)
        all.extend(list);
    return all;
}

/// Its base fails a test that leaves engine objects or users of resources behind.
struct InkSearchThreads : support::SharedEngineTest {
    InkSearchThreads() {
        // Configured before the listener is set, so the outcome of this first configuration is not
        // noted. Tests can therefore expect exactly the outcomes that they cause themselves.
        search.setConfig(configWith({english}));
        search.setListener(&listener);
    }

    Items write(const char* text) { return support::strokes(writer.write(text)); }

    // Returns an empty string if the run wrote nothing, as after refused progress. The memory is
    // local, so buildIndex must have finished with it when it returns.
    std::string indexOf(const InkField& ink) {
        Memory memory;
        search.buildIndex(ink, Memory::write, &memory, 0);
        return memory.bytes;
    }
    /// The hits of the one report that the search must bring.
    Hits find(const InkField& ink, const char* query, Memory index) {
        // Forgets earlier reports, so the count below is that of this search alone. The index came
        // by value, and reading it leaves the caller's copy as it was.
        listener.searches.clear();
        search.search(ink, query, Memory::read, &index);
        EXPECT_EQ(listener.searches.size(), 1u) << query;
        return listener.searches.empty() ? Hits() : listener.searches[0];
    }
    // The field holds "ink" twice, so two hits show that building, writing, reading and searching
    // all still work.
    bool works() { return find(field, "ink", {indexOf(field)}).size() == 2; }

    /// Meanwhile the engine makes an object of that type only if `allow` says so.
    void configureAsking(int32_t type, std::function<bool()> allow,
                         const std::vector<std::string>& resources) {
        // Exchanges the engine's function for making objects while one configuration runs. A
        // lambda can become a plain function pointer only if it captures nothing, which is why the
        // real function and the condition are kept in statics.
        auto& entryPoints = const_cast<engineapi::EntryPoints&>(*engineapi::entryPoints());
        static const auto create = entryPoints.kxCreateObject;
        static std::function<bool(int32_t)> makes;
        // Objects of other types are made as usual, and `allow` is not called for them.
        makes = [=](int32_t asked) { return asked != type || allow(); };
        entryPoints.kxCreateObject = [](_kxReference* engine, int32_t asked) {
            return makes(asked) ? create(engine, asked) : nullptr;
        };
        search.setConfig(configWith(resources));
        // Put back as soon as the configuration is over, so that later calls get the real function
        // again.
        entryPoints.kxCreateObject = create;
    }

    // Members are made in the order of their declaration: the writer has to come before the ink
    // that it writes, and the ink before the field that joins it.
    support::Writer writer;
    const Items blue = write("blue "), ink = write("ink\n"), more = write("more "),
                ink2 = write("ink");
    const InkField field = InkField::fromItemList(joined({blue, ink, more, ink2}));
    const support::ScratchFile file;
    const std::string path = file.path;
    // Declared before the search and so destroyed after it: a search that is still ending finds
    // its listener alive.
    Listener listener;
    InkSearch search;
};

}  // namespace

TEST_F(InkSearchThreads, FindsWordsInAnIndexThatAnotherBuilt) {
    Memory index;
    {
        // Gone before the index is used, so the hits below can depend only on the bytes that it
        // wrote.
        InkSearch other;
        other.setConfig(configWith({english}));
        other.buildIndex(field, Memory::write, &index, 0);
    }
    // A query may match a part of a word, and then the hit is the whole word: "lu" finds "blue".
    // "more ink" covers two pieces of writing in one hit. "paper" and the empty query find
    // nothing, but find still demands a report for them.
    const struct {
        const char *query, *label;
        std::vector<Items> places;
    } cases[] = {
        {"ink", "ink", {ink, ink2}},
        {"lu", "blue", {blue}},
        {"more ink", "more ink", {joined({more, ink2})}},
        {"paper", "", {}},
        {"", "", {}},
    };
    for (const auto& c : cases) {
        const Hits hits = find(field, c.query, index);
        ASSERT_EQ(hits.size(), static_cast<int>(c.places.size())) << c.query;
        for (int i = 0; i < hits.size(); ++i) {
            EXPECT_EQ(hits[i].getLabel(), c.label);
            // Occurrences count from 1, in the order in which the words were written.
            EXPECT_EQ(hits[i].getOccurrence(), i + 1);
            EXPECT_GT(hits[i].getScore(), 0.5f);
            EXPECT_TRUE(hits[i].getInputRange() == inkOf(c.places[i])) << c.query;
        }
        EXPECT_NE(listener.thread, std::this_thread::get_id());
    }
}

TEST_F(InkSearchThreads, WritesFilesLikeStreamsAndKeepsTheLastIndex) {
    search.buildIndex(field, path);
    EXPECT_EQ(support::contentOf(path), indexOf(field));
    // A search without a stream uses the index that was built last, here the one that indexOf has
    // just made for the same ink.
    search.search(field, "blue");

    const InkField other = InkField::fromItemList(more);
    // Building for other ink replaces the index in use, so the next search for "blue" is answered
    // with no hits.
    const std::string stored = indexOf(other);
    search.search(field, "blue");
    ASSERT_EQ(listener.searches.size(), 2u);
    EXPECT_EQ(listener.searches[0].size(), 1);
    EXPECT_EQ(listener.searches[1].size(), 0);

    // An index that was read from a stream stays in use too: "blue" is found again without
    // building anything.
    find(field, "more", {support::contentOf(path)});
    search.search(field, "blue");
    EXPECT_EQ(listener.searches.back().size(), 1);
}

TEST_F(InkSearchThreads, LeavesDrawingsOutWithAnAnalyzer) {
    writer.moveTo(100, 100);
    const Items before = write("handwritten ");
    const Items frame =
        support::strokes({writer.draw({0, 300, 300, 300, 300, 500, 0, 500, 0, 300})});
    const Items after = write("words");
    const InkField page = InkField::fromItemList(joined({before, frame, after}));
    // Without an analyzer the drawn frame is not told apart from text.
    EXPECT_EQ(indexOf(page)[0], 0);

    search.setConfig(configWith({"analyzer.res", english}));
    const std::string index = indexOf(page);
    EXPECT_EQ(index[0], 1) << "the number of items that are no text";
    const Hits hits = find(page, "words", {index});
    ASSERT_EQ(hits.size(), 1);
    // The frame lies between the two words, yet the range is exactly that of the second one:
    // leaving items out must not shift the positions of those that follow.
    EXPECT_TRUE(hits[0].getInputRange() == inkOf(after));
}

TEST_F(InkSearchThreads, StopsARunWhenItsProgressIsRefused) {
    search.buildIndex(field, path);
    const std::string older = support::contentOf(path);

    listener.whenInProgress = [] { return false; };
    // The ink differs from that of the stored index, so a file that had been written after all
    // would not pass for the older one.
    search.buildIndex(InkField::fromItemList(blue), path);
    EXPECT_EQ(listener.cancels, 1);
    EXPECT_EQ(support::contentOf(path), older);
    EXPECT_EQ(indexOf(field), "");
    // A refused search is reported twice over: as a cancel, and as one result without hits, which
    // find insists on.
    EXPECT_EQ(find(field, "ink", {older}).size(), 0);
    // One cancel each for the build to the file, the build to memory and the search.
    EXPECT_EQ(listener.cancels, 3);

    listener.whenInProgress = [] { return true; };
    EXPECT_EQ(indexOf(field), older);
}

TEST_F(InkSearchThreads, ReportsACancelAfterTheRunThatHadBegun) {
    const std::string index = indexOf(field);
    listener.whenInProgress = [&] {
        // Asked for from within the run, the cancel does not stop it: both hits still arrive, and
        // only then is the cancel reported.
        search.cancel();
        return true;
    };
    listener.whenFound = [&] { EXPECT_EQ(listener.cancels, 0); };
    EXPECT_EQ(find(field, "ink", {index}).size(), 2);
    EXPECT_EQ(listener.cancels, 1);
}

TEST_F(InkSearchThreads, KeepsItsProgressWhenAnotherWithTheSameListenerGoes) {
    {
        InkSearch other;
        other.setConfig(configWith({english}));
        other.setListener(&listener);
        // Both searches now share one listener. When the other is destroyed, it must not take away
        // the progress reports of this one.
        search.setListener(&listener);
    }
    listener.whenInProgress = [] { return false; };
    // An empty index shows that the progress was still asked for, since only the refusal stops the
    // build.
    EXPECT_EQ(indexOf(field), "");
}

TEST_F(InkSearchThreads, ReportsEachConfigurationOnce) {
    const std::string index = indexOf(field);
    // A file that exists but holds no resource, in contrast to the name below that is not found at
    // all.
    std::ofstream(path) << "no resource";
    const struct {
        std::vector<std::string> resources;
        Error outcome;
        // What is still expected to work. A missing resource is reported and the rest is used; an
        // unreadable one stops building and searching. With no resources at all nothing can be
        // indexed, but a stored index can still be searched.
        bool indexes, searches;
    } cases[] = {
        {{english}, Error::None, true, true},
        {{"missing.res", english}, Error::ResourceNotLoaded, true, true},
        {{english, path}, Error::ResourceNotLoaded, false, false},
        {{"missing.res", path}, Error::ResourceNotLoaded, false, false},
        {{"analyzer.res", "analyzer.res", english}, Error::None, true, true},
        {{}, Error::None, false, true},
    };
    for (const auto& c : cases) {
        listener.outcomes.clear();
        listener.searches.clear();
        search.setConfig(configWith(c.resources));
        EXPECT_EQ(listener.outcomes, std::vector{c.outcome});
        EXPECT_EQ(indexOf(field) == index, c.indexes);
        Memory stored = {index};
        search.search(field, "ink", Memory::read, &stored);
        // Does not go through find, which would fail the cases in which no report is expected.
        EXPECT_EQ(!listener.searches.empty() && listener.searches[0].size() == 2, c.searches);
        search.cancel();
    }
}

TEST_F(InkSearchThreads, ReportsAnIndexerThatCannotBeMadeAndStillSearches) {
    const std::string index = indexOf(field);
    // Only building needs the indexer, so a search in an index made earlier still brings both
    // hits.
    configureAsking(engineapi::type::indexer, [] { return false; }, {english});
    EXPECT_EQ(listener.outcomes, std::vector{Error::EngineNotInitialized});
    EXPECT_EQ(indexOf(field), "");
    EXPECT_EQ(find(field, "ink", {index}).size(), 2);
}

TEST_F(InkSearchThreads, ReportsAnAnalyzerThatCannotBeMadeAndDoesNothing) {
    configureAsking(engineapi::type::analyzer, [] { return false; }, {"analyzer.res", english});
    EXPECT_EQ(listener.outcomes, std::vector{Error::EngineNotInitialized});
    // Unlike a missing indexer, a missing analyzer also stops searching: there is not even an
    // empty report.
    search.search(field, "ink");
    EXPECT_TRUE(listener.searches.empty());
}

TEST_F(InkSearchThreads, LetsNobodyReleaseAResourceBetweenLoadingAndAttaching) {
    // Tries the lock on a thread of its own, because trying a mutex that the calling thread may
    // already hold gives no usable answer. The lock is given back at once if it was free.
    static constexpr auto othersCanRelease = [] {
        return std::async(std::launch::async,
                          [] {
                              return std::unique_lock(kx::engineFactory.resourcesMutex(),
                                                      std::try_to_lock)
                                  .owns_lock();
                          })
            .get();
    };
    // The analyzer is made when its resource has been loaded.
    std::vector<bool> whenAnalyzerIsMade;
    const auto note = [&] {
        whenAnalyzerIsMade.push_back(othersCanRelease());
        return true;
    };
    listener.whenConfigured = [] { EXPECT_TRUE(othersCanRelease()); };
    configureAsking(engineapi::type::analyzer, note, {"analyzer.res", english});
    // One entry, so the analyzer was made once, and at that moment the mutex was held. By the time
    // the listener hears of the configuration it is free again.
    EXPECT_EQ(whenAnalyzerIsMade, std::vector{false});
    EXPECT_EQ(listener.outcomes, std::vector{Error::None});
}

TEST(InkSearchLifeThreads, LeavesTheEngineAndTheJavaThreadsAsTheyWere) {
    const support::FakeJava java;
    const support::CollectedLog log(nivu::Log::InputMethods);
    ASSERT_EQ(kx::engineFactory.engine(), nullptr);
    {
        InkSearch search;
        // Before any configuration a search and a cancel must return without harm.
        search.search(InkField(), "nothing to ask yet");
        search.cancel();
        for (int i = 0; i < 3; ++i)
            search.setConfig(configWith({english, "analyzer.res"}));
        search.search(InkField(), "a");
        // Three configurations and several calls still leave a single thread attached, and it is
        // detached when the search is destroyed.
        EXPECT_EQ(java.attachedThreads(), 1);
    }
    EXPECT_EQ(java.attachedThreads(), 0);
    EXPECT_EQ(kx::engineFactory.engine(), nullptr);
    EXPECT_NE(log.text().find("InkSearchThread : thread priority set to Highest"),
              std::string::npos);
}

TEST_F(InkSearchThreads, TellsOfABadIndexAndGoesOn) {
    const std::string index = indexOf(field);
    std::string garbled = index;
    // The exclusive or with a value other than zero changes the byte whatever it was, so the
    // garbled index always differs from the good one.
    garbled[garbled.size() / 2] ^= 0x55;
    for (const std::string& bad :
         {std::string(), index.substr(0, 2), index.substr(0, index.size() / 2), garbled,
          std::string(99, '\x7f')}) {
        listener.searches.clear();
        Memory stored = {bad};
        EXPECT_FALSE(search.search(field, "ink", Memory::read, &stored));
        // The failed reading has also dropped the index that was in use before, so this search has
        // nothing to fall back on. The call to works then builds a new one.
        EXPECT_FALSE(search.search(field, "ink")) << "nothing else is left to search in";
        EXPECT_TRUE(listener.searches.empty()) << "no hits would be an answer";
        EXPECT_TRUE(works());
    }
    EXPECT_EQ(find(field, "ink", {.bytes = index, .step = 1}).size(), 2);

    // The reader returns the largest value of size_t, more than it can have been asked for.
    EXPECT_FALSE(search.search(
        field, "ink", [](void*, size_t, void*) { return static_cast<size_t>(-1); }, nullptr));
    // A writer that accepts no bytes, and then a path that cannot be opened. Neither may keep the
    // next build from working.
    search.buildIndex(
        field, [](const void*, size_t, void*) { return size_t{0}; }, nullptr, 0);
    search.buildIndex(field, path + "/no/such/folder");
    // Ink without strokes gives an index that can be read, and a search in it answers with no hits
    // rather than with silence.
    EXPECT_EQ(find(InkField(), "ink", {indexOf(InkField())}).size(), 0);
    EXPECT_TRUE(works());
}

TEST_F(InkSearchThreads, LetsCallbacksCallBack) {
    // From here the build and the search do run, and that search brings the one report expected
    // below. The empty configuration is not taken: it would add an outcome and make later builds
    // impossible.
    listener.whenConfigured = [&] {
        search.setConfig({});
        search.buildIndex(field, path);
        search.search(field, "ink");
    };
    // During a report the search and the build are turned away, or else there would be a second
    // report and the file would hold the index of empty ink. Only the removal of the listener
    // takes effect.
    listener.whenFound = [&] {
        search.setConfig({});
        search.search(field, "blue");
        search.buildIndex(InkField(), path);
        search.setListener(nullptr);
    };
    search.setConfig(configWith({english}));

    EXPECT_EQ(listener.outcomes, std::vector{Error::None});
    ASSERT_EQ(listener.searches.size(), 1u);
    EXPECT_EQ(listener.searches[0].size(), 2);
    EXPECT_EQ(search.getListener(), nullptr);
    EXPECT_EQ(support::contentOf(path), indexOf(field));
}

TEST_F(InkSearchThreads, DoesNotWaitForItselfOnTheWorkerOfAnother) {
    InkSearch other;
    other.setConfig(configWith({english}));
    int heard = 0;
    // Here the worker of `search` waits for that of `other`. The progress of that build is put to
    // this listener as well, on the worker of `other`. A search from there would wait for the
    // first worker, which is itself waiting, so it has to return without running.
    listener.whenFound = [&] { other.buildIndex(field, path); };
    listener.whenInProgress = [&] {
        heard += other.isCalledByItsWorker();
        search.search(field, "blue");
        return true;
    };
    EXPECT_TRUE(works());
    // Proves that the situation arose, since the test would also pass if no progress had come from
    // the other worker.
    EXPECT_GT(heard, 0);
}

TEST_F(InkSearchThreads, IsUsedByTheCallbacksOfARunThatItsOwnCallbackWaitsFor) {
    Listener othersListener;
    InkSearch other;
    other.setListener(&othersListener);
    other.setConfig(configWith({english}));
    // Gives the other search an index of its own, so that it can look for "blue" later without a
    // stream.
    other.buildIndex(field, path);
    listener.whenFound = [&] { other.search(field, "blue"); };
    listener.whenInProgress = [&] {
        // Without this condition the listener would be removed during the first run of `search`,
        // and the report that starts everything else would not come.
        if (other.isCalledByItsWorker())
            search.setListener(nullptr);
        return true;
    };
    othersListener.whenFound = [&] {
        EXPECT_EQ(search.getListener(), nullptr);
        search.search(field, "more");
        search.setListener(nullptr);
    };
    EXPECT_TRUE(works());
    ASSERT_EQ(othersListener.searches.size(), 1u);
    EXPECT_EQ(othersListener.searches[0].size(), 1);
}

TEST_F(InkSearchThreads, LetsTheCallbacksOfTwoUseEachOthersAtOnce) {
    using Use = std::function<void(InkSearch&)>;
    int runs = 0;
    const Use replace = [](InkSearch& used) { used.setListener(nullptr); };
    const Use run = [&](InkSearch& used) {
        // The memory stays empty if the build was turned away, so `runs` counts only the builds
        // that went through.
        Memory memory;
        used.buildIndex(field, Memory::write, &memory, 0);
        if (!memory.bytes.empty())
            ++runs;
    };
    const struct {
        Use first, second;
        // If both callbacks want to run the other search, each worker would wait for the other.
        // One of them has to give way, so just one build succeeds.
        int runs;
    } cases[] = {{replace, replace, 0}, {replace, run, 1}, {run, replace, 1}, {run, run, 1}};

    Listener othersListener;
    InkSearch other;
    other.setConfig(configWith({english}));
    for (const auto& c : cases) {
        runs = 0;
        // Holds each callback until the other has begun, so that both workers are busy when they
        // turn to each other. A latch opens only once, hence a new one for each case.
        std::latch bothInside(2);
        listener.whenFound = [&] { bothInside.arrive_and_wait(), c.first(other); };
        othersListener.whenFound = [&] { bothInside.arrive_and_wait(), c.second(search); };
        // Set again for each case, because `replace` has removed them.
        search.setListener(&listener);
        other.setListener(&othersListener);
        std::thread caller([&] { other.search(field, "ink"); });
        search.search(field, "ink");
        caller.join();
        EXPECT_EQ(runs, c.runs);
    }
}

TEST_F(InkSearchThreads, WaitsForAListenerThatHasRemovedItself) {
    std::promise<void> removed, mayBeDeleted;
    std::future_status whileInside = std::future_status::deferred;
    listener.whenFound = [&] {
        // Called by the listener itself, this cannot wait for the callback to end, so it returns
        // while the callback is still running.
        search.setListener(nullptr);
        removed.set_value();
        // Times out because the main thread is held in its own setListener until this callback has
        // ended, and so cannot keep the promise. If that call returned early, the status would be
        // ready.
        whileInside = mayBeDeleted.get_future().wait_for(std::chrono::milliseconds(100));
    };
    std::thread caller([&] { search.search(field, "ink"); });
    removed.get_future().wait();
    // There is no listener left to remove, but the call still has to wait for the one inside its
    // callback. Only after it may the owner delete the listener.
    search.setListener(nullptr);
    mayBeDeleted.set_value();
    caller.join();
    EXPECT_EQ(whileInside, std::future_status::timeout);
}

TEST_F(InkSearchThreads, LetsCallersTakeTurns) {
    const std::string index = indexOf(field);
    const auto build = [&] {
        for (int i = 0; i < 20; ++i)
            EXPECT_EQ(indexOf(field), index);
    };
    // Forty builds from two threads share one search, and each must yield the full index, unmixed
    // with that of the other caller.
    const auto other = std::async(std::launch::async, build);
    build();
}

TEST_F(InkSearchThreads, CallsNothingThatIsGoneWhileAnotherThreadInterferes) {
    struct Passing : kx::InkSearchListener {
        bool searchProgress(int, int) override { return heard(); }
        bool indexingProgress(int, int) override { return heard(); }
        void searchCallBack(Hits&) override { heard(); }
        void searchCanceled() override { heard(); }
        bool heard() {
            // Gives the interfering thread a chance to replace this listener in the middle of the
            // call.
            std::this_thread::yield();
            EXPECT_FALSE(replaced);
            return true;
        }
        bool replaced = false;
    };
    const InkField word = InkField::fromItemList(write(" a"));
    const std::string index = indexOf(word);
    std::atomic<bool> done = false;
    std::thread interferer([&] {
        // The fixed seed repeats the same choices and pauses in every run; how they fall between
        // the calls still varies.
        std::minstd_rand random(7);
        auto current = std::make_unique<Passing>();
        while (!done) {
            std::this_thread::sleep_for(std::chrono::microseconds(random() % 200));
            if (random() % 2) {
                search.cancel();
                continue;
            }
            auto next = std::make_unique<Passing>();
            search.setListener(next.get());
            // Once setListener has returned, the old listener may not be called any more. It is
            // marked first and destroyed at the end of this statement, so a late call shows up as
            // a failed expectation or as a use of freed memory.
            std::exchange(current, std::move(next))->replaced = true;
        }
        // The last listener belongs to this thread and goes with it, so it has to be removed
        // first.
        search.setListener(nullptr);
    });
    for (int i = 0; i < 2000; ++i) {
        // On the heap, where the sanitizers see a use after the call.
        const auto stream = std::make_unique<Memory>(Memory{.bytes = index, .step = 4096});
        // Every tenth call builds and the others search, 200 builds to 1800 searches.
        if (i % 10 == 0)
            search.buildIndex(word, Memory::write, stream.get(), 0);
        else
            search.search(word, "a", Memory::read, stream.get());
    }
    done = true;
    interferer.join();
}

TEST(InkSearchListener, CallsItsFunctionsWithTheirOwnData) {
    kx::InkSearchListener original;
    Hits hits;
    // With no functions set the callbacks do nothing, and both kinds of progress allow the run to
    // go on.
    original.searchCallBack(hits);
    EXPECT_TRUE(original.indexingProgress(0, 1) && original.searchProgress(0, 1));

    int calls[5] = {};
    static constexpr auto count = [](void* user) { ++*static_cast<int*>(user); };
    // The answer depends on both numbers, so 1 of 2 goes on and 2 of 1 does not. That shows the
    // arguments arriving in their order and the answer being passed back.
    const auto progress = [](int done, int total, void* user) { return count(user), done < total; };
    original.setSearchCallback([](Hits&, void* user) { count(user); }, &calls[0]);
    original.setConfiguredCallback([](InkSearch*, Error, void* user) { count(user); }, &calls[1]);
    original.setIndexingProgressCallback(progress, &calls[2]);
    original.setSearchProgressCallback(progress, &calls[3]);
    original.setCanceledCallback(count, &calls[4]);

    // Only the copy is called from here on, so the counts show that it took over the functions
    // together with their data.
    kx::InkSearchListener copy = original;
    copy.searchCallBack(hits);
    copy.configured(nullptr, Error::None);
    EXPECT_TRUE(copy.indexingProgress(1, 2));
    EXPECT_FALSE(copy.searchProgress(2, 1));
    copy.indexingCanceled();
    copy.searchCanceled();
    // The last count is 2 because one function serves both the canceled indexing and the canceled
    // search.
    EXPECT_EQ(std::vector(calls, calls + 5), (std::vector{1, 1, 1, 1, 2}));
}
