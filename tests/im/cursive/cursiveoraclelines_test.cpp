/*
 * Tests how new strokes find their line in a text, and how the field that goes to recognition is
 * built from them. A false recognizer reports the lines that a test wants. From these the oracle
 * first gives each pending stroke a line number, and then builds a field that holds the first
 * strokes as unread words and leaves the others pending. Tables cover chosen layouts with letters
 * standing for ink. Random texts then check that no ink is lost and that the text stays as it was,
 * and a last test bounds the memory used.
 */
#include <gtest/gtest.h>

#include <random>

#include "im/cursive/cursiveoracle.h"
#include "ink/inkdump.h"
#include "support/allocations.h"
#include "support/collectedlog.h"
#include "support/editprobe.h"
#include "support/inkbuilders.h"

using namespace kx;

namespace {

using Lines = nivu::List<InkRange>;
using Values = nivu::List<float>;

/// Sees the lines that a test wants it to see.
class Tagger : public support::OneTextRecognizer {
public:
    explicit Tagger(const Lines& lines) : OneTextRecognizer(""), lines(lines) {}

    void tag(const InkField&, nivu::List<HwrTagName>& names, Lines& ranges) override {
        for (const InkRange& line : lines) {
            // Names and ranges are parallel lists, so each range goes in once for each name. Two
            // lines make four entries.
            for (const HwrTagName name : {ErasedText, TextLine}) {
                names.append(name);
                ranges.append(line);
            }
        }
    }

private:
    // Held by value, since tests pass temporaries and the recognizer lives on inside the oracle.
    const Lines lines;
};

/// The oracle of one tagging task.
class Oracle : public CursiveOracle {
public:
    // The configuration is passed on by address, so a caller has to keep it alive for as long as
    // the oracle. The tests declare it first for that reason.
    Oracle(const InputMethodConfig& config, const InkField& field, const Lines& lines)
        : CursiveOracle(&config, nullptr) {
        recognizer = std::make_unique<Tagger>(lines);
        context = std::make_unique<EditContext>(field, InkLayout::LtoR);
        context->tagsField = field;
        // Has to come last: it needs the recognizer for the lines and the context for the strokes.
        // Afterwards pendingStrokeLines holds one number for each pending stroke, and fieldFor
        // builds on these numbers.
        updatePendingStrokeLines();
    }

    using CursiveOracle::context;

    // Takes the first strokeCount strokes into the text and returns the field that the oracle
    // leaves in its context. The numbers from the constructor are not worked out again here.
    InkField fieldFor(int strokeCount) {
        updateFieldForRecognition(strokeCount);
        return context->gestureField;
    }
};

// Counts only ink that some word holds. Ink that the field knows but no word contains is missing
// here, which is how the tests notice a loss.
InkRange inkOf(const nivu::List<Segment>& words) {
    nivu::List<InkRange> parts;
    for (const Segment& word : words)
        parts.append(word.inkRange());
    return InkRange::unionOf(parts);
}

// Puts a box in place of the word's ink, with the same bounds, time and label, so that boxed
// letters stand exactly where written ones would.
Segment boxed(const Segment& word) {
    const InkItem box = InkItem::createCharBox(word.inkRange().boundingRect(), word.timeStamp());
    return InkField::fromItem(box, word.selectedCandidate().label()).segments().first();
}

InkLayout layoutWith(nivu::Flags<InkLayout::Modifier> modifiers) {
    InkLayout layout;
    layout.setModifiers(modifiers);
    return layout;
}

/// A text with new strokes on it, and its ink by letters: small ones are written, x, y and z as
/// boxes, and capitals typed.
/// The strokes are called 0, 1, 2 and so on, and lie as high as the line of that number.
struct Writing {
    InkField field;
    std::map<char, InkRange> inks;

    // Each character of the text becomes a word of its own, spaces and breaks included. The
    // strokes are only pending, and are not part of the text until the oracle takes them in.
    Writing(const std::string& text, int strokeCount, const InkLayout& layout = InkLayout()) {
        support::Pen pen;
        nivu::List<Segment> words;
        for (const char letter : text) {
            const std::string label(1, letter);
            // Typed letters do not go through the pen, so they have no position and do not move
            // the letters after them.
            words.append(std::isupper(letter) ? Segment::fromLabel(label).promoted()
                                              : pen.word(label));
            if (letter >= 'x' && letter <= 'z')
                words.last() = boxed(words.last());
            // A later character replaces an equal earlier one in the map, so letters that a test
            // wants to name must occur only once in its text.
            inks[letter] = words.last().inkRange();
        }
        field = InkField::fromWordSegmentList(words);
        nivu::List<InkItem> strokes;
        for (int i = 0; i < strokeCount; ++i) {
            pen.x = 200;
            // Stroke 0 stands at 100 and stroke 1 at 150, one line lower.
            pen.baseline = 100 + 50.0f * static_cast<float>(i);
            strokes.append(pen.stroke());
            inks[static_cast<char>('0' + i)] = InkRange(strokes.last());
        }
        field.setPendingStrokes(strokes);
        field.setInkLayout(layout);
    }

    // Turns names into ink: "ab0" is one line with the letters a and b and the first new stroke. A
    // character that is not in the writing makes at() throw.
    Lines lines(const std::vector<std::string>& letters) const {
        Lines lines;
        for (const std::string& line : letters) {
            lines.append(InkRange());
            for (const char letter : line)
                lines.last().append(inks.at(letter));
        }
        return lines;
    }
};

// New ink carries the replacement character until it is read. It is shown as a question mark here
// to keep the expected labels legible.
std::string labelOf(const InkField& field) {
    return field.selectedLabel().replace(nivu::Char::replacementChar, "?").string();
}

class RandomWriting {
public:
    // The seed settles everything that follows, so a failing seed brings back the same text,
    // strokes and lines.
    explicit RandomWriting(unsigned seed) : random(seed) {}

    // Both ends are included, so upTo(9) has ten outcomes.
    int upTo(int last) { return std::uniform_int_distribution<int>(0, last)(random); }
    // Draws from 0 to 99, so chance(0) never holds and chance(100) always does.
    bool chance(int percent) { return upTo(99) < percent; }

    InkField field() {
        nivu::List<Segment> words;
        for (int count = upTo(12); count > 0; --count)
            words.append(word());
        InkField field = InkField::fromWordSegmentList(words);
        // The tags cover random parts of the text and may overlap one another, and they may cut
        // through words.
        const InkRange ink = field.topLevelSegment().inkRange();
        for (const auto name : {InkTag::Frozen, InkTag::Alien, InkTag::OutOfContext})
            field.setTag(InkTag(name, partOf(ink)));
        nivu::List<InkItem> strokes;
        for (int count = upTo(5); count > 0; --count)
            strokes.append(newStroke());
        field.setPendingStrokes(strokes);
        field.setInkLayout(layout());
        return field;
    }

    /// What a tagger may say, sense or nonsense.
    Lines lines(const InkField& field) {
        // Lines are drawn from the old ink and the new strokes together, as the oracle's tagger
        // sees both.
        InkRange all = field.topLevelSegment().inkRange();
        for (const InkItem& stroke : field.pendingStrokes())
            all.append(InkRange(stroke));
        Lines lines;
        for (int count = upTo(4); count > 0; --count) {
            const InkRange line = partOf(all);
            lines.append(line);
            // Mostly a line uses up its ink. One time in five the ink stays available, so the same
            // stroke may turn up in two lines.
            if (chance(80))
                all = all.substracted(line);
        }
        // Half the time the leftover ink forms a last line, and otherwise it belongs to no line at
        // all.
        if (chance(50))
            lines.append(all);
        return lines;
    }

private:
    Segment word() {
        // Of ten outcomes, two are breaks and two are spaces. Typed words, boxes and single
        // strokes have one each, and written words have the remaining three.
        switch (upTo(9)) {
            case 0:
            case 1:
                return pen.word("\n");
            case 2:
            case 3:
                return pen.word(" ");
            case 4:
                return Segment::fromLabel("typed").promoted();
            case 5: {
                const InkItem box = InkItem::createCharBox(
                    nivu::Rect(pen.x, pen.baseline - 10, 8, 10), nivu::TimeStamp(pen.time++));
                // The box is not drawn by the pen, so the pen has to be moved on by hand.
                // Otherwise the next word would lie on top of it.
                pen.x += 10;
                return read(box, "b");
            }
            case 6:
                return read(pen.stroke(), "");
            default:
                return pen.word(chance(50) ? "w" : "word");
        }
    }

    static Segment read(const InkItem& item, const nivu::String& label) {
        return InkField::fromItem(item, label).segments().first();
    }

    InkItem newStroke() {
        // The stroke is drawn with a copy, so it can lie anywhere without moving the pen. Only the
        // time of the real pen goes on, which makes the next stroke 100 later.
        support::Pen elsewhere = pen;
        pen.time += 100;
        elsewhere.x = static_cast<float>(upTo(300) - 100);
        // One stroke in ten lands extremely far below the text, to try positions that no line is
        // near.
        elsewhere.baseline = chance(10) ? 1e6f : static_cast<float>(upTo(400) - 100);
        if (chance(15))
            return support::stroke({{elsewhere.x, 0}, {elsewhere.x, 500}}, elsewhere.time);
        return elsewhere.stroke();
    }

    InkRange partOf(const InkRange& ink) {
        nivu::List<ItemRange> part;
        // Drawn once for each call, so one part may be almost empty and another almost complete.
        const int percent = upTo(100);
        for (const ItemRange& range : ink.ranges()) {
            if (!chance(percent))
                continue;
            const int last = range.item().length() - 1;
            // Now and then only the first half of an item is taken. An item of length 9 gives the
            // positions 0 to 4, and an item of length 1 stays whole.
            part.append(chance(10) ? ItemRange(range.item(), IntegerRange(0, last / 2)) : range);
        }
        return InkRange(part);
    }

    InkLayout layout() {
        InkLayout layout;
        if (chance(50))
            layout.setGuidelines(100, 50, 10);
        for (const auto modifier :
             {InkLayout::EDTL, InkLayout::NoTLE, InkLayout::NoOversize, InkLayout::ForceReco})
            if (chance(10))
                layout.setModifiers(layout.modifiers() | modifier);
        return layout;
    }

    std::mt19937 random;
    // Shared by words and strokes: the words move it along, and the new strokes then get times
    // that follow those of the text.
    support::Pen pen;
};

}  // namespace

TEST(CursiveOracleLines, NewInkGoesToTheLineWhereItLies) {
    const struct {
        const char* text;
        int strokes;
        // Ink may be missing from these lines. With only "a" and "c0" seen, b still keeps its own
        // line in the result.
        std::vector<std::string> lines;  ///< as the engine sees them
        Values values;
        const char* result;
    } cases[] = {
        {"", 1, {}, {0}, "?"},
        {"a b\nc", 1, {"ab0", "c"}, {0}, "a b?\nc"},
        {"a b\nc", 2, {"ab0", "c1"}, {0, 1}, "a b?\nc?"},
        {"a\nb", 2, {"ab0", "1"}, {0, 1.5}, "a b?\n?"},
        // New lines
        {"a", 1, {"a", "0"}, {0.5}, "a\n?"},
        {"a\nb", 1, {"0", "a", "b"}, {-0.5}, "?\na\nb"},
        {"a\nb", 2, {"a", "0", "1", "b"}, {0.5, 0.75}, "a\n?\n?\nb"},
        {"a\nb\nc", 3, {"a", "b", "c", "0", "1", "2"}, {2.5, 2.75, 3.125}, "a\nb\nc\n?\n?\n?"},
        // Blank lines have no number, and take up new lines
        {"\n", 1, {"0"}, {0}, "\n?"},
        {"\n\na\n\nb\n", 2, {"a0", "b1"}, {0, 1}, "\n\na?\n\nb?\n"},
        {"a\n\n\nb", 1, {"a", "0", "b"}, {0.5}, "a\n?\n\nb"},
        {"a\n", 2, {"a", "0", "1"}, {0.5, 0.75}, "a\n?\n?"},
        // Lines that the engine sees elsewhere
        {"a b c\nd", 1, {"ac", "b0", "d"}, {0.5}, "a c\nb?\nd"},
        {"a b\nc d", 1, {"a", "bc0", "d"}, {-0.25}, "a\nb c?\nd"},
        {"a\nb\nc", 1, {"b", "a", "c0"}, {2}, "b\na\nc?"},
        // It forgets some
        {"a\nb\nc", 1, {"a", "c0"}, {2}, "a\nb\nc?"},
        {"a b\nc", 2, {"a"}, {0, 1}, "a b?\nc?"},
        {"a\nb\nc", 3, {}, {0, 1, 2}, "a?\nb?\nc?"},
        {"", 2, {}, {0, 0}, "??"},
        // Typed text has no place
        {"T", 1, {"T0"}, {0}, "T?"},
        {"T", 1, {"0", "T"}, {0.5}, "T\n?"},
        {"T\nU", 1, {"TU0"}, {1}, "T\nU?"},
        {"T\nUa", 2, {"TU0", "a1"}, {0, 1}, "T?\nUa?"},
        {"a\nT\nb\nU", 1, {"a", "b0"}, {2}, "a\nT\nb?\nU"},
        {"Ta\nU\nb", 2, {"a0", "1", "b"}, {0, 1.5}, "Ta?\nU\n?\nb"},
    };
    const InputMethodConfig config;
    for (const auto& c : cases) {
        Writing writing(c.text, c.strokes);
        Oracle oracle(config, writing.field, writing.lines(c.lines));
        // The numbers are checked before the field, so a failure shows whether the stroke was
        // given the wrong line or the field was built wrongly from a right one.
        EXPECT_EQ(oracle.context->pendingStrokeLines.vector(), c.values.vector()) << c.result;
        EXPECT_EQ(labelOf(oracle.fieldFor(c.strokes)), c.result);
    }
}

// Nothing is logged while each line of the text keeps its words, even when a stroke joins a line
// or opens a new one at the end. Once b and c are seen as one line, the log names the lines as
// seen, so "bc0" is "1 to 1" although it covers two lines of the text. The parts before and after
// are named only if there are any.
TEST(CursiveOracleLines, TheLogNamesTheLinesThatChanged) {
    const std::string before = "EditOracle : Preserving lines before the modified ones \n";
    const std::string from = "EditOracle : Appending impacted lines from ";
    const std::string after = "EditOracle : Preserving lines after the modified ones \n";
    const struct {
        std::vector<std::string> lines;
        std::string log;
    } cases[] = {
        {{"a", "b0", "c", "d"}, ""},
        {{"a", "b", "c", "d", "0"}, ""},
        {{"a", "bc0", "d"}, before + from + "1 to 1 \n" + after},
        {{"ab0", "c", "d"}, from + "0 to 0 \n" + after},
        {{"a", "b", "cd0"}, before + from + "2 to 2 \n"},
    };
    const InputMethodConfig config;
    const Writing writing("a\nb\nc\nd", 1);
    for (const auto& c : cases) {
        Oracle oracle(config, writing.field, writing.lines(c.lines));
        // Starts after the oracle is built, so that only messages from fieldFor are collected.
        const support::CollectedLog log(nivu::Log::InputMethods);
        oracle.fieldFor(1);
        EXPECT_EQ(log.text(), c.log);
    }
}

TEST(CursiveOracleLines, TextThatKnowsItsLinesKeepsThem) {
    const struct {
        const char* text;
        int strokes;
        const char* result;
    } cases[] = {{"a\nb", 2, "a\nb?"}, {"a\n", 1, "a\n?"}, {"", 2, "??"}};
    const InputMethodConfig config;
    // Under either modifier the oracle does not sort the new ink into lines. Each stroke gets the
    // number 0, and yet it goes to the end of the text and not to its first line: "a\nb" becomes
    // "a\nb?".
    for (const auto modifier : {InkLayout::EDTL, InkLayout::NoTLE}) {
        for (const auto& c : cases) {
            const Writing writing(c.text, c.strokes, layoutWith(modifier));
            Oracle oracle(config, writing.field, {});
            EXPECT_EQ(oracle.context->pendingStrokeLines.vector(),
                      std::vector<float>(static_cast<size_t>(c.strokes)));
            EXPECT_EQ(labelOf(oracle.fieldFor(c.strokes)), c.result);
        }
    }
}

TEST(CursiveOracleLines, StrokesThatWaitMakeNoLine) {
    const Writing writing("a\nb", 2);
    const InputMethodConfig config;
    // Stroke 1 is seen on a line of its own between a and b. It already has a number, but as long
    // as it waits, that line must not appear in the text.
    Oracle oracle(config, writing.field, writing.lines({"a0", "1", "b"}));
    // The same oracle is asked twice, so the first call must not use up anything that the second
    // one needs.
    for (const auto& [count, label] : {std::pair(0, "a\nb"), std::pair(1, "a?\nb")}) {
        const InkField field = oracle.fieldFor(count);
        EXPECT_EQ(labelOf(field), label);
        // The strokes that were not asked for stay pending in their old order, ready for a later
        // round.
        EXPECT_EQ(field.pendingStrokes(), writing.field.pendingStrokes().mid(count));
    }
}

TEST(CursiveOracleLines, LayoutSaysHowToReadTheField) {
    using Modifiers = nivu::Flags<InkLayout::Modifier>;
    const struct {
        const char* text;
        // ForceReco is gone from the result, typed text brings EDTL with it, and NoTLE is kept and
        // gets EDTL added.
        Modifiers given, result;
    } cases[] = {
        {"a", InkLayout::ForceReco, {}},
        {"aT", {}, InkLayout::EDTL},
        {"a", InkLayout::NoTLE, Modifiers(InkLayout::NoTLE) | InkLayout::EDTL},
    };
    const InputMethodConfig config;
    for (const auto& c : cases) {
        const Writing writing(c.text, 0, layoutWith(c.given));
        EXPECT_EQ(Oracle(config, writing.field, {}).fieldFor(0).inkLayout().modifiers(), c.result)
            << c.text;
    }
}

TEST(CursiveOracleLines, LargeStrokesAreReadAgainWithTheWordsBeside) {
    // Letters stand at 0, 10, 20 and are 8 wide; the new stroke crosses the lines.
    const struct {
        const char* text;
        // The letters tagged as frozen. A stroke far to the right leaves them alone, but c, when
        // it is not frozen, is read again together with the new ink, so "abc" becomes "ab?".
        // NoOversize prevents that.
        const char* frozen;
        // The ends of the stroke from left to right. From 10 to 12 it runs through b, and then all
        // three letters are read again although they are frozen. Among boxes, a stroke from 5 to 9
        // begins inside x but ends past its right side at 8, and so it comes after x.
        float from, to;
        nivu::Flags<InkLayout::Modifier> modifiers;
        const char* result;
    } cases[] = {
        {"abc", "abc", 200, 210, {}, "abc?"},
        {"abc", "abc", 200, 210, InkLayout::NoOversize, "abc?"},
        {"abc", "ab", 200, 210, {}, "ab?"},
        {"abc", "ab", 200, 210, InkLayout::NoOversize, "abc?"},
        {"abc", "abc", 10, 12, {}, "?"},
        // Among boxes the new ink finds its place by where it ends
        {"xyz", "xyz", -9, -5, {}, "? xyz"},
        {"xyz", "xyz", 5, 9, {}, "x ? yz"},
        {"xyz", "xyz", 15, 19, {}, "xy ?z"},
        {"xyz", "xyz", 25, 29, {}, "xyz ?"},
    };
    const InputMethodConfig config;
    for (const auto& c : cases) {
        Writing writing(c.text, 0, layoutWith(c.modifiers));
        // Begins with the field's own layout, so that the modifiers of the row are kept when the
        // guidelines are added.
        InkLayout layout = writing.field.inkLayout();
        layout.setGuidelines(100, 50, 3);
        writing.field.setInkLayout(layout);
        writing.field.setTag(InkTag(InkTag::Frozen, writing.lines({c.frozen}).first()));
        const InkItem stroke = support::stroke({{c.from, 0}, {c.to, 91}}, 9000);
        writing.field.setPendingStrokes({stroke});
        Oracle oracle(config, writing.field, {});
        const InkField result = oracle.fieldFor(1);
        EXPECT_EQ(labelOf(result), c.result) << c.text << c.from;
        const InkRange frozen = result.tagRange(InkTag::Frozen);
        for (const Segment& word : result.segments()) {
            // An unread word may also contain old letters that are to be read again. These must
            // have lost the Frozen tag, or the tag would still claim that their reading is
            // settled.
            const bool isNew = word.selectedCandidate().label() == nivu::Char::replacementChar;
            EXPECT_FALSE(isNew && frozen.intersects(word.inkRange())) << c.result;
        }
    }
}

TEST(CursiveOracleLines, KnownInkThatNoWordHoldsBecomesAWord) {
    Writing writing("a", 1);
    const InkItem stray = support::stroke({{50, 90}, {55, 100}}, 1);
    Segment text = writing.field.topLevelSegment();
    // The stray stroke is added to the segment as a whole but to none of its words. A field built
    // from the words alone would drop it, so the oracle has to make a word for it.
    text.append(InkRange(stray));
    writing.field.setTopLevelSegment(text);
    const InputMethodConfig config;
    const InkField result = Oracle(config, writing.field, writing.lines({"a0"})).fieldFor(1);
    EXPECT_TRUE(inkOf(result.segments()).contains(InkRange(stray))) << result;
}

TEST(CursiveOracleLines, NoStrokeIsEverLost) {
    const InputMethodConfig config;
    for (unsigned seed = 0; seed < 2000; ++seed) {
        RandomWriting writing(seed);
        const InkField field = writing.field();
        const nivu::List<InkItem> strokes = field.pendingStrokes();
        Oracle oracle(config, field, writing.lines(field));
        // There is one number for each stroke, whatever nonsense the tagger said. Strokes that no
        // line contains need one too.
        ASSERT_EQ(oracle.context->pendingStrokeLines.size(), strokes.size()) << seed;

        // Runs from no stroke to all of them, so both ends of the range are covered.
        const int count = writing.upTo(strokes.size());
        const InkField result = oracle.fieldFor(count);
        ASSERT_EQ(result.pendingStrokes(), strokes.mid(count)) << seed;
        InkRange expected = InkRange::getRealInkRange(field.topLevelSegment().inkRange());
        for (const InkItem& stroke : strokes.mid(0, count))
            expected.append(InkRange(stroke));
        const InkRange ink = inkOf(result.segments());
        // Asks for containment and not equality, as the result may hold more ink than is expected
        // here. The message names the seed and the ink that is lost.
        ASSERT_TRUE(ink.contains(expected)) << seed << "\n"
                                            << field << "\n"
                                            << result << "\nlost " << expected.substracted(ink);
        for (const InkItem& stroke : strokes.mid(0, count)) {
            const nivu::List<Segment> words = result.segments();
            // Each stroke must lie in exactly one word. With none it would be lost, and with two
            // it would be read twice.
            EXPECT_EQ(std::count_if(words.begin(), words.end(),
                                    [&](const Segment& word) {
                                        return word.inkRange().intersects(InkRange(stroke));
                                    }),
                      1)
                << seed;
        }
    }
}

TEST(CursiveOracleLines, NewInkLeavesTheTextAsItIs) {
    const InputMethodConfig config;
    // The seed is fixed, so all the runs are the same each time the test is started.
    std::mt19937 random(1);
    const auto upTo = [&](int last) { return std::uniform_int_distribution<int>(0, last)(random); };
    for (int run = 0; run < 1000; ++run) {
        std::string text;
        std::vector<std::string> lines;
        bool isLineOpen = false;
        // The twelve letters are all different and come before x, so each is written ink that can
        // be found by its name.
        for (char letter = 'a'; letter < 'm'; ++letter) {
            // The index reaches the string's closing null, which stands for no sign. Of four
            // outcomes, one is a space, two are breaks and one is nothing.
            const char sign = " \n\n"[upTo(3)];
            if (sign)
                text += sign;
            // A break closes the line, and the next letter opens another. With nothing before a, a
            // space before b and a break before c, the text is "a b\nc" and the lines are "ab" and
            // "c". A break before the first letter makes a blank line that gets no entry.
            isLineOpen = isLineOpen && sign != '\n';
            if (!isLineOpen)
                lines.emplace_back();
            isLineOpen = true;
            text += letter;
            lines.back() += letter;
        }
        text += upTo(1) ? "\n" : "";

        const int strokeCount = upTo(4);
        Values values;
        for (int i = 0; i < strokeCount; ++i) {
            // Strokes go only to lines that exist, so each expected number is simply the index of
            // the line. The letter a has always opened at least one.
            const int line = upTo(static_cast<int>(lines.size()) - 1);
            lines[static_cast<size_t>(line)] += static_cast<char>('0' + i);
            values.append(static_cast<float>(line));
        }
        const Writing writing(text, strokeCount);
        Oracle oracle(config, writing.field, writing.lines(lines));
        ASSERT_EQ(oracle.context->pendingStrokeLines.vector(), values.vector()) << text;

        const InkField result = oracle.fieldFor(strokeCount);
        const nivu::List<Segment> words = result.segments();
        // These numbers leave out blank lines, as the expected values do, so the two can be
        // compared directly.
        const nivu::List<int> numbers = InkField::lineNumbers(words);
        for (int i = 0; i < words.size(); ++i)
            for (int k = 0; k < strokeCount; ++k)
                if (words[i].inkRange().intersects(writing.inks.at(static_cast<char>('0' + k)))) {
                    EXPECT_EQ(static_cast<float>(numbers[i]), values[k]) << text;
                }
        // With the marks of the new ink taken away, the old text must remain to the letter. No
        // word has moved, and no space or break was added or removed.
        std::string label = labelOf(result);
        std::erase(label, '?');
        ASSERT_EQ(label, text);
    }
}

TEST(CursiveOracleLines, CostsGrowWithTheTextAndNotWithItsSquare) {
    const InputMethodConfig config;
    // Returns the bytes allocated while an oracle numbers the strokes and builds one field. There
    // is one new stroke for each line, so text and strokes grow together. The limit of 8 used
    // below lies between the 4 of linear growth and the 16 of a square.
    const auto bytesFor = [&](int lineCount, int linesAtOnce) {
        std::string text;
        for (int i = 0; i < lineCount; ++i)
            text += "ab cd ef gh\n";
        support::Pen pen;
        InkField field;
        field.setTopLevelSegment(pen.sentence(text));
        nivu::List<InkItem> strokes;
        for (int i = 0; i < lineCount; ++i)
            strokes.append(pen.stroke());
        field.setPendingStrokes(strokes);
        const Lines own = field.lineRangesFromLineBreaks();
        Lines seen;
        // With 1 the oracle sees the lines as they are, and with 2 neighbouring lines are merged
        // in pairs. With 1000, more than either text has, the whole text becomes one line.
        for (int i = 0; i < own.size(); i += linesAtOnce)
            seen.append(InkRange::unionOf(own.mid(i, linesAtOnce)));
        // Taken only now, so that the memory for the text, the strokes and the lines is not
        // counted.
        const std::size_t before = support::allocatedBytes();
        Oracle(config, field, seen).fieldFor(strokes.size());
        return static_cast<double>(support::allocatedBytes() - before);
    };
    // Four times the text: four times the memory, and sixteen times for a square.
    for (const int linesAtOnce : {1, 2, 1000})
        EXPECT_LT(bytesFor(200, linesAtOnce) / bytesFor(50, linesAtOnce), 8) << linesAtOnce;
}
