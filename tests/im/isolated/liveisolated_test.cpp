/*
 * Writes synthetic pen ink into six boxes and reads the text that the live input method
 * recognises. The fixture sets an empty row, and letter() fits writing into a box. After draw()
 * the tests wait for the method before they look at the text, whereas after put() they compare at
 * once. The cases cover old ink, high dots, fields put back during recognition, and gestures that
 * edit or type.
 */
#include <gtest/gtest.h>

#include <functional>

#include "im/isolated/isolatedinputmethod.h"
#include "support/boxes.h"
#include "support/livewriting.h"

namespace {

using kx::InkField;
using support::boxedText;
using support::BoxRow;
using support::PenBox;
using support::PenStroke;
using support::Writer;

class LiveIsolatedThreads : public testing::Test {
protected:
    LiveIsolatedThreads() { inputMethod.setField(row.field("______")); }

    PenBox box(int index) const {
        const nivu::Rect rect = row.box(index);
        return PenBox(rect.getLeft(), rect.getTop(), rect.getRight(), rect.getBottom());
    }
    support::PenInk letter(int index, const char* text) { return writer.writeIn(box(index), text); }
    void expectText(const char* text) const {
        EXPECT_EQ(boxedText(inputMethod.field()), text);
        EXPECT_TRUE(support::isInBoxes(inputMethod.field(), row)) << text;
    }

    const BoxRow row{6};
    support::LiveWriting<kx::IsolatedInputMethod> live{"en_US-ak-iso"};
    // Both references point into live, so live has to be declared before them.
    Writer& writer = live.writer;
    kx::InputMethod& inputMethod = live.inputMethod;
};

TEST_F(LiveIsolatedThreads, ReadWhatThePenWritesIntoTheBoxes) {
    live.draw(letter(0, "H"));
    live.draw(letter(1, "i"));
    live.draw(letter(3, "x"));
    inputMethod.waitIdle();
    // Box 2 was skipped and reads as a space; the boxes behind the text stay empty.
    expectText("Hi x__");
}

TEST_F(LiveIsolatedThreads, ReadInkThatIsOlderThanItsBoxes) {
    // The boxes are shifted far ahead in time, so their stamps are later than those of the ink.
    inputMethod.setField(row.field("______").timeShifted(nivu::TimeStamp().milliseconds()));
    for (const auto& [index, text] : {std::pair{0, "w"}, {1, "a"}, {2, "i"}, {3, "t"}})
        live.put(letter(index, text));
    expectText("wait__");
    // The recognised field must itself be acceptable as input.
    inputMethod.setField(inputMethod.field());
    EXPECT_FALSE(inputMethod.failed()) << inputMethod.errorString();
}

TEST_F(LiveIsolatedThreads, ReadADotAboveItsBox) {
    for (const int index : {1, 5}) {  // among others, and in the last box
        inputMethod.setField(row.field("______"));
        for (int i = 0; i < row.count; ++i)
            live.put(letter(i, i % 2 == 0 ? "s" : "o"));
        // After the pause the new letter replaces the one in the box instead of continuing it.
        writer.wait(2000);
        support::PenInk high = letter(index, "i");
        // Puts the bottom of the last stroke 2 above the top of the box. With that bottom at 30
        // and the box top at 10, the rise is 22 and the stroke ends at 8. The whole letter moves,
        // so its shape stays the same.
        const float rise = PenBox(support::PenInk{high.back()}).bottom - (box(index).top - 2);
        for (PenStroke& stroke : high)
            for (support::PenPoint& point : stroke)
                point.y -= rise;
        live.put(high);
        EXPECT_EQ(boxedText(inputMethod.field()), index == 1 ? "sisoso" : "sososi");
    }
}

TEST_F(LiveIsolatedThreads, ReadALetterBehindABoxWithoutInk) {
    writer.moveTo(box(4).left + 5, box(4).bottom - 20);
    // Drawn over box 4, but typed into box 0, the first empty one. That box then has a character
    // without strokes.
    live.put({writer.backspace()});
    writer.wait(2000);
    live.put(letter(1, "a"));
    expectText("\ba____");
}

TEST_F(LiveIsolatedThreads, LoseNothingWhenTheFieldIsPutBackWhileTheyRead) {
    // Whether a field arrives during recognition depends on timing, so the sequence is repeated.
    for (int i = 0; i < 20; ++i) {
        inputMethod.setField(row.field("______"));
        for (const auto& [index, text] : {std::pair{0, "H"}, {1, "a"}, {2, "t"}}) {
            live.draw(letter(index, text));
            // The field is read and put back at once, possibly before the last letter is
            // recognised; its strokes must survive.
            inputMethod.setField(inputMethod.field());
        }
        inputMethod.waitReco();
        expectText("Hat___");
    }
    live.draw(letter(3, "x"));  // ends while it reads
}

TEST_F(LiveIsolatedThreads, EditWithGesturesWhileTheBoxesStay) {
    const struct {
        const char* gesture;
        std::function<PenStroke()> draw;
        // Every case starts from "ab cd_". Striking out b closes its box, as it ends a word: the
        // rest moves up to "a cd__". The tap is reported but edits nothing.
        const char* edited;
    } cases[] = {
        {"erase", [&] { return writer.strikeThrough(box(1)); }, "a cd__"},
        {"erase", [&] { return writer.scratchOut(box(3)); }, "ab d__"},
        {"insert", [&] { return writer.cutDown(box(0), box(1)); }, "a b cd"},
        {"join", [&] { return writer.cutUp(box(1), box(2)); }, "abcd__"},
        {"singleTap", [&] { return writer.tap(box(0)); }, "ab cd_"},
    };
    inputMethod.enableGestures(kx::InputMethod::Gesture::All);
    for (const auto& [index, text] : {std::pair{0, "a"}, {1, "b"}, {3, "c"}, {4, "d"}})
        live.put(letter(index, text));
    expectText("ab cd_");
    const InkField written = inputMethod.field();
    writer.wait(2000);
    for (const support::Device device : support::everyDevice) {
        SCOPED_TRACE(device);
        live.device = device;
        for (const auto& c : cases) {
            inputMethod.setField(written);
            // The listener counts over the whole test, so only the difference tells of this
            // gesture.
            const int before = live.listener.count(c.gesture);
            live.put({c.draw()});
            EXPECT_EQ(live.listener.count(c.gesture), before + 1) << c.gesture;
            expectText(c.edited);
        }
        // With gestures enabled, these letters must still be read as text: each replaces b in box
        // 1.
        for (const char* text : {"x", "M", "W", "m"}) {
            inputMethod.setField(written);
            live.putTogether(letter(1, text));
            expectText(("a" + std::string(text) + " cd_").c_str());
        }
    }
}

TEST_F(LiveIsolatedThreads, TypeWithGesturesInEmptyBoxes) {
    const struct {
        const char* gesture;
        std::function<PenStroke()> draw;
        // Drawn over box 4, the space and the backspace go to the first empty box, while the
        // return stays in box 4 with empty boxes before it.
        const char* text;
    } cases[] = {
        {"space", [&] { return writer.space(); }, " _____"},
        {"backspace", [&] { return writer.backspace(); }, "\b_____"},
        {"return", [&] { return writer.lineReturn(); }, "____\n_"},
    };
    for (const auto& c : cases) {
        for (const bool isHeard : {true, false}) {
            inputMethod.setListener(isHeard ? &live.listener : nullptr);
            inputMethod.setField(row.field("______"));
            writer.moveTo(box(4).left + 5, box(4).bottom - 20);
            live.put({c.draw()});
            // The count is 1 in both rounds: the first is heard, and the second has no listener to
            // add to it. The text must change all the same, so the edit does not depend on a
            // listener.
            EXPECT_EQ(live.listener.count(c.gesture), 1) << c.gesture;
            expectText(c.text);
        }
    }
}

}  // namespace
