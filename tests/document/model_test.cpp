/*
 * Plays random sequences of document operations against a model in memory and stops at the first
 * difference. A step picks a name and an operation, works out from the model whether the call
 * should succeed, makes the call and then updates the model. The model consists of the files on
 * disk, one open document per name that its handles share, the handles themselves, and pages that
 * may outlive their handle. Every eighth step waits for pending saves and compares the folder with
 * the model. The generator is seeded, so the seed and step in a message lead back to a failure.
 */
#include <random>

#include "document/documenttest.h"

using namespace nivu;
namespace fs = std::filesystem;

namespace {

/// Does at random what an application and others do with a few notes, and checks each step against
/// a model of what every file holds and what the handles of every path show. The content of a note
/// is the number that was last written into it; 0 is a note without pages.
class DocumentModel : public DocumentTest {
protected:
    struct File {
        int content = 0;
        int bytes = 0;  ///< a number for all files that hold the same; 0 when there is none
        int time = 0;   ///< of change, which no other file has
    };
    struct Open {
        int content;
        File file;  ///< that it was loaded from or last saved to
        // Tells this opening of the name from a later one. A page kept from number 7 must not
        // write once the name was closed and reopened as number 12.
        int number;
        // A moved or removed document is dead: its handles remain, but writing and saving through
        // them must fail.
        bool hasUnsavedWork = false, isDead = false;
    };
    struct Handle {
        std::string name;
        Document document;
    };
    struct Kept {
        std::string name;
        Page page;
        int open;  ///< the number of its document
    };

    void start(int seed);
    void step();
    void checkFiles();

private:
    // The count must not be zero, so callers test for an empty container first.
    int random(size_t count) { return static_cast<int>(chance() % count); }
    std::string anyName() { return std::string(1, "abcdefgh"[random(8)]); }
    bool isHeld(const std::string& name) const {
        const auto isOfIt = [&](const auto& each) { return each.name == name; };
        return std::ranges::any_of(handles, isOfIt) || std::ranges::any_of(pages, isOfIt);
    }

    /// What the handles of a name show, which load the file where nothing is open.
    Open& shown(const std::string& name) {
        const File& file = files[name];
        // The argument is evaluated even when the name is already open, so numbers get skipped;
        // what matters is that none is given twice.
        return open.try_emplace(name, Open{file.content, file, ++lastNumber}).first->second;
    }

    /// Only an unchanged document can tell a file whose time was touched from another, and then
    /// knows the new time.
    static bool isSameFile(Open& document, const File& file) {
        // This also changes the model. With bytes 5 and time 5 here, a file with bytes 5 and time
        // 9 counts as the same and the 9 is taken over; with unsaved work the 5 stays and the file
        // counts as another.
        const bool isTouched = document.file.bytes == file.bytes && !document.hasUnsavedWork;
        if (isTouched)
            document.file.time = file.time;
        return document.file.time == file.time;
    }
    bool isReplaced(const std::string& name) {
        // A missing file is not a replaced one, so a save may create it again.
        return files[name].bytes && !isSameFile(shown(name), files[name]);
    }

    /// An unchanged document is written as it was, a new one like any other.
    File written(const Open& document, bool isChanged) {
        const int time = ++lastNumber, old = document.file.bytes ? document.file.bytes : newBytes;
        return {document.content, isChanged ? time : old, time};
    }

    /// A new document without pages has no work.
    static void noteChange(Open& document, bool isChanged) {
        document.hasUnsavedWork = isChanged && (document.file.bytes || document.content);
    }

    void openHandle(const std::string& name);
    void write(Handle& handle);
    void write(Kept& kept);
    void save(const std::string& name, const std::function<bool()>& give);
    void saveAs(Handle& handle, const std::string& target, bool asynchronous);
    void move(Handle& handle, const std::string& target);
    void remove(Handle& handle);
    void flush();
    void replaceFromOutside(const std::string& name);

    static inline const std::string mark = "content ";
    // Not 0, which would mean no file, and unequal to the positive numbers that changed files get.
    // New documents written without a change share it and so count as holding the same.
    static constexpr int newBytes = -1;

    static bool setContent(Page page, int content) {
        return page.setMetadataValueForKey(Metadata((mark + std::to_string(content)).c_str()),
                                           "note");
    }
    static int contentOf(const Document& document) {
        Metadata value;
        document.page(0).getMetadataForKey(value, "note");
        return contentIn(value.getStringValue().string());
    }
    // Serves both the metadata of a page and the raw bytes of a file: the number is read from
    // behind the mark up to the first character that is no digit, and text without the mark gives
    // 0.
    static int contentIn(const std::string& text) {
        const size_t found = text.find(mark);
        return found == text.npos ? 0 : std::stoi(text.substr(found + mark.size()));
    }

    std::mt19937 chance;
    std::map<std::string, File> files;
    std::map<std::string, Open> open;
    std::vector<Handle> handles;
    std::vector<Kept> pages;
    int lastNumber = 0;
};

// Handles and pages go first, so that flush finds no name held and forgets every open document
// before the files are removed. lastNumber runs on, which keeps numbers distinct across seeds.
void DocumentModel::start(int seed) {
    chance.seed(seed);
    handles.clear();
    pages.clear();
    flush();
    for (const std::string& name : filesIn())
        fs::remove(folder / name);
    files.clear();
}

void DocumentModel::openHandle(const std::string& name) {
    // Has to be asked before the new handle is added, which would itself hold the name.
    const bool wasHeld = isHeld(name);
    handles.push_back({name, Document(path(name))});
    const Document& document = handles.back().document;
    const int content = contentOf(document);
    const bool isSame = isSameFile(shown(name), files[name]);
    // A copy, because the entry may be erased below.
    const Open before = shown(name);
    // The open document is kept if its file is still the same, or if it was held and has unsaved
    // work. Otherwise the entry goes, and the next call of shown takes the content from the file.
    if (before.isDead || !(isSame || (wasHeld && before.hasUnsavedWork)))
        open.erase(name);
    else if (!wasHeld && content != before.content)
        open.erase(name);  // it had to make room
    EXPECT_EQ(content, shown(name).content);
    finishSaves();  // until then their changes count as unsaved
    noteChange(shown(name), document.isModified());
}

void DocumentModel::write(Handle& handle) {
    Open& document = shown(handle.name);
    if (contentOf(handle.document) == 0) {
        ASSERT_EQ(handle.document.addPage(), !document.isDead);
    }
    const int content = ++lastNumber;
    ASSERT_EQ(setContent(handle.document.page(0), content), !document.isDead);
    if (document.isDead)
        return;
    document.content = content;
    document.hasUnsavedWork = true;
    pages.push_back({handle.name, handle.document.page(0), document.number});
}

void DocumentModel::write(Kept& kept) {
    const auto found = open.find(kept.name);
    // The page can be written only while the very document it came from is open and alive; a later
    // opening of the same name does not count.
    const bool isOpen =
        found != open.end() && found->second.number == kept.open && !found->second.isDead;
    if (!isOpen)
        finishSaves();  // until then it may be open
    const int content = ++lastNumber;
    ASSERT_EQ(setContent(kept.page, content), isOpen);
    if (isOpen) {
        found->second.content = content;
        found->second.hasUnsavedWork = true;
    }
}

void DocumentModel::save(const std::string& name, const std::function<bool()>& give) {
    Open& document = shown(name);
    // Unsaved work is written even over a file that was replaced, while an unchanged document must
    // refuse to overwrite it. This is settled before the call, which changes the file.
    const bool isExpected = !document.isDead && (document.hasUnsavedWork || !isReplaced(name));
    ASSERT_EQ(give(), isExpected);
    if (!isExpected)
        return;
    files[name] = document.file = written(document, true);
    document.hasUnsavedWork = false;
}

void DocumentModel::saveAs(Handle& handle, const std::string& target, bool asynchronous) {
    Open& document = shown(handle.name);
    if (!document.hasUnsavedWork)
        finishSaves();  // until then it may count as changed, and get a new date
    // Has to be asked before the call, since saving to its own path clears the change.
    const bool isChanged = handle.document.isModified();
    ASSERT_EQ(handle.document.saveAs(path(target), asynchronous), !document.isDead);
    if (document.isDead)
        return;
    files[target] = written(document, isChanged);
    // Saving elsewhere leaves this document and its unsaved work as they are. Whatever was open
    // for the target is forgotten, so its handles show the new file.
    if (target != handle.name) {
        open.erase(target);
        return;
    }
    document.file = files[target];
    document.hasUnsavedWork = false;
}

void DocumentModel::move(Handle& handle, const std::string& target) {
    const bool isDead = shown(handle.name).isDead, stays = target == handle.name;
    const bool isExpected =
        !isDead && (stays || (files[handle.name].bytes && !isReplaced(handle.name)));
    ASSERT_EQ(handle.document.move(path(target)), isExpected);
    if (isDead)
        return;
    Open& document = shown(handle.name);
    // A live document is written to the target even when the move is expected to return false
    // because its own file is missing or replaced. In that case the source is left alone and the
    // document lives on, counted as changed if it has a file or content.
    files[target] = written(document, true);
    noteChange(document, !stays);
    if (stays)
        document.file = files[target];
    else
        open.erase(target);
    if (isExpected && !stays) {
        files[handle.name] = {};
        document.isDead = true;
    }
}

void DocumentModel::remove(Handle& handle) {
    // The result tells whether there was a file; the document is dead either way.
    ASSERT_EQ(handle.document.remove(), files[handle.name].bytes != 0);
    shown(handle.name).isDead = true;
    files[handle.name] = {};
}

void DocumentModel::flush() {
    Document::flushProxy();
    std::erase_if(open, [&](const auto& each) {
        const std::string& name = each.first;
        // Looked up again because the predicate gets a const entry, while isSameFile may update
        // the time.
        Open& document = open.at(name);
        return !isHeld(name) || document.isDead || !isSameFile(document, files[name]);
    });
}

void DocumentModel::replaceFromOutside(const std::string& name) {
    finishSaves();
    const std::string source = anyName();
    if (random(3) == 0) {
        fs::remove(folder / name);
        files[name] = {};
    } else if (files[source].bytes) {
        // Copying by way of a temporary file and renaming also works when source and name are the
        // same. The date is moved on by lastNumber milliseconds, so it differs from that of
        // earlier copies.
        fs::copy_file(folder / source, folder / "temp/new");
        files[name] = files[source];
        files[name].time = ++lastNumber;
        fs::last_write_time(folder / "temp/new", fs::file_time_type::clock::now() +
                                                     std::chrono::milliseconds(lastNumber));
        fs::rename(folder / "temp/new", folder / name);
    }
}

void DocumentModel::step() {
    const std::string name = anyName();
    // Of 16 equally likely values, 0 replaces a file, 1 flushes, 2 to 4 open a handle, 5 to 12 use
    // a handle and 13 to 15 a kept page. Without handles, the values from 2 up open one.
    const int what = random(16);
    if (what == 0)
        return replaceFromOutside(name);
    if (what == 1)
        return flush();
    if (what < 5 || handles.empty())
        return openHandle(name);
    Handle& handle = handles[random(handles.size())];
    const bool asynchronous = random(2);
    switch (what) {
        case 5:
        case 6:
            return write(handle);
        case 7:
            return save(handle.name, [&] { return handle.document.save(asynchronous); });
        case 8:
            return saveAs(handle, name, asynchronous);
        case 9:
            return move(handle, name);
        case 10:
            return remove(handle);
        case 11:
            handle.document.closeDocument();
            open.erase(handle.name);
            return;
        case 12:
            // Swapping with the last one makes the removal cheap, but the reference then no longer
            // names the chosen handle and must not be used again.
            std::swap(handle, handles.back());
            return handles.pop_back();
    }
    if (pages.empty())
        return;
    Kept& kept = pages[random(pages.size())];
    if (what == 13) {
        std::swap(kept, pages.back());
        return pages.pop_back();
    }
    write(kept);
    if (what == 14 && open.contains(kept.name) && open.at(kept.name).number == kept.open)
        save(kept.name, [&] { return kept.page.save(); });
}

void DocumentModel::checkFiles() {
    finishSaves();
    for (const auto& [name, file] : files) {
        EXPECT_EQ(fs::exists(folder / name), file.bytes != 0) << name;
        EXPECT_EQ(contentIn(bytesOf(name)), file.content) << name;
    }
}

}  // namespace

TEST_F(DocumentModel, NoNoteIsLostOrReplacedByAStaleOne) {
    for (int seed = 0; seed < 12 && !HasFailure(); ++seed) {
        start(seed);
        // A failed ASSERT leaves just the helper it stands in, so both loops ask for failures
        // themselves. The files are compared after steps 7, 15 and so on up to 119, which is 15
        // times per seed.
        for (int count = 0; count < 120 && !HasFailure(); ++count) {
            SCOPED_TRACE("seed " + std::to_string(seed) + ", step " + std::to_string(count));
            step();
            if (count % 8 == 7)
                checkFiles();
        }
    }
}
