/*
 * Drives documents through their handles and checks what callers, listeners and the files on disk
 * get to see. Handles for one path share an open document in the proxy, so tests read files back
 * with loaded(), which drops the entry first. Saves called with true are queued for the engine's
 * worker and answer before the work is done. HeldWorker blocks that worker to fix the order of
 * events, and opening a file or finishSaves() comes behind the queued work.
 */
#include "document/documentprivate.h"
#include "document/documenttest.h"
#include "document/page/pagemutex.h"
#include "support/collectedlog.h"
#include "support/enginehook.h"

using namespace engineapi;
using namespace nivu;
using support::PageProbe;
using support::straightStroke;
namespace fs = std::filesystem;

namespace {

std::vector<float> pageWidths(const Document& document) {
    std::vector<float> widths;
    for (int index = 0; index < document.numberOfPages(); ++index)
        widths.push_back(document.page(index).width());
    return widths;
}

struct Parts : DocumentPrivateAccessor {
    using DocumentPrivateAccessor::documentPrivate;
};

using Documents = DocumentTest;

}  // namespace

TEST_F(Documents, OnlyTheFirstHandleOfANewDocumentWritesTheDefaults) {
    Document first(path("a"));
    EXPECT_EQ(first.width(), 210);
    EXPECT_EQ(first.height(), 297);
    EXPECT_GT(first.creationDate(), 1e9);
    EXPECT_EQ(first.modificationDate(), first.creationDate());
    EXPECT_EQ(first.readDate(), 0);
    EXPECT_TRUE(first.setWidth(100) && first.setReadDate(5) && first.save(false));

    // The first of these finds the document still open, the second reads the saved file. Neither
    // may write the defaults again, or the width would be back at 210.
    for (Document other : {Document(path("a")), loaded("a")}) {
        EXPECT_FALSE(other.isModified());
        EXPECT_EQ(other.width(), 100);
        EXPECT_EQ(other.readDate(), 5);
        EXPECT_EQ(other.creationDate(), first.creationDate());
    }
    Document(path("a")).setHeight(1);
    EXPECT_EQ(first.height(), 297) << "each handle remembers for itself";
}

TEST_F(Documents, PagesAreAddedAndRemovedWhereTheyAreAskedFor) {
    Document document(path("a"));
    DocumentNotes notes;
    document.addListener(&notes);
    document.addListener(&notes);
    EXPECT_FALSE(document.removeLastPage());
    // Each new page takes the page count as its width, so the order grows as 1, then 1 2, then 3 1
    // 2, then 3 4 1 2.
    for (const int index : {0, 1, 0, 1}) {
        EXPECT_TRUE(document.addPageAt(index));
        document.page(index).setWidth(static_cast<float>(document.numberOfPages()));
    }
    EXPECT_FALSE(document.addPageAt(5));
    EXPECT_FALSE(document.addPageAt(-1));
    EXPECT_EQ(pageWidths(document), (std::vector<float>{3, 4, 1, 2}));
    EXPECT_TRUE(document.removeFirstPage() && document.removePageAt(1));
    // Refused calls are reported too, with the unchanged count and 0: the removal from the empty
    // document, later the pages at 5 and -1. The listener was added twice but is told once.
    EXPECT_EQ(notes.take(), (Texts{"pages 0 0", "pages 1 1", "pages 2 1", "pages 3 1", "pages 4 1",
                                   "pages 4 0", "pages 4 0", "pages 3 1", "pages 2 1"}));

    // Another handle adds two pages, making four, but this one still answers with the 2 it
    // remembers until its own removal brings the count to 3.
    withPages("a", 2);
    EXPECT_EQ(document.numberOfPages(), 2);
    EXPECT_TRUE(document.removeLastPage());
    EXPECT_EQ(pageWidths(document), (std::vector<float>{4, 2, 210})) << "the last of all four went";
}

TEST_F(Documents, APageWithInkGetsACopyOfIt) {
    Document document = withPages("a");
    PageProbe source(document.page(0));
    const long id = source.write(straightStroke({0, 0}, {1, 1}));
    source.setLabel(id, "A");
    // The copy goes in at 0 and pushes the source to index 1. Ids and labels come along, but
    // erasing in the copy must leave the source's stroke alone.
    EXPECT_TRUE(Parts::documentPrivate(document)->addPageWithInkAt(source.ink.get(), 0));
    PageProbe copy(document.page(0));
    EXPECT_EQ(copy.label(id), "A");
    EXPECT_TRUE(copy.erase(copy.selectAll()));
    EXPECT_EQ(source.ids(), Ids{id});
}

TEST_F(Documents, ASaveHoldsTheDocumentAsItWasAtTheCall) {
    Document document = withPages("a");
    PageProbe probe(document.page(0));
    DocumentNotes notes;
    document.addListener(&notes);
    {
        // Keeps the save queued while the stroke is written. The block must end before loaded(),
        // as no file can be opened while the worker is held.
        const HeldWorker held;
        EXPECT_TRUE(document.save(true));
        probe.write(straightStroke({0, 0}, {1, 1}));
        EXPECT_EQ(filesIn(), Texts{});
        EXPECT_EQ(notes.take(), Texts{});
    }
    EXPECT_EQ(loaded("a").page(0).strokeCount(), 0);
    EXPECT_EQ(notes.take(), Texts{"saved 1"});
    EXPECT_TRUE(document.isModified());

    EXPECT_TRUE(document.save(false));
    EXPECT_EQ(notes.take(), Texts{"saved 1"});
    EXPECT_FALSE(document.isModified());
    EXPECT_EQ(loaded("a").page(0).strokeCount(), 1);
}

TEST_F(Documents, EveryKindOfChangeMakesItModifiedAndNoFailedOneDoes) {
    Document document = withPages("a", 2);
    PageProbe probe(document.page(0));
    Page page = probe.page;
    // The order matters: labelling and erasing need the stroke that the first change writes, and
    // undo needs a change to take back.
    const std::function<bool()> changes[] = {
        [&] {
            return probe.write(straightStroke({0, 0}, {1, 1})) > 0;
        },
        [&] { return probe.setLabel(probe.ids()[0], "A"); },
        [&] { return probe.erase(probe.selectAll()); },
        [&] { return call<&HistoryInterface::undo>(engine, probe.history.get()); },
        [&] { return page.setBackgroundColor(Color::Red); },
        [&] { return page.setReadDate(1); },
        [&] { return page.addObject("a", "b") == "objectsa"; },
        [&] { return document.removeLastPage(); },
    };
    for (const auto& change : changes) {
        // Saving clears the modified state for each round; the failed calls that follow must not
        // set it, so only change() can.
        document.save(false);
        probe.erase(probe.selectId(999));
        probe.setLabel(999, "A");
        document.removePageAt(7);
        EXPECT_FALSE(document.isModified()) << &change - changes;
        EXPECT_TRUE(change() && document.isModified()) << &change - changes;
    }
}

TEST_F(Documents, TheTemporaryCopyIsNoSave) {
    Document document = withPages("a");
    const double date = document.modificationDate();
    EXPECT_TRUE(document.saveToTemp(false) && document.saveToTemp(false));
    ASSERT_EQ(filesIn("temp").size(), 1u);
    EXPECT_EQ(loaded("temp/" + filesIn("temp")[0]).numberOfPages(), 1);
    EXPECT_TRUE(document.isModified());
    EXPECT_EQ(document.modificationDate(), date);
    document.closeDocument();
    EXPECT_EQ(filesIn("temp"), Texts{});

    support::EngineHook hook;
    // Without this entry the queued call still returns true, because it only reports that the work
    // was accepted; the waiting call returns the failure.
    hook.operations<FileSystemInterface>(engine).tempDirectory = nullptr;
    Document without = withPages("b");
    EXPECT_TRUE(without.saveToTemp(true));
    EXPECT_FALSE(without.saveToTemp(false));
}

TEST_F(Documents, SavesToTempThatPileUpShareOneWriteAndItsOutcome) {
    Document document(path("a"));
    DocumentNotes notes;
    int writes = 0;
    // Moves temporary files away as soon as a save is reported, so a second write would appear as
    // a new file and raise the count.
    notes.afterEach = [&] {
        for (const std::string& name : filesIn("temp")) {
            fs::rename(folder / "temp" / name, folder / "copy");
            ++writes;
        }
    };
    document.addListener(&notes);
    const auto pileUp = [&] {
        for (int i = 0; i < 3; ++i)
            EXPECT_TRUE(document.setWidth(document.width() + 1) && document.saveToTemp(true));
        // This also takes away the file that HeldWorker's own document has just written there,
        // which could otherwise be counted.
        fs::remove_all(folder / "temp");
    };
    {
        const HeldWorker held;
        pileUp();
        // The folder has to be back before the worker goes on. The three saves then share one
        // write of the last width, 210 + 3 = 213.
        fs::create_directory(folder / "temp");
    }
    EXPECT_EQ(loaded("copy").width(), 213);
    EXPECT_EQ(notes.take(), Texts(3, "temp 1"));
    EXPECT_EQ(writes, 1);

    notes.afterEach = nullptr;
    {
        // Here the folder stays away, so writing fails and each of the three calls is told so.
        const HeldWorker held;
        pileUp();
    }
    finishSaves();
    EXPECT_EQ(notes.take(), Texts(3, "temp 0"));
}

TEST_F(Documents, TheDocumentWithoutAPathCanOnlyBeSavedUnderOne) {
    Document document;
    DocumentNotes notes;
    document.addPage();
    document.addListener(&notes);
    // Handles without a path share one document, so the page added above is seen here.
    EXPECT_EQ(Document().numberOfPages(), 1);
    EXPECT_FALSE(document.save(true));
    EXPECT_FALSE(document.saveAs(String(path("a").string() + '\0' + "b"), false));
    EXPECT_FALSE(document.move(path("a"))) << "there was no file to delete";
    // save() and the path with a zero byte are refused without a note. The move does write the
    // file, so savedAs succeeds, but with nothing to delete, path reports failure. The old name is
    // empty, hence the two spaces.
    EXPECT_EQ(notes.take(), (Texts{"savedAs  1", "path  0"}));
    EXPECT_EQ(loaded("a").numberOfPages(), 1);
}

TEST_F(Documents, MovingNeverCostsTheOnlyCopy) {
    Document document = withPages("a");
    document.save(false);
    DocumentNotes notes;
    document.addListener(&notes);
    fs::create_symlink("a", folder / "link");
    // All three name the file itself, so deleting the old name after the write would remove the
    // only copy.
    for (const char* same : {"a", "./a", "link"})
        EXPECT_TRUE(document.move(path(same))) << same;
    notes.take();
    EXPECT_FALSE(document.move(path("missing/b")));
    EXPECT_FALSE(document.move(path("temp")));
    EXPECT_FALSE(document.move(""));
    EXPECT_EQ(notes.take(),
              (Texts{"savedAs a 0", "path a 0", "savedAs a 0", "path a 0", "path a 0"}));
    EXPECT_EQ(filesIn(), (Texts{"a", "link"}));

    EXPECT_TRUE(document.move(path("b")));
    EXPECT_EQ(notes.take(), (Texts{"savedAs a 1", "path a 1"}));
    EXPECT_EQ(filesIn(), (Texts{"b", "link"}));
    EXPECT_EQ(document.filePath(), path("a"));
    EXPECT_EQ(loaded("b").numberOfPages(), 1);
}

/// As where case doesn't count in names.
TEST_F(Documents, ANewNoteOutlivesAMoveToAnotherNameOfItsFile) {
    // The link points to a file that does not exist yet, so before the first move nothing on disk
    // shows that both names mean one file. In the second round a save was queued before.
    for (const bool isSaving : {false, true}) {
        fs::create_symlink("a", folder / "link");
        Document document = withPages("a");
        EXPECT_TRUE(!isSaving || document.save(true));
        EXPECT_TRUE(document.move(path("link"))) << isSaving;
        EXPECT_EQ(loaded("link").numberOfPages(), 1) << isSaving;
        document.remove();
        fs::remove(folder / "link");
    }
}

TEST_F(Documents, WhatWasOpenAtTheTargetOfASaveCannotOverwriteIt) {
    Document target = withPages("b");
    Page oldPage = target.page(0);
    // These pages are not saved; they stay in the proxy after the handle is gone. The block below
    // depends on that, as it could not open a file while the worker is held.
    withPages("a", 3);
    {
        const HeldWorker held;
        Document(path("a")).saveAs(path("b"), true);
    }
    finishSaves();
    // The page of the replaced document has ended. The handle goes on with the new content, so its
    // save succeeds without bringing the single page back.
    EXPECT_FALSE(oldPage.save());
    EXPECT_TRUE(target.save(false));
    EXPECT_EQ(loaded("b").numberOfPages(), 3);
    EXPECT_TRUE(Document(path("a")).isModified()) << "its own file was never written";
}

TEST_F(Documents, ClosingDropsChangesAndEndsThePages) {
    Document document = withPages("a");
    Page page = document.page(0);
    // The queued save still runs and holds one page; the page added after it is dropped by
    // closing.
    document.save(true);
    document.addPage();
    document.closeDocument();
    EXPECT_EQ(Document(path("a")).numberOfPages(), 1);
    EXPECT_FALSE(page.setWidth(1) || page.save() || page.setBackgroundColor(Color::Red));
    EXPECT_TRUE(PageMutex(page).locked());
}

TEST_F(Documents, ARemovedDocumentIsDeadUntilItIsClosedOrOpenedAnew) {
    Document document = withPages("a");
    document.save(true);
    EXPECT_TRUE(document.remove());
    EXPECT_FALSE(document.addPage() || document.save(false) || document.remove());
    EXPECT_EQ(filesIn(), Texts{});
    // Closing ends the removed state, so the handle can start a new file under the same path.
    // Opening another handle, as below, revives the old one too.
    document.closeDocument();
    EXPECT_TRUE(document.addPage() && document.save(false));
    document.remove();
    EXPECT_TRUE(Document(path("a")).addPage() && document.save(false));
}

TEST_F(Documents, OnlyUnusedDocumentsMakeRoom) {
    std::vector<Document> documents;
    for (int i = 0; i < 10; ++i)
        documents.push_back(withPages(std::to_string(i), i + 1));
    for (int i = 0; i < 10; ++i) {
        EXPECT_TRUE(documents[i].save(false));
        EXPECT_EQ(loaded(std::to_string(i)).numberOfPages(), i + 1);
    }

    // A page keeps its document open even without a handle to it. Document 1 has no such hold and
    // loses its unsaved width, so it reads 210 from its file again.
    const Page keepsItOpen = documents[0].page(0);
    documents[0].setWidth(1);
    documents[1].setWidth(1);
    documents.clear();
    Document(path("new"));
    const auto entries = DocumentProxy::proxy();
    ASSERT_EQ(entries.size(), 6);
    EXPECT_EQ(entries.first()->filePath(), path("0"));
    EXPECT_EQ(Document(path("0")).width(), 1);
    EXPECT_EQ(Document(path("1")).width(), 210);
}

TEST_F(Documents, ObjectsMayComeOnlyInsideTheWait) {
    static std::vector<std::function<void()>> late;
    static DocumentInterface documents;
    static PageInterface pages;
    static constexpr auto deliver = [](Reference, Reference) {
        for (const auto& request : std::exchange(late, {}))
            request();
        return true;
    };
    support::EngineHook hook;
    // The tables are copied before entries are replaced; otherwise a kept request would reach its
    // own replacement and be put off again.
    documents = hook.operations<DocumentInterface>(engine);
    pages = hook.operations<PageInterface>(engine);
// Acquires the object, since the caller may release its own reference before the request is run.
#define LATER(table, request)                                                          \
    [](Reference engine, Reference object, kxCompletionCallback* done, void* user) {   \
        auto kept = std::make_shared<Object>(engine, kxAcquireObject(engine, object)); \
        late.push_back([=] { table.request(engine, kept->get(), done, user); });       \
        return true;                                                                   \
    }
    hook.operations<DocumentInterface>(engine).setCallback = LATER(documents, setCallback);
    hook.operations<DocumentInterface>(engine).wait = deliver;
    hook.operations<PageInterface>(engine).requestInk = LATER(pages, requestInk);
    hook.operations<PageInterface>(engine).requestMetadata = LATER(pages, requestMetadata);
    hook.operations<PageInterface>(engine).requestLayout = LATER(pages, requestLayout);
    hook.operations<PageInterface>(engine).load = deliver;
#undef LATER

    const Document document = withPages("a");
    EXPECT_EQ(document.width(), 210);
    PageProbe(document.page(0)).write(straightStroke({0, 0}, {1, 1}));
    document.page(0);  // gone before its objects come
    EXPECT_EQ(document.page(0).strokeCount(), 1);
    EXPECT_EQ(document.page(0).height(), 297);
    EXPECT_TRUE(document.page(0).setBackgroundColor(Color::Red));
    EXPECT_TRUE(document.page(0).setBackgroundImage(1, 1, nullptr));
}

TEST_F(Documents, TheToolkitListsMovesAndDeletesTheDocumentsOfAFolder) {
    KBVToolkit toolkit;
    EXPECT_TRUE(toolkit.getFilePaths().isEmpty());
    toolkit.setOriginDirectory(folder.string());
    EXPECT_FALSE(toolkit.setTempDirectory("/dev/null/temp"));
    EXPECT_TRUE(toolkit.setTempDirectory(path("temp/deeper")));
    // The temporary directory is shared by toolkits: set through another one, it shows here as
    // well. It is now the folder itself, so temporary copies land among the documents to be
    // listed.
    EXPECT_TRUE(KBVToolkit().setTempDirectory(folder.string()));
    EXPECT_EQ(toolkit.getTempDirectory(), folder.string());

    Document document = toolkit.createDocumentWithPath(path("b"));
    document.addPage();
    EXPECT_TRUE(document.saveToTemp(true) && toolkit.saveDocument(document, true));
    EXPECT_TRUE(toolkit.saveDocumentAs(document, path("a"), true) &&
                toolkit.saveDocumentAs(document, path("temp/below"), true));
    setBytes("text", "no document");
    setBytes("empty", "");
    // Neither the temporary copy, the file below temp nor the two that are no documents may be
    // listed; a comes before b though it was saved later.
    EXPECT_EQ(toolkit.getFilePaths(), (List<String>{path("a"), path("b")}));

    EXPECT_FALSE(toolkit.moveFileFromPathToPath(path("missing"), path("a")));
    EXPECT_FALSE(toolkit.moveFileFromPathToPath(path("empty"), path("a")));
    EXPECT_FALSE(toolkit.moveFileFromPathToPath(path("text"), path("a")));
    EXPECT_TRUE(toolkit.moveFileFromPathToPath(path("a"), path("c")));
    EXPECT_TRUE(toolkit.deleteDocumentAtPath(path("b")));
    EXPECT_FALSE(toolkit.deleteDocumentAtPath(path("b")) ||
                 toolkit.deleteDocumentAtPath(path("temp/deeper")));
    EXPECT_EQ(toolkit.getFilePaths(), List<String>{path("c")});
    EXPECT_EQ(Document(path("c")).numberOfPages(), 1);
}

TEST_F(Documents, FilesThatArriveUnderOneNameAreEachMovedAsTheyAre) {
    for (const int pages : {1, 2}) {
        const std::string name = std::to_string(pages);
        withPages("original" + name, pages).save(false);
        // Both rounds use the same download path; state kept from the first file would give one
        // page where two are expected.
        fs::copy_file(folder / ("original" + name), folder / "download");
        EXPECT_TRUE(KBVToolkit().moveFileFromPathToPath(path("download"), path(name)));
        EXPECT_EQ(loaded(name).numberOfPages(), pages);
    }
}

TEST_F(Documents, RemovingAnUnknownListenerIsLogged) {
    Document document = withPages("a");
    Page page = document.page(0);
    const support::CollectedLog log(Log::Setup);
    document.removeListener(nullptr);
    page.removeListener(nullptr);
    const std::string line =
        " : Could not unregister the specified listener object as it is not registered.";
    EXPECT_NE(log.text().find("DocumentPrivate" + line), std::string::npos);
    EXPECT_NE(log.text().find("PagePrivate" + line), std::string::npos);
}
