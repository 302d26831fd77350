/*
 * Checks how a cursive recogniser picks the part of a field that an engine has to read and how it
 * puts the reading back. Functions take the place of the engine, so a case decides itself what is
 * answered and can look at what was asked. Fields are made from text, and results are compared as
 * text and by their ink. The path under test runs from filterOutOfContext through the reader to
 * merge, which weighs the given field against the one that was read; several tests call merge
 * directly to fix both sides.
 */
#include <gtest/gtest.h>

#include "im/cursive/cursiverecognizer.h"
#include "ink/inkdump.h"
#include "support/inkbuilders.h"
#include "support/scriptedinputmethod.h"

using kx::InkField;
using kx::InkRange;
using kx::InkTag;
using kx::Segment;

namespace {

// The label of ink that has no reading yet. The helper text() turns it back into "?", so tables
// can use "?" both for input and for expected output.
const nivu::String unread(nivu::Char::replacementChar);

// Does nothing with what it is told. One instance of static lifetime serves every recogniser here,
// so the pointer handed to their constructors stays valid for as long as they live.
class NoListener : public kx::InputMethodRecognizerListener {
public:
    void recognizerConfigured(kx::InputMethodRecognizer*, kx::InputMethod::Error,
                              const nivu::String&) override {}
    void recognizerProgress(int, int) override {}
    void recognizerResult(const InkField&) override {}
} noListener;

/// Stands in for the engine: gives what the function makes of a field.
class Reader : public support::ScriptedRecognizer {
public:
    using Read = std::function<InkField(const InkField&)>;

    explicit Reader(Read read) : ScriptedRecognizer(script), read(std::move(read)) {}
    // Answers at once and from the function alone; the script handed to the base plays no part in
    // this answer.
    InkField recognize(const InkField& field) override { return read(field); }

private:
    support::Script script;
    Read read;
};

// The lone-character reading stays off unless a test asks for it, so that the other tests see the
// result of a single reading.
kx::InputMethodConfig configFor(const char* locale, bool autoIso = false) {
    kx::InputMethodConfig config;
    config.setLocale(locale);
    config.setAutoIso(autoIso);
    return config;
}

/// Holds what must be there before the recogniser.
struct Settings {
    // Bases are built in the order of their declaration, so this copy of the configuration exists
    // when CursiveRecognizer receives its address. As a member of Recognizer it would be built
    // after that base.
    kx::InputMethodConfig settings;
};

/// A cursive recogniser with readers in place of the engine's recognisers.
class Recognizer : Settings, public kx::CursiveRecognizer {
public:
    explicit Recognizer(const kx::InputMethodConfig& config, Reader::Read read = nullptr,
                        Reader::Read readAlone = nullptr)
        : Settings{config}, CursiveRecognizer("test", &settings, &noListener) {
        // Done after the base has been built, so these readers have the last word. Without a
        // function the engine is null, which is a case of its own: recognize() then has to give an
        // empty field.
        engineRecognizer = read ? std::make_unique<Reader>(read) : nullptr;
        autoIsoRecognizer.reset(readAlone ? new Reader(readAlone) : nullptr);
    }
};

/// The words of a field with their ink, which reads as it is written. "?" is ink that is new.
InkField written(const char* text, const char* outOfContext = "") {
    InkField field = support::field(text);
    nivu::List<Segment> words = field.segments();
    InkRange tagged;
    for (Segment& word : words) {
        const nivu::String label = word.selectedCandidate().label();
        // The names are searched as one text, so "ab ef" tags both words and "zz" tags nothing
        // when the field has no such word.
        if (nivu::String(outOfContext).contains(label))
            tagged.append(word.inkRange());
        if (label != "?")
            continue;
        // The segment that replaces the word is made from a label and brings no ink of its own, so
        // the ink is kept here and given back before the segment is lifted to a word.
        const InkRange ink = word.inkRange();
        word = Segment::fromLabel(unread);
        word.setInkRange(ink);
        word = word.promoted();
    }
    field = field.withWords(words);
    field.setTag(InkTag(InkTag::OutOfContext, tagged));
    return field;
}

// How much the ink tells about a bracket: strokes show its shape, a box only its place, and a
// string holder is made without either.
enum Kind { Drawn, Boxed, Typed };

/// One word of each kind of ink 50 apart, from right to left or from left to right.
InkField line(std::initializer_list<const char*> labels, Kind kind, bool rightToLeft,
              support::Pen& pen) {
    nivu::List<Segment> words;
    // Four labels from right to left start at 200 and go on at 150, 100 and 50; three from left to
    // right stand at 50, 100 and 150.
    pen.x = rightToLeft ? 50.0F * static_cast<float>(labels.size()) : 50;
    for (const char* label : labels) {
        const nivu::Point at(pen.x, pen.baseline);
        // The box is made for each kind, even if it is replaced below, so the time moves on by 100
        // for each label whatever the kind.
        InkRange ink(kx::InkItem::createCharBox(nivu::Rect(at.x(), at.y() - 10, 8, 10),
                                                nivu::TimeStamp(pen.time += 100)));
        if (kind == Typed)
            ink = InkRange(kx::InkItem::createStringHolder(1));
        if (kind == Drawn) {
            // The middle point stays at x and the ends move aside. At x = 100 a "(" runs 105, 100,
            // 105 with its tip to the left; any other label runs 95, 100, 95 with its tip to the
            // right.
            const float side = nivu::String(label) == "(" ? 5 : -5;
            ink = InkRange(support::stroke(
                {{at.x() + side, at.y() - 10}, {at.x(), at.y() - 5}, {at.x() + side, at.y()}},
                pen.time));
        }
        Segment character = Segment::fromLabel(label);
        character.setInkRange(ink);
        character.setBaseline(pen.baseline);
        words.append(character.promoted());
        pen.x += rightToLeft ? -50 : 50;
    }
    // The caller's pen moves down, so the next call writes a line of its own below this one.
    pen.baseline += 50;
    return InkField::fromWordSegmentList(words);
}

nivu::String text(const InkField& field) {
    return field.selectedLabel().replace(unread, "?");
}

}  // namespace

TEST(CursiveRecognizer, SendsOnlyTheContextOfNewInkToTheEngine) {
    // The bars in the expected text divide what comes before the context, the context itself and
    // what comes after. A tagged word between the context and the new ink, as "ef" in "ab cd ef
    // ?", moves behind the context, and a line break beside a word that is left out stays out with
    // it.
    const struct {
        const char* text;
        const char* outOfContext;
        const char* expected;
    } cases[] = {
        {"ab cd ?", "", "|ab cd ?|"},
        {"ab cd ?", "ab", "ab |cd ?|"},
        {"ab\ncd ?\nef", "ab ef", "ab\n|cd ?|\nef"},
        {"ab\n cd ?", "ab", "ab\n| cd ?|"},
        {"ab cd ef ?", "ef", "|ab cd ?| ef"},
        {"ab ? cd ? ef", "ef", "|ab ? cd ?| ef"},
        {"ab\n?\ncd", "ab cd", "ab\n|?|\ncd"},
        {"ab ?\n", "zz", "|ab ?\n|"},
        {"\n ab ?", "zz", "|\n ab ?|"},
        {"ab cd", "ab cd", "ab cd||"},
    };
    const Recognizer recognizer(configFor("en_US"));
    for (const auto& c : cases) {
        const InkField field = written(c.text, c.outOfContext);
        InkField before, after;
        const InkField context = recognizer.filterOutOfContext(field, before, after);
        EXPECT_EQ(text(before) + "|" + text(context) + "|" + text(after), c.expected) << c.text;
        // Text alone would not show ink that was lost or that went into two of the parts, so the
        // strokes of the three parts must add up to those of the field.
        EXPECT_EQ(before.topLevelSegment().strokeCount() + context.topLevelSegment().strokeCount() +
                      after.topLevelSegment().strokeCount(),
                  field.topLevelSegment().strokeCount());
    }
}

TEST(CursiveRecognizer, JoinsTheReadingWithTheRestOfTheText) {
    const InkField field = written("ab\ncd ?\nef", "ab ef");
    // The reader looks at its argument and hands it back unchanged. "ab" and "ef" are missing
    // there, so finding them in the result proves that recognize() has put them back around the
    // reading.
    Recognizer reading(configFor("en_US"), [](const InkField& context) {
        EXPECT_EQ(text(context), "cd ?");
        return context;
    });
    EXPECT_EQ(text(reading.recognize(field)), "ab\ncd ?\nef");
    // An empty answer has to empty the whole result. Joining it with the words left out would give
    // a text that lacks the new ink.
    Recognizer cancelled(configFor("en_US"), [](const InkField&) { return InkField(); });
    EXPECT_TRUE(cancelled.recognize(field).isEmpty());
    EXPECT_TRUE(Recognizer(configFor("en_US")).recognize(field).isEmpty());
}

TEST(CursiveRecognizer, ReadsALoneNewCharacterAgainByItself) {
    support::Pen pen;
    // A character with a box instead of strokes, from y = 90 down to 100. Next to these, a
    // character of the pen is the new one.
    const auto boxed = [&](const char* label) {
        Segment character = Segment::fromLabel(label);
        character.setInkRange(kx::InkItem::createCharBox(nivu::Rect(pen.x, 90, 8, 10)));
        pen.x += 10;
        return character;
    };
    const auto wordOf = [](std::initializer_list<Segment> characters) {
        kx::Candidate reading;
        for (const Segment& character : characters)
            reading.append(character);
        return Segment::fromCandidate(reading);
    };
    // A second reading counts only for one new character among others. "a0b" has one, so "0"
    // becomes "O"; "00" has two, and the last "0" is a whole word, so both keep their first
    // reading. Without an answer "a0" stays too.
    const struct {
        const char* what;
        InkField read;
        bool hasAnswer;
        const char* expected;
    } cases[] = {
        {"one", InkField::fromSegment(wordOf({boxed("a"), pen.character("0"), boxed("b")})), true,
         "aOb"},
        {"no answer", InkField::fromSegment(wordOf({boxed("a"), pen.character("0")})), false, "a0"},
        {"two", InkField::fromSegment(wordOf({pen.character("0"), pen.character("0")})), true,
         "00"},
        {"a word", InkField::fromSegment(wordOf({pen.character("0")})), true, "0"},
    };
    for (const auto& c : cases) {
        const Recognizer recognizer(configFor("en_US", true), nullptr, [&](const InkField& field) {
            // The lone character still needs the lines of its word, as its height says little by
            // itself: the baseline at 100 and 10 up from there, just where the boxes stand.
            EXPECT_EQ(field.inkLayout().guidelinePos(), 100);
            EXPECT_EQ(field.inkLayout().midlineShift(), 10);
            Segment character = Segment::fromLabel("O");
            // The answer carries the ink it was asked about, so merging it may change the label
            // but not the ink, which is compared at the end.
            character.setInkRange(field.topLevelSegment().inkRange());
            return c.hasAnswer ? InkField::fromSegment(character) : InkField();
        });
        const InkField merged = recognizer.merge(InkField(), c.read);
        EXPECT_EQ(merged.selectedLabel(), c.expected) << c.what;
        EXPECT_EQ(merged.topLevelSegment().inkRange(), c.read.topLevelSegment().inkRange());
    }
}

TEST(CursiveRecognizer, BracketsReadAsTheyWereDrawn) {
    const auto drawn = [](const char* label, std::initializer_list<nivu::Point> corners) {
        Segment character = Segment::fromLabel(label);
        character.setInkRange(InkRange(support::drawn(corners)));
        return character.promoted();
    };
    // The points bend to the left and open to the right, and those of the closing bracket below do
    // the reverse.
    const std::initializer_list<nivu::Point> opening = {{5, 0}, {0, 5}, {0, 15}, {4, 20}};
    const std::initializer_list<nivu::Point> closing = {{0, 0}, {5, 5}, {5, 15}, {1, 20}};
    // The label is what was read, the points are what was drawn. The drawn shape wins for a single
    // bracket, so ")" on an opening shape becomes "("; "(a)" has several characters and "c" is no
    // bracket, so their shape is not asked.
    const struct {
        Segment word;
        const char* expected;
    } cases[] = {
        {drawn("(", opening), "("}, {drawn(")", opening), "("},     {drawn("[", closing), "]"},
        {drawn("}", closing), "}"}, {drawn("(a)", closing), "(a)"}, {drawn("c", opening), "c"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Recognizer::fixStrokeRightToLeftBrackets(c.word).selectedCandidate().label(),
                  c.expected);
}

TEST(CursiveRecognizer, TellsTheDirectionOfEachWord) {
    // The two names say where the writing goes: text from right to left goes left.
    constexpr auto left = bidi::UnicodeDatabase::RightToLeft;
    constexpr auto right = bidi::UnicodeDatabase::LeftToRight;
    // Blanks are words here and have an entry too, so "ab ( cd" gives five. The number goes right
    // inside Hebrew, while the blanks around it go left. Between a Latin and a Hebrew word the
    // blank takes the direction of the Latin line.
    const struct {
        const char* text;
        nivu::List<kx::CursiveRecognizer::RunType> expected;
    } cases[] = {
        {"", {}},
        {"ab ( cd", {right, right, right, right, right}},
        {"אב 12 (", {left, left, right, left, left}},
        {"ab אב גד cd", {right, right, left, left, left, right, right}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Recognizer::listWordsRunDirections(support::field(c.text).segments()), c.expected)
            << c.text;
}

TEST(CursiveMerge, SettledInkKeepsItsReading) {
    // Both texts have the same number of characters in each word, so the ink of one stands for
    // that of the other. A frozen word is kept if it is frozen as a whole: with only "a" frozen,
    // "ab" becomes "xy". Alien ink is kept by the character, so "ab★" read as "xyz" gives "xy★". A
    // circled character needs no tag at all.
    const struct {
        const char* what;
        const char* given;
        const char* tagged;  ///< the characters whose ink has the tag
        InkTag::Name tag;
        const char* read;
        const char* expected;
    } cases[] = {
        {"new ink", "ab cd", "", InkTag::Frozen, "xy zw", "xy zw"},
        {"a frozen word", "ab cd", "ab", InkTag::Frozen, "xy zw", "ab zw"},
        {"half a frozen word", "ab cd", "a", InkTag::Frozen, "xy zw", "xy zw"},
        {"an alien word", "ab cd", "cd", InkTag::Alien, "xy zw", "xy cd"},
        {"an alien end of a word", "ab★ cd", "★", InkTag::Alien, "xyz zw", "xy★ zw"},
        {"an alien beginning", "ab\n★d", "★", InkTag::Alien, "xy\nzw", "xy\n★w"},
        {"a circled character", "①b cd", "", InkTag::Frozen, "0y zw", "①y zw"},
        {"an alien word out of context", "ab cd", "cd", InkTag::OutOfContext, "xy zw", "xy zw"},
    };
    const Recognizer recognizer(configFor("en_US"));
    for (const auto& c : cases) {
        InkField given = support::field(c.given);
        InkRange tagged;
        // The tag goes on single characters, since some cases mark just a part of a word.
        for (const Segment& character : given.segments(kx::Candidate::Char))
            if (nivu::String(c.tagged).contains(character.selectedCandidate().label()))
                tagged.append(character.inkRange());
        given.setTag(InkTag(c.tag, tagged));
        const InkField merged = recognizer.merge(given, support::field(c.read));
        EXPECT_EQ(merged.selectedLabel(), c.expected) << c.what;
        EXPECT_EQ(merged.topLevelSegment().inkRange(), given.topLevelSegment().inkRange());
        EXPECT_EQ(merged.tagRange(c.tag), tagged) << c.what;
    }
}

TEST(CursiveMerge, ABlankOfTheEngineCutsNoAlienWord) {
    InkField given = support::field("abc");
    given.setTag(InkTag(InkTag::Alien, given.topLevelSegment().inkRange()));
    const Segment word = given.segments().first();
    Segment beginning, end;
    word.split(word.selectedCandidate().segments().first().inkRange(), beginning, end);
    const InkField read = given.withWords({beginning, Segment::fromLabel(" ").promoted(), end});
    // Makes sure that the reading does cut the word, or the check below would pass without testing
    // anything.
    EXPECT_EQ(read.selectedLabel(), "a bc");
    EXPECT_EQ(Recognizer(configFor("en_US")).merge(given, read).selectedLabel(), "abc");
}

TEST(CursiveMerge, TakesFromTheGivenFieldWhatTheEngineDoesNotKnow) {
    const Recognizer recognizer(configFor("en_US"));
    InkField given = support::field("ab cd");
    nivu::List<Segment> words = given.segments();
    // The first word has no baseline, and merge has to fill in 100, where the layout that was read
    // has its first line.
    words.first().setBaseline(Segment::baselineUndefined);
    given = given.withWords(words);
    // With all ink frozen the text comes from the given field, so whatever else changes below can
    // be told apart from the reading.
    given.setTag(InkTag(InkTag::Frozen, given.topLevelSegment().inkRange()));
    given.setPendingStrokes({support::straightStroke(3, 90000)});
    kx::InkLayout layout;
    layout.setModifiers(nivu::Flags(kx::InkLayout::NoTLE) | kx::InkLayout::EDTL);
    given.setInkLayout(layout);
    InkField read = support::field("xy zw");
    layout.setModifiers(kx::InkLayout::NoAddChar);
    layout.setGuidelines(100, 50, 4);
    read.setInkLayout(layout);

    const InkField merged = recognizer.merge(given, read);
    EXPECT_EQ(merged.selectedLabel(), "ab cd");
    EXPECT_EQ(merged.segments().first().baseline(), 100);
    EXPECT_EQ(merged.pendingStrokes(), given.pendingStrokes());
    // Of the given modifiers NoTLE survives and EDTL does not, NoAddChar comes from the reading,
    // and the guide lines still set in this layout are those that were read.
    layout.setModifiers(nivu::Flags(kx::InkLayout::NoTLE) | kx::InkLayout::NoAddChar);
    EXPECT_EQ(merged.inkLayout(), layout);
    // With nothing read, merge hands back the given field itself, data and all, not an equal copy.
    EXPECT_TRUE(recognizer.merge(given, InkField()).sharesDataWith(given));
}

TEST(CursiveMerge, WidensPunctuationOfChineseAndJapanese) {
    for (const auto& [locale, expected] :
         {std::pair("ja_JP", "日 ，"), {"zh_CN", "日 ，"}, {"ko_KR", "日 ,"}})
        EXPECT_EQ(
            Recognizer(configFor(locale)).merge(InkField(), support::field("日 ,")).selectedLabel(),
            expected);
}

TEST(CursiveMerge, BracketsStayWhenALineIsMergedAgain) {
    for (const char* locale : {"he_IL", "en_US"}) {
        const Recognizer recognizer(configFor(locale));
        for (Kind kind : {Drawn, Boxed, Typed}) {
            support::Pen pen;
            // One sees ")" where text from right to left has a "(".
            const bool seen = kind == Drawn;
            // Braces evaluate from left to right, so the Hebrew line takes the pen first and the
            // Latin one lies 50 below it.
            InkField field = InkField::grafted(
                {line({"א", seen ? ")" : "(", "ב", seen ? "(" : ")"}, kind, true, pen),
                 InkField::fromLabel("\n"), line({"(", "a", ")"}, kind, false, pen)},
                kx::Candidate::Sentence);
            for (int i = 0; i < 3; ++i) {
                // The field is merged with itself three times. Drawn brackets are turned in the
                // first round and must not be turned back in the next; boxed and typed ones are
                // right from the start. From the second round on the ink is frozen as well.
                field = recognizer.merge(field, field);
                EXPECT_EQ(field.selectedLabel(), "א(ב)\n(a)") << locale << kind << i;
                field.setTag(InkTag(InkTag::Frozen, field.topLevelSegment().inkRange()));
            }
        }
    }
}
