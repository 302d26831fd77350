/*
 * Checks that ink values survive the way into bytes or files and back, and that damaged input is
 * refused without harm to the target. Two hand-typed fields, one for each version of the format,
 * are the fixed references: they are read, written again and compared byte for byte, and in later
 * tests cut, altered and given huge counts. Small templates do the round trips, and a host that
 * counts its calls shows how often its own data is converted. The same transfer call reads or
 * writes, depending on how the archive was made.
 */
#include "utils/archive.h"

#include <cmath>
#include <sstream>

#include "ink/constraintdata.h"
#include "ink/inkdump.h"
#include "ink/shapedata.h"
#include "support/allocations.h"
#include "support/archived.h"
#include "support/collectedlog.h"
#include "support/inkbuilders.h"
#include "support/scratchfile.h"

namespace {

using kx::Archive;
using kx::Candidate;
using kx::InkField;
using kx::InkItem;
using kx::InkRange;
using kx::InkTag;
using kx::IntegerRange;
using kx::ItemRange;
using kx::Segment;
using nivu::Point;
using support::archived;
using support::archiveOver;
using support::bytesOf;

/// Bytes typed in hexadecimal, first byte first. A "#" stands before each count.
struct Typed {
    // Two digits make a byte; the index moves on inside the substr call to skip the second, so
    // spaces may stand only between whole bytes. A # adds no byte but notes the offset of the next
    // one: "#01 #02" gives two bytes and the offsets 0 and 1.
    explicit Typed(std::string_view hex) {
        for (size_t i = 0; i < hex.size(); ++i) {
            if (hex[i] == '#')
                counts.push_back(bytes.size());
            else if (hex[i] != ' ')
                bytes += static_cast<char>(std::stoi(std::string(hex.substr(i++, 2)), nullptr, 16));
        }
    }

    std::string bytes;
    std::vector<size_t> counts;
};

// Written output is compared with these very bytes, so any change to the layout of version 0
// shows. The # marks matter too: RefusesHugeCountsWithoutAllocating overwrites the four bytes
// behind each of them.
const Typed oldField(
    "00000000"                                       // version
    "#01000000 00000000 04000000"                    // one item range, on a new stroke
    "#02000000 0000803F 000000C0 00004040 00008040"  // (1, -2) (3, 4)
    "E803000001000000 28000000"                      // at 2^32 + 1000, for 40 ms
    "0000803F 000000C0 00000040 0000C040 00000000"   // measured; no data of the host
    "#01000000 00000000 01000000"                    // points 0 to 1
    "#02000000"                                      // two candidates
    "0000003F 0000803E 01000000 #00000000 02000000 #01000000 61"
    "0000803E 0000003E 00000000 #00000000 01000000 #02000000 C3A9"
    "01000000 00002041 0000003F 0000A040"  // the second; baseline, skew, midline
    "#01000000 01000000 04000000 #01000000 0000A040 0000C040"  // a pending stroke
    "D007000000000000 00000000 00000000 00000000 00000000 00000000 00000000"
    "0000803F 00000040 00004040 00008040 0000A040 0000C040"              // transform
    "#01000000 03000000 #01000000 00000000 #01000000 01000000 01000000"  // a tag on item 0
    "02000000 00002041 0000A041 00004040 00008040 0000A040 02000000 81000000");

// Carries typed records on items and candidates, which version 0 leaves out, and data of a host,
// so reading it back in full needs a listener.
const Typed drawingField(
    "01000000"
    "#01000000 00000000 06000000 #01000000 0000803F 00000040"  // a line item
    "0100000000000000 00000000 00000000 00000000 00000000 00000000"
    "01000000 #02000000 6869"                    // the host's "hi"
    "01000000 00000000 #02000000 4142 01000000"  // its record, "AB", shown
    "0000803F 00000040 00004040 00008040 00 01"
    "#01000000 00000000 00000000"
    "#03000000"
    "0000803F 0000803F 00000000"  // a shape of one part, which is a dot
    "#01000000 #00000000 #01000000 0000803F 0000803F 00000000 #00000000 16000000 #00000000"
    "01000000 #00000000 00000000 01000000 0000A040 0000C040"
    "00000000 FFFF7F7F FFFF7F7F FFFF7F7F"
    "15000000 #01000000 73 01000000 06000000"
    "0000803F 0000803F 00000000 #00000000 19000000 #00000000 01000000"  // a constraint
    "05000000 0C000000 01000000 0000003F 0000803E 01 00 02000000 0700000000000000 00004040 00008040"
    "0000803F 0000803F 00000000 #00000000 1A000000 #00000000 00000000"  // the default candidate
    "07000000 FFFF7F7F FFFF7F7F FFFF7F7F"                               // no such candidate
    "#01000000 01000000 08000000 #00000000"                             // a mark with its arc
    "0200000000000000 00000000 00000000 00000000 00000000 00000000 00000000"
    "01000000 01000000 #02000000 3930 00000000"
    "0000803F 00000040 0000A040 00008040 0000003F 0000803E 000000C0 01 00"
    "0000803F 0000803F 00000000 00000000 00000000 00000000 #00000000"
    "00000000 00000000 00000000 00000000 00000000 00000000 00000000 04000000");

struct Note : kx::InkItemUserParams {
    explicit Note(std::string text) : text(std::move(text)) {}
    std::string text;
};

// Counts its calls, so that tests can tell how often data was really converted. It knows only
// notes; with other data the cast throws.
struct Host : kx::InkItemUserParamsListener {
    std::vector<char> fromUserParamsToBytes(
        const InkItem&, nivu::SharedPtr<kx::InkItemUserParams> params) override {
        ++stored;
        const std::string& text = dynamic_cast<Note&>(*params).text;
        return {text.begin(), text.end()};
    }
    nivu::SharedPtr<kx::InkItemUserParams> fromBytesToUserParams(
        const InkItem&, const std::vector<char>& bytes) override {
        ++restored;
        return std::make_shared<Note>(std::string(bytes.begin(), bytes.end()));
    }

    int stored = 0;
    int restored = 0;
};

std::string noteOn(const InkItem& item) {
    return item.userParams() ? dynamic_cast<Note&>(*item.userParams()).text : "none";
}

// The listener has to be set before the transfer, which is when it is asked. A failure is reported
// but does not end the test, so a value comes back in any case.
template <class T>
T restored(const std::string& bytes, Host* host = nullptr) {
    Archive archive = archiveOver(bytes);
    archive.userParamsListener = host;
    T value;
    archive.transfer(value);
    EXPECT_FALSE(archive.failed());
    return value;
}

template <class T>
bool isRefused(const std::string& bytes) {
    Archive archive = archiveOver(bytes);
    T value;
    archive.transfer(value);
    return archive.failed();
}

// Takes a copy because transfer works on an object that it may change. Only the failure is looked
// at; the bytes are dropped.
template <class T>
bool canBeWritten(T value) {
    return !(Archive(Archive::currentVersion) & value).failed();
}

template <class Record, class Owner>
const Record& recordOf(const Owner& owner) {
    return dynamic_cast<const Record&>(*owner.typeParams());
}

TEST(Archive, ReadsAndWritesTheBytesOfVersion0) {
    // The target starts with other content, so the test also shows that reading replaces a field
    // instead of adding to it.
    InkField field = support::field("in use");
    Archive archive = archiveOver(oldField.bytes);
    // Asking for the version must not spoil the transfer that follows on the same archive.
    EXPECT_EQ(archive.getVersion(), 0u);
    archive.transfer(field);
    ASSERT_FALSE(archive.failed());
    EXPECT_EQ(archive.getVersion(), 0u);
    EXPECT_EQ(archived(field, 0), oldField.bytes);

    const Segment top = field.topLevelSegment();
    const InkItem stroke = top.items().first();
    EXPECT_EQ(stroke.path(), nivu::Path({{1, -2}, {3, 4}}));
    // This is 2^32 + 1000; a time cut to 32 bits would come back as 1000.
    EXPECT_EQ(stroke.timeStamp().milliseconds(), 4294968296);
    EXPECT_EQ(stroke.duration(), 40u);
    EXPECT_EQ(support::readings(top), (nivu::List<nivu::String>{"a", "é"}));
    EXPECT_EQ(field.selectedLabel(), "é");
    const Candidate first = top.candidates().first();
    EXPECT_EQ(std::tuple(first.resemblanceScore(), first.normalizedRecognitionScore(),
                         first.flags(), first.type()),
              std::tuple(0.5f, 0.25f, 1, Candidate::Char));
    EXPECT_EQ(std::tuple(top.baseline(), top.baselineSkew(), top.midlineShift()),
              std::tuple(10, 0.5f, 5));
    EXPECT_EQ(field.pendingStrokes(), nivu::List<InkItem>{support::stroke({{5, 6}}, 2000)});
    EXPECT_EQ(field.transform(), nivu::Transform(1, 2, 3, 4, 5, 6));
    EXPECT_EQ(field.tagRange(InkTag::Active), InkRange(ItemRange(stroke, IntegerRange(1, 1))));
    // Equality is not enough: the tag has to refer to the stroke that is in the field, not to a
    // second copy of it.
    EXPECT_TRUE(field.tagRange(InkTag::Active).rangeAt(0).item().sharesDataWith(stroke));

    kx::InkLayout layout;
    layout.setGuidelines(10, 20, 2);
    layout.setMidlineShift(3);
    layout.setAscenderShift(4);
    layout.setDescenderShift(5);
    layout.setDefaultDirection(kx::InkLayout::RtoL);
    layout.setModifiers(0x81);
    EXPECT_EQ(field.inkLayout(), layout);
}

TEST(Archive, ReadsAndWritesTheBytesOfVersion1) {
    Host host;
    const InkField field = restored<InkField>(drawingField.bytes, &host);
    EXPECT_EQ(archived(field), drawingField.bytes);

    const InkItem item = field.items().first();
    EXPECT_EQ(noteOn(item), "hi");
    const auto& line = recordOf<kx::LineData>(item);
    EXPECT_EQ(std::tuple(line.label, line.displayValue, line.valid), std::tuple("AB", true, true));
    EXPECT_EQ(std::tuple(line.p1(), line.p2(), line.p1HasArrowHead(), line.p2HasArrowHead()),
              std::tuple(Point(1, 2), Point(3, 4), false, true));

    const nivu::List<Candidate> readings = field.topLevelSegment().candidates();
    ASSERT_EQ(readings.size(), 3);
    // The index is kept as it was read although there are only three candidates; otherwise the
    // bytes written above would differ.
    EXPECT_EQ(field.topLevelSegment().selectedIndex(), 7);
    EXPECT_EQ(readings[0].label(), "s");
    EXPECT_EQ(recordOf<kx::ShapeData>(readings[0]).getShape(), kx::ShapeData::Triangle);
    const auto& dot = recordOf<kx::DotData>(readings[0].segments()[0].selectedCandidate());
    EXPECT_EQ(std::tuple(dot.type(), dot.position(), dot.valid),
              std::tuple(kx::DotData::RecognisedDot, Point(5, 6), true));
    const auto& c = recordOf<kx::ConstraintData>(readings[1]);
    EXPECT_EQ(std::tuple(c.atomicType, c.tangibleType, c.category, c.applicationState),
              std::tuple(c.Angle, c.AngleValue, c.Explicit, c.NotApplied));
    EXPECT_EQ(std::tuple(c.score, c.tolerance, c.partial, c.isNew, c.value, c.measuredValue),
              std::tuple(0.5f, 0.25f, true, false, 3, 4));
    EXPECT_EQ(c.timeStamp.milliseconds(), 7);
    EXPECT_EQ(readings[2].type(), Candidate::Undefined);

    const kx::InkItem pending = field.pendingStrokes().first();
    const auto& arc = recordOf<kx::ArcData>(pending);
    EXPECT_EQ(
        std::tuple(arc.label, arc.displayValue, arc.center(), arc.maxRadius(), arc.minRadius()),
        std::tuple("90", false, Point(1, 2), 5, 4));
    EXPECT_EQ(std::tuple(arc.orientation(), arc.startAngle(), arc.sweepAngle(),
                         arc.firstHasArrowHead(), arc.lastHasArrowHead()),
              std::tuple(0.5f, 0.25f, -2, true, false));

    // Writing as version 0 drops the typed records from items and candidates, and the result must
    // still be readable.
    const InkField plain = restored<InkField>(archived(field, 0));
    EXPECT_FALSE(plain.items().first().typeParams());
    EXPECT_FALSE(plain.topLevelSegment().candidates().first().typeParams());
}

TEST(Archive, TakesAVersionAboveItsOwnForItsOwn) {
    const InkField field = support::field("a");
    // A request for version 5 is written just as version 1, including the number in the bytes.
    std::string bytes = archived(field, 5);
    EXPECT_EQ(bytes, archived(field, 1));
    // Now the bytes claim version 2. getVersion reports that as found, while the field is read by
    // the newest known layout and the text appended behind it is ignored.
    bytes[0] = 2;
    EXPECT_EQ(archiveOver(bytes).getVersion(), 2u);
    EXPECT_EQ(archived(restored<InkField>(bytes + "more")), archived(field));
}

TEST(Archive, LooksAtTheVersionWithoutHarm) {
    // One byte, with the version given from outside. The flag reads the 2 as true and is written
    // again as 1.
    Archive archive = archiveOver("\2", 7);
    EXPECT_EQ(archive.getVersion(), 7u);
    bool flag = false;
    archive.transfer(flag);
    EXPECT_EQ(archived(flag), "\1");
    EXPECT_FALSE(archive.failed());

    // No bytes are left, so the number becomes 0 instead of keeping its 5.
    int number = 5;
    archive.transfer(number);
    EXPECT_EQ(number, 0);
    EXPECT_TRUE(archive.failed());
}

TEST(Archive, KeepsATypeThatWasResolvedBeforeThePartsChanged) {
    Candidate candidate;
    candidate.setLabel("a");
    // This call is part of the setup: it settles the type while the candidate is a single
    // character. Working the type out anew after the next part is appended could give another one.
    ASSERT_EQ(candidate.type(), Candidate::Char);
    candidate.append(Segment::fromLabel("b"));
    EXPECT_EQ(restored<Candidate>(archived(candidate)), candidate);
}

TEST(Archive, AppendsToAListAndKeepsAPathForAnEmptyOne) {
    const InkItem a = support::straightStroke(2), b = support::straightStroke(3);
    nivu::List<InkItem> items = {a};
    nivu::Path path = a.path();
    nivu::List<InkTag> tags;
    // Three cases in one stream: a list that is added to, an empty path that leaves the target's
    // points as they are, and a negative count, which reads as an empty list and not as a failure.
    Archive archive =
        archiveOver(archived(nivu::List<InkItem>{b}) + Typed("00000000 FFFFFFFF").bytes);
    archive.transfer(items, path, tags);
    EXPECT_FALSE(archive.failed());
    EXPECT_EQ(items, (nivu::List<InkItem>{a, b}));
    EXPECT_EQ(path, a.path());
    EXPECT_TRUE(tags.isEmpty());
}

TEST(Archive, SharesItsStreamWithItsCopies) {
    Archive archive(1), copy = archive;
    EXPECT_NE(archive.getBytes(), nullptr);
    int number = 0x01020304;
    copy.transfer(number);
    // The lowest byte comes first, and no version is put in front of a plain number. The copy
    // wrote it, yet the original has it.
    EXPECT_EQ(bytesOf(archive), "\4\3\2\1");
    EXPECT_TRUE(archive == copy);
    EXPECT_FALSE(archive == Archive(1));
    // Unlike the stream, the version belongs to each copy alone, and equality takes it into
    // account.
    copy.setVersion(0);
    EXPECT_FALSE(archive == copy);

    Archive nothing(nullptr, 4, 1);
    EXPECT_TRUE(nothing.isReading());
    EXPECT_EQ(nothing.getBytes(), nullptr);
    // The failure of this temporary copy has to be seen in the original.
    Archive(nothing).transfer(number);
    EXPECT_TRUE(nothing.failed());
}

TEST(Archive, StoresTheStrokesOfManyFieldsOnce) {
    Host host;
    support::Pen pen;
    nivu::List<InkItem> strokes;
    const auto save = [&] {
        Archive archive(Archive::currentVersion);
        int count = 30, index = 12;
        archive.transfer(count);
        for (int i = 0; i < count; ++i) {
            strokes.append(pen.stroke());
            strokes.last().setUserParams(std::make_shared<Note>(std::to_string(i)), &host);
            // The field at step i holds i + 1 strokes, which makes 465 over all steps. Shifting by
            // 0 gives copies that are equal but do not share data, so the archive has to know a
            // stroke by its content if the host is to be asked only 30 times.
            InkField step = InkField::fromItemList(strokes, "a").timeShifted(0);  // equal copies
            archive.transfer(step);
        }
        return archive & index;
    };
    // The archive may be passed by value, as copies share the stream. A stroke that was stored
    // once must come back as shared data in all the fields that contain it.
    const auto restore = [&](Archive archive, Host* listener) {
        archive.userParamsListener = listener;
        int count = 0, index = 0;
        archive.transfer(count);
        std::vector<InkField> steps(count);
        for (InkField& step : steps)
            archive.transfer(step);
        archive.transfer(index);
        EXPECT_EQ(std::tuple(count, index, archive.failed()), std::tuple(30, 12, false));
        for (const InkField& step : steps)
            EXPECT_TRUE(step.items().first().sharesDataWith(steps[0].items().first()));
        EXPECT_EQ(steps.back().items(), strokes);
        return steps.back().items();
    };
    const std::string bytes = bytesOf(save());
    EXPECT_EQ(host.stored, 30);
    EXPECT_EQ(noteOn(restore(archiveOver(bytes), &host)[17]), "17");
    EXPECT_EQ(host.restored, 30);
    // Without a listener the notes are lost, yet the comparison of the strokes in restore still
    // holds, as equality of items does not look at them.
    EXPECT_EQ(noteOn(restore(archiveOver(bytes), nullptr)[17]), "none");
}

TEST(Archive, LeavesOutARecordThatWouldBeReadAsAnother) {
    const InkItem plain = support::straightStroke(2);
    InkItem odd = plain;
    // Neither owner has the type to which its record belongs, so the bytes have to equal those of
    // the same owner without a record.
    odd.setTypeParams(kx::LineData().shared());
    Candidate word;
    word.setLabel("a");
    word.setType(Candidate::Word);
    Candidate oddWord = word;
    oddWord.setTypeParams(kx::ShapeData().shared());

    const support::CollectedLog log;
    EXPECT_EQ(archived(odd), archived(plain));
    EXPECT_EQ(archived(oddWord), archived(word));
    std::string flagged = archived(word);
    // Claims a record for a word, which has none. The zeros added behind make sure that the
    // refusal does not come from running out of bytes.
    flagged[flagged.size() - 4] = 1;
    EXPECT_TRUE(isRefused<Candidate>(flagged + std::string(100, '\0')));
    EXPECT_EQ(log.entries().size(), 3u) << log.text();

    odd.setTypeParams(std::make_shared<nivu::Data>());
    EXPECT_TRUE(restored<InkItem>(archived(odd)).typeParams());
}

TEST(Archive, RefusesBytesThatAreCutAndLeavesTheTarget) {
    const InkField before = support::field("kept");
    for (const Typed* typed : {&oldField, &drawingField}) {
        // Starts with no bytes at all and stops one short of the whole. Shared data, rather than
        // equality, proves that the target was not touched even by the parts that could be read.
        for (size_t length = 0; length < typed->bytes.size(); ++length) {
            InkField field = before;
            Archive archive = archiveOver(typed->bytes.substr(0, length));
            archive.transfer(field);
            ASSERT_TRUE(archive.failed()) << length;
            ASSERT_TRUE(field.sharesDataWith(before)) << length;
        }
    }
}

TEST(Archive, ReadsAListBehindWhatIsThere) {
    nivu::List<nivu::String> list = {"a"};
    archiveOver(archived(nivu::List<nivu::String>{"b", "c"})).transfer(list);
    EXPECT_EQ(list, (nivu::List<nivu::String>{"a", "b", "c"}));
}

TEST(Archive, AsksNoListenerOnceItHasFailed) {
    Host host;
    InkItem item = support::straightStroke(2);
    item.setUserParams(std::make_shared<Note>("note"), &host);
    // Writing this item asks the host once. The read below lacks its last byte and the write goes
    // to a file that cannot be opened, so neither may ask again and the counts stay at 1 and 0.
    const std::string bytes = archived(item, 0);
    Archive archive = archiveOver(bytes.substr(0, bytes.size() - 1), 0);
    archive.userParamsListener = &host;
    archive.transfer(item);
    Archive(false, "/no/such/directory/file").transfer(item);
    EXPECT_EQ(std::tuple(host.stored, host.restored), std::tuple(1, 0));
}

TEST(Archive, GivesAUsableFieldOrNoneWhenAByteIsChanged) {
    const support::CollectedLog quiet;
    Host host;
    InkField text = support::field("a b");
    text.setTag(InkTag(InkTag::Frozen, text.segments().first().inkRange()));
    for (const std::string& sound : {oldField.bytes, drawingField.bytes, archived(text)}) {
        for (size_t place = 0; place < sound.size(); ++place) {
            // Flips the lowest bit, all bits but the top one, the top one alone, and all eight.
            // Depending on the byte, a count or an index thus shifts a little, becomes huge or
            // turns negative.
            for (const int change : {0x01, 0x7F, 0x80, 0xFF}) {
                std::string bytes = sound;
                bytes[place] = static_cast<char>(bytes[place] ^ change);
                Archive archive = archiveOver(bytes);
                archive.userParamsListener = &host;
                InkField field;
                archive.transfer(field);
                // A changed byte may still give a valid field. If it does not, the target has to
                // be left as the default field.
                ASSERT_TRUE(!archive.failed() || field.sharesDataWith(InkField()));
                // The text is dropped; printing and measuring walk through the field and must cope
                // with whatever was accepted. After that it has to survive being rebuilt, written
                // and read again.
                std::ostringstream() << field << field.topLevelSegment().inkRange().boundingRect();
                ASSERT_FALSE(isRefused<InkField>(archived(field.timeShifted(5)))) << place;
            }
        }
    }
}

TEST(Archive, RefusesHugeCountsWithoutAllocating) {
    for (const Typed* typed : {&oldField, &drawingField}) {
        for (const size_t place : typed->counts) {
            // The new count is 2147483647, the largest positive one, as a negative count can pass
            // for an empty list.
            const std::string bytes =
                std::string(typed->bytes).replace(place, 4, "\xFF\xFF\xFF\x7F");
            // Taken after the bytes are built, so that only the attempt to read them is measured.
            const size_t before = support::allocatedBytes();
            EXPECT_TRUE(isRefused<InkField>(bytes)) << place;
            EXPECT_LT(support::allocatedBytes() - before, 20000u) << place;
        }
    }
}

TEST(Archive, RefusesWhatIsNestedTooDeeply) {
    // Each list claims most of the bytes that are left.
    const std::string level = Typed("00000000 00000100 0000803F 0000803F 00000000 00000100").bytes;
    // A level has 24 bytes, so 40000 of them make 960000. Reading must stop before the recursion
    // uses up the stack, and the bound of three times the input rules out reserving room at level
    // after level on the word of the counts.
    std::string bytes;
    for (int i = 0; i < 40000; ++i)
        bytes += level;
    const size_t before = support::allocatedBytes();
    EXPECT_TRUE(isRefused<Segment>(bytes));
    EXPECT_LT(support::allocatedBytes() - before, 3 * bytes.size());

    const auto around = [](const Segment& part) {
        Candidate whole;
        whole.append(part);
        Segment segment;
        segment.append(whole);
        return segment;
    };
    // The empty segment is the first level, so the loop adds one fewer than the limit and ends
    // exactly on it. One more wrapping goes over.
    Segment deepest;
    for (int depth = 1; depth < Archive::maxNestedSegments; ++depth)
        deepest = around(deepest);
    EXPECT_EQ(archived(restored<Segment>(archived(deepest))), archived(deepest));
    EXPECT_FALSE(canBeWritten(around(deepest)));
}

TEST(Archive, RefusesTooManyIntervalsAndNegativeIndexes) {
    const InkItem stroke = support::straightStroke(2);
    const auto rangeOf = [&](size_t count) {
        return ItemRange(stroke, std::vector(count, IntegerRange(0, 1)));
    };
    EXPECT_EQ(restored<ItemRange>(archived(rangeOf(4096))), rangeOf(4096));
    EXPECT_FALSE(canBeWritten(rangeOf(4097)));
    // The writer refuses such a range, so its bytes are put together from the stroke and a bare
    // list of intervals, to which the limit does not apply.
    EXPECT_TRUE(isRefused<ItemRange>(archived(stroke) + archived(rangeOf(4097).ranges())));

    // An item begins with four bytes of index, which are cut off here to put others in their
    // place. A negative index is refused; 9, with no items before it, is accepted and the record
    // behind it is read.
    const std::string record = archived(stroke).substr(4);
    EXPECT_TRUE(isRefused<InkItem>(archived(-1) + record));
    EXPECT_EQ(restored<InkItem>(archived(9) + record), stroke);
}

TEST(Archive, KeepsOneFieldInAFile) {
    const support::ScratchFile file("what was there");
    InkField field = support::field(nivu::String("a long text ").repeated(20));
    Archive writing(false, file.path, 0);
    writing.transfer(field);
    EXPECT_FALSE(writing.failed());
    EXPECT_EQ(writing.getByteCount(), 0);
    // A file archive takes one field. The second transfer fails, but what the first has written
    // stays complete in the file.
    writing.transfer(field);
    EXPECT_TRUE(writing.failed());
    EXPECT_EQ(file.content(), archived(field, 0));

    file.write(archived(field, 0) + archived(field, 0));
    Archive reading(true, file.path);
    EXPECT_EQ(reading.getVersion(), 0u);
    InkField read;
    reading.transfer(read);
    EXPECT_FALSE(reading.failed());
    EXPECT_EQ(read.topLevelSegment(), field.topLevelSegment());
    reading.transfer(read);
    EXPECT_TRUE(reading.failed());
}

TEST(Archive, FailsOnFilesThatCannotBeUsedAndSaysWhyOnce) {
    const support::ScratchFile missing, cut(oldField.bytes.substr(0, 50));
    // The device /dev/full can be opened but takes no data. An empty field fits into the buffer,
    // so the error appears only on closing.
    const struct {
        bool read;
        std::string path, reason;
    } cases[] = {
        {true, missing.path, "cannot open"},       {true, missing.directory, "cannot open"},
        {false, missing.directory, "cannot open"}, {false, "/dev/full", "cannot close"},
        {true, cut.path, "ends too soon"},
    };
    for (const auto& c : cases) {
        const support::CollectedLog log(nivu::Log::Archives);
        InkField field;
        EXPECT_TRUE((Archive(c.read, c.path) & field).failed()) << c.path;
        const std::string text = log.text();
        EXPECT_NE(text.find(c.reason), std::string::npos) << text;
        // The first and the last occurrence are the same place only if the message was logged
        // once.
        EXPECT_EQ(text.find("Archive failed"), text.rfind("Archive failed")) << text;
    }
    // Too much for the buffer, so here the error comes up while writing and not only on closing.
    nivu::String tooLongToBuffer = nivu::String("a").repeated(100000);
    Archive full(false, "/dev/full");
    EXPECT_TRUE((full & tooLongToBuffer).failed());
}

TEST(Archive, TracesItsRecordsWithoutChangingThem) {
    Candidate untyped;
    untyped.setLabel("a");
    // Made before the log is collected, as the reference for a run that traces. The trace names a
    // type that was never set, and this must not find its way into the bytes.
    const std::string bytes = archived(untyped);
    const support::CollectedLog log(nivu::Log::Archives);
    EXPECT_EQ(archived(restored<Candidate>(bytes)), bytes);
    archived(InkField());
    for (const char* line :
         {"---- Started Candidate (de)serialization \"\"",
          "---- Finished Candidate (de)serialization \"a\" of type  Char",
          "\nStarted InkField (de)serialization", "\n-- Finished Transform (de)serialization"})
        EXPECT_NE(log.text().find(line), std::string::npos) << line << log.text();
}

}  // namespace
