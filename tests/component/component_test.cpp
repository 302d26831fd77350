// Setting a component up, and what it does before that.

#include "component/componentprivate.h"
#include "component/geometry/geometrycomponentprivate.h"
#include "component/geometry/geometrytest.h"
#include "support/sketch/livesketch.h"
#include "utils/archive.h"

using Error = kx::InputMethod::Error;

namespace {

// Setting this configuration fails when the resource is loaded, with error 6 in the listener's
// calls.
kx::InputMethodConfig withMissingResource() {
    kx::InputMethodConfig config;
    config.addResource("no such file.res");
    return config;
}

// The details name the numbers of the errors. Of 5, 4 and 6 the 4 stays, whatever the order of
// arrival; clearing 5 leaves it alone, while clearing None removes any error.
TEST(Component, TheLowerErrorStays) {
    GeometryComponent component;
    kx::ComponentPrivate& driver = *component.getPriv();
    driver.setError(Error::UnsuitableConfiguration, "five");
    driver.setError(Error::NotConfigured, "four");
    driver.setError(Error::ResourceNotLoaded, "six");
    driver.clearError(Error::UnsuitableConfiguration);
    EXPECT_EQ(component.errorString(), "Configuration has not been set (four)");
    driver.clearError(Error::None);
    EXPECT_EQ(component.errorString(), "No error");
}

// The triangle is drawn before any configuration and becomes three lines with the first one. The
// stroke after the failed one stays a raw stroke until a good configuration arrives, which makes
// it the fourth line. The error remains nevertheless, and the listener is not called again.
TEST(Component, StrokesOutliveFailedConfigurations) {
    GeometryDesk desk(GeometryDesk::unconfigured);
    desk.trace(desk.pen.polygon({a, b, c}));
    desk.configure();
    desk.component.setConfig(withMissingResource());
    EXPECT_EQ(desk.listener.takeCalls(), (Calls{"configured 0", "configured 6"}));
    EXPECT_EQ(desk.component.errorString(), "Resource file cannot be loaded (sketch)");

    desk.trace(farLine(desk));
    desk.component.setBooleanValue(GeometryComponent::ShowAllAppliedConstraints, true);
    EXPECT_EQ(desk.summary(), "1 strokes, 3 lines");
    desk.configure();
    EXPECT_EQ(desk.summary(), "4 lines");
    EXPECT_TRUE(desk.component.failed());
    EXPECT_EQ(desk.listener.takeCalls(), Calls{});
}

// The state holds the history as well as the drawing, so equal bytes before and after the second
// configuration prove that no step was added.
TEST(Component, ANewConfigurationKeepsTheDrawingAndIsNoStep) {
    GeometryDesk desk(GeometryDesk::longestTimeout);
    desk.trace(desk.pen.polygon({a, b, c}));
    desk.configure();
    const support::Bytes state = desk.state();
    desk.configure(300);
    EXPECT_EQ(desk.component.sketchConfig().freezeTimeout(), 300);
    EXPECT_EQ(desk.state(), state);
    desk.draw(farLine(desk));
    EXPECT_EQ(desk.summary(), "4 lines");
}

TEST(Component, WithoutAPageNothingHappens) {
    GeometryComponent component;
    component.setConfig(support::sketchConfig());
    nivu::Page empty;
    // The list needs the cast, since nullptr and a Page* have no common type to deduce. Both cases
    // must behave alike: no page, and a handle without one.
    for (nivu::Page* none : {static_cast<nivu::Page*>(nullptr), &empty}) {
        component.setPage(none);
        component.initialize();
        component.penDown(10, 10);
        component.penMove(200, 10);
        component.penUp(400, 10);
        component.clearPage();
        component.setBrushWidth(2);
        EXPECT_TRUE(component.setFloatValue(GeometryComponent::DotWidth, 3));
        EXPECT_EQ(component.currentState().getByteCount(), 0);
        // Joined by "or", the calls stop at the first that returns true, so the test passes just
        // when each has run and refused.
        EXPECT_FALSE(component.undo() || component.selectAll() || component.select(1) ||
                     component.isSelected(1) || component.closePage() ||
                     component.saveCardToTemp() || component.setBackgroundColor({}) ||
                     component.setItemLength(1, {50, ""}) || component.getItemInfo(1).valid() ||
                     component.getItemLength(1).valid());
        EXPECT_EQ(component.getRectForInfoDisplay(1, 4, 3), nivu::Rect(0, 0, 4, 3));
    }
}

TEST(Component, AWaitingStrokeStaysOnItsPageAndTheDrawingComesAlong) {
    GeometryDesk desk(GeometryDesk::longestTimeout);
    desk.trace(desk.pen.polygon({a, b, c}));
    desk.settle();
    const long side = desk.lineAt(onAB).id;
    // This stroke is still waiting for its timeout when the page changes, and must be finished on
    // the old page.
    desk.trace(farLine(desk));
    desk.component.select(side);
    desk.listener.takeCalls();

    // The other page has ink of its own under the ids that the drawing had.
    support::DrawingDesk other(nullptr);
    // Writes ink until its id reaches that of the side, so an id kept from the old page would now
    // hit foreign ink.
    while (other.write(support::straightTrail({10, 10}, {90, 90}), "Content") < side) {
    }
    const int inkOfOther = other.page.strokeCount();
    {
        // The handle dies with the block while the component goes on drawing on the page, so the
        // component must not depend on the pointer it was given.
        nivu::Page handle = other.page;
        desk.component.setPage(&handle);
    }
    EXPECT_EQ(desk.listener.takeCalls(), Calls{"deselected " + std::to_string(side) + " 0"});
    EXPECT_GE(desk.page.strokeCount(), 4);
    EXPECT_FALSE(desk.component.setItemInfo(side, {"wrong", false}));
    // Setting the page that is already there must not write or erase ink.
    desk.component.setPage(&other.page);
    EXPECT_EQ(other.page.strokeCount(), inkOfOther);

    desk.trace(farLine(desk, 650));
    desk.settle();
    // Three sides, the stroke that was waiting and the new one. The side has a new id above the
    // old one, and the refused label has not reached it.
    EXPECT_EQ(desk.summary(), "5 lines");
    EXPECT_GT(desk.lineAt(onAB).id, side);
    EXPECT_EQ(labelAt(desk, onAB), "");
}

// The second component finds ink on the page that it did not draw. Neither a setting, an aborted
// stroke nor a configuration may erase it or cause an update.
TEST(Component, SettingsAndAbortsLeaveInkThatWasOnThePage) {
    GeometryDesk first;
    drawTriangle(first);
    GeometryDesk second;
    second.component.setPage(&first.page);
    const int ink = first.page.strokeCount();
    second.component.setFloatValue(GeometryComponent::DotWidth, 3);
    second.component.penDown(600, 600);
    second.component.penAbort();
    second.configure();
    EXPECT_EQ(first.page.strokeCount(), ink);
    EXPECT_EQ(second.listener.updates(), 0);
}

TEST(Component, ValuesOutOfRangeAreRefused) {
    GeometryComponent component;
    // A refused value is not cut to the nearest limit: the former 200 stays.
    EXPECT_FALSE(component.setFloatValue(GeometryComponent::SingleTapMaxDuration, 600));
    EXPECT_EQ(component.floatValue(GeometryComponent::SingleTapMaxDuration), 200);
}

}  // namespace
