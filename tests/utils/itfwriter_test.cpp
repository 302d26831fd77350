/*
 * Checks the output of ItfWriter in two ways: some tests compare the exact text, others pass it to
 * ItfReader and compare what comes back with the ink that went in. The setters only collect
 * content, and each write() puts out all of it, so one writer can be changed and written again.
 * textOf(), layoutOf() and readBack() wrap that cycle, and small builders make the characters,
 * fields and pens. The last tests cover failing files, a foreign locale and names with line
 * breaks.
 */
#include "utils/itfwriter.h"

#include <limits>
#include <locale>

#include "ink/inkdump.h"
#include "support/inkbuilders.h"
#include "support/scratchfile.h"
#include "utils/itfreader.h"

namespace {

using kx::Candidate;
using kx::InkField;
using kx::InkItem;
using kx::ItfReader;
using kx::ItfWriter;
using kx::Segment;
using support::ScratchFile;
using namespace std::string_literals;

const std::string listSizes = "SetCharListSize 2\nSetWordListSize 2\nSetTextListSize 1\n";

std::string textOf(ItfWriter& writer) {
    const ScratchFile file;
    writer.write(file.path);
    EXPECT_FALSE(writer.failed()) << writer.errorString();
    return file.content();
}

/// The lines of a field between its name and its strokes.
std::string layoutOf(const InkField& field) {
    ItfWriter writer;
    writer.setField(field);
    const std::string text = textOf(writer).substr("StartPage\nStartField\n"s.size());
    // The text is cut at the first time stamp, so those must stay enabled for a field with
    // strokes. Without strokes find() gives npos and the whole rest is returned.
    return text.substr(0, text.find("# time"));
}

ItfReader readBack(const InkField& field) {
    ItfWriter writer;
    writer.setField(field);
    return ItfReader(ScratchFile(textOf(writer)).path);
}

Segment character(const nivu::String& label, const kx::InkRange& ink = kx::InkRange()) {
    Candidate reading;
    reading.setLabel(label);
    reading.setType(Candidate::Char);
    Segment segment;
    segment.setInkRange(ink);
    segment.append(reading);
    // Selecting index 0 requires the candidate to be appended first.
    segment.select(0);
    return segment;
}

InkField fieldOf(const nivu::List<Segment>& characters) {
    Candidate word;
    word.setSegments(characters);
    return InkField::fromCandidate(word);
}

InkItem withPen(InkItem stroke, int width, unsigned int color) {
    stroke.setUserParams(std::make_shared<kx::InkItemWidthColorUserParams>(width, color), nullptr);
    return stroke;
}

TEST(ItfWriter, WritesFieldsAndThenAllStrokes) {
    ItfWriter writer;
    EXPECT_EQ(textOf(writer), "StartPage\n");

    InkField first, second;
    InkItem lasting = support::stroke({{0, 10}, {20.26f, 30}}, 1040);
    lasting.setDuration(40);
    first.setPendingStrokes({withPen(lasting, 2, 0xFF0000FF)});
    second.setPendingStrokes({support::stroke({{-1, 2}}, 1500)});
    writer.setComment("one\n two\n", "a b");
    writer.setConfig(kx::InputMethodConfig());
    writer.setField(first, "a b");
    // The name is taken already, so this field adds no second layout: the active box below covers
    // the first field alone. Its stroke is still written, at time 500. In the same way the first
    // comment for a name wins over a later one.
    writer.setField(second, "a b");
    writer.setComment("unused", "a b");
    writer.addStrokes({InkItem::createCharBox({0, 0, 1, 1}),
                       withPen(support::stroke({{3, 4}}, 1200), 0, 0xFF0000FF)});
    // Times count from the start of the first stroke, which is 1040 - 40 = 1000, so 1500 becomes
    // 500 and 1200 becomes 200. The active box leaves 2 on each side of the ink: 20.26 + 4 is
    // written as 24.3. The character box passed to addStrokes() is left out, as it is no stroke.
    EXPECT_EQ(textOf(writer),
              "StartPage\nStartField a b\n#one\n# two\n#\n"
              "StartInputUnit MULTI_LINE_TEXT\nAddActiveBox -2.0 8.0 24.3 24.0\n"
              "StartField\nSetSpeedQualityCompromise 68\n" +
                  listSizes +
                  "# timestamps 0 40\n# color 4278190335\n# width 2\n"
                  "AddStroke\n0.0 10.0\n20.3 30.0\n"
                  "# timestamp 500\nAddStroke\n-1.0 2.0\n"
                  "# timestamp 200\n# color 4278190335\n# width 0\nAddStroke\n3.0 4.0\n");
}

TEST(ItfWriter, LeavesOutTimesWhenToldAndAPenThatAllStrokesShare) {
    ItfWriter writer;
    writer.disableProperty(ItfWriter::TimeStamps);
    writer.addStroke(withPen(support::stroke({{1, 2}}), 2, 9));
    writer.addStroke(withPen(support::stroke({{3, 4}}), 2, 9));
    EXPECT_EQ(textOf(writer), "StartPage\nAddStroke\n1.0 2.0\nAddStroke\n3.0 4.0\n");
}

TEST(ItfWriter, WritesTheResourcesThatAreFound) {
    const ScratchFile place;
    const std::string folder = place.directory + "/é/resources";
    std::filesystem::create_directories(folder + "/en");
    kx::InputMethodConfig config;
    config.setSpeedQualityCompromise(-1);
    // Only "en" was created below the folder, so "missing" must not appear in the output.
    for (const std::string& name : {folder + "/en", "missing"s, folder + "/"})
        config.addResource(name);
    ItfWriter writer;
    writer.setConfig(config);
    const std::string rest = "\nAddResource " + folder + "/\n" + listSizes;
    EXPECT_EQ(textOf(writer), "StartPage\nStartField\nAddResource " + folder + "/en" + rest);
    writer.disableProperty(ItfWriter::FullResourcePaths);
    // The short form keeps the last part of a path. The one that ends in a slash has no such part
    // and stays whole.
    EXPECT_EQ(textOf(writer), "StartPage\nStartField\nAddResource en" + rest);
}

TEST(ItfWriter, LaysOutBoxes) {
    InkField field = InkField::fromItemList(
        {InkItem::createGuideBox({0, 0, 9, 9}), InkItem::createCharBox({1, 2, 3, 4}),
         InkItem::createGuideBox({10, 0, 9, 9}), support::stroke({{12, 2}, {14, 4}})},
        " b");
    kx::InkLayout layout;
    layout.setModifiers(kx::InkLayout::Iso);
    // These guidelines leave no trace in the expected text: in the Iso layout the guide boxes are
    // written instead.
    layout.setGuidelines(5);
    field.setInkLayout(layout);
    EXPECT_EQ(layoutOf(field),
              "StartInputUnit CHAR\nAddActiveBox 0.0 0.0 9.0 9.0\nSetGuideBox 0.0 0.0 9.0 9.0\n"
              "AddCharacter 1.0 2.0 3.0 4.0 SPACE 1.00\n"
              "StartInputUnit CHAR\nAddActiveBox 10.0 0.0 9.0 9.0\nSetGuideBox 10.0 0.0 9.0 9.0\n");
}

TEST(ItfWriter, HoldsWhitespaceBackUntilTypedTextFollows) {
    const Segment typed = character("t", InkItem::createStringHolder(1));
    const Segment written = character("w", support::stroke({{0, 0}, {10, 10}}));
    const Segment blank = character(" "), lineBreak = character("\n");
    // Whitespace before the typed t comes out in full. After it only the line break does, and the
    // handwritten w is represented by the active box alone.
    EXPECT_EQ(layoutOf(fieldOf({blank, lineBreak, typed, blank, written, lineBreak, blank})),
              "StartInputUnit MULTI_LINE_TEXT\n"
              "AddCharacter 0 0 0 0 SPACE 1.0\nAddCharacter 0 0 0 0 CR 1.0\nAddString t\n"
              "AddCharacter 0 0 0 0 CR 1.0\nAddActiveBox -1.0 -1.0 12.0 12.0\n");
}

TEST(ItfWriter, WritesAsManyShiftsOfTheGuidelinesAsItMust) {
    // The shifts are told apart by position, so a midline shift of 0 is spelled out when the other
    // two follow. If just one of ascender and descender is set, as in 0 5 0 and 1 0 3, neither is
    // written.
    const struct {
        float midline, ascender, descender;
        std::string shifts;
    } cases[] = {{0, 0, 0, ""}, {0, 5, 0, ""}, {1, 0, 3, " 1.00"}, {0, 4, 3, " 0.00 4.00 3.00"}};
    for (const auto& c : cases) {
        kx::InkLayout layout;
        layout.setGuidelines(10, 20, 2);
        layout.setMidlineShift(c.midline);
        layout.setAscenderShift(c.ascender);
        layout.setDescenderShift(c.descender);
        InkField field;
        field.setInkLayout(layout);
        EXPECT_EQ(layoutOf(field),
                  "StartInputUnit MULTI_LINE_TEXT\nAddActiveBox 0.0 0.0 0.0 0.0\n"
                  "SetGuideLines 2 10.00 20.00" +
                      c.shifts + "\n");
    }
}

TEST(ItfWriter, WritesEveryLabelSoThatTheStrokesAfterItAreRead) {
    const std::string unknown = "\uFFFD";
    // The reader takes at most 199 bytes as a line, and "AddString " uses 10, which leaves 189 for
    // a label. A label cut to nothing but 189 spaces would count as missing, so U+FFFD replaces
    // it, as it does where a line break would start a new line. In a character box a label of
    // several characters is replaced too.
    const struct {
        std::string label, asString, asCharacter;
    } cases[] = {
        {"5", "5", "5"},
        {" ", " ", " "},
        {"\n", "\n", "\n"},
        {unknown, unknown, unknown},
        {"\t", " ", " "},
        {" \r\n", " ", " "},
        {"", unknown, unknown},
        {"\0a"s, unknown, unknown},
        {"a b", "a b", unknown},
        {"a\nAddResource", unknown, unknown},
        {std::string(300, 'a'), std::string(189, 'a'), unknown},
        {std::string(189, ' ') + "a", unknown, unknown},
    };
    const float huge = -std::numeric_limits<float>::max();
    for (const auto& c : cases) {
        for (const InkItem& item :
             {InkItem::createStringHolder(1), InkItem::createCharBox({1, 1, 5, 5})}) {
            InkField field =
                fieldOf({character(c.label, item), character("z", InkItem::createStringHolder(1))});
            field.setPendingStrokes({support::straightStroke(3)});
            const ItfReader reader = readBack(field);
            EXPECT_FALSE(reader.failed()) << c.label;
            EXPECT_EQ(reader.field().selectedLabel().string(),
                      (item.is(InkItem::CharBox) ? c.asCharacter : c.asString) + "z");
            EXPECT_EQ(reader.field().pendingStrokes().size(), 1) << c.label;
        }
        // Coordinates of this size have 39 digits each, so four of them leave little room for the
        // label within one line.
        const InkItem farOff = InkItem::createCharBox({huge, huge, -huge, -huge});
        EXPECT_FALSE(readBack(fieldOf({character(c.label, farOff)})).failed()) << c.label;
    }
}

TEST(ItfWriter, GivesAFieldAnActiveBoxThatHoldsItsStrokes) {
    // Rounding to one decimal can move an edge of the box past the ink, and a flat line or single
    // point has no extent to spare. Strokes with NAN or INFINITY must not spoil the box for the
    // others.
    const nivu::List<InkItem> cases[] = {
        {support::drawn({{0, 10.3f}, {18, 10.3f}})},
        {support::stroke({{5.55f, 7.25f}})},
        {support::stroke({{0, 0}})},
        {support::stroke({{0, 0}}), support::stroke({{50, 50}, {60, 60}})},
        {support::drawn({{0, 10000.6f}, {8000, 10000.6f}})},
        {support::stroke({{NAN, 1}, {2, 3}}), support::stroke({{50, 50}, {60, 60}})},
        {support::stroke({{1, 1}, {2, INFINITY}}), support::stroke({{50, 50}, {60, 60}})},
    };
    for (const nivu::List<InkItem>& strokes : cases) {
        InkField field;
        field.setPendingStrokes(strokes);
        EXPECT_EQ(readBack(field).field().pendingStrokes().size(), strokes.size())
            << layoutOf(field);
    }
}

TEST(ItfWriter, KeepsAMonthBetweenTwoStrokes) {
    // This is 2678400000 milliseconds, more than a signed 32-bit number holds; LL keeps the
    // product in 64 bits.
    constexpr long long month = 31LL * 24 * 3600 * 1000;
    InkField field;
    field.setPendingStrokes({support::straightStroke(2, 0), support::straightStroke(3, month)});
    const nivu::List<InkItem> strokes = readBack(field).field().pendingStrokes();
    ASSERT_EQ(strokes.size(), 2);
    EXPECT_EQ(strokes[1].timeStamp() - strokes[0].timeStamp(), month);
}

TEST(ItfWriter, TellsWhatFailedAndStartsAfreshTheNextTime) {
    const ScratchFile file;
    ItfWriter writer;
    writer.addStroke(support::stroke({{1, 2}}));
    const std::string sound = textOf(writer);

    writer.write(file.directory);
    EXPECT_EQ(writer.errorCode(), ItfWriter::CannotCreateFile);
    EXPECT_EQ(writer.errorString().string(), "Cannot create file (" + file.directory + ")");
    writer.write("/dev/full");
    // /dev/full can be opened but refuses data. This short text stays buffered until its four
    // lines are done, while the long stroke below meets the error midway.
    EXPECT_EQ(writer.errorString(), "line 4: Cannot write file");
    EXPECT_EQ(textOf(writer), sound);

    writer.addStroke(support::straightStroke(100000));
    writer.write("/dev/full");
    EXPECT_EQ(writer.errorCode(), ItfWriter::CannotWriteFile);
    EXPECT_LT(writer.errorLine(), 100000);
}

TEST(ItfWriter, IsReadBackUnderALocaleWithADecimalComma) {
    struct Comma : std::numpunct<char> {
        char do_decimal_point() const override { return ','; }
        char do_thousands_sep() const override { return '.'; }
        std::string do_grouping() const override { return "\3"; }
    };
    InkField field;
    field.setPendingStrokes({support::stroke({{1234.5f, 2}, {3, 4.5f}})});
    const std::locale before = std::locale::global(std::locale(std::locale::classic(), new Comma));
    const ItfReader reader = readBack(field);
    // The old locale returns before the assertion, which would otherwise leave the test early with
    // the comma still in force.
    std::locale::global(before);
    ASSERT_EQ(reader.strokes().size(), 1);
    EXPECT_EQ(reader.strokes()[0].boundingRect(), field.pendingStrokes()[0].boundingRect());
}

TEST(ItfWriter, RefusesANameOrPathThatWouldAddLines) {
    const ScratchFile file;
    ItfWriter named;
    // Written as it is, this name would put an AddResource line of its own into the file. The
    // writer stops before that line, so only StartPage is left.
    named.setComment("", "a\nAddResource secret");
    named.write(file.path);
    EXPECT_EQ(named.errorString(), "line 2: Cannot write file");
    EXPECT_EQ(file.content(), "StartPage\n");

    // The folder has to exist, because a resource that is not found is skipped and its name would
    // never be tested.
    std::filesystem::create_directory(file.directory + "/a\rb");
    kx::InputMethodConfig config;
    config.addResource(file.directory + "/a\rb");
    ItfWriter configured;
    configured.setConfig(config);
    configured.write(file.path);
    EXPECT_EQ(configured.errorString(), "line 3: Cannot write file");
}

}  // namespace
