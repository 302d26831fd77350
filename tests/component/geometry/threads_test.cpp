// An impatient application, whose listener and delegate call back as far as they may.

#include <atomic>
#include <random>
#include <set>
#include <thread>

#include "component/geometry/geometrytest.h"
#include "hwr/documentengine.h"
#include "utils/archive.h"

namespace {

/// Reads what it draws, and looks for half a rewrite: there an id would come twice.
class ReadingView : public support::SvgDelegate {
public:
    // Emptying the set here limits the search for a repeated id to one draw update, as the same
    // item comes again with the next.
    void beginModelDrawUpdate() override {
        SvgDelegate::beginModelDrawUpdate();
        ids.clear();
    }
    // An id of -1 is passed over, as is any item that arrives before the session has stored the
    // component. The calls below go back into the component while it is drawing, so they also show
    // that reading from inside a draw neither blocks nor fails.
    void beginItemID(long id, void* metadata) override {
        SvgDelegate::beginItemID(id, metadata);
        // One load of the atomic serves both the null check and the calls after it.
        GeometryComponent* const reader = component;
        if (id == -1 || !reader)
            return;
        EXPECT_TRUE(ids.insert(id).second);
        reader->getItemLength(id);
        reader->getItemInfo(id);
        reader->getRectForInfoDisplay(id, 40, 20);
        reader->isSelected(id);
        reader->canUndo();
        reader->zoom();
        lastID = id;
    }

    // Null until the desk has been constructed, because the view must exist before the desk that
    // draws into it.
    std::atomic<GeometryComponent*> component = nullptr;
    // Written by whichever thread draws and read by the threads that act, hence atomic. It is -1
    // until an item has been drawn, so an action may well pass an id that belongs to nothing.
    std::atomic<long> lastID = -1;

private:
    std::set<long> ids;
};

/// Does one thing after another to a component, on one thread.
class Impatient {
public:
    Impatient(GeometryDesk& desk, const ReadingView& view, nivu::Page& otherPage, unsigned seed)
        : desk(desk), view(view), otherPage(otherPage), random(seed) {}

    // Builds the whole table of actions and runs one of them, picked at random. The listener
    // passes false, which turns the last action from a configuration into a deselection.
    void act(bool mayConfigure) {
        GeometryComponent& component = desk.component;
        // Both coordinates are 100, 300, 500 or 700, so strokes often meet what earlier ones left.
        const Point place(100 + below(4) * 200, 100 + below(4) * 200);
        const std::function<void()> actions[] = {
            [&] {
                desk.trace(pen.through({place, place + Point(200, 0)}));
            },
            [&] {
                desk.trace(pen.polygon({place, place + Point(90, 0), place + Point(20, 70)}));
            },
            [&] { desk.trace(pen.circle(place, 40)); },
            [&] { desk.trace(pen.tick(place + Point(50, 0), place)); },
            [&] {
                desk.trace(pen.scribble({place.x() - 50, place.y() - 50, 150, 100}));
            },
            [&] { component.penDown(place.x(), place.y()); },
            [&] { component.penAbort(); },
            [&] { desk.tap(place + Point(60, 0)); },
            [&] { component.select(view.lastID); },
            [&] { component.selectAll(); },
            [&] {
                component.setItemLength(view.lastID, {50 + below(100), ""});
            },
            [&] {
                component.setItemInfo(view.lastID, {"x", true});
            },
            [&] { component.setBooleanValue(component.ShowAllAppliedConstraints, below(2) > 0); },
            [&] { component.enableExplicitDetection(component.Parallelism); },
            [&] { component.setBrushWidth(1 + below(5)); },
            [&] { component.setCurrentTool(static_cast<nivu::NIVUTool>(random() % 5)); },
            [&] { component.setBackgroundColor(nivu::Color::Pink); },
            [&] { component.setZoom(1); },
            [&] { component.undo(); },
            [&] { component.redo(); },
            [&] { below(3) > 0 ? component.drawFrame() : component.clearPage(); },
            [&] { state = desk.state(); },
            [&] {
                // The state is empty until the action above has stored one, so restoring from
                // nothing is tried too.
                component.setState({state.data(), static_cast<int>(state.size()), 1}, nullptr);
            },
            [&] {
                // Three times in four this is the desk's own page; otherwise the other page or
                // none, one time in eight each.
                component.setPage(below(4) > 0 ? &desk.page : below(2) > 0 ? &otherPage : nullptr);
            },
            [&] { mayConfigure ? desk.configure(below(4) > 0 ? 250 : 1) : component.deselect(); },
        };
        actions[random() % std::size(actions)]();
    }

private:
    // A whole number from 0 to limit - 1, so the limit must not be 0.
    float below(unsigned limit) { return static_cast<float>(random() % limit); }

    GeometryDesk& desk;
    const ReadingView& view;
    nivu::Page& otherPage;
    std::minstd_rand random;
    support::SketchPen pen;
    support::Bytes state;
};

// Brings the desk back to a known configuration and page, draws one more line, and compares the
// result with a fresh desk restored from the same state.
void expectPageShowsCurrentStep(GeometryDesk& desk) {
    desk.configure();
    desk.component.setPage(&desk.page);
    desk.trace(farLine(desk, 950));
    GeometryDesk fresh(GeometryDesk::unconfigured);
    // The random actions may have switched this setting, and the two descriptions can be compared
    // only if both desks agree on it.
    fresh.component.setBooleanValue(
        GeometryComponent::ShowAllAppliedConstraints,
        desk.component.booleanValue(GeometryComponent::ShowAllAppliedConstraints));
    fresh.restore(desk.state());
    EXPECT_EQ(describe(desk), describe(fresh));
}

void session(unsigned seed) {
    support::SquarePage other;
    ReadingView view;
    // Filled after the desk exists, yet declared before it: the desk is destroyed first, so a late
    // callback still finds the listening application, its mutex and its counter.
    std::optional<Impatient> listening;
    std::mutex listeningMutex;
    // Limits how often the listener acts, since its actions can cause further callbacks.
    std::atomic<int> callbacksLeft = 25;

    GeometryDesk desk(GeometryDesk::shortestTimeout, &view);
    view.component = &desk.component;
    listening.emplace(desk, view, other.page, seed + 1000);
    desk.listener.onCall = [&](const std::string&) {
        static thread_local bool isInside = false;
        // The flag is tested first because a thread must not try to lock a std::mutex that it
        // already holds. When another thread is acting, the call is dropped instead of waiting,
        // which could end in a deadlock.
        if (isInside || !listeningMutex.try_lock())
            return;
        isInside = true;
        if (callbacksLeft-- > 0)
            listening->act(false);
        isInside = false;
        listeningMutex.unlock();
    };

    Impatient application(desk, view, other.page, seed);
    for (unsigned i = 0; i < 60 + seed % 7; ++i)
        application.act(true);
    // Even seeds destroy the desk with work still pending; odd ones let it settle and compare the
    // outcome.
    if (seed % 2 == 0)
        return;  // in the middle of whatever goes on
    // Without this the listener could go on changing the component while it settles and is
    // compared.
    callbacksLeft = 0;
    desk.settle();
    expectPageShowsCurrentStep(desk);
}

// The first session runs before the count, so that objects created once and kept do not look like
// leaks. The later sessions must bring the count back to the same number.
TEST(GeometryComponentThreads, AnythingInAnyOrder) {
    session(1);
    nivu::Document::flushProxy();
    const int objects = nivu::EngineFactory::getUserObjCount();
    for (unsigned seed = 2; seed <= 6; ++seed) {
        SCOPED_TRACE(seed);
        session(seed);
    }
    nivu::Document::flushProxy();
    EXPECT_EQ(nivu::EngineFactory::getUserObjCount(), objects);
}

// This thread holds the page until the test ends. If a pen call waited for the page, join() would
// never return.
TEST(GeometryComponentThreads, ThePenMovesWhileThePageIsLocked) {
    GeometryDesk desk;
    drawTriangle(desk);
    const nivu::PageMutex asInALongDraw(desk.page);
    std::thread([&] {
        desk.component.penDown(600, 600);
        desk.component.penMove(700, 600);
        EXPECT_TRUE(desk.component.canUndo());
    }).join();
}

}  // namespace
