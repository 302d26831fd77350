#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <random>

#include "im/cursive/cursiveinputmethod.h"
#include "ink/inkdump.h"
#include "support/livewriting.h"

namespace {

using kx::InkField;
using support::PenInk;
using support::PenStroke;
using support::Writer;

/// Somebody who writes on guide lines, 80 apart, the first one at y = 100.
struct Page : support::LiveWriting<kx::CursiveInputMethod> {
    explicit Page(const char* alphabet = "en_US-ak-cur") : LiveWriting(alphabet) {
        kx::InkLayout lines;
        lines.setGuidelines(100, 80, 6);
        InkField empty;
        empty.setInkLayout(lines);
        inputMethod.setField(empty);
    }

    PenInk write(const char* text) {
        const PenInk ink = writer.write(text);
        put(ink);
        return ink;
    }
    nivu::String text() const { return inputMethod.field().selectedLabel(); }
};

}  // namespace

TEST(LiveCursiveThreads, ReadWhatThePenWritesOnTheLines) {
    Page page;
    const PenInk ink = page.writer.write("hello world\nthis is the next line");
    page.draw(ink);
    page.inputMethod.waitIdle();
    EXPECT_EQ(page.text(), "hello world\nthis is the next line");
    EXPECT_EQ(page.inputMethod.field().topLevelSegment().strokeCount(),
              static_cast<int>(ink.size()));
    const std::vector<std::string> calls = page.listener.calls();
    EXPECT_EQ(calls.front(), "configured 0");
    EXPECT_EQ(page.listener.count("update"), static_cast<int>(calls.size()) - 1);
}

TEST(LiveCursiveThreads, KeepAWordTogetherThatWasWrittenWithPauses) {
    Page page;
    for (const char* part : {"hel", "lo ", "wor", "l", "d"}) {
        page.write(part);
        page.writer.wait(5000);
    }
    EXPECT_EQ(page.text(), "hello world");
    page.writer.moveTo(100, 260);
    page.write("last");
    page.writer.moveTo(100, 180);
    page.write("middle");
    EXPECT_EQ(page.text(), "hello world\nmiddle\nlast");
}

TEST(LiveCursiveThreads, EditWrittenTextWithGestures) {
    PenInk one, two;
    const auto letter = [](const PenInk& word, int stroke) { return PenInk{word[stroke]}; };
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
             writer.moveTo(support::PenBox(letter(one, 0)).left, 100);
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
        Page page;
        page.inputMethod.enableGestures(kx::InputMethod::Gesture::All);
        one = page.write("one ");
        two = page.write("two ");
        page.write("six\nnext");
        page.writer.wait(5000);
        page.put({c.draw(page.writer)});
        EXPECT_EQ(page.listener.count(c.gesture), 1) << c.gesture;
        EXPECT_EQ(page.text(), c.edited) << c.gesture;
    }
}

TEST(LiveCursiveThreads, TellGesturesFromWritingThatComesWithThem) {
    for (const bool gestureFirst : {true, false}) {
        PenInk one, two;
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
            one = page.write("one ");
            two = page.write("two ");
            page.write("six ");
            page.writer.wait(5000);
            PenInk ink = page.writer.write("end");
            ink.insert(gestureFirst ? ink.begin() : ink.end(), c.draw(page.writer));
            page.inputMethod.addStrokes(support::strokes(ink));
            page.inputMethod.waitIdle();
            EXPECT_EQ(page.text(), c.edited + nivu::String(" end")) << gestureFirst;
        }
    }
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
    typed.setInkLayout(page.inputMethod.field().inkLayout());
    page.inputMethod.setField(typed);
    page.write("one ");
    EXPECT_EQ(page.text(), "typed text one");
    page.write("two\nsix");
    EXPECT_EQ(page.text(), "typed text one two\nsix");
}

TEST(LiveCursiveThreads, ReadFromRightToLeft) {
    Page page("he_IL-ak-cur");
    page.writer.moveTo(600, 100);
    // One sees a bracket the other way round in text from right to left.
    page.write("שלום 12 )אב( הוא\nאב, ");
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
    for (const auto& c : cases) {
        page.inputMethod.setField(written);
        page.put({c.gesture});
        EXPECT_EQ(page.text(), c.edited);
    }
    page.writer.moveTo(600, 180);
    page.write("אב");
    EXPECT_EQ(page.text(), "אב 12הוא\nאב");
}

TEST(LiveCursiveThreads, ReadBothDirectionsOnOneLine) {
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
    page.writer.moveTo(400, 100);
    const PenInk last = page.write("שלום 12");
    EXPECT_EQ(page.text(), "אב hello שלום 12");
    page.writer.wait(5000);
    page.put({page.writer.cutUp(last, hello)});
    EXPECT_EQ(page.text(), "אב helloשלום 12");
}

TEST(LiveCursiveThreads, KeepWordsOfAnotherScriptWhole) {
    Page hebrew("he_IL-ak-cur");
    hebrew.writer.moveTo(400, 100);
    hebrew.write("שלום, אב");
    Page page;
    page.write("say ");
    page.inputMethod.setField(InkField::grafted(
        {page.inputMethod.field(), InkField::fromLabel(" "), hebrew.inputMethod.field()},
        kx::Candidate::Sentence));
    page.writer.wait(10000);
    page.writer.moveTo(420, 100);
    for (const PenStroke& stroke : page.writer.write("to me"))
        page.put({stroke});
    EXPECT_EQ(page.text(), "say שלום, אב to me");
}

TEST(LiveCursiveThreads, WriteAndEraseOnManyLinesInAnyOrder) {
    struct Word {
        std::string text;
        support::PenBox place;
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
        std::minstd_rand random(1);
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
                const float last = words.empty() ? c.start - c.step : words.back().place.centerX();
                page.writer.moveTo(last + c.step, 100 + 80 * static_cast<float>(line));
                const std::string& text = c.words[pick(c.words.size())];
                words.push_back({text, page.write(text.c_str())});
            }
            std::string text;
            for (const auto& [number, line] : lines) {
                for (size_t k = 0; k < line.size(); ++k)
                    text += (k > 0 ? " " : text.empty() ? "" : "\n") + line[k].text;
            }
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
    page.inputMethod.setField(page.inputMethod.field());
    for (const kx::InkItem& stroke : support::strokes(second))
        page.inputMethod.addStroke(stroke);
    page.inputMethod.waitIdle();
    EXPECT_EQ(page.text(), "hello world\nnext line");

    const InkField written = page.inputMethod.field();
    page.draw(page.writer.write("\nand more"));
    page.inputMethod.setConfig(page.inputMethod.config());
    EXPECT_EQ(page.text(), "");
    page.inputMethod.setField(written);
    page.write("\nagain");
    EXPECT_EQ(page.text(), "hello world\nnext line\nagain");
    page.draw(page.writer.write("\nthe end"));
}

TEST(LiveCursiveThreads, JoinKeepsAMarginToAGestureBeforeTheText) {
    struct : kx::InputMethodListener {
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
    page.writer.moveTo(300, 100);
    page.write("one");
    page.writer.moveTo(100, 180);
    const PenInk two = page.write("two");
    page.writer.wait(5000);
    page.inputMethod.setListener(&listener);
    page.put({page.writer.strikeThrough(two)});
    ASSERT_EQ(listener.gesture.size(), 1);
    EXPECT_FLOAT_EQ(listener.joined.segments()[0].inkRange().boundingRect().getLeft(),
                    listener.gesture[0].barycenter().x() + 0.5F + 5);
    page.inputMethod.setListener(nullptr);
}
