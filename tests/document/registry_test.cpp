/*
 * Checks which document a path gives when its file is replaced, moved or out of reach while
 * handles are still open. putFile makes the change from outside, and the tests tell versions apart
 * by their numbers of pages or strokes. A write through a PageProbe gives an id above 0 while its
 * page is open and -1 once its document is gone, so it shows whether a page survived. In between,
 * flushProxy and handles dropped at once try to part an open page from its path.
 */
#include <random>

#include "document/documenttest.h"

using namespace nivu;
using support::PageProbe;
using support::straightStroke;
namespace fs = std::filesystem;

namespace {

class DocumentRegistry : public DocumentTest {
protected:
    /// A saved document of that many pages, which nothing in the registry knows.
    void putFile(const std::string& name, int pages) const {
        Document document = withPages("elsewhere", pages);
        EXPECT_TRUE(document.save(false));
        // Closed first, so no open handle follows the file to its new name; the rename then
        // replaces a file already there and gives the name another inode.
        document.closeDocument();
        fs::rename(folder / "elsewhere", folder / name);
    }

    int pagesIn(const std::string& name) const { return loaded(name).numberOfPages(); }
};

}  // namespace

TEST_F(DocumentRegistry, AFileThatCameOrChangedSinceIsWhatOpensAndWhatMoves) {
    for (const int pagesBefore : {0, 1}) {
        if (pagesBefore)
            putFile("a", pagesBefore);
        Document old(path("a"));  // as in Java, where a dropped handle lives on
        putFile("a", 2);
        Document opened(path("a"));
        EXPECT_EQ(opened.numberOfPages(), 2);
        EXPECT_TRUE(opened.save(false));
        // The open document has 2 pages and the file now 3, so b tells which of them the move
        // took.
        putFile("a", 3);
        EXPECT_TRUE(KBVToolkit().moveFileFromPathToPath(path("a"), path("b")));
        EXPECT_EQ(filesIn(), Texts{"b"});
        EXPECT_EQ(pagesIn("b"), 3);
        fs::remove(folder / "b");
    }
}

TEST_F(DocumentRegistry, UnsavedWorkOutranksAChangedFileWhileItIsHeldAndUntilAFlush) {
    const auto shown = [&](bool isHeld, bool isFlushed) {
        putFile("a", 1);
        // The Document is a temporary, so the page alone holds the document, and resetting it
        // leaves the unsaved width with no handle.
        auto page = std::make_unique<Page>(Document(path("a")), 0);
        page->setWidth(5);
        putFile("a", 2);
        if (!isHeld)
            page.reset();
        if (isFlushed)
            Document::flushProxy();
        Document opened(path("a"));
        // The save puts the opened version on disk: 1 page means the unsaved work won, 2 the
        // replaced file.
        EXPECT_TRUE(opened.save(false));
        return pagesIn("a");
    };
    EXPECT_EQ(shown(true, false), 1);
    EXPECT_EQ(shown(false, false), 2);
    EXPECT_EQ(shown(true, true), 2);
}

TEST_F(DocumentRegistry, AHeldDocumentWithNothingNewNeverOverwritesOrDeletesAnotherFile) {
    putFile("a", 1);
    Document document(path("a"));
    Page page = document.page(0);
    putFile("a", 2);
    // || stops at the first true, so this passes only after the three saves have run and been
    // refused.
    EXPECT_FALSE(document.save(false) || document.save(true) || page.save());
    EXPECT_EQ(pagesIn("a"), 2);
    EXPECT_FALSE(document.move(path("b")));
    EXPECT_EQ(pagesIn("a"), 2);
    fs::remove(folder / "a");
    EXPECT_TRUE(document.save(false)) << "there is nothing to overwrite";
}

TEST_F(DocumentRegistry, TheDocumentsOwnSavesAndNewPermissionsMakeNoOtherFile) {
    Document document = withPages("a");
    PageProbe probe(document.page(0));
    fs::create_symlink("a", folder / "link");
    const std::function<bool()> saves[] = {
        [&] { return document.save(false); },
        [&] { return document.save(true); },
        [&] { return Page(probe.page).save(); },
        [&] { return document.saveAs(path("a"), false); },
        [&] { return document.saveAs(path("link"), false); },
        [&] {
            // Changes the file's mode and link count but neither its bytes nor its modification
            // time, so it must still count as the same file.
            fs::permissions(folder / "a", fs::perms(0600));
            fs::create_hard_link(folder / "a", folder / "backup");
            return true;
        },
    };
    for (const auto& save : saves) {
        EXPECT_TRUE(save());
        // The first look can fall into a save still under way, the second comes after finishSaves.
        for (int look = 0; look < 2; ++look) {
            Document::flushProxy();
            Document(path("a"));
            EXPECT_GT(probe.write(straightStroke({0, 0}, {1, 1})), 0) << &save - saves;
            finishSaves();
        }
    }
}

TEST_F(DocumentRegistry, ASaveUnderWayOverTheOwnFileMakesNoOtherWhateverItIsCalled) {
    Document document = withPages("a");
    EXPECT_TRUE(document.save(false));
    PageProbe probe(document.page(0));
    fs::create_symlink("a", folder / "link");
    DocumentNotes notes;
    document.addListener(&notes);
    EXPECT_TRUE(document.saveAs(path("link"), true));
    while (notes.take().empty())
        Document::flushProxy();
    EXPECT_GT(probe.write(straightStroke({0, 0}, {1, 1})), 0);
}

TEST_F(DocumentRegistry, ASavedPageAndCopiesOfItsDocumentLeaveNothingUnsaved) {
    Document document = withPages("a");
    Page page = document.page(0);
    // Only the first save has this change to write; the other two must not bring the modified
    // state back.
    page.setWidth(5);
    const std::function<bool()> saves[] = {
        [&] { return page.save(); },
        [&] { return document.saveAs(path("copy"), true); },
        [&] { return page.saveToTemp(); },
    };
    for (const auto& save : saves) {
        EXPECT_TRUE(save());
        finishSaves();
        EXPECT_FALSE(document.isModified()) << &save - saves;
    }
    // Nothing is unsaved, so the new file wins even though document and page are still held.
    putFile("a", 2);
    EXPECT_EQ(Document(path("a")).numberOfPages(), 2);
}

TEST_F(DocumentRegistry, AFileWithAnotherInodeOrTimeButTheSameBytesStaysOpen) {
    using Time = fs::file_time_type;
    using TwoSeconds = std::chrono::duration<Time::rep, std::ratio<2>>;
    // A time cut to two seconds is what a FAT file system keeps, and the stroke left unsaved must
    // outlive that. The case an hour off starts with nothing unsaved.
    const struct {
        Time (*timeAfter)(Time saved);
        bool hasUnsavedWork;
    } cases[] = {
        {[](Time saved) { return saved; }, true},
        {[](Time saved) { return Time(std::chrono::floor<TwoSeconds>(saved)); }, true},
        {[](Time saved) { return saved + std::chrono::hours(1); }, false},
    };
    for (const auto& c : cases) {
        Document document = withPages("a");
        PageProbe probe(document.page(0));
        const auto write = [&] { return probe.write(straightStroke({0, 0}, {1, 1})) > 0; };
        const auto replace = [&] {
            const Time saved = fs::last_write_time(folder / "a");
            fs::copy_file(folder / "a", folder / "temp/new");
            fs::last_write_time(folder / "temp/new", c.timeAfter(saved));
            fs::rename(folder / "temp/new", folder / "a");
        };
        EXPECT_TRUE(document.save(false));
        EXPECT_TRUE(!c.hasUnsavedWork || write());
        replace();
        Document(path("a"));  // as a list of notes makes one
        Document::flushProxy();
        EXPECT_TRUE(write()) << &c - cases;
        EXPECT_TRUE(document.save(false));
        replace();
        EXPECT_TRUE(document.move(path("b")));
        EXPECT_EQ(filesIn(), Texts{"b"});
        // Each case saves one stroke after the first replacement, and those with unsaved work had
        // one before it: 2, 2 and 1.
        EXPECT_EQ(loaded("b").page(0).strokeCount(), 1 + c.hasUnsavedWork);
    }
}

TEST_F(DocumentRegistry, APageStaysOpenWhileItsFolderIsAway) {
    fs::create_directory(folder / "card");
    Document document = withPages("card/a");
    PageProbe probe(document.page(0));
    EXPECT_TRUE(document.save(false));
    // Takes a directory outside /dev/shm when the test folder is in it, and one inside otherwise,
    // so the mount point and the folder do not share that file system.
    const fs::path otherDevice = folder.string().starts_with("/dev/shm") ? "/var/tmp" : "/dev/shm";
    const fs::path mountPoint = otherDevice / folder.filename();
    fs::create_directory(mountPoint);
    int strokes = 0;
    for (const bool isMountPointLeft : {false, true}) {
        fs::rename(folder / "card", folder / "drawer");
        // The second round leaves an empty directory under the old name, as unmounting a card
        // does; a path that exists is not enough to save there.
        if (isMountPointLeft)
            fs::create_directory_symlink(mountPoint, folder / "card");
        Document(path("card/a"));
        Document::flushProxy();
        EXPECT_GT(probe.write(straightStroke({0, 0}, {1, 1})), 0) << isMountPointLeft;
        EXPECT_FALSE(document.save(false));
        fs::remove(folder / "card");
        fs::rename(folder / "drawer", folder / "card");
        EXPECT_TRUE(document.save(false));
        // The stroke written while the folder was away reaches the file after its return: 1, then
        // 2.
        EXPECT_EQ(loaded("card/a").page(0).strokeCount(), ++strokes);
    }
    EXPECT_TRUE(fs::remove(mountPoint)) << "nothing was written there";
}

TEST_F(DocumentRegistry, APageStaysOpenWhenItsFolderGoesAwayRightAfterASave) {
    using namespace engineapi;
    fs::create_directory(folder / "card");
    const Document document = withPages("card/a");
    PageProbe probe(document.page(0));
    const auto entry = nivu::DocumentProxy::getEntry(path("card/a"));
    const Object saved(engine, entry->acquireDocument());
    // The save is driven by hand from here to end(true), so the folder can be taken away between
    // the engine's write and the end of the save.
    nivu::DocumentProxy::Save save(entry, path("card/a"));
    const auto ignore = [](Reference, _kxDocumentAsyncCommand, bool, Reference, void*) {};
    EXPECT_TRUE(call<&DocumentInterface::save>(engine, saved.get(), ignore, nullptr));
    // The file has to be written before the folder goes, so that only end meets the missing path.
    nivu::waitForCommands(engine, saved.get());
    fs::rename(folder / "card", folder / "drawer");
    save.end(true);
    fs::rename(folder / "drawer", folder / "card");
    EXPECT_EQ(Document(path("card/a")).numberOfPages(), 1);
    EXPECT_GT(probe.write(straightStroke({0, 0}, {1, 1})), 0);
}

TEST_F(DocumentRegistry, ADocumentThatBeganWhileItsFolderWasAwayNeverOverwritesTheNoteThere) {
    fs::create_directory(folder / "card");
    putFile("card/a", 3);
    fs::rename(folder / "card", folder / "drawer");
    Document document = withPages("card/a"), other = withPages("card/b");
    fs::rename(folder / "drawer", folder / "card");
    // The document began while card/a was out of sight, so it knows nothing of the 3 pages that a
    // save would replace.
    EXPECT_FALSE(document.save(false));
    EXPECT_EQ(pagesIn("card/a"), 3);
    EXPECT_TRUE(document.saveAs(path("card/c"), false) && other.save(false));
}

TEST_F(DocumentRegistry, WhatIsOpenedDuringASaveUnderAnotherNameHasTheNewInk) {
    fs::create_symlink("a", folder / "link");
    int pages = 0;
    for (int round = 0; round < 20; ++round) {
        // Two spellings of the file a; with the choice by round % 3 below, the rounds run through
        // the four pairings of spelling and of earlier or fresh handle.
        const std::string other = round % 2 ? "link" : "./a";
        const Document before(path(other));
        Document saved(path("a"));
        EXPECT_TRUE(saved.addPage() && saved.save(true));
        Document opened = round % 3 ? Document(path(other)) : before;
        // Were opened still without the new page, this save would put the older version back and
        // the count would fall behind.
        opened.save(false);
        EXPECT_EQ(pagesIn("a"), ++pages) << round;
    }
}

TEST_F(DocumentRegistry, WhatIsOpenedDuringASaveUnderItsPathIsTheCopy) {
    Document source = withPages("a", 3), old = withPages("b");
    for (int round = 0; round < 20; ++round) {
        EXPECT_TRUE(source.saveAs(path("b"), true));
        Document opened = round % 2 ? Document(path("b")) : old;
        EXPECT_TRUE(opened.save(round % 3));
        EXPECT_EQ(pagesIn("b"), 3);
        // Leaves b with 2 pages once saved, so the 3 expected in the next round can only come from
        // a new copy.
        opened.removeLastPage();
        opened.save(false);
    }

    DocumentNotes notes;
    notes.afterEach = [&] {
        EXPECT_EQ(Document(path("c")).numberOfPages(), 3);
        EXPECT_EQ(Document(path("./c")).numberOfPages(), 3);
    };
    source.addListener(&notes);
    EXPECT_TRUE(source.saveAs(path("c"), true));
    finishSaves();
    EXPECT_EQ(notes.take(), Texts{"savedAs a 1"});
}

TEST_F(DocumentRegistry, AFlushLeavesWhatIsHeldAndItsFileAsTheyAre) {
    for (const bool isSaved : {false, true}) {
        Document document = withPages("a");
        PageProbe probe(document.page(0));
        EXPECT_TRUE(!isSaved || document.save(false));
        Document::flushProxy();
        EXPECT_GT(probe.write(straightStroke({0, 0}, {1, 1})), 0);
        EXPECT_TRUE(document.save(false));
        EXPECT_EQ(loaded("a").page(0).strokeCount(), 1);
        document.remove();
    }

    putFile("a", 1);
    Document document(path("a"));
    document.addPage();
    putFile("a", 3);  // a backup
    Document::flushProxy();
    // After a flush the unsaved second page no longer outranks the file, so opening the path takes
    // the backup and saving it leaves 3 pages.
    EXPECT_TRUE(Document(path("a")).save(false));
    EXPECT_EQ(pagesIn("a"), 3);
}

TEST_F(DocumentRegistry, TheNameOfARemovedOrMovedDocumentCanBeUsedAgain) {
    const std::function<bool(const String&)> departures[] = {
        [&](const String& name) { return KBVToolkit().deleteDocumentAtPath(name); },
        [&](const String& name) { return KBVToolkit().moveFileFromPathToPath(name, path("b")); },
        [&](const String& name) { return Document(name).move(path("b")); },
    };
    for (const auto& leave : departures) {
        Document old = withPages("a", 2);
        PageProbe probe(old.page(0));
        EXPECT_TRUE(old.save(false) && leave(path("a")));
        // -1 says that the page is closed, although old and probe still hold their handles.
        EXPECT_EQ(probe.write(straightStroke({0, 0}, {1, 1})), -1) << &leave - departures;
        EXPECT_FALSE(old.save(false) || old.addPage() || probe.part().save());
        EXPECT_FALSE(fs::exists(folder / "a"));

        Document again(path("a"));
        EXPECT_EQ(again.numberOfPages(), 0);
        EXPECT_TRUE(again.addPage() && again.save(false));
        EXPECT_EQ(pagesIn("a"), 1);
        again.remove();
    }
    EXPECT_EQ(pagesIn("b"), 2);
}
