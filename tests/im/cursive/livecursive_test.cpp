/*
 * Writes with a simulated pen into a cursive input method and checks the text of its field and the
 * gestures its listener has counted. A Writer makes strokes with places and times out of text or
 * points, a Page feeds them in, and the field is read back afterwards. Many tests keep the field
 * once written and set it again before each variant, so that one edit does not show in the next.
 * The time between strokes is the writer's own: waiting moves the time of later strokes. Whether
 * strokes come one by one or together matters, as do their distance and pause, so many cases run
 * through several of these and through several devices.
 */
#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <map>
#include <random>
#include <utility>

#include "im/cursive/cursiveinputmethod.h"
#include "ink/beautification/formatter.h"
#include "ink/inkdump.h"
#include "sketch/beautifier/sketchformatter.h"
#include "support/livewriting.h"

namespace {

using kx::InkField;
using support::Device;
using support::everyDevice;
using support::PenBox;
using support::PenInk;
using support::PenStroke;
using support::Writer;

/// Somebody who writes on guide lines, 80 apart, the first one at y = 100.
struct Page : support::LiveWriting<kx::CursiveInputMethod> {
    explicit Page(const char* alphabet = "en_US-ak-cur") : LiveWriting(alphabet) {
        // An empty field can carry a layout, and that is how the lines get in. Setting a plain
        // InkField() later takes them away again.
        kx::InkLayout lines;
        lines.setGuidelines(100, 80, 6);
        InkField empty;
        empty.setInkLayout(lines);
        inputMethod.setField(empty);
    }

    // Gives the strokes back, so that a test can aim a gesture at just this ink.
    PenInk write(const char* text) {
        const PenInk ink = writer.write(text);
        put(ink);
        return ink;
    }
    nivu::String text() const { return inputMethod.field().selectedLabel(); }
};

/// To and fro, from the top of the box to its bottom.
PenStroke scratchedLevel(Writer& writer, const PenBox& box, int passes) {
    std::vector<float> path;
    // There is one point more than there are passes. With 4 passes in a box from 80 to 100 the
    // heights are 80, 85, 90, 95 and 100, while x goes left, right, left, right, left. The number
    // of passes must not be zero, as it divides.
    for (int i = 0; i <= passes; ++i) {
        path.push_back(i % 2 == 0 ? box.left : box.right);
        path.push_back(
            std::lerp(box.top, box.bottom, static_cast<float>(i) / static_cast<float>(passes)));
    }
    return writer.draw(path);
}

/// An "m" in x-heights from the baseline, with strokes that lead in and out.
const std::vector<float> joinedM = {
    0,    0,   .25F, .5F, .45F, .9F, .6F,  1,   .55F,  0, .65F,  .6F, .85F,  .9F, 1,    1,
    1.1F, .9F, 1.1F, 0,   1.2F, .6F, 1.4F, .9F, 1.55F, 1, 1.65F, .9F, 1.65F, 0,   1.9F, .3F};

}  // namespace

TEST(LiveCursiveThreads, ReadWhatThePenWritesOnTheLines) {
    Page page;
    const PenInk ink = page.writer.write("hello world\nthis is the next line");
    page.draw(ink);
    // draw() only hands the strokes over, so the field may be read once the work on them has come
    // to rest.
    page.inputMethod.waitIdle();
    EXPECT_EQ(page.text(), "hello world\nthis is the next line");
    EXPECT_EQ(page.inputMethod.field().topLevelSegment().strokeCount(),
              static_cast<int>(ink.size()));
    const std::vector<std::string> calls = page.listener.calls();
    EXPECT_EQ(calls.front(), "configured 0");
    // Apart from the first call, which tells of the configuration, there are updates alone. A
    // stroke of plain writing taken for a gesture would show up here as a call of another name.
    EXPECT_EQ(page.listener.count("update"), static_cast<int>(calls.size()) - 1);
}

TEST(LiveCursiveThreads, KeepAWordTogetherThatWasWrittenWithPauses) {
    Page page;
    for (const char* part : {"hel", "lo ", "wor", "l", "d"}) {
        page.write(part);
        // Five seconds between the parts of a word must not split it; what counts is that "l" and
        // "d" stand close to "wor".
        page.writer.wait(5000);
    }
    EXPECT_EQ(page.text(), "hello world");
    // The line at 260 is written before the one at 180. The text must follow the place on the page
    // and not the time, so "middle" comes between.
    page.writer.moveTo(100, 260);
    page.write("last");
    page.writer.moveTo(100, 180);
    page.write("middle");
    EXPECT_EQ(page.text(), "hello world\nmiddle\nlast");
}

TEST(LiveCursiveThreads, EditWrittenTextWithGestures) {
    // The table is made before there is any ink, so its functions refer to these two, which each
    // round fills anew before it draws the gesture.
    PenInk one, two;
    const auto letter = [](const PenInk& word, int stroke) { return PenInk{word[stroke]}; };
    // The first names are those under which the listener counts. Not every gesture edits:
    // selection, underline and tap are reported and leave the text alone. An inserted space adds
    // to the one already there, hence two blanks in "one  two".
    const struct {
        const char* gesture;
        std::function<PenStroke(Writer&)> draw;
        const char* edited;
    } cases[] = {
        {"erase", [&](Writer& writer) { return writer.strikeThrough(two); }, "one six\nnext"},
        {"erase", [&](Writer& writer) { return writer.scratchOut(two); }, "one six\nnext"},
        {"erase", [&](Writer& writer) { return writer.pigTail(letter(one, 0)); },
         "ne two six\nnext"},
        {"insert", [&](Writer& writer) { return writer.cutDown(one, two); }, "one  two six\nnext"},
        {"overwrite",
         [&](Writer& writer) {
             // Puts the pen on the baseline at the left edge of the "o", so the "a" covers that
             // letter and replaces it.
             writer.moveTo(PenBox(letter(one, 0)).left, 100);
             return writer.write("a").front();
         },
         "ane two six\nnext"},
        {"join", [&](Writer& writer) { return writer.cutUp(one, two); }, "onetwo six\nnext"},
        {"join", [&](Writer& writer) { return writer.joinLink(one, two); }, "onetwo six\nnext"},
        {"selection", [&](Writer& writer) { return writer.circle(two); }, "one two six\nnext"},
        {"underline", [&](Writer& writer) { return writer.underline(two); }, "one two six\nnext"},
        {"singleTap", [&](Writer& writer) { return writer.tap(two); }, "one two six\nnext"},
        {"return", [&](Writer& writer) { return writer.lineReturn(); }, "one two six\nnext\n"},
    };
    for (const auto& c : cases) {
        // The first round has no listener. The text must come out the same, so the edits cannot
        // depend on somebody who listens; just the count stays at zero.
        for (const auto& [isHeard, device] : {std::pair{false, Device::Ideal},
                                              {true, Device::Ideal},
                                              {true, Device::At60Hertz},
                                              {true, Device::At240Hertz}}) {
            SCOPED_TRACE(device);
            Page page;
            page.device = device;
            page.inputMethod.setListener(isHeard ? &page.listener : nullptr);
            page.inputMethod.enableGestures(kx::InputMethod::Gesture::All);
            one = page.write("one ");
            two = page.write("two ");
            page.write("six\nnext");
            // The pause sets the gesture apart from the words, as from somebody who comes back to
            // edit.
            page.writer.wait(5000);
            page.put({c.draw(page.writer)});
            EXPECT_EQ(page.listener.count(c.gesture), isHeard ? 1 : 0) << c.gesture;
            EXPECT_EQ(page.text(), c.edited) << c.gesture;
        }
    }
}

TEST(LiveCursiveThreads, TakeAllInkAsWritingWhenGesturesAreOff) {
    Page page;
    page.inputMethod.disableGestures(kx::InputMethod::Gesture::All);
    const PenInk word = page.write("one ");
    page.writer.wait(5000);
    page.put({page.writer.strikeThrough(word)});
    const InkField field = page.inputMethod.field();
    // The line through the word has to stay as one more stroke, and nothing may be left waiting
    // for a decision about a gesture.
    EXPECT_EQ(field.topLevelSegment().strokeCount(), static_cast<int>(word.size()) + 1);
    EXPECT_TRUE(field.pendingStrokes().isEmpty());
}

TEST(LiveCursiveThreads, ReadLettersThatShareAStroke) {
    Page page;
    page.writer = Writer({.joined = true});
    const PenInk ink = page.write("he");
    // Both letters must come from a single stroke, or the checks below would say nothing about
    // sharing.
    ASSERT_EQ(ink.size(), 1u);
    const nivu::List<kx::Segment> letters = page.inputMethod.field().segments(kx::Candidate::Char);
    ASSERT_EQ(page.text(), "he");
    // The shared stroke is cut between the letters: no part belongs to both, and together they
    // make up the whole stroke.
    EXPECT_FALSE(letters[0].inkRange().intersects(letters[1].inkRange()));
    EXPECT_EQ(letters[0].inkRange().united(letters[1].inkRange()),
              kx::InkRange(letters[0].items().first()));
}

TEST(LiveCursiveThreads, TellGesturesFromWritingThatComesWithThem) {
    for (const auto& [gestureFirst, device] : {std::pair{true, Device::Ideal},
                                               {false, Device::Ideal},
                                               {true, Device::At60Hertz},
                                               {false, Device::At240Hertz}}) {
        PenInk one, two;
        // Each gesture touches the old words, while "end" is new ink in the same batch. The batch
        // has to be divided: the gesture edits and the rest is read, so each expected text ends in
        // " end".
        const struct {
            std::function<PenStroke(Writer&)> draw;
            const char* edited;
        } cases[] = {
            {[&](Writer& writer) { return writer.strikeThrough(PenInk{one[0]}); }, "ne two six"},
            {[&](Writer& writer) { return writer.scratchOut(two); }, "one six"},
            {[&](Writer& writer) { return writer.cutUp(one, two); }, "onetwo six"},
        };
        for (const auto& c : cases) {
            Page page;
            page.device = device;
            one = page.write("one ");
            two = page.write("two ");
            page.write("six ");
            page.writer.wait(5000);
            PenInk ink = page.writer.write("end");
            // The gesture is drawn behind "end" either way, so its place in the list is what
            // changes, not the order in which the pen made it.
            ink.insert(gestureFirst ? ink.begin() : ink.end(), c.draw(page.writer));
            page.putTogether(ink);
            EXPECT_EQ(page.text(), c.edited + nivu::String(" end")) << gestureFirst << device;
        }
    }
}

TEST(LiveCursiveThreads, ReadBarsThatComeAfterTheirWords) {
    const std::vector<std::string> texts[] = {
        {"little ", "title"}, {"the ", "cat ", "sat"}, {"fifty ", "left"}};
    // Bars come after each word or when all words are written, soon or after five seconds, one at
    // a time or at once, and in small or large writing. A late bar looks much like a strike
    // through its word and must still be taken as part of the letter.
    const struct {
        bool afterEachWord;
        int pauseMs;
        bool together;
        float xHeight;
    } hands[] = {
        {true, 300, false, 20},  {true, 5000, true, 12},   {false, 300, true, 20},
        {false, 300, false, 30}, {false, 5000, false, 12}, {false, 5000, true, 30},
    };
    for (const auto& words : texts) {
        for (const auto& hand : hands) {
            Page page;
            page.writer = Writer({.xHeight = hand.xHeight});
            page.inputMethod.enableGestures(kx::InputMethod::Gesture::Unnamed);
            std::string text;
            std::vector<PenBox> bars;
            for (const std::string& word : words) {
                text += word;
                PenInk stems;
                for (const char letter : word) {
                    // Letters are written singly so that the strokes of one can be told from those
                    // of the next. The last stroke of a "t" or an "f" is its bar; it is taken out
                    // and just its place is remembered.
                    PenInk ink = page.writer.write(std::string(1, letter));
                    if (letter == 't' || letter == 'f') {
                        bars.emplace_back(PenInk{ink.back()});
                        ink.pop_back();
                    }
                    stems.insert(stems.end(), ink.begin(), ink.end());
                }
                page.putTogether(stems);
                // Addresses are compared, not texts, so a word that occurs twice would not pass
                // for the last one. Bars held back here go on collecting in the list.
                if (!hand.afterEachWord && &word != &words.back())
                    continue;
                page.writer.wait(hand.pauseMs);
                PenInk late;
                // Empties the list while taking it, or the bars of this word would be drawn again
                // after the next. They are drawn anew with a slight rise, from the lower left
                // corner to the upper right one.
                for (const PenBox& bar : std::exchange(bars, {}))
                    late.push_back(page.writer.draw({bar.left, bar.bottom, bar.right, bar.top}));
                if (hand.together)
                    page.putTogether(late);
                else
                    for (const PenStroke& bar : late)
                        page.put({bar});
            }
            EXPECT_EQ(page.text(), text.c_str()) << "hand " << &hand - hands;
        }
    }
}

TEST(LiveCursiveThreads, ReadDotsThatComeWithTheBars) {
    Page page;
    page.writer = Writer();
    PenInk stems, marks;
    for (const char* letter : {"t", "i", "t"}) {
        // The first stroke is the stem and the last one the bar or the dot, so all marks can be
        // held back until the stems and "le" stand there.
        const PenInk ink = page.writer.write(letter);
        stems.push_back(ink.front());
        marks.push_back(ink.back());
    }
    page.putTogether(stems);
    page.write("le");
    // The marks were made before "le" was written. Moving them on by ten seconds makes their times
    // agree with the order in which they are put.
    for (PenStroke& mark : marks)
        for (support::PenPoint& point : mark)
            point.time += 10000;
    page.putTogether(marks);
    EXPECT_EQ(page.text(), "title");
}

TEST(LiveCursiveThreads, StrikeOutAnyLetterAndAnyWord) {
    Page page;
    page.writer = Writer();
    const std::string text = "fit the tall flat";
    // One entry for each character of the text, blanks included, so that an index into the text is
    // also an index here.
    std::vector<PenInk> letters;
    for (const char letter : text)
        letters.push_back(page.writer.write(std::string(1, letter)));
    const auto inkOf = [&](size_t first, size_t count) {
        PenInk ink;
        for (size_t i = first; i < first + count; ++i)
            ink.insert(ink.end(), letters[i].begin(), letters[i].end());
        return ink;
    };
    page.putTogether(inkOf(0, text.size()));
    const InkField written = page.inputMethod.field();
    ASSERT_EQ(page.text(), text.c_str());
    page.writer.wait(5000);

    // First character and length of what is struck. "tall" begins at 8 behind "fit the ", and
    // "flat" at 13. The loop below adds each single letter, such as {0, 1} for the "f".
    std::vector<std::pair<size_t, size_t>> struck = {{0, 3}, {4, 3}, {8, 4}, {13, 4}};
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] != ' ')
            struck.emplace_back(i, 1);
    // Striking may take a blank along or leave one behind; the test is about letters, so blanks
    // are dropped on both sides before comparing.
    const auto lettersOf = [](std::string label) {
        std::erase(label, ' ');
        return label;
    };
    for (const Device device : everyDevice) {
        page.device = device;
        for (const auto& [first, count] : struck) {
            // Each strike starts from the same written text, so what the last one erased does not
            // matter.
            page.inputMethod.setField(written);
            page.put({page.writer.strikeThrough(inkOf(first, count))});
            EXPECT_EQ(lettersOf(page.text().string()),
                      lettersOf(std::string(text).erase(first, count)))
                << first << " " << device;
        }
    }
}

TEST(LiveCursiveThreads, EraseAtSeveralPlacesAtOnceAndNothingBetween) {
    // The numbers count the words in the order written below: 0 is "one", 4 is "six", 8 is "row".
    // The cases mix neighbours and distant words, forward and backward, and must leave alone
    // whatever lies between two strokes.
    const struct {
        std::vector<int> erased;  ///< which words, in this order
        const char* left;
    } cases[] = {
        {{0, 4}, "keep these words\nsecond line\nlast row"},
        {{4, 2, 0}, "keep words\nsecond line\nlast row"},
        {{2, 1}, "one words six\nsecond line\nlast row"},
        {{0, 7}, "keep these words six\nsecond line\nrow"},
        {{8, 5, 1}, "one these words six\nline\nlast"},
    };
    // One sign for each stroke, "-" for a strike and "#" for a scratch. Three signs are enough,
    // since no case erases more than three words.
    const std::vector<std::string> gestures = {"---", "###", "-#-"};  // strikes and scratches
    // Where nobody looks for lines, all new strokes count as of one.
    for (const bool keepsLines : {false, true}) {
        Page page;
        page.writer = Writer();
        std::vector<PenInk> words;
        for (const char* word :
             {"one ", "keep ", "these ", "words ", "six\n", "second ", "line\n", "last ", "row"})
            page.putTogether(words.emplace_back(page.writer.write(word)));
        InkField written = page.inputMethod.field();
        kx::InkLayout layout = written.inkLayout();
        if (keepsLines)
            layout.setModifiers(kx::InkLayout::NoTLE);
        written.setInkLayout(layout);
        page.writer.wait(5000);
        for (const auto& c : cases) {
            for (const std::string& kinds : gestures) {
                PenInk ink;
                for (const int word : c.erased) {
                    // The number of strokes made so far picks the sign, so with "-#-" the second
                    // word is scratched out and the others are struck.
                    ink.push_back(kinds[ink.size()] == '-' ? page.writer.strikeThrough(words[word])
                                                           : page.writer.scratchOut(words[word]));
                    page.writer.wait(250);
                }
                for (const Device device : everyDevice) {
                    page.device = device;
                    page.inputMethod.setField(written);
                    page.putTogether(ink);
                    EXPECT_EQ(page.text(), c.left) << kinds << " " << keepsLines << " " << device;
                }
            }
        }
    }
}

TEST(LiveCursiveThreads, ScratchOutAWordAndWriteTheNextAtOnce) {
    const struct {
        std::vector<std::string> words;
        // The index of the word that gives way to the next one.
        size_t old;
        const char* next;
    } cases[] = {
        {{"call", "mum", "on", "sunday"}, 1, "six"},   {{"call", "mum", "on", "sunday"}, 1, "Mum"},
        {{"call", "mum", "on", "sunday"}, 3, "mow"},   {{"buy", "milk", "today"}, 0, "all"},
        {{"we", "will", "go", "home"}, 3, "We"},       {{"one"}, 0, "two"},
        {{"the", "last", "word", "is", "it"}, 4, "i"},
    };
    for (const Device device : everyDevice) {
        Page page;
        page.device = device;
        for (const auto& c : cases) {
            // The page is used again, so the field is emptied and the pen goes back to the
            // beginning of the first line.
            page.inputMethod.setField(InkField());
            page.writer.wait(5000);
            page.writer.moveTo(100, 100);
            std::vector<PenInk> ink;
            std::string expected;
            for (const std::string& word : c.words) {
                page.putTogether(ink.emplace_back(page.writer.write(word)));
                // This blank is not put on the page; it just moves the pen on to where the next
                // word starts.
                page.writer.write(" ");
                expected += ink.size() > 1 ? " " : "";
                // The ink of this word is already in the list, so its index is one less than the
                // size. For "call mum on sunday" with index 1 and "six" the text becomes "call six
                // on sunday".
                expected += ink.size() - 1 == c.old ? c.next : word;
            }
            page.writer.wait(5000);
            const PenBox old(ink[c.old]);
            // The scratch and the new word form one batch, 300 ms apart and in the same place. The
            // scratch has to take the old word, and the new strokes over it must neither be erased
            // nor join what is gone.
            PenInk changed = {page.writer.scratchOut(old)};
            page.writer.wait(300);
            page.writer.moveTo(old.left, 100);
            for (const PenStroke& stroke : page.writer.write(c.next))
                changed.push_back(stroke);
            page.putTogether(changed);
            EXPECT_EQ(page.text(), expected.c_str()) << device;
        }
    }
}

TEST(LiveCursiveThreads, WriteAJoinedWordWhereOneWasErased) {
    Page page;
    page.write("we go ");
    const PenBox old = page.write("home");
    page.write(" now");
    const InkField written = page.inputMethod.field();
    page.writer.wait(5000);
    // "mm", which goes up and down as a scratch does, and is as wide as the old word
    const float size = old.width() / 3.8F;
    std::vector<float> word;
    for (const float start : {0.0F, 1.9F}) {
        // The shape is a list of pairs, x before y. Its heights grow upwards from the baseline
        // while those of the page grow downwards, so 1 unit up from 100 is 80.
        for (size_t i = 0; i < joinedM.size(); i += 2) {
            word.push_back(old.left + size * (start + joinedM[i]));
            word.push_back(100 - 20 * joinedM[i + 1]);
        }
    }
    for (const bool isStruck : {false, true}) {
        const PenStroke gone =
            isStruck ? page.writer.strikeThrough(old) : page.writer.scratchOut(old);
        page.writer.wait(500);
        const PenStroke next = page.writer.draw(word);
        // The same two strokes serve both ways, so a difference can only come from their arriving
        // together or apart.
        for (const bool isTogether : {false, true}) {
            page.inputMethod.setField(written);
            if (isTogether) {
                page.putTogether({gone, next});
            } else {
                page.put({gone});
                page.put({next});
            }
            // How "mm" is read is left open. What must not happen is that it vanishes as a second
            // scratch, which would leave "we go now".
            EXPECT_NE(page.text(), "we go now") << isStruck << isTogether;
        }
    }
}

TEST(LiveCursiveThreads, StrikeOutAShortWordAndWriteTheNextAtOnce) {
    const struct {
        const char *before, *old, *after, *next;
    } cases[] = {
        {"buy ", "2", " eggs", "3"}, {"buy ", "3", " eggs", "12"}, {"at ", "9", "", "1"},
        {"at ", "8", "", "4"},       {"", "it", " was", "is"},     {"so ", "on", " now", "to"},
        {"s", "o", " now", "a"},
    };
    for (const Device device : everyDevice) {
        // The share of the way up from the bottom of the old ink. From 100 up to 80 the strike
        // lies at 93, 90 or 87.
        for (const float height : {0.35F, 0.5F, 0.65F}) {
            for (const auto& c : cases) {
                Page page;
                page.device = device;
                page.write(c.before);
                const PenBox old = page.write(c.old);
                page.write(c.after);
                page.writer.wait(5000);
                const float y = std::lerp(old.bottom, old.top, height);
                // The line reaches 4 beyond the ink on both sides, and the new word starts where
                // the old one did. For a short word the line is hardly longer than a dash, which
                // could as well belong to the new writing.
                PenInk ink = {page.writer.draw({old.left - 4, y, old.right + 4, y})};
                page.writer.wait(300);
                page.writer.moveTo(old.left, 100);
                for (const PenStroke& stroke : page.writer.write(c.next))
                    ink.push_back(stroke);
                page.putTogether(ink);
                // A struck word may take blanks with it, so the comparison is about the characters
                // and their order alone.
                std::string text = page.text().string(),
                            expected = std::string(c.before) + c.next + c.after;
                std::erase(text, ' ');
                std::erase(expected, ' ');
                EXPECT_EQ(text, expected) << height << " " << device;
            }
        }
    }
}

TEST(LiveCursiveThreads, CrossAWordOutWithTwoLines) {
    for (const Device device : everyDevice) {
        for (const char* word : {"on", "home", "sunday"}) {
            for (const bool isTogether : {false, true}) {
                Page page;
                page.device = device;
                page.write("we go ");
                const PenBox old = page.write(word);
                page.write(" now");
                page.writer.wait(5000);
                const InkField written = page.inputMethod.field();
                // Both lines pass through the word, above the baseline at 100. The second one
                // finds a word that may be gone already; it must vanish too and not stay as a
                // dash.
                PenInk lines = {page.writer.draw({old.left - 4, 87, old.right + 4, 87}),
                                page.writer.draw({old.left - 2, 94, old.right + 5, 94})};
                // Refers to the list of lines and does not copy it, so the strokes that are added
                // to it further down are put as well.
                const auto cross = [&] {
                    if (isTogether)
                        page.putTogether(lines);
                    else
                        for (const PenStroke& line : lines)
                            page.put({line});
                    return page.text();
                };
                EXPECT_EQ(cross(), "we go now") << word << " " << isTogether << " " << device;
                // A dash in their place is writing.
                page.writer.wait(100);
                page.put({page.writer.draw({old.left, 90, old.left + 20, 90})});
                EXPECT_EQ(page.text(), "we go - now") << word << " " << device;
                // So is the bar of a "T", as wide as the word.
                page.inputMethod.setField(written);
                page.put({lines[0]});
                // At 72 the line lies above the small letters, where a capital has its bar. The
                // reading is left open, but the line must stay on the page.
                page.put({page.writer.draw({old.left - 4, 72, old.right + 4, 72})});
                EXPECT_NE(page.text(), "we go now") << word << " " << device;
                // So is a word that comes at once.
                page.inputMethod.setField(written);
                // The new word follows both lines in the same list, so the two lines have to go
                // with the old word and "in" has to stay, whether the strokes come singly or at
                // once.
                page.writer.moveTo(old.left, 100);
                for (const PenStroke& stroke : page.writer.write("in"))
                    lines.push_back(stroke);
                EXPECT_EQ(cross(), "we go in now") << word << " " << isTogether << " " << device;
            }
        }
    }
}

TEST(LiveCursiveThreads, WriteASignInPlaceOfAStruckLetter) {
    const struct {
        const char* text;
        int pause;  ///< before the sign
    } cases[] = {{"some", 300}, {"2310", 300}, {"一国十三", 100}};
    // From the middle of the letter
    const std::vector<std::vector<float>> signs[] = {
        {{-6, -3, 6, -3}, {-6, 3, 6, 3}},
        {{-6, 0, 6, 0}, {0, -6, 0, 6}},
        {{-7, 0, 7, 0}, {2, -4, 7, 0, 2, 4}},
    };
    for (const auto& c : cases) {
        const InkField written = support::field(c.text);
        // The second item of the field is the one that is struck, so it has neighbours on both
        // sides.
        const nivu::Point middle = written.items()[1].boundingRect().center();
        // Takes the points by value and shifts the copy, so the signs can be used again for the
        // next text. Even places hold x and odd ones y.
        const auto moved = [&middle](std::vector<float> way) {
            for (size_t i = 0; i < way.size(); i += 2) {
                way[i] += middle.x();
                way[i + 1] += middle.y();
            }
            return way;
        };
        for (const auto& sign : signs) {
            Page page;
            page.inputMethod.setField(written);
            page.put({page.writer.draw(moved({-7, 0, 7, 0}))});
            // Nothing below makes sense unless the strike was heard as an erase, so the test stops
            // here if it was not.
            ASSERT_EQ(page.listener.count("erase"), 1) << c.text;
            page.writer.wait(c.pause);
            for (const std::vector<float>& way : sign)
                page.put({page.writer.draw(moved(way))});
            // One item goes and the strokes of the sign come. Four items and a sign of two strokes
            // give 4 - 1 + 2 = 5; a sign taken for another strike would give less.
            EXPECT_EQ(page.inputMethod.field().items().size(),
                      written.items().size() - 1 + static_cast<int>(sign.size()))
                << c.text << " " << &sign - signs;
        }
    }
}

TEST(LiveCursiveThreads, WriteALetterOverAnotherThatBeginsWithItsBar) {
    for (const float width : {0.8F, 1.3F, 1.7F}) {
        Page page;
        page.write("s");
        const PenBox old = page.write("o");
        page.write("me");
        const InkField written = page.inputMethod.field();
        page.writer.wait(5000);
        page.writer.moveTo(old.centerX() - 8, 100);
        PenInk t = page.writer.write("t");
        // Half the length of the bar, for letters 20 high: 8, 13 or 17 to each side. The widest
        // bar passes well beyond the old letter, as a strike would.
        const float reach = width * 20 / 2, middle = PenBox(PenInk{t[1]}).centerX();
        page.writer.wait(100);
        for (const Device device : everyDevice) {
            page.device = device;
            for (const float y : {78, 82, 85}) {
                PenInk ink = {page.writer.draw({middle - reach, y, middle + reach, y}), t[0]};
                // The writer makes the stem first, but here the bar leads. If the stem starts at
                // 1000 and the bar ends at 1500, its points move by 600, so it begins at 1600,
                // which is 100 after the bar.
                for (support::PenPoint& point : ink[1])
                    point.time += ink[0].back().time + 100 - t[0].front().time;
                page.inputMethod.setField(written);
                page.putTogether(ink);
                // The bar alone could be a strike through the "o". With the stem behind it, both
                // must end up as one "t" in place of the old letter.
                EXPECT_EQ(page.text(), "stme") << width << " " << y << " " << device;
            }
        }
    }
}

TEST(LiveCursiveThreads, ScratchOutAWordThatWasJustWritten) {
    for (const Device device : everyDevice) {
        for (const char* word : {"sunday", "will", "is"}) {
            Page page;
            page.device = device;
            page.write("we go ");
            const PenInk wrong = page.write(word);
            // With just 100 ms between them the scratch could pass for a part of the word, such as
            // a late bar. It must erase all the same, and the place must be free for "ten"
            // afterwards.
            page.writer.wait(100);
            page.put({page.writer.scratchOut(wrong)});
            EXPECT_EQ(page.text(), "we go") << word << " " << device;
            page.writer.wait(100);
            page.writer.moveTo(PenBox(wrong).left, 100);
            page.write("ten");
            EXPECT_EQ(page.text(), "we go ten") << word << " " << device;
        }
        Page page;
        page.device = device;
        page.write("we g");
        const PenBox o = page.write("o");
        page.writer.wait(100);
        // Three times round on the outline of the "o" goes to and fro much like a scratch, but it
        // follows the letter and so must not erase it.
        const support::Ellipse again{o.centerX(), o.centerY(), o.width() / 2, o.height() / 2};
        page.put({page.writer.draw(again.arc(0, 3 * 360))});
        EXPECT_EQ(page.listener.count("erase"), 0) << device;
    }
}

TEST(LiveCursiveThreads, ScratchOutTheEndOfWhatWasJustWritten) {
    // The wrong part is a word, several words, or the last letters of a word that goes on. Blanks
    // at the end are not expected to stay, so "we go " leaves "we go".
    const struct {
        const char *right, *wrong, *text;
    } cases[] = {
        {"we go ", "home", "we go"},    {"we ", "go home", "we"}, {"", "it", ""},
        {"we go ho", "me", "we go ho"}, {"wat", "er", "wat"},     {"windo", "w", "windo"},
        {"lette", "r", "lette"},        {"sunda", "y", "sunda"},  {"wil", "l", "wil"},
    };
    for (const Device device : everyDevice) {
        for (const auto& c : cases) {
            for (int passes = 4; passes <= 9; ++passes) {
                Page page;
                page.device = device;
                page.write(c.right);
                const PenBox wrong = page.write(c.wrong);
                page.writer.wait(100);
                // A hand overshoots a little to the sides, here by 3.
                const PenBox wide(wrong.left - 3, wrong.top, wrong.right + 3, wrong.bottom);
                page.put({scratchedLevel(page.writer, wide, passes)});
                EXPECT_EQ(page.text(), c.text) << c.wrong << " " << passes << " " << device;
                // Some go on with a line.
                page.writer.wait(100);
                // The scratch has already taken the ink, so there is nothing under this line. It
                // must count as more of the same gesture and not be read as a dash.
                page.put({page.writer.draw({wide.left, 90, wide.right, 90})});
                EXPECT_EQ(page.text(), c.text) << c.wrong << " " << passes << " " << device;
            }
        }
    }
}

TEST(LiveCursiveThreads, KeepALetterThatIsMadeBolderAtOnce) {
    for (const Device device : everyDevice) {
        for (const char* letter : {"l", "r", "1", "j", "h", "x", "M", "K"}) {
            for (const int passes : {3, 5, 8}) {
                Page page;
                page.device = device;
                page.write("we go");
                PenStroke stem = page.write(letter).front();
                page.writer.wait(100);
                std::vector<float> path;
                // Follows the first stroke of the letter again and again, turned round after each
                // pass as the pen does not leave the page. Passes lie 1 to the right and 1 to the
                // left in turn, so they nearly cover each other.
                for (int i = 0; i < passes; ++i) {
                    const float stray = i % 2 == 0 ? 1 : -1;
                    for (const support::PenPoint& point : stem) {
                        path.push_back(point.x + stray);
                        path.push_back(point.y);
                    }
                    std::ranges::reverse(stem);
                }
                page.put({page.writer.draw(path)});
                EXPECT_EQ(page.listener.count("erase"), 0)
                    << letter << " " << passes << " " << device;
            }
        }
    }
}

TEST(LiveCursiveThreads, KeepWhatIsFilledOrUnderlinedAtOnce) {
    for (const Device device : everyDevice) {
        Page page;
        page.device = device;
        page.put({page.writer.draw(support::Ellipse{110, 90, 12, 12}.arc())});
        page.writer.wait(100);
        // The circle has a radius of 12 around (110, 90) and the box reaches 8 from there on each
        // side. Its corners are about 11.3 away, so the filling stays inside the outline.
        page.put({scratchedLevel(page.writer, {102, 82, 118, 98}, 8)});
        EXPECT_EQ(page.listener.count("erase"), 0) << device;
        // The tails of the letters reach into a flourish.
        page.writer.moveTo(160, 100);
        const PenBox name = page.write("young");
        page.writer.wait(100);
        // The box starts just above the baseline and goes down to 110, so it crosses the tails of
        // "y" and "g" but hardly the bodies of the letters.
        page.put({scratchedLevel(page.writer, {name.left, 99, name.right, 110}, 5)});
        EXPECT_EQ(page.listener.count("erase"), 0) << device;
    }
}

TEST(LiveCursiveThreads, ScratchSmallWordsOutAfterASketchOnALargePage) {
    geometry::GeometryParameters drawing;
    drawing.setValue(geometry::GeometryKeys::DrawingWidth, 2560);
    drawing.setValue(geometry::GeometryKeys::DrawingHeight, 1600);
    // This setting belongs to no page or input method, so it also holds for pages made later. The
    // test checks that a large drawing does not change what counts as a scratch over small
    // writing.
    kx::SketchFormatter::tuneFor(drawing);
    for (const Device device : everyDevice) {
        for (const char* word : {"is", "to", "go"}) {
            Page page;
            page.writer = Writer({.xHeight = 8});
            page.device = device;
            page.write("we ");
            const PenBox old = page.write(word);
            page.writer.wait(5000);
            // Letters with an x-height of 8 reach from 92 to the baseline at 100, and the passes
            // go 1 beyond on both sides.
            page.put({scratchedLevel(page.writer, {old.left, 91, old.right, 101}, 5)});
            EXPECT_EQ(page.text(), "we") << word << " " << device;
        }
    }
    // Puts the setting back, or the tests that follow in the same process would run with the large
    // drawing.
    kx::SketchFormatter::tuneFor({});
}

TEST(LiveCursiveThreads, ScratchOutAWordInSeveralGoes) {
    for (const char* word : {"sunday", "buy", "home"}) {
        Page page;
        page.write("call mum on ");
        const PenBox old = page.write(word);
        const InkField written = page.inputMethod.field();
        page.writer.wait(5000);
        const PenBox left(old.left, old.top, old.centerX(), old.bottom);
        const PenBox right(old.centerX(), old.top, old.right, old.bottom);
        const auto line = [&](float y, float endY) {
            return page.writer.draw({old.left - 3, y, old.right + 3, endY});
        };
        // Each stroke covers one half of the word and they meet in the middle. These go in
        // together, as one scratch with the pen lifted in between.
        const PenInk halves[] = {
            {page.writer.scratchOut(left), page.writer.scratchOut(right)},
            {scratchedLevel(page.writer, left, 5), scratchedLevel(page.writer, right, 5)}};
        // Each stroke passes over the whole word, so the first may erase it alone. The later ones
        // then find nothing under them and still have to vanish, which is why these go in both at
        // once and one by one.
        const PenInk ways[] = {
            {page.writer.scratchOut(old), page.writer.scratchOut(old)},
            {page.writer.scratchOut(old), page.writer.strikeThrough(old)},
            {page.writer.strikeThrough(old), page.writer.scratchOut(old)},
            {line(86, 86), line(91, 90), line(95, 96)},
            {line(old.top, old.bottom), line(old.bottom, old.top)},
        };
        for (const Device device : everyDevice) {
            page.device = device;
            for (const PenInk& goes : halves) {
                page.inputMethod.setField(written);
                page.putTogether(goes);
                EXPECT_EQ(page.text(), "call mum on")
                    << word << " " << device << " " << &goes - halves;
            }
            for (const PenInk& goes : ways) {
                for (const bool isTogether : {false, true}) {
                    page.inputMethod.setField(written);
                    if (isTogether)
                        page.putTogether(goes);
                    else
                        for (const PenStroke& stroke : goes)
                            page.put({stroke});
                    EXPECT_EQ(page.text(), "call mum on")
                        << word << " " << device << " " << &goes - ways << " " << isTogether;
                }
            }
        }
    }
}

TEST(LiveCursiveThreads, EraseNothingOfTheNextLineHoweverCloseItIs) {
    // Much closer than the 80 of the guide lines, so a scratch on the second line comes near the
    // ink of the first.
    for (const float lineGap : {40, 48}) {
        Page page;
        page.writer = Writer({.lineGap = lineGap, .seed = 2});
        page.inputMethod.setField(InkField());  // without its guide lines
        page.write("we see some new water\n");
        std::vector<PenInk> words;
        for (const char* word : {"now ", "home ", "is"})
            words.push_back(page.write(word));
        const InkField written = page.inputMethod.field();
        page.writer.wait(5000);
        // The pen goes to the left edge of the "h" in "home", on the baseline of the second line.
        // The "T" written last in the table then replaces that "h".
        page.writer.moveTo(PenBox(PenInk{words[1][0]}).left, 100 + lineGap);
        const struct {
            PenInk ink;
            const char* second;
        } cases[] = {
            {{page.writer.scratchOut(words[0])}, "home is"},
            {{page.writer.scratchOut(words[1])}, "now is"},
            {{page.writer.scratchOut(words[2])}, "now home"},
            {page.writer.write("T"), "now Tome is"},
        };
        for (const Device device : everyDevice) {
            page.device = device;
            for (const auto& c : cases) {
                page.inputMethod.setField(written);
                page.putTogether(c.ink);
                // The first line is part of the expected text each time, as a gesture that reached
                // too far up or down would damage it.
                EXPECT_EQ(page.text(), "we see some new water\n" + nivu::String(c.second))
                    << lineGap << " " << device;
            }
        }
    }
}

TEST(LiveCursiveThreads, ScratchOneLetterOutUpAndDown) {
    for (const float xHeight : {14, 20}) {
        Page page;
        page.writer = Writer({.xHeight = xHeight});
        std::vector<PenInk> letters;
        for (const char* letter : {"h", "o", "m", "e", "w", "u"})
            letters.push_back(page.write(letter));
        const InkField written = page.inputMethod.field();
        ASSERT_EQ(page.text(), "homewu");
        page.writer.wait(5000);
        // The text that remains, in the order of the letters above: without "h", without "o" and
        // so on.
        const char* left[] = {"omewu", "hmewu", "hoewu", "homwu", "homeu", "homew"};
        for (const Device device : everyDevice) {
            page.device = device;
            for (size_t i = 0; i < letters.size(); ++i) {
                for (const int passes : {5, 6, 7}) {
                    const PenBox old(letters[i]);
                    const float step = old.width() / static_cast<float>(passes);
                    std::vector<float> path;
                    // The way runs up and down while it creeps to the right, unlike a scratch that
                    // goes from side to side. For a letter 20 wide and 5 passes each turn lies 4
                    // further on, 2 beyond the ink above or below.
                    for (int k = 0; k <= passes; ++k) {
                        path.push_back(old.left + step * static_cast<float>(k));
                        path.push_back(k % 2 == 0 ? old.bottom + 2 : old.top - 2);
                    }
                    page.inputMethod.setField(written);
                    page.put({page.writer.draw(path)});
                    std::string text = page.text().string();
                    // The gap that a letter leaves may be read as a blank, which is not the matter
                    // here.
                    std::erase(text, ' ');
                    EXPECT_EQ(text, left[i]) << xHeight << " " << passes << " " << device;
                }
            }
        }
    }
}

TEST(LiveCursiveThreads, ScratchOneLetterOutSlantedAndWide) {
    Page page;
    page.write("buy ");
    const PenBox old = page.write("a");
    page.write(" now");
    const InkField written = page.inputMethod.field();
    page.writer.wait(5000);
    // A quick hand turns before it has reached the edges.
    const float left = old.left - 7, top = old.top + 3, bottom = old.bottom - 3;
    // Each way up goes 17 or 18 to the right and each way back 10 to the left, so the whole moves
    // on by 7 or 8 each time. It starts 7 before the letter and may end well beyond it, yet must
    // not take the words on either side.
    const PenStroke scratch =
        page.writer.draw({left, old.bottom, left + 18, top, left + 8, bottom, left + 25, top,
                          left + 15, bottom, left + 32, top, left + 22, old.bottom});
    for (const Device device : everyDevice) {
        page.device = device;
        page.inputMethod.setField(written);
        page.put({scratch});
        EXPECT_EQ(page.text(), "buy now") << device;
    }
}

TEST(LiveCursiveThreads, ScratchAShortWordOutWithAFewPasses) {
    for (const char* word : {"42", "on", "we"}) {
        Page page;
        page.write("buy ");
        const PenBox old = page.write(word);
        page.write(" now");
        const InkField written = page.inputMethod.field();
        page.writer.wait(5000);
        for (const int passes : {4, 5, 6}) {
            std::vector<float> path;
            // The turns are spread over both characters, so 4 passes leave about two for each.
            // That has to be enough to erase the whole word and not be read as a "w" or an "m".
            for (int i = 0; i <= passes; ++i) {
                path.push_back(std::lerp(old.left, old.right,
                                         static_cast<float>(i) / static_cast<float>(passes)));
                path.push_back(i % 2 == 0 ? old.bottom + 2 : old.top - 2);
            }
            for (const Device device : everyDevice) {
                page.device = device;
                page.inputMethod.setField(written);
                page.put({page.writer.draw(path)});
                EXPECT_EQ(page.text(), "buy now") << word << " " << passes << " " << device;
            }
        }
    }
}

TEST(LiveCursiveThreads, KeepTheLettersOfAHandThatJoinsThem) {
    // Like the "m", with a stroke that leads in from the left
    const std::vector<float> w = {0,    0,   .25F, .5F, .45F, .9F, .6F,  1, .55F, .1F, .75F,  0,
                                  .95F, .3F, 1.1F, 1,   1.1F, .1F, 1.3F, 0, 1.5F, .3F, 1.65F, 1};
    for (const Device device : everyDevice) {
        for (const std::vector<float>& letter : {joinedM, w}) {
            // The shapes are given in x-heights, so 20 brings them to the size of the page, with
            // the baseline at 100.
            const auto drawnAt = [&letter](Writer& writer, float left) {
                std::vector<float> path;
                for (size_t i = 0; i < letter.size(); i += 2) {
                    path.push_back(left + 20 * letter[i]);
                    path.push_back(100 - 20 * letter[i + 1]);
                }
                return writer.draw(path);
            };
            Page page;
            page.device = device;
            page.write("h");
            const PenBox o = page.write("o");
            const InkField written = page.inputMethod.field();
            // Right behind the "o", which it touches, and a while later over it
            page.put({drawnAt(page.writer, o.right - 4)});
            // "h" and "o" have one stroke each, so three strokes mean that the joined letter was
            // added and nothing was taken away.
            EXPECT_EQ(page.inputMethod.field().topLevelSegment().strokeCount(), 3) << device;
            page.inputMethod.setField(written);
            page.writer.wait(5000);
            // The shapes are 38 and 33 wide, so starting 17 before the middle of the "o" puts them
            // about centred over it.
            page.put({drawnAt(page.writer, o.centerX() - 17)});
            EXPECT_EQ(page.listener.count("erase"), 0) << device;
            // The new letter may replace the "o" or stand beside it, which gives two or three
            // strokes. Fewer would mean that it was taken for a scratch.
            EXPECT_GE(page.inputMethod.field().topLevelSegment().strokeCount(), 2) << device;
        }
    }
}

TEST(LiveCursiveThreads, WriteALetterOverAnother) {
    for (const float xHeight : {14, 20}) {
        Page page;
        page.writer = Writer({.xHeight = xHeight});
        const PenInk first = page.write("h"), second = page.write("o"), third = page.write("m");
        page.write("e it");
        const InkField written = page.inputMethod.field();
        page.writer.wait(5000);
        for (const Device device : everyDevice) {
            page.device = device;
            // Several of these go up and down or have bars, and so look like a scratch or a strike
            // on the letter below.
            for (const char* letter : {"M", "W", "m", "w", "B", "8", "H", "E", "t", "x", "k"}) {
                const struct {
                    const PenInk& old;
                    std::string before, after;
                } places[] = {{first, "", "ome it"}, {second, "h", "me it"}, {third, "ho", "e it"}};
                for (const auto& place : places) {
                    // A second writer makes the letter just to measure it, so the pen of the page
                    // neither moves nor loses time. The width is needed to centre the new letter
                    // over the old one.
                    const PenBox old(place.old), ink(Writer({.xHeight = xHeight}).write(letter));
                    page.inputMethod.setField(written);
                    page.writer.moveTo(old.centerX() - ink.width() / 2, 100);
                    page.putTogether(page.writer.write(letter));
                    // Exactly one letter changes: an "M" over the "o" of "home it" gives "hMme
                    // it".
                    EXPECT_EQ(page.text(), (place.before + letter + place.after).c_str())
                        << xHeight << " " << device;
                }
            }
        }
    }
}

TEST(LiveCursiveThreads, StrikeOutWordsThatStandFarApart) {
    for (const float gap : {24, 50, 90}) {
        Page page;
        const PenBox on = page.write("on");
        page.writer.moveTo(on.right + gap, 100);
        const PenBox it = page.write("it");
        const InkField written = page.inputMethod.field();
        page.writer.wait(5000);
        for (const Device device : everyDevice) {
            page.device = device;
            for (const float y : {90, 93, 96}) {
                page.inputMethod.setField(written);
                // One line from the first word to the end of the second. The wide gap must not
                // make it a dash between them or a strike through just one.
                page.put({page.writer.draw({on.left, y, it.right, y})});
                EXPECT_EQ(page.text(), "") << gap << " " << y << " " << device;
            }
            page.inputMethod.setField(written);
            // The words were read with a blank between them, and the gesture has to remove it
            // whatever the width of the gap.
            page.put({page.writer.cutUp(on, it)});
            EXPECT_EQ(page.text(), "onit") << gap << " " << device;
        }
    }
}

TEST(LiveCursiveThreads, UnderlineWhatReachesBelowTheBaseline) {
    for (const char* word : {"jpg", "some", "gypsy"}) {
        Page page;
        page.write("a ");
        const PenBox ink = page.write(word);
        page.write(" b");
        const InkField written = page.inputMethod.field();
        nivu::List<nivu::Rect> boxes;
        nivu::List<float> baselines, shifts;
        for (const kx::Segment& character : written.segments(kx::Candidate::Char)) {
            const nivu::Rect box = character.inkRange().boundingRect();
            // Blanks have no ink and get no box, so the three lists stay in step with the
            // characters that have some.
            if (character.isEmpty())
                continue;
            boxes.append(nivu::Rect(box.getLeft(), 70, box.getWidth(), 40));  // as a font's are
            baselines.append(100);
            shifts.append(20);
        }
        // The same text set in boxes from 70 to 110, the same for tall and low letters. A line at
        // 105 then lies inside the boxes, so their height cannot tell whether it is under the
        // word.
        const InkField typeset = kx::Formatter::fontifyRange(
            written, written.topLevelSegment().inkRange(), boxes, baselines, shifts);
        page.writer.wait(5000);
        int underlined = 0;
        for (const Device device : everyDevice) {
            page.device = device;
            for (const InkField& field : {written, typeset}) {
                page.inputMethod.setField(field);
                // At 105 the line is below the baseline but crosses the tails of "jpg" and
                // "gypsy". It must underline, while the one at 90 through the bodies of the
                // letters erases.
                page.put({page.writer.draw({ink.left, 105, ink.right, 105})});
                // The listener lives as long as the page and goes on counting, so the expected
                // number grows with each underline.
                EXPECT_EQ(page.listener.count("underline"), ++underlined) << word << " " << device;
                EXPECT_EQ(page.text(), written.selectedLabel()) << device;
                page.inputMethod.setField(field);
                page.put({page.writer.draw({ink.left - 3, 90, ink.right + 3, 90})});
                EXPECT_EQ(page.text(), "a b") << word << " " << device;
            }
        }
    }
}

TEST(LiveCursiveThreads, OverwriteBothEndsOfALineAtOnce) {
    Page page;
    const PenInk first = page.write("o");
    page.write("ne keeps on");
    const PenInk last = page.write("e");
    page.writer.wait(5000);
    PenInk ink;
    // Two letters far apart in one batch. The box around both spans the whole line, so each must
    // be matched with the ink under it, or the words between would be overwritten as well.
    for (const auto& [old, letter] : {std::pair{first, "a"}, {last, "s"}}) {
        page.writer.moveTo(PenBox(old).left, 100);
        ink.push_back(page.writer.write(letter).front());
    }
    page.putTogether(ink);
    EXPECT_EQ(page.text(), "ane keeps ons");
}

TEST(LiveCursiveThreads, OverwriteTwoWordsAtOnce) {
    Page page;
    page.write("one ");
    const PenInk old = page.write("nose came");
    page.write(" six");
    page.writer.wait(5000);
    page.writer.moveTo(PenBox(old).left, 100);
    // The blank between the new words comes from the gap in the ink. Both old words have to go,
    // and none of the new letters may be taken for a correction of its new neighbour.
    page.putTogether(page.writer.write("case none"));
    EXPECT_EQ(page.text(), "one case none six");
}

TEST(LiveCursiveThreads, ComeToRestOverPointsThatAreNoNumbers) {
    Page page;
    page.write("one ");
    const float nan = std::numeric_limits<float>::quiet_NaN();
    // Half a minute ago, so that the strokes are not waited for as writing that may still go on.
    const long long time = nivu::TimeStamp().milliseconds() - 30000;
    // One stroke each with a number missing in x, again in x on another line, and in y. A
    // comparison with such a value is false, so sorting or searching by place has nothing to hold
    // on to, and the work must still come to an end.
    page.inputMethod.addStrokes({support::stroke({{nan, 90}, {210, 100}}, time),
                                 support::stroke({{nan, 170}, {230, 180}}, time),
                                 support::stroke({{250, nan}, {250, 100}}, time)});
    page.inputMethod.waitIdle();
    // Three strokes of "one" and the three odd ones: none is dropped.
    EXPECT_EQ(page.inputMethod.field().topLevelSegment().strokeCount(), 6);
}

TEST(LiveCursiveThreads, TypeWithGesturesIntoAnEmptyField) {
    Page page;
    for (const PenStroke& gesture : {page.writer.space(), page.writer.backspace()})
        page.put({gesture});
    EXPECT_EQ(page.text(), "\b");
}

TEST(LiveCursiveThreads, GoOnWithTypedText) {
    Page page;
    InkField typed = InkField::fromLabel("typed text");
    // setField() takes the layout along with the text, so the guide lines are copied from the old
    // field or they would be lost.
    typed.setInkLayout(page.inputMethod.field().inkLayout());
    page.inputMethod.setField(typed);
    page.write("one ");
    // Typed text has no strokes whose place could be compared, yet the new word must come behind
    // it with a blank between.
    EXPECT_EQ(page.text(), "typed text one");
    page.write("two\nsix");
    EXPECT_EQ(page.text(), "typed text one two\nsix");
}

TEST(LiveCursiveThreads, GoOnBehindTypedTextAndACircledLetter) {
    Page page;
    page.inputMethod.disableGestures(kx::InputMethod::Gesture::All);
    page.inputMethod.setField(InkField::fromLabel("ok"));
    const PenInk letter = page.write("I");
    // With gestures off the circle selects nothing. It is ink like any other and makes a circled
    // letter out of the "I".
    page.put({page.writer.circle(letter)});
    page.writer.moveTo(300, 100);
    page.write("one");
    EXPECT_EQ(page.text(), "ok Ⓘ one");
}

TEST(LiveCursiveThreads, ReadFromRightToLeft) {
    Page page("he_IL-ak-cur");
    // The pen starts on the right, since the writer goes to the left with this alphabet.
    page.writer.moveTo(600, 100);
    // One sees a bracket the other way round in text from right to left.
    page.write("שלום 12 )אב( הוא\nאב, ");
    // The brackets are written the way they look, ")" before the word, and must come back in the
    // order of the text, "(" first. The number keeps its digits from left to right inside the
    // line.
    EXPECT_EQ(page.text(), "שלום 12 (אב) הוא\nאב,");
    const PenInk last = page.write("הוא");
    EXPECT_EQ(page.text(), "שלום 12 (אב) הוא\nאב, הוא");
    page.writer.wait(5000);
    page.put({page.writer.strikeThrough(last)});
    EXPECT_EQ(page.text(), "שלום 12 (אב) הוא\nאב,");
}

TEST(LiveCursiveThreads, EditOnBothSidesOfANumberFromRightToLeft) {
    Page page("he_IL-ak-cur");
    page.writer.moveTo(600, 100);
    const PenInk first = page.write("אב "), number = page.write("12 "), last = page.write("הוא");
    page.writer.wait(5000);
    const InkField written = page.inputMethod.field();
    // The word on the left is given first, which here is the later one in the text: the number
    // stands to the left of the first word. Each gap gets its own cases, since a number runs
    // against the direction of the line around it.
    const struct {
        PenStroke gesture;
        const char* edited;
    } cases[] = {
        {page.writer.cutDown(number, first), "אב  12 הוא"},
        {page.writer.cutDown(last, number), "אב 12  הוא"},
        {page.writer.cutUp(number, first), "אב12 הוא"},
        {page.writer.cutUp(last, number), "אב 12הוא"},
        {page.writer.joinLink(number, first), "אב12 הוא"},
        {page.writer.joinLink(last, number), "אב 12הוא"},
    };
    for (const Device device : everyDevice) {
        page.device = device;
        for (const auto& c : cases) {
            page.inputMethod.setField(written);
            page.put({c.gesture});
            EXPECT_EQ(page.text(), c.edited) << device;
        }
    }
    // The field still holds the result of the last case, so the new line is added to "אב 12הוא".
    page.writer.moveTo(600, 180);
    page.write("אב");
    EXPECT_EQ(page.text(), "אב 12הוא\nאב");
}

TEST(LiveCursiveThreads, ReadBothDirectionsOnOneLine) {
    // The Latin word comes from an input method that reads Latin and is then grafted into the
    // Hebrew field with its ink, so that the line holds readings of both directions.
    Page latin;
    latin.writer.moveTo(420, 100);
    latin.writer.wait(5000);
    const PenInk hello = latin.write("hello");
    Page page("he_IL-ak-cur");
    page.writer.moveTo(600, 100);
    page.write("אב");
    page.inputMethod.setField(InkField::grafted(
        {page.inputMethod.field(), InkField::fromLabel(" "), latin.inputMethod.field()},
        kx::Candidate::Sentence));
    page.writer.wait(10000);
    // Left of "hello", which starts at 420. In a line from right to left that is behind it.
    page.writer.moveTo(400, 100);
    const PenInk last = page.write("שלום 12");
    EXPECT_EQ(page.text(), "אב hello שלום 12");
    page.writer.wait(5000);
    // The gap has the last words on its left and "hello" on its right. Just the blank between them
    // may go, although the text changes its direction there.
    page.put({page.writer.cutUp(last, hello)});
    EXPECT_EQ(page.text(), "אב helloשלום 12");
}

TEST(LiveCursiveThreads, KeepWordsOfAnotherScriptWhole) {
    Page hebrew("he_IL-ak-cur");
    hebrew.writer.moveTo(400, 100);
    hebrew.write("שלום, אב");
    Page page;
    page.write("say ");
    // The Hebrew words were read by another input method, and the one of this page reads English.
    // It has to keep them whole, comma and order included, while new ink arrives beside them.
    page.inputMethod.setField(InkField::grafted(
        {page.inputMethod.field(), InkField::fromLabel(" "), hebrew.inputMethod.field()},
        kx::Candidate::Sentence));
    page.writer.wait(10000);
    page.writer.moveTo(420, 100);
    // Each stroke goes in by itself, so the Hebrew words must outlast one reading after another.
    for (const PenStroke& stroke : page.writer.write("to me"))
        page.put({stroke});
    EXPECT_EQ(page.text(), "say שלום, אב to me");
}

TEST(LiveCursiveThreads, WriteAndEraseOnManyLinesInAnyOrder) {
    struct Word {
        std::string text;
        PenBox place;
    };
    const struct {
        const char* alphabet;
        std::vector<std::string> words;
        float start, step;
    } cases[] = {
        {"en_US-ak-cur", {"one", "ten", "blue", "12"}, 100, 120},
        {"he_IL-ak-cur", {"אב", "הוא", "שלום", "12"}, 900, -120},
    };
    for (const auto& c : cases) {
        Page page(c.alphabet);
        page.writer.wait(-3600000);  // what comes is still long ago
        std::map<int, std::vector<Word>> lines;
        // A fixed seed and an engine laid down by the standard give the same edits in each run, so
        // a failure can be repeated by its number.
        std::minstd_rand random(1);
        // The lowest bits are dropped before the remainder is taken. The count must not be zero,
        // so a word is picked only after the line was found not to be empty.
        const auto pick = [&random](size_t count) { return random() / 16 % count; };
        for (int i = 0; i < 40; ++i) {
            page.writer.wait(5000);
            const int line = static_cast<int>(pick(6));
            std::vector<Word>& words = lines[line];
            if (!words.empty() && pick(3) == 0) {
                const auto word = words.begin() + static_cast<long>(pick(words.size()));
                page.put({pick(2) == 0 ? page.writer.strikeThrough(word->place)
                                       : page.writer.scratchOut(word->place)});
                words.erase(word);
            } else {
                // For an empty line this lies one step before the start, so the first word lands
                // on the start itself: 100 - 120 + 120, or 900 + 120 - 120 from right to left.
                // Otherwise the new word comes one step from the middle of the last one.
                const float last = words.empty() ? c.start - c.step : words.back().place.centerX();
                page.writer.moveTo(last + c.step, 100 + 80 * static_cast<float>(line));
                const std::string& text = c.words[pick(c.words.size())];
                words.push_back({text, page.write(text.c_str())});
            }
            // The expected text is built from the map, whose keys run from the top line down.
            // Lines without words add nothing, not even a break, and a break is set only if some
            // text stands before it.
            std::string text;
            for (const auto& [number, line] : lines) {
                for (size_t k = 0; k < line.size(); ++k)
                    text += (k > 0 ? " " : text.empty() ? "" : "\n") + line[k].text;
            }
            // Each step builds on the last, so after one difference the rest would say nothing
            // more.
            ASSERT_EQ(page.text(), text.c_str()) << i;
        }
    }
}

TEST(LiveCursiveThreads, LoseNothingWhateverIsAskedInBetween) {
    Page page;
    const PenInk first = page.writer.write("hello world\n");
    const PenInk second = page.writer.write("next line");
    for (const kx::InkItem& stroke : support::strokes(first))
        page.inputMethod.addStroke(stroke);
    // Taking the field and setting it again while the first strokes may still be in work must not
    // drop them or add them twice.
    page.inputMethod.setField(page.inputMethod.field());
    for (const kx::InkItem& stroke : support::strokes(second))
        page.inputMethod.addStroke(stroke);
    page.inputMethod.waitIdle();
    EXPECT_EQ(page.text(), "hello world\nnext line");

    const InkField written = page.inputMethod.field();
    page.draw(page.writer.write("\nand more"));
    // A new configuration, though equal to the old one, empties the field, and the ink just handed
    // over must not turn up afterwards.
    page.inputMethod.setConfig(page.inputMethod.config());
    EXPECT_EQ(page.text(), "");
    page.inputMethod.setField(written);
    page.write("\nagain");
    EXPECT_EQ(page.text(), "hello world\nnext line\nagain");
    // The test ends without waiting, so the page has to go while there is still ink in work.
    page.draw(page.writer.write("\nthe end"));
}

TEST(LiveCursiveThreads, JoinKeepsAMarginToAGestureBeforeTheText) {
    struct : kx::InputMethodListener {
        // Called while the gesture is being handled, the one moment at which the test takes its
        // strokes and asks for the field that a join would give.
        void eraseGesture(kx::InputMethod* inputMethod, const kx::InkRange&) override {
            const InkField field = inputMethod->field();
            gesture = inputMethod->gestureStrokes();
            joined =
                inputMethod->defaultJoinGesture(field, field.segments()[0].inkRange().begin(), 5);
        }
        nivu::List<kx::InkItem> gesture;
        InkField joined;
    } listener;
    Page page;
    // The word to be moved stands far to the right on the first line, and the gesture comes on the
    // left of the next. A join then has to pull the text back towards the gesture.
    page.writer.moveTo(300, 100);
    page.write("one");
    page.writer.moveTo(100, 180);
    const PenInk two = page.write("two");
    page.writer.wait(5000);
    page.inputMethod.setListener(&listener);
    page.put({page.writer.strikeThrough(two)});
    // The next check reads the first stroke, so there must be one.
    ASSERT_EQ(listener.gesture.size(), 1);
    // The first word now begins just behind the middle of the gesture. The last 5 is the margin
    // that was handed to the join.
    EXPECT_FLOAT_EQ(listener.joined.segments()[0].inkRange().boundingRect().getLeft(),
                    listener.gesture[0].barycenter().x() + 0.5F + 5);
    page.inputMethod.setListener(nullptr);
}
