/*
 * Checks the document file itself: that it brings everything back, outlasts failed and interrupted
 * saves, and is refused when its bytes are wrong. start() runs a helper program on a file in
 * another process, and Records builds file contents by hand with a matching header and checksum.
 * The DocumentFiles fixture fills pages with unusual values, writes bytes to a file and opens them
 * through loaded(), so that they are really read.
 */
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <cmath>

#include "document/documenttest.h"
#include "document/storable/glyph.h"
#include "document/storable/primitives.h"
#include "support/collectedlog.h"

using namespace nivu;
using support::PageProbe;
using support::straightStroke;
namespace fs = std::filesystem;

namespace {

using Output = std::unique_ptr<FILE, int (*)(FILE*)>;

// The exec puts the program in the place of the shell, so closing the stream waits for the program
// and yields its exit status.
Output start(const std::string& job, const String& path, const std::string& environment = "") {
    const std::string command =
        environment + " exec " EMULATOR DOCUMENT_USER " " + job + " '" + path.string() + "'";
    return {popen(command.c_str(), "r"), pclose};
}

std::string allOf(const Output& output) {
    std::string text;
    // An int keeps the byte 0xFF apart from EOF.
    for (int byte; (byte = fgetc(output.get())) != EOF;)
        text += static_cast<char>(byte);
    return text;
}

/// Writes records as a file has them.
struct Records {
    // Each call returns a longer copy, so a common beginning such as emptyObject can be reused.
    // Values go in with the byte order of the machine.
    template <class T>
    Records operator()(T value) const {
        return {bytes + std::string(reinterpret_cast<const char*>(&value), sizeof value)};
    }
    // Chosen over the template, which would store the pointer; writes a 32-bit length and then the
    // characters without the ending zero.
    Records operator()(const char* text) const {
        return {(*this)(uint32_t(strlen(text))).bytes + text};
    }
    Records operator()(const Records& more) const { return {bytes + more.bytes}; }

    /// With a header and the right checksum.
    std::string file() const {
        // The usual reflected CRC-32, bit by bit, over the records without the header.
        uint32_t crc = ~0u;
        for (const unsigned char byte : bytes) {
            crc ^= byte;
            for (int bit = 0; bit < 8; ++bit)
                crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320 : 0);
        }
        return Records{"KELDOC\r\n"}(1u)(uint64_t{bytes.size()})(~crc).bytes + bytes;
    }

    std::string bytes = {};
};

// 8 bytes of text, 4 for the number 1, 8 of length and 4 of checksum, as Records::file() writes
// them.
constexpr size_t headerSize = 24;

class DocumentFiles : public DocumentTest {
protected:
    /// Something of everything on the page.
    static void fill(Page page, float seed) {
        PageProbe probe(page);
        // NaN, negative zero, infinity and a float below the normal range show whether values are
        // kept without being rounded or normalised.
        const Stroke odd(
            new StrokePrivate({seed / 3, NAN, -0.0f}, {1e-42f, INFINITY, 3e38f}, {0.1f, -1, 7}));
        const ArcPrimitive arc(seed, 2, 4, 3, 0.1f, 0.2f, -3);
        const LinePrimitive line(1, seed / 7, true, 3, 4, false);
        std::vector<PageProbe::Written> items = {{&odd, -1, true}, {&arc}, {&line}};
        probe.rewrite(items);
        // rewrite() has put the ids into items, so labelling comes after it; 0xFF is not valid
        // UTF-8 and must be kept as well.
        probe.setLabel(items[2].id, "AB\xff");
        probe.changePen("Default", "fountain;Dash");
        probe.write(Glyph("é1", {1, 2, 3, seed}), probe.write(PointPrimitive(seed, 0.3f)));
        page.setBackgroundColor(Color(0x11223344));
        page.setBackgroundImage(640, 480, nullptr);

        Metadata number(seed / 9.0), text("te\nxt"), list;
        list.setType(Metadata::ArrayType);
        list.setArrayValue({&number, &text});
        page.setMetadataValueForKey(list, "list");
        page.addObject("note", "an application's own");
    }

    /// Whether it loads. Nothing works on one that does not.
    bool loads(const std::string& name) const {
        Document document = loaded(name);
        // A refused file still gives a handle, but changes through it return false, so this call
        // tells the two apart.
        if (document.setReadDate(1))
            return true;
        EXPECT_EQ(document.numberOfPages(), 0);
        EXPECT_FALSE(document.addPage() || document.save(false) ||
                     document.saveAs(path("other"), false));
        return false;
    }

    bool loadsAs(const std::string& bytes) const {
        fs::remove(folder / "tried");
        setBytes("tried", bytes);
        const bool isLoaded = loads("tried");
        EXPECT_EQ(bytesOf("tried"), bytes);
        return isLoaded;
    }

    std::string smallFile() const {
        Document document = withPages("a");
        fill(document.page(0), 1);
        EXPECT_TRUE(document.save(false));
        return bytesOf("a");
    }
};

}  // namespace

TEST_F(DocumentFiles, AnotherProcessFindsEverythingAndGivesNoIdTwice) {
    Document document = withPages("a", 3);
    for (int index = 0; index < 3; ++index)
        fill(document.page(index), index + 1.1f);
    PageProbe probe(document.page(0));
    // The highest id is used and then erased, so the other process has to take its next id from
    // the file and not from the strokes it finds.
    const long erased = probe.write(straightStroke({0, 0}, {1, 1}));
    probe.erase(probe.selectId(erased));
    ASSERT_TRUE(document.save(false));
    EXPECT_EQ(probe.walk().size(), 5u);
    EXPECT_EQ(allOf(start("describe", path("a"))),
              support::describe(document) + "\nnext " + std::to_string(erased + 1));

    // What no operation reads is kept too: a temporary copy gets no new date.
    const std::string saved = bytesOf("a");
    EXPECT_NE(saved.find("an application's own"), std::string::npos);
    EXPECT_TRUE(loaded("a").saveToTemp(false));
    EXPECT_EQ(bytesOf("temp/" + filesIn("temp").at(0)), saved);
}

TEST_F(DocumentFiles, SavesUnderWayAreFinishedWhenTheProcessEnds) {
    // release() leaves the closing to this call, since the deleter would drop the exit status.
    EXPECT_EQ(pclose(start("saveAndLeave", path("a")).release()), 0);
    EXPECT_EQ(loaded("a").numberOfPages(), 5);
}

TEST_F(DocumentFiles, AProcessKilledInASaveLeavesTheOldOrTheNewDocument) {
    Document document = withPages("a");
    PageProbe(document.page(0)).write(straightStroke({0, 0}, {9, 9}, 50000));
    document.save(false);
    KBVToolkit toolkit;
    toolkit.setOriginDirectory(folder.string());
    for (int round = 0; round < 6; ++round) {
        const Output output = start("saveUntilKilled", path("a"));
        int process = 0, saved = 0;
        ASSERT_EQ(fscanf(output.get(), "%d %d", &process, &saved), 2);
        // Until a save has its new file, and then a little longer each round.
        const size_t filesBefore = filesIn().size();
        for (int looks = 0; looks < 2000 && filesIn().size() == filesBefore; ++looks) {
        }
        // This makes 0, 1, 4, 9, 16 and 25 listings, so the kill comes at a later point each
        // round.
        for (int look = 0; look < round * round; ++look)
            filesIn();
        kill(process, SIGKILL);
        // Reads what is left in the pipe, so that saved is the last number reported before the
        // kill.
        while (fscanf(output.get(), "%d", &saved) == 1) {
        }

        const Document found = loaded("a");
        const int strokes = found.page(0).strokeCount();
        // The kill may fall between the end of a save and its report, so one stroke more is right
        // too. The equal width below shows that both come from one save.
        EXPECT_TRUE(strokes == saved || strokes == saved + 1) << strokes << " after " << saved;
        EXPECT_EQ(found.width(), strokes);
        EXPECT_EQ(toolkit.getFilePaths(), List<String>{path("a")});
    }
}

TEST_F(DocumentFiles, AWriteThatFailsAtAnyByteLeavesTheOldFileAndNoOther) {
    const std::string old = smallFile();
    Document document(path("a"));
    DocumentNotes notes;
    document.addListener(&notes);
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // From no byte at all to one byte less than the old file; headerSize stops right behind the
    // header.
    for (const size_t room : {size_t{0}, size_t{1}, headerSize, old.size() / 2, old.size() - 1}) {
        const rlimit tight = {room, usual.rlim_max};
        setrlimit(RLIMIT_FSIZE, &tight);
        const bool saved = document.save(false), moved = document.move(path("b"));
        // The limit holds for the whole process, so it is lifted before the checks, which may
        // write output themselves.
        setrlimit(RLIMIT_FSIZE, &usual);
        EXPECT_FALSE(saved || moved) << room;
        EXPECT_EQ(notes.take(), (Texts{"saved 0", "savedAs a 0", "path a 0"}));
        EXPECT_EQ(filesIn(), Texts{"a"});
        EXPECT_EQ(bytesOf("a"), old);
        EXPECT_TRUE(document.isModified());
    }
}

TEST_F(DocumentFiles, ASaveGoesThroughALinkAndKeepsThePermissions) {
    // The target does not exist at first. The save has to create it and, the second time, renew it
    // without replacing the link.
    fs::create_symlink("real", folder / "link");
    Document document = withPages("link");
    EXPECT_TRUE(document.save(false));
    fs::permissions(folder / "real", fs::perms(0640));
    EXPECT_TRUE(document.addPage() && document.save(false));
    EXPECT_TRUE(fs::is_symlink(folder / "link"));
    EXPECT_EQ(fs::status(folder / "real").permissions(), fs::perms(0640));
    EXPECT_EQ(loaded("real").numberOfPages(), 2);
}

TEST_F(DocumentFiles, ACutOrChangedFileIsRefusedAndLeftAlone) {
    const std::string sound = smallFile();
    EXPECT_TRUE(loadsAs(sound));
    EXPECT_TRUE(loadsAs("")) << "an empty file is a new document";
    EXPECT_FALSE(loadsAs(sound + '\0'));
    for (size_t i = 0; i < sound.size(); ++i) {
        std::string changed = sound;
        // Flips one bit in each byte, the bit moving with i: byte 10 gets bit 2. Cutting to length
        // 0 is left out below, as that is a new document.
        changed[i] ^= 1 << i % 8;
        EXPECT_FALSE(loadsAs(changed)) << i;
        EXPECT_FALSE(i > 0 && loadsAs(sound.substr(0, i))) << i;
    }

    Document damaged(path("tried"));
    setBytes("tried", sound);
    EXPECT_EQ(Document(path("tried")).numberOfPages(), 1) << "the next handle tries again";
    setBytes("damaged", sound.substr(0, 40));
    EXPECT_TRUE(Document(path("damaged")).remove());
}

TEST_F(DocumentFiles, WhatIsNoDocumentIsRefusedWithTheEnginesError) {
    fs::copy_file(ENGINE_RESOURCES "/shape.res", folder / "resource");
    setBytes("text", "hello");
    // Nothing writes to this pipe, so a blocking open for reading would never return.
    mkfifo(path("pipe").c_str(), 0600);
    const struct {
        const char* name;
        int error;
    } cases[] = {{"resource", engineapi::error::invalidObject},
                 {"text", engineapi::error::prematureEndOfData},
                 {"pipe", engineapi::error::ioFailure},
                 {"temp", engineapi::error::ioFailure}};
    for (const auto& c : cases) {
        const support::CollectedLog log(Log::Setup);
        EXPECT_FALSE(loads(c.name));
        EXPECT_NE(log.text().find(strKelantorError(c.error)), std::string::npos) << c.name;
    }
    EXPECT_FALSE(Document().saveAs(path("pipe"), false));
    EXPECT_TRUE(fs::is_fifo(folder / "pipe"));
}

TEST_F(DocumentFiles, HostileRecordsUnderARightChecksumAreRefused) {
    const Records none, emptyObject = none(uint8_t{4})(0u), zero = none(0u);
    const auto tag = [&](int64_t id) { return none(id)("pen")(uint8_t{0}); };
    const auto point = [&](int64_t tagId) {
        return none(3112)(1.0f)(2.0f)(0u)(0u)("mm")(1u)(tagId);
    };
    const auto layer = [&](int64_t tagId) {
        return none("Default")(0u)(1u)(int64_t{1})(tagId)("a")("a");
    };
    // A whole document with one page around the given tags, items and layers; nextId is the id
    // that the next new tag gets.
    const auto page = [&](const Records& tags, int64_t nextId, const Records& items,
                          const Records& layers) {
        return emptyObject(0u)(1u)(emptyObject)(tags)(nextId)(items)(_kxExtent{})(0u)(0u)(layers);
    };
    // One object with depth - 1 arrays inside one another, so nested(64) has 64 levels and still
    // loads, while 65 is refused.
    const auto nested = [&](int depth) {
        Records value = none(uint8_t{4})(1u)("key");
        while (--depth > 0)
            value.bytes += none(uint8_t{5})(1u).bytes;
        return value(uint8_t{0})(0u)(0u);
    };
    const Records oneTag = none(1u)(tag(5)),
                  sound = page(oneTag, 6, none(1u)(point(5)), none(1u)(layer(5)));
    EXPECT_TRUE(loadsAs(sound.file()));
    EXPECT_TRUE(loadsAs(nested(64).file()));
    // Among these are an id given twice, a negative id, a next id that is not above the used id 5,
    // one at the very maximum, items and layers naming tag 4, which does not exist, and two layers
    // for one tag.
    const Records hostile[] = {
        sound(uint8_t{0}),
        nested(65),
        nested(100000),
        none(uint8_t{0})(0u)(0u),  // metadata that is no object
        emptyObject(0u)(0xFFFFFFFFu),
        page(none(2u)(tag(5))(tag(5)), 6, zero, zero),
        page(none(1u)(tag(-1)), 6, zero, zero),
        page(oneTag, 5, zero, zero),
        page(oneTag, INT64_MAX, zero, zero),
        page(oneTag, 6, none(1u)(point(4)), zero),
        page(oneTag, 6, none(1u)(3102)(0x20000000u), zero),
        page(oneTag, 6, zero, none(1u)(layer(4))),
        page(oneTag, 6, zero, none(2u)(layer(5))(layer(5))),
    };
    for (const Records& records : hostile)
        EXPECT_FALSE(loadsAs(records.file())) << &records - hostile;

    ASSERT_TRUE(loadsAs(page(zero, INT64_MAX - 2, zero, zero).file()));
    Document last(path("tried"));
    EXPECT_EQ(PageProbe(last.page(0)).addTag("pen"), INT64_MAX - 2);
    // Giving out another id would move the next one to INT64_MAX, which is refused on loading. The
    // call fails instead, and the saved file still loads.
    EXPECT_EQ(PageProbe(last.page(0)).addTag("pen"), -1);
    EXPECT_TRUE(last.save(false) && loads("tried"));
}

TEST_F(DocumentFiles, WhateverLoadsCanBeDrawnAndErased) {
    const std::string records = smallFile().substr(headerSize);
    for (size_t i = 0; i < records.size(); ++i) {
        Records changed = {records};
        // Even places have their lowest bit flipped, odd ones all eight. file() computes the
        // checksum anew, so the change gets past it to the reader of the records.
        changed.bytes[i] ^= i % 2 ? 0xFF : 1;
        if (!loadsAs(changed.file()))
            continue;
        PageProbe probe(Document(path("./tried")).page(0));
        probe.describe();
        EXPECT_TRUE(probe.erase(probe.selectAll())) << i;
    }
}

TEST_F(DocumentFiles, WithoutAnEngineNothingWorksAndNothingBreaks) {
    const std::string sound = smallFile();
    // The folder lies beside the libraries because a hard link cannot cross file systems; the
    // process id keeps simultaneous runs apart.
    const fs::path alone = fs::path(LIBRARIES) / ("alone-" + std::to_string(getpid()));
    fs::create_directory(alone);
    fs::create_hard_link(LIBRARIES "/libQuentaCore.so", alone / "libQuentaCore.so");
    EXPECT_EQ(allOf(start("tryEverything", path("a"), "LD_LIBRARY_PATH='" + alone.string() + "'")),
              "0");
    fs::remove_all(alone);
    EXPECT_EQ(bytesOf("a"), sound);
}
