#include "im/cursive/cursiveinputmethod.h"

#include <gtest/gtest.h>

#include "support/boxes.h"
#include "support/livewriting.h"

namespace {

using kx::InkField;
using Gesture = kx::InputMethod::Gesture;

TEST(CursiveInputMethod, TakesFieldsWhoseCharactersAreWhole) {
    support::LiveWriting<kx::CursiveInputMethod> live("en_US-ak-cur");
    for (const InkField& field : {InkField(), support::field("ab\ncd"), InkField::fromLabel("ef"),
                                  support::BoxRow{3}.field("a b")}) {
        live.inputMethod.setField(field);
        EXPECT_FALSE(live.inputMethod.failed()) << live.inputMethod.errorString();
    }
    kx::Segment mixed = support::field("a").segments(kx::Candidate::Char).first();
    mixed.append(kx::InkRange(kx::InkItem::createCharBox(nivu::Rect(0, 0, 10, 10))));
    const nivu::String text = live.inputMethod.field().selectedLabel();
    live.inputMethod.setField(InkField::fromSegment(mixed));
    EXPECT_TRUE(live.inputMethod.errorString().contains("mixture of ink stroke and boxed"));
    EXPECT_EQ(live.inputMethod.field().selectedLabel(), text);
}

TEST(CursiveInputMethod, WorksAgainOnceItHasItsAlphabet) {
    support::LiveWriting<kx::CursiveInputMethod> live("en_US-ak-cur");
    live.inputMethod.disableGestures(Gesture::Erase);
    const kx::InputMethodConfig suitable = live.inputMethod.config();
    kx::InputMethodConfig boxed;
    boxed.addResource(ENGINE_RESOURCES "/en_US-ak-iso.res");
    live.inputMethod.setConfig(boxed);
    live.put(live.writer.write("lost"));
    EXPECT_EQ(live.inputMethod.field().selectedLabel(), "");
    live.inputMethod.setConfig(suitable);
    const support::PenInk ink = live.writer.write("ab");
    live.put(ink);
    live.writer.wait(5000);
    live.put({live.writer.strikeThrough(ink)});
    EXPECT_EQ(live.inputMethod.field().topLevelSegment().strokeCount(),
              static_cast<int>(ink.size()) + 1);
    EXPECT_EQ(live.listener.calls()[1], "configured 8");
    EXPECT_EQ(live.listener.calls()[2], "configured 0");
    EXPECT_EQ(live.listener.count("erase"), 0);
}

}  // namespace
