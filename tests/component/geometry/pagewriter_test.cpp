/*
 * Makes single engine operations refuse and checks what a page writer still gets onto the page. A
 * drawing is made once and its field is kept, then written again and again to a separate page,
 * where the stroke count tells how much arrived. Each refusal is paired with the message it must
 * log, and the same write is repeated after it to show that the lost items return.
 */
#include "component/geometry/pagewriter.h"

#include "component/geometry/geometrytest.h"
#include "support/collectedlog.h"
#include "support/enginehook.h"

namespace {

using namespace engineapi;
using support::EngineHook;

TEST(PageWriter, WhatTheEngineRefusesIsLoggedAndComesWithTheNextWrite) {
    const kx::InkField field = [] {
        GeometryDesk desk;
        drawTriangle(desk);
        markAngle(desk, a, b, c);
        return desk.field();
    }();
    support::SquarePage paper;
    nivu::Selector selector(&paper.page, nullptr);
    geometry::PageWriter writer(&selector);
    writer.setPage(&paper.page);
    const auto itemsWritten = [&] {
        writer.writeToPage(field, {}, {});
        return paper.page.strokeCount();
    };
    const int whole = itemsWritten();
    ASSERT_GT(whole, 3);

    static const Reference engine = nivu::EngineFactory::instance()->handle();
    const struct {
        void (*refuse)(EngineHook&);
        const char* logged;
        // The count expected while the engine refuses: 3 when the sides are written but the mark
        // fails, 0 when no item gets through.
        int items;
    } cases[] = {
        {[](EngineHook& hook) { hook.operations<JsonInterface>(engine).createTimestamp = nullptr; },
         "Failed to serialize constraint item!", 3},
        {[](EngineHook& hook) {
             hook.operations<StrokeBuilderInterface>(engine).start = [](auto...) { return false; };
         },
         "Failed to serialize constraint item: ", 3},
        {[](EngineHook& hook) {
             hook.operations<InkInterface>(engine).addTag = [](auto...) { return int64_t{-1}; };
         },
         "Failed to add empty tag for new StrokeId", 0},
        {[](EngineHook& hook) { hook.operations<InkInterface>(engine).addItem = nullptr; },
         "Failed to serialize item: ", 0},
    };
    for (const auto& c : cases) {
        {
            // The log and the hook last until the end of this block, so the next write meets the
            // engine as it was.
            const support::CollectedLog log(nivu::Log::Setup);
            EngineHook hook;
            c.refuse(hook);
            EXPECT_EQ(itemsWritten(), c.items) << c.logged;
            EXPECT_NE(log.text().find(c.logged), std::string::npos) << c.logged;
        }
        EXPECT_EQ(itemsWritten(), whole) << c.logged;
    }
}

}  // namespace
