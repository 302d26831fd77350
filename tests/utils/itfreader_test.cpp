/*
 * Puts short texts into scratch files, lets ItfReader parse them, and compares the fields,
 * configurations, comments, strokes and errors it hands out with what each text should give.
 * read() covers the way from text to reader, while firstXs() and charactersOf() flatten strokes
 * and characters into strings that a single comparison can check. Where many inputs obey one rule,
 * a table of cases runs through a loop. The later tests turn to faulty lines, unreadable paths,
 * random bytes and memory use.
 */
#include "utils/itfreader.h"

#include <cmath>
#include <random>
#include <sstream>

#include "ink/inkdump.h"
#include "support/allocations.h"
#include "support/collectedlog.h"
#include "support/scratchfile.h"

namespace {

using kx::Candidate;
using kx::InkField;
using kx::InkItem;
using kx::ItfReader;
using namespace std::string_literals;
using Names = nivu::List<nivu::String>;

// The scratch file is a temporary that ends with this statement, so the reader has to take in the
// whole text while it is constructed.
ItfReader read(const std::string& text) {
    return ItfReader(support::ScratchFile(text).path);
}

/// The x of each stroke's first point, as "1 2 ".
std::string firstXs(const nivu::List<InkItem>& strokes) {
    std::ostringstream text;
    for (const InkItem& stroke : strokes)
        text << stroke.path().elementAt(0).x() << ' ';
    return text.str();
}

/// The characters, each with a letter for each of its items: "a:gc b:s".
std::string charactersOf(const InkField& field) {
    std::string text;
    for (const kx::Segment& character : field.segments(Candidate::Char)) {
        text += (text.empty() ? "" : "|") + character.selectedCandidate().label().string() + ":";
        // The item type is an index into these four letters and must stay within 0 to 3; g marks a
        // guide box, c a character box and s a string.
        for (const InkItem& item : character.items())
            text += "fgcs"[item.type()];
    }
    return text;
}

TEST(ItfReader, GivesEachFieldItsLayoutConfigurationAndComment) {
    // Of the lines ahead of the first StartField only the comments survive here: size 9 turns up
    // in no configuration checked below. Keywords are case-sensitive, so "startfield no" opens no
    // field.
    const support::ScratchFile file(
        "#header\r\n  # more\n"
        "SetCharListSize 9\nStartPage\nstartfield no\n"
        "StartField  two words \t\r\n"
        "#one\n#\n#three\n"
        "SetGuideLines 1 1 1 9 9 9\nSetGuideLines 2 10.5 20 3\n"
        "AddResDir /somewhere\nAddResource file\nAddResource fr_FR-ak-cur.res\n"
        "AddWordToLexicon ad hoc\nSetFont any\nSetSpeedQualityCompromise 12abc\n"
        "SetCharListSize 3\nSetWordListSize 4\nSetTextListSize 5\n"
        "StartField\nAddString first\nStartField\nAddString second");
    const ItfReader reader = ItfReader(file.path);
    EXPECT_EQ(reader.errorString(), "No error");
    // One space after the keyword is a separator and the second belongs to the name; whitespace at
    // the end is cut. Equal names are both listed.
    EXPECT_EQ(reader.fields(), (Names{" two words", "", ""}));
    EXPECT_EQ(reader.comment("metadata"), "header\n more");
    EXPECT_EQ(reader.comment(" two words"), "one\n\nthree");
    EXPECT_EQ(reader.field().selectedLabel(), "first");
    EXPECT_EQ(reader.config().candidateListSize(Candidate::Char), 2u);

    kx::InkLayout layout;
    layout.setGuidelines(10.5f, 20, 2);
    layout.setMidlineShift(3);
    EXPECT_EQ(reader.field(" two words").inkLayout(), layout);
    kx::InputMethodConfig config;
    config.addResourceDir("/somewhere");
    // The reader adds the folder of the file itself after the folders that the text names.
    config.addResourceDir(std::filesystem::absolute(file.directory).string());
    config.addResource("file");
    config.addResource("fr_FR-ak-cur.res");
    config.addLexiconEntry("ad hoc");
    config.setSpeedQualityCompromise(12);
    config.setCandidateListSize(Candidate::Char, 3);
    config.setCandidateListSize(Candidate::Word, 4);
    config.setCandidateListSize(Candidate::Sentence, 5);
    EXPECT_TRUE(reader.config(" two words") == config);
    EXPECT_TRUE(reader.config("unknown") == kx::InputMethodConfig());
    EXPECT_TRUE(reader.field("unknown").isEmpty());
}

TEST(ItfReader, MakesAFieldOfWhatPrecedesTheFirstOnlyWithText) {
    EXPECT_EQ(read("").fields(), Names{""});
    EXPECT_EQ(read("#all").comment(), "all");
    // An active box alone does not turn the lines before StartField into a field; a string does.
    EXPECT_EQ(read("AddActiveBox 0 0 1 1\nStartField a").fields(), Names{"a"});
    EXPECT_EQ(read("AddString x\nStartField a").fields(), (Names{"", "a"}));
}

TEST(ItfReader, BuildsTextFromCharactersStringsAndBoxes) {
    const auto box = [](int x, const std::string& label) {
        return "StartInputUnit CHAR\nSetGuideBox " + std::to_string(x) + " 0 9 9\n" +
               (label.empty() ? "" : "AddCharacter " + label + "\n");
    };
    // With "ab" and then "c", the text abc is shared out over two boxes: the first gets a, the
    // last the remaining bc. CR is a name only as the whole value, so CRx stays three letters.
    // Spaces at the end are dropped unless a guide box holds them. Each invalid UTF-8 byte becomes
    // one U+FFFD, three for FF E2 82. A null byte ends the value of its line but not the reading.
    const struct {
        std::string text, characters;
    } cases[] = {
        {"AddCharacter a\nAddCharacter 1 2 3 4 5 0.5", "a:c|5:c"},
        {"AddString  a\nAddString CR\nAddString CRx", " :s|a:s|\n:s|C:s|R:s|x:s"},
        {"AddCharacter ab\nAddCharacter c", "a:c|bc:c"},
        {"AddCharacter a\nAddCharacter SPACE\nAddCharacter b", "a:c| :|b:c"},
        {"AddCharacter a\nAddCharacter SPACE\nAddString SPACE", "a:c"},
        {"AddCharacter REPLACEMENT_CHARACTER", "\uFFFD:c"},
        {box(0, "a") + box(10, "SPACE") + box(20, "b"), "a:gc| :gc|b:gc"},
        {box(0, "a") + box(10, ""), "a:gc|:g"},
        {"AddString a\xFF\xE2\x82z\nAddCharacter \xC3",
         "a:s|\uFFFD:s|\uFFFD:s|\uFFFD:s|z:s|\uFFFD:c"},
        {"AddString a\0b\nAddString c"s, "a:s|c:s"},
    };
    for (const auto& c : cases) {
        const ItfReader reader = read(c.text);
        EXPECT_FALSE(reader.failed()) << c.text;
        EXPECT_EQ(charactersOf(reader.field()), c.characters) << c.text;
        EXPECT_EQ(reader.field().inkLayout().modifiers().has(kx::InkLayout::Iso),
                  c.text.starts_with("Start"));
    }
    EXPECT_EQ(read(cases[0].text).field().items().last().boundingRect(), nivu::Rect(1, 2, 3, 4));
}

TEST(ItfReader, ReadsPointsUpToTheFirstOtherLine) {
    // A stroke takes in points until a line lacks two numbers. Here 7 ends the first stroke, which
    // leaves 8 9 with none to join; an AddStroke without points is dropped; the empty line cuts 3
    // 3 off from 2 2.
    const ItfReader reader = read(
        "AddStroke ignored\n +1 .5 third\n1e3\t0x10\r\n-inf nan\n7\n8 9\n"
        "AddStroke\nAddStroke\n2 2\n\n3 3\nAddStroke\n4 4");
    ASSERT_EQ(firstXs(reader.strokes()), "1 2 4 ");
    const nivu::Path path = reader.strokes().first().path();
    ASSERT_EQ(path.elementCount(), 3);
    EXPECT_EQ(path.elementAt(0), nivu::Point(1, 0.5f));
    EXPECT_EQ(path.elementAt(1), nivu::Point(1000, 16));
    EXPECT_TRUE(std::isinf(path.elementAt(2).x()) && std::isnan(path.elementAt(2).y()));
    EXPECT_EQ(reader.strokes()[1].length(), 1);
}

TEST(ItfReader, TimesStrokesByTheirAttributeLines) {
    const std::string stroke = "AddStroke\n0 0\n1 1\n2 2\n";
    // Without attributes the last stroke comes 1 after the first, or 2 with a character between
    // them. Two stamps give start and end. A single stamp gives the end, 40 after the start, or
    // the start if the header says application=Overwrite. Stamps hold for one stroke, so the next
    // one after 100 to 250 falls on 251. Attributes that are malformed, too large or between ###
    // and ### end become comments.
    const struct {
        std::string header, lines;
        std::int64_t start, end;
        const char* comment = "";
    } cases[] = {
        {"", "", 1, 1},
        {"", "AddCharacter a\n", 2, 2},
        {"", "# timestamps 100 250\n", 100, 250},
        {"", "# timestamps 100 250\n" + stroke, 251, 251},
        {"", "# timestamp 100\n", 60, 100},
        {"#\xFF application=Overwrite\n", "# timestamp 100\n", 100, 140},
        {"", "# timestamps 2600000000 2600000040\n", 2600000000, 2600000040},
        {"", "# timestamp 99999999999999999999\n", 1, 1, " timestamp 99999999999999999999"},
        {"", "#timestamp 100\n# timestamps 1\n# timestamp 1 2\n", 1, 1,
         "timestamp 100\n timestamps 1\n timestamp 1 2"},
        {"", "###\n" + stroke + "# timestamp 7\n### end\n# timestamp 100\n", 60, 100,
         "##\n timestamp 7\n## end"},
    };
    for (const auto& c : cases) {
        const ItfReader reader = read(c.header + "StartField\n" + stroke + c.lines + stroke);
        const nivu::TimeStamp base = reader.strokes().first().timeStamp();
        EXPECT_FALSE(reader.failed()) << c.lines;
        EXPECT_EQ(reader.strokes().last().timeStampAt(0) - base, c.start) << c.lines;
        EXPECT_EQ(reader.strokes().last().timeStamp() - base, c.end) << c.lines;
        EXPECT_EQ(reader.comment(), c.comment);
    }
}

TEST(ItfReader, GivesWidthAndColourToTheNextStrokeWhenBothAreThere) {
    const std::string stroke = "AddStroke\n0 0\n";
    const nivu::List<InkItem> strokes =
        read("# width 3\n" + stroke + "# color 5\n" + stroke + "# color -1\n# width 2\n" + stroke +
             "# color 4294967296\n# width 2\n" + stroke)
            .strokes();
    ASSERT_EQ(strokes.size(), 4);
    // A width does not wait for the colour of a later stroke, so strokes 0 and 1 stay bare.
    // 4294967296 does not fit into 32 bits and leaves stroke 3 without a colour, whereas -1 wraps
    // round to 4294967295.
    EXPECT_FALSE(strokes[0].userParams() || strokes[1].userParams() || strokes[3].userParams());
    const auto& pen = dynamic_cast<kx::InkItemWidthColorUserParams&>(*strokes[2].userParams());
    EXPECT_EQ(std::tuple(pen.width, pen.color), std::tuple(2, 4294967295u));
}

TEST(ItfReader, DealsStrokesOutByActiveBoxesInTheOrderOfTime) {
    std::string text =
        "StartField boxes\nAddActiveBox 10 0 10 10\nAddActiveBox 0 0 10 10\n"
        "StartField none\nAddActiveBox 0 50 1 1\nStartField all\n";
    for (const auto& [x, time] : {std::pair{1, 9}, {10, 5}, {2, 5}, {15, 5}, {30, 0}})
        text += nivu::String::sprintf("# timestamp %d\nAddStroke\n%d 5\n", time, x);
    const ItfReader reader = read(text);
    EXPECT_EQ(firstXs(reader.strokes()), "1 10 2 15 30 ");
    // The stroke at 10 touches both boxes but is handed out once, and 30 lies in neither. Among
    // equal times the last one in comes first: the first box puts in 10 and 15, then the second
    // puts 2 ahead of them, giving 2 15 10.
    EXPECT_EQ(firstXs(reader.field("boxes").pendingStrokes()), "2 15 10 1 ");
    EXPECT_EQ(firstXs(reader.field("none").pendingStrokes()), "");
    EXPECT_EQ(firstXs(reader.field("all").pendingStrokes()), "30 15 2 10 1 ");
}

TEST(ItfReader, LetsTheFirstStrokeOfAFieldStartNow) {
    for (const std::string times : {"9000000 9000040", "100 50"}) {
        const ItfReader reader =
            read("AddCharacter a\n# timestamps " + times + "\nAddStroke\n0 0\n1 1\n");
        // This clock is read after parsing but before field(), so the check below expects times to
        // be fixed when the field is asked for, not when the file is read.
        const nivu::TimeStamp before;
        const nivu::List<InkItem> items = reader.field().items();
        const nivu::TimeStamp start = items.last().timeStampAt(0);
        // stoi stops at the space and yields the first number. With "100 50" the end precedes the
        // start, and the start still counts.
        EXPECT_EQ(start - items.first().timeStamp(), std::stoi(times));
        EXPECT_TRUE(before <= start && start <= nivu::TimeStamp()) << times;
    }
}

TEST(ItfReader, StopsAtAFaultyLineAndKeepsWhatCameBefore) {
    const struct {
        std::string line;
        int code;
        const char* text;
    } cases[] = {
        {"AddString \t ", 3, "line 5: Missing string value"},
        {"AddWordToLexicon", 3, "line 5: Missing string value"},
        {"SetCharListSize", 4, "line 5: Missing integer value"},
        {"SetWordListSize x1", 5, "line 5: Invalid integer value (x1)"},
        {"SetTextListSize 2147483648", 5, "line 5: Invalid integer value (2147483648)"},
        {"AddCharacter 7", 6, "line 5: Missing float value"},
        {"AddCharacter 1 2 3 4", 6, "line 5: Missing float value"},
        {"AddActiveBox x 2 3", 6, "line 5: Missing float value"},
        {"SetGuideLines 1 2 3 x 4", 7, "line 5: Invalid float value (x)"},
        {"StartInputUnit", 8, "line 5: Missing input unit name"},
        {"StartInputUnit char", 9, "line 5: Invalid input unit name (char)"},
        {"AddResource", 10, "line 5: Unknown error"},
        {"AddResDir ", 11, "line 5: Unknown error"},
        {std::string(199, '#') + "AddString", 3, "line 6: Missing string value"},
    };
    for (const auto& c : cases) {
        const ItfReader reader =
            read("StartField a\nAddStroke\n1 1\nStartField b\n" + c.line + "\nStartField c\n");
        EXPECT_EQ(reader.errorCode(), c.code) << c.line;
        EXPECT_EQ(reader.errorString(), c.text);
        EXPECT_EQ(reader.fields(), (Names{"a", "b"}));
        EXPECT_EQ(reader.field("a").pendingStrokes().size(), 1);
    }
}

TEST(ItfReader, TellsWhyAFileCannotBeRead) {
    const support::ScratchFile missing;
    const support::CollectedLog log(nivu::Log::Setup);
    const ItfReader reader(missing.path);
    EXPECT_EQ(reader.errorString(), "Cannot open file (" + nivu::String(missing.path) + ")");
    // Nothing was read, so the line stays 0, and even the unnamed field that an empty file gives
    // is absent.
    EXPECT_EQ(reader.errorLine(), 0);
    EXPECT_TRUE(reader.failed() && reader.fields().isEmpty());
    EXPECT_TRUE(log.text().starts_with("IftReader : ")) << log.text();
    EXPECT_EQ(ItfReader(missing.directory).errorString(), "line 1: Cannot read file");
    EXPECT_TRUE(ItfReader("").failed());
}

TEST(ItfReader, SurvivesWhateverAFileHolds) {
    const std::string sound =
        "# head\nStartField a\nStartInputUnit CHAR\nSetGuideBox 0 0 9 9\nAddCharacter 1 1 7 7 é 1\n"
        "AddActiveBox 0 0 9 9\nStartField b\nSetGuideLines 2 1 2\nAddString x y\nAddCharacter CR\n"
        "# timestamps 1 9\nAddStroke\n1.5 2\n3 4\n";
    std::vector<std::string> texts = {std::string(1 << 20, 'x'), std::string(1000, '\0')};
    // Cuts the sound text after every byte, which also splits keywords, numbers and the bytes of
    // é.
    for (size_t length = 0; length < sound.size(); ++length)
        texts.push_back(sound.substr(0, length));

    const char* const lines[] = {"StartField",
                                 "StartInputUnit CHAR",
                                 "SetGuideBox 0 0 1 1",
                                 "SetGuideBox nan inf -1 1e39",
                                 "AddCharacter SPACE",
                                 "AddCharacter \xE0\x80",
                                 "AddString a  b",
                                 "AddStroke\nnan 1",
                                 "AddStroke\n1 1\n2 2",
                                 "###",
                                 "AddActiveBox 0 0 nan 9",
                                 "# timestamps 9223372036854775807 -9223372036854775808"};
    std::minstd_rand random(1);
    for (int round = 0; round < 150; ++round) {
        std::string noise, shuffled;
        for (int i = 0; i < 300; ++i)
            noise += static_cast<char>(random());
        for (int i = 0; i < 20; ++i)
            shuffled += lines[random() % std::size(lines)] + "\n"s;
        texts.insert(texts.end(), {noise, shuffled});
    }
    const support::ScratchFile file;
    for (const std::string& text : texts) {
        file.write(text);
        const ItfReader reader(file.path);
        ASSERT_FALSE(reader.fields().isEmpty());
        // Printing to a stream that is thrown away makes each field be built and walked through;
        // the check is that nothing breaks on the way.
        for (const nivu::String& name : reader.fields())
            std::ostringstream() << reader.field(name);
    }
}

TEST(ItfReader, HoldsTheStrokesOnceHoweverManyFieldsHaveThem) {
    std::string text;
    for (int i = 0; i < 3000; ++i)
        text += "StartField " + std::to_string(i) + "\nAddStroke\n1 1\n";
    const size_t before = support::allocatedBytes();
    EXPECT_EQ(read(text).field("2999").pendingStrokes().size(), 3000);
    // Each of the 3000 fields has all 3000 strokes, which makes 9 million pairs. The text has
    // 88890 bytes, so the limit of about 17.8 million allows less than two bytes a pair, too few
    // for separate copies.
    EXPECT_LT(support::allocatedBytes() - before, 200 * text.size());
}

}  // namespace
