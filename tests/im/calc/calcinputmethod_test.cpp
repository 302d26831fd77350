/*
 * Covers erasing in a solved formula and starting without an engine. The first test erases
 * different ranges of one field and checks what is left along with its modifiers, tags and pending
 * strokes. The second swaps an entry point of the engine library for a moment.
 */
#include "im/calc/calcinputmethod.h"

#include <gtest/gtest.h>

#include "hwr/enginecalls.h"
#include "ink/inkdump.h"
#include "support/calculation.h"
#include "support/livewriting.h"

namespace {

using kx::CalcInputMethod;
using kx::InkField;
using kx::InkLayout;
using kx::InkRange;
using kx::InkTag;

TEST(CalcInputMethod, ErasesWholeSymbolsAndTheResult) {
    InkField field = support::solved(support::calculation("sin30+25!"));
    field.setTag(InkTag(InkTag::Frozen, field.topLevelSegment().inkRange()));
    field.setPendingStrokes({support::straightStroke(3)});
    InkLayout layout;
    layout.setModifiers(InkLayout::Calc);
    field.setInkLayout(layout);

    // An empty range takes away only the result. The first item is just a part of "sin", yet the
    // whole symbol goes and "30+25!" is left. Erasing everything leaves the plain Calc modifier.
    const struct {
        InkRange range;
        const char* left;
        InkLayout::Modifier modifier;
    } cases[] = {
        {InkRange(), "sin30+25!", InkLayout::ForceReco},
        {field.items().first(), "30+25!", InkLayout::ForceReco},
        {field.topLevelSegment().inkRange(), "", InkLayout::Calc},
    };
    CalcInputMethod calculator;
    for (const auto& c : cases) {
        const InkField erased = calculator.defaultEraseGesture(field, c.range);
        EXPECT_EQ(erased.selectedLabel(), c.left);
        EXPECT_EQ(erased.inkLayout().modifiers(), nivu::Flags(c.modifier));
        EXPECT_EQ(erased.tagRange(InkTag::Frozen), erased.topLevelSegment().inkRange());
        EXPECT_EQ(erased.pendingStrokes(), field.pendingStrokes());
    }
}

TEST(CalcInputMethod, ReportsAMissingEngineOnceAndWorksWhenItIsThere) {
    using Live = support::LiveWriting<CalcInputMethod>;
    Live("math-ak", "math-grm");  // loads the library
    // A reference into the library's own table, so assigning to it changes what later callers get.
    auto& createEngine =
        const_cast<engineapi::EntryPoints*>(engineapi::entryPoints())->kxCreateEngine;
    const auto working = createEngine;
    createEngine = [](uint32_t, const void*) -> _kxReference* { return nullptr; };
    Live live("math-ak", "math-grm");
    // Restored before the first expectation, so the rest of the test has a working engine.
    createEngine = working;
    EXPECT_TRUE(live.inputMethod.failed());
    EXPECT_EQ(live.listener.calls().size(), 1u);

    // The configuration is the same as before; setting it again is enough to get the method
    // working.
    live.inputMethod.setConfig(live.inputMethod.config());
    live.put(live.writer.write("1+2"));
    EXPECT_EQ(support::textOf(support::solved(live.inputMethod.field())), "1+2=3");
}

}  // namespace
