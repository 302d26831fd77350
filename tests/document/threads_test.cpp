/*
 * Lets several threads, and the listeners themselves, save, change, reopen and drop the same
 * document. A test makes a document by name, works on it through handles and page probes, and then
 * often loads the file again to compare. Where a callback has to be caught midway, the test holds
 * the page's lock and polls the recorded notes until the callback has begun.
 */
#include <set>
#include <thread>

#include "document/documenttest.h"
#include "document/page/pagemutex.h"
#include "document/storable/primitives.h"

using namespace nivu;
using support::PageProbe;

namespace {

constexpr int itemsPerRewrite = 6;

/// How many rewrites have left items on the page, each of which gives its points an x of its own;
/// -1 when items are missing or too many.
int rewritesOn(const PageProbe& probe) {
    const auto drawn = probe.walk();
    // The points of one rewrite share the round as their x, so a complete page gives one value.
    // Three points of round 7 left among three of round 8 would give 2.
    std::set<float> xs;
    for (const auto& each : drawn)
        xs.insert(PointPrimitivePrivate(probe.engine, each.item.get()).point().x());
    return drawn.size() == itemsPerRewrite ? static_cast<int>(xs.size()) : -1;
}

using DocumentThreads = DocumentTest;

}  // namespace

TEST_F(DocumentThreads, DrawsAndSavesSeeWholeRewritesWhileHandlesComeAndGo) {
    Document document = withPages("a");
    PageProbe writer(document.page(0));
    std::vector<PageProbe::Written> items(itemsPerRewrite);
    const auto rewrite = [&](int round) {
        const PointPrimitive point(static_cast<float>(round), 0);
        for (auto& item : items)
            item.storable = &point;
        // Held over the rewrite and the undo, so that whoever takes this lock finds the page
        // before or after both. Rounds 4, 9, 14 and so on are taken back at once.
        const PageMutex lock(writer.page);
        writer.rewrite(items);
        if (round % 5 == 4)
            Page(writer.page).undo();
    };
    rewrite(0);

    std::atomic<bool> isDone = false;
    std::thread rewriting([&] {
        for (int round = 1; !isDone; ++round)
            if (round % 5 != 4 || round < 200)  // each undo queues a save
                rewrite(round);
    });
    std::thread drawing([&] {
        while (!isDone) {
            const PageProbe probe(document.page(0));
            const PageMutex lock(probe.page);
            EXPECT_EQ(rewritesOn(probe), 1);
        }
    });
    std::thread listening([&] {
        for (int round = 0; round < 30; ++round) {
            // Declared before the handles and so destroyed after them. Both are also removed as
            // listeners first, since no call may reach them once they are freed.
            const auto pageNotes = std::make_unique<PageNotes>();
            const auto documentNotes = std::make_unique<DocumentNotes>();
            Document other(path("a"));
            Page page = other.page(0);
            page.addListener(pageNotes.get());
            other.addListener(documentNotes.get());
            EXPECT_TRUE(page.save() && other.save(true));
            Document(path("passing" + std::to_string(round % 2 ? 0 : round)));
            page.removeListener(pageNotes.get());
            other.removeListener(documentNotes.get());
        }
    });
    for (int round = 0; round < 30; ++round) {
        EXPECT_TRUE(document.save(false));
        EXPECT_EQ(rewritesOn(PageProbe(loaded("a").page(0))), 1);
    }
    // This thread ends by itself, so it is joined before isDone is set; rewriting and drawing thus
    // go on through its whole run.
    listening.join();
    isDone = true;
    rewriting.join();
    drawing.join();
}

TEST_F(DocumentThreads, ANewHandleShowsTheWholeNoteWhateverOthersDoWithItsFile) {
    constexpr int pages = 3;
    for (const char* name : {"a", "source", "backup"})
        EXPECT_TRUE(withPages(name, pages).save(false));
    // Whichever job wins, the file named a has three pages: source and backup were saved with as
    // many, and setting a width leaves the number alone. The loop below counts on that.
    const std::function<void()> jobs[] = {
        [&] { Document(path("a")).closeDocument(); },
        [&] { Document(path("source")).saveAs(path("a"), true); },
        [&] {
            // The copy is made under another name and renamed over a, which replaces the file in
            // one step. The rename also frees temp/new, without which the next copy_file would
            // throw.
            std::filesystem::copy_file(folder / "backup", folder / "temp/new");
            std::filesystem::rename(folder / "temp/new", folder / "a");
            Document::flushProxy();
        },
        [&] {
            Document moving = withPages("b");
            EXPECT_TRUE(moving.save(false) && moving.move(path("c")));
            EXPECT_EQ(Document(path("c")).numberOfPages(), 1);
            EXPECT_TRUE(KBVToolkit().deleteDocumentAtPath(path("c")));
        },
        [&] {
            Document document(path("a"));
            Page page = document.page(0);
            page.setWidth(5);
            page.save();
            document.save(true);
        },
        [&] {
            Document document(path("./a"));
            EXPECT_EQ(document.numberOfPages(), pages);
            document.save(true);
        },
    };
    std::atomic<bool> isDone = false;
    std::vector<std::jthread> threads;
    for (const auto& job : jobs)
        threads.emplace_back([&] {
            while (!isDone)
                job();
        });
    for (int round = 0; round < 200; ++round)
        EXPECT_EQ(Document(path("a")).numberOfPages(), pages);
    isDone = true;
    // Destroying a jthread joins it, so isDone has to be true by now. The last count then comes
    // when no job runs any more.
    threads.clear();
    EXPECT_EQ(loaded("a").numberOfPages(), pages);
}

TEST_F(DocumentThreads, AnOpenChangeSetOfAnotherThreadIsNotSavedAndNotDisturbed) {
    Document document = withPages("a");
    PageProbe probe(document.page(0));
    const long old = probe.write(PointPrimitive(1, 1));
    const std::string before = probe.describe();
    const PageMutex lock(probe.page);
    probe.startChangeSet();
    probe.setLabel(old, "A");
    probe.erase(probe.selectAll());
    probe.write(PointPrimitive(2, 2));
    const long stillEmpty = probe.addTag("ItemID");
    const std::string during = probe.describe();

    // This thread keeps the page's lock and the open change set until the save is joined. The save
    // must finish without either, and write the page as it was before the change set.
    std::thread([&] { EXPECT_TRUE(document.save(false)); }).join();
    EXPECT_EQ(PageProbe(loaded("a").page(0)).describe(), before);
    EXPECT_EQ(probe.describe(), during);
    EXPECT_EQ(probe.write(PointPrimitive(3, 3), stillEmpty), stillEmpty);
    probe.endChangeSet();
    EXPECT_TRUE(document.isModified());
}

TEST_F(DocumentThreads, AListenerMayRemoveItselfSaveAndDropTheLastHandle) {
    auto document = std::make_unique<Document>(withPages("a"));
    DocumentNotes first, second;
    // Runs inside the notification of the save below, and takes away its own listener and the
    // handle both were added to. That save is called on a temporary copy, not on the object
    // destroyed here.
    first.afterEach = [&] {
        document->removeListener(&first);
        document->addPage();
        EXPECT_TRUE(document->save(false));
        EXPECT_EQ(loaded("a").numberOfPages(), 2);
        document.reset();
    };
    document->addListener(&first);
    document->addListener(&second);
    Document(*document).save(true);
    finishSaves();
    finishSaves();
    EXPECT_EQ(first.take(), Texts{"saved 1"});
    EXPECT_EQ(second.take(), (Texts{"pages 2 1", "saved 1", "saved 1"}));

    PageProbe probe(Document(path("a")).page(0));
    probe.write(PointPrimitive(1, 1));
    auto page = std::make_unique<Page>(Document(path("a")), 0);
    PageNotes notes;
    notes.afterEach = [&] { page.reset(); };
    page->addListener(&notes);
    EXPECT_TRUE(probe.erase(probe.selectAll()));
    EXPECT_EQ(notes.take().size(), 1u);
}

TEST_F(DocumentThreads, ASaveGoesOnWhenItsHandlesAreGone) {
    DocumentNotes documentNotes;
    PageNotes pageNotes;
    withPages("a");
    {
        const HeldWorker held;
        Document document(path("a"));
        Page page = document.page(0);
        document.addListener(&documentNotes);
        page.addListener(&pageNotes);
        EXPECT_TRUE(document.save(true) && page.save());
        Document::flushProxy();
    }
    EXPECT_EQ(Document(path("a")).numberOfPages(), 1);
    EXPECT_TRUE(documentNotes.take().empty() && pageNotes.take().empty());
}

TEST_F(DocumentThreads, RemovingAListenerWaitsForItsCallOnAnotherThread) {
    Document document = withPages("a");
    DocumentNotes notes;
    std::promise<void> entered;
    bool hasReturned = false;
    notes.afterEach = [&] {
        entered.set_value();
        EXPECT_TRUE(Document(path("b")).save(false));
        hasReturned = true;
    };
    document.addListener(&notes);
    const auto isInside = entered.get_future();
    document.save(true);
    isInside.wait();
    // Must not return while the callback is still in its save of b, or hasReturned would be false
    // here.
    document.removeListener(&notes);
    EXPECT_TRUE(hasReturned);
}

TEST_F(DocumentThreads, AListenerThatWaitsForASaveMayRemoveItselfInItsCompletion) {
    Document document(path("a"));
    DocumentNotes notes;
    const std::thread::id caller = std::this_thread::get_id();
    // The added page calls this on the caller, which then waits here for its save. The completion
    // comes on another thread and removes the listener whose first call is still waiting, so the
    // removal must not wait for that call.
    notes.afterEach = [&] {
        if (std::this_thread::get_id() == caller)
            document.save(false);
        else
            document.removeListener(&notes);
    };
    document.addListener(&notes);
    document.addPage();
    EXPECT_EQ(notes.take(), (Texts{"pages 1 1", "saved 1"}));
}

TEST_F(DocumentThreads, TheListenerOfASaveGetsThePageOnlyWhileItsHolderWaitsForIt) {
    Document document = withPages("a");
    PageProbe probe(document.page(0));
    DocumentNotes notes;
    int turns = 0;  // guarded by the page's lock
    notes.afterEach = [&] {
        const PageMutex outer(probe.page), inner(probe.page);
        ++turns;
    };
    document.addListener(&notes);
    const std::function<void()> waits[] = {[&] { document.save(false); }, [&] { loaded("a"); },
                                           finishSaves};
    for (const auto& wait : waits) {
        const PageMutex lock(probe.page);
        turns = 0;
        document.save(true);
        while (notes.take().empty())
            std::this_thread::yield();
        EXPECT_EQ(turns, 0);
        // Until here the callback is stuck at the lock. Waiting has to lend it the page, so turns
        // counts the note already taken plus those that came meanwhile: one more note makes 1 + 1
        // = 2.
        wait();
        EXPECT_EQ(turns, 1 + static_cast<int>(notes.take().size()));
    }
}

TEST_F(DocumentThreads, TheHolderOfAPageMayRemoveAListenerThatWaitsForIt) {
    Document document = withPages("a");
    const Page page = document.page(0);
    DocumentNotes notes;
    int turns = 0;  // guarded by the page's lock
    notes.afterEach = [&] {
        const PageMutex lock(page);
        ++turns;
    };
    // On the engine's thread, and on one of the application.
    const std::function<void()> causes[] = {[&] { document.save(true); },
                                            [&] { document.addPage(); }};
    for (const auto& cause : causes) {
        // Declared before the locks, so they are joined after the locks are given back. The other
        // way round, the join would wait for a callback that waits for this thread.
        std::jthread causing, next;
        const PageMutex outer(page), inner(page);
        turns = 0;
        document.addListener(&notes);
        causing = std::jthread(cause);
        while (notes.take().empty())
            std::this_thread::yield();
        // Has to lend both levels of the lock to the waiting callback, let it finish, and hold
        // both again on return.
        document.removeListener(&notes);
        next = std::jthread(notes.afterEach);  // has to wait: the lock is held again
        EXPECT_EQ(turns, 1);
    }
}

TEST_F(DocumentThreads, TheHolderOfAPageMayRemoveAListenerWhoseSaveWaitsForIt) {
    Document document = withPages("a");
    const Page page = document.page(0);
    DocumentNotes saver, taker;
    int turns = 0;  // guarded by the page's lock
    bool hasSaved = false;
    saver.afterEach = [&] {
        if (std::exchange(hasSaved, true))
            return;
        document.addListener(&taker);
        document.save(false);
    };
    taker.afterEach = [&] {
        const PageMutex lock(page);
        ++turns;
    };
    document.addListener(&saver);

    std::jthread causing;
    const PageMutex lock(page);
    causing = std::jthread([&] { document.addPage(); });
    while (taker.take().empty())
        std::this_thread::yield();
    // A chain of waits ends at the lock held here: saver's call waits for its save, the save for
    // taker, and taker for the page. The removal has to lend the page so that the chain can
    // finish.
    document.removeListener(&saver);
    EXPECT_EQ(turns, 1);
    document.removeListener(&taker);
}

TEST_F(DocumentThreads, AListenerMayListTheFolderWhileAListingWaitsForIt) {
    KBVToolkit toolkit;
    toolkit.setOriginDirectory(folder.string());
    Document document = withPages("a");
    DocumentNotes notes;
    notes.afterEach = [&] { EXPECT_EQ(toolkit.getFilePaths().size(), 1); };
    document.addListener(&notes);
    // Passing true lets the call return before the save is done, so the listing below can meet it
    // while the callback lists the folder too.
    document.save(true);
    EXPECT_EQ(toolkit.getFilePaths(), List<String>{path("a")});
}
