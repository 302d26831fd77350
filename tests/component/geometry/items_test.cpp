// Selecting, measuring and labelling the items of a page.

#include <set>

#include "component/geometry/geometrytest.h"

namespace {

// Builds the text that takeCalls is compared with: for a type whose number is 2, call("selected",
// 7, type) gives "selected 7 2". The inner parentheses make a std::string first, because a plain
// name + " " would try to add two pointers.
std::string call(const char* name, long id, GeometryComponent::GeometryItemType type) {
    return name + (" " + std::to_string(id)) + " " + std::to_string(type);
}

TEST(Selection, ATapSelectsADotOrMarkBeforeASingleLineAndStoresNothing) {
    GeometryDesk desk;
    drawTriangle(desk);
    desk.drawDot({400, 500});
    markAngle(desk, a, b, c);
    const long dot = desk.items(DrawnItem::Point).at(0).id;
    const DrawnItem side = desk.lineAt(onAC);
    const DrawnItem arc = desk.marks(GeometryComponent::AngleEquality).at(0);
    // Taken before the first tap and compared at the end, so a selection that left a trace in the
    // stored page would show up as a difference.
    const support::Bytes before = desk.state();

    // The tap is about 47 units away from onAC (25 across, 40 along the other axis) and still
    // selects the side, so a tap needs no direct hit.
    desk.tap(onAC + Point(25, -40));
    EXPECT_EQ(desk.listener.takeCalls(),
              Calls{call("selected", side.id, GeometryComponent::LineItem)});
    EXPECT_TRUE(desk.listener.lastMiddle().almostEquals(middleOf(side)));
    ASSERT_EQ(desk.picture().overlay.size(), 1u);
    EXPECT_EQ(firstOf(desk.picture().overlay[0]), firstOf(side));

    // On it again, between two lines, on nothing, and beyond the reach of the selector's own tap.
    for (const Point place : {onAC, c + Point(2, 8), Point(800, 100), Point(300, 518)}) {
        desk.tap(place);
        EXPECT_EQ(desk.listener.takeCalls(), Calls{}) << place;
        EXPECT_TRUE(desk.component.isSelected(side.id)) << place;
    }

    // The dot was drawn at (400, 500), 10 units away. The order of the two calls matters: the
    // listener hears of the old item's deselection before the new selection.
    desk.tap({390, 500});
    EXPECT_EQ(desk.listener.takeCalls(),
              (Calls{call("deselected", side.id, GeometryComponent::LineItem),
                     call("selected", dot, GeometryComponent::PointItem)}));
    desk.tap(a + Point(42, -6));
    EXPECT_EQ(desk.listener.takeCalls().back(),
              call("selected", arc.id, GeometryComponent::ConstraintItem));
    desk.component.deselect();
    EXPECT_FALSE(desk.component.isSelected(arc.id));
    EXPECT_TRUE(desk.picture().overlay.empty());
    EXPECT_EQ(desk.state(), before);
    EXPECT_EQ(desk.summary(), "4 lines, 1 dots");
}

TEST(Selection, ATapIsOneWhateverTheDeviceTellsOfIt) {
    GeometryDesk desk;
    drawTriangle(desk);
    const long side = desk.lineAt(onAC).id;
    // The deselection at the end of a pass makes the next device earn its own selection; without
    // it a tap that did nothing would pass on the selection left from before.
    for (const support::Device device : support::everyDevice) {
        desk.device = device;
        desk.tap(onAC);
        EXPECT_TRUE(desk.component.isSelected(side)) << device;
        desk.component.deselect();
    }
    // Settling gives a tap that was wrongly taken for ink the time to become a figure, which would
    // then change the summary.
    desk.settle();
    EXPECT_EQ(desk.summary(), "3 lines");
}

TEST(Selection, TheListenerMayUndoWhenAStrokeDeselects) {
    GeometryDesk desk;
    // The callback calls back into the component while the component is still telling of the
    // deselection, so undo has to work in the middle of the new stroke's handling.
    desk.listener.onCall = [&](const std::string& told) {
        if (told.starts_with("deselected"))
            desk.component.undo();
    };
    drawTriangle(desk);
    desk.tap(onAB);
    // This stroke ends the selection made by the tap, and the undo in the callback takes the whole
    // triangle away. The stroke itself survives, which leaves one line instead of four.
    desk.trace(farLine(desk));
    desk.settle();
    EXPECT_EQ(desk.summary(), "1 lines");
}

TEST(Items, OnlyTheIdOfAnItemNamesOne) {
    GeometryDesk desk;
    drawTriangle(desk);
    const long side = desk.lineAt(onAB).id;
    setLabel(desk, side, "AB");
    desk.component.select(side);
    const support::Bytes before = desk.state();
    const std::vector<DrawnItem> items = desk.picture().items();
    // The range takes in negative ids and zero as well as numbers near those in use; ids that are
    // on the page are skipped.
    for (long id = -2; id < 60; ++id) {
        if (std::ranges::count(items, id, &DrawnItem::id) > 0)
            continue;
        // A single true result in this chain fails the check: an unknown id can be neither
        // selected, described, measured nor given a length.
        EXPECT_FALSE(desk.component.select(id) || desk.component.getItemInfo(id).valid() ||
                     desk.component.getItemLength(id).valid() || setLength(desk, id, 100))
            << id;
        EXPECT_FALSE(desk.component.setItemInfo(id, {"none", false})) << id;
    }
    // A refused select must also leave the earlier selection alone, not clear it.
    EXPECT_TRUE(desk.component.isSelected(side));
    EXPECT_EQ(desk.state(), before);
}

TEST(Items, WhatTakesNoSuchValueChangesNothing) {
    GeometryDesk desk;
    drawTriangle(desk);
    desk.draw(desk.pen.circle({750, 750}, 100));
    markAngle(desk, a, b, c);
    const long line = desk.lineAt(onAB).id, circle = desk.items(DrawnItem::Arc).at(0).id;
    const long angle = desk.marks(GeometryComponent::AngleEquality).at(0).id;
    const support::Bytes before = desk.state();
    // The values lie just outside what is accepted: 0.1 and 1281 fail for a line where 0.11 and
    // 1280 pass, and 180.01 fails for an angle where 180 passes. NAN compares false with
    // everything, so a plain range test could let it through. The circle refuses even a length
    // that suits a line.
    const std::pair<long, float> cases[] = {{line, 0.1f}, {line, -5},       {line, NAN},
                                            {line, 1281}, {angle, 180.01f}, {angle, 0},
                                            {circle, 100}};
    for (const auto& [id, value] : cases)
        EXPECT_FALSE(setLength(desk, id, value)) << id << " " << value;
    EXPECT_FALSE(desk.component.setItemInfo(angle, {"no mark takes a label", false}));
    // With the detection of both kinds of value switched off, even 100 for the line and 50 for the
    // angle are refused, though both are in range.
    desk.component.disableExplicitDetection(GeometryComponent::LengthValue |
                                            GeometryComponent::AngleValue);
    EXPECT_FALSE(setLength(desk, line, 100) || setLength(desk, angle, 50));
    EXPECT_EQ(desk.state(), before);
}

TEST(Items, AValueThatTheDrawingCannotTakeChangesNothing) {
    GeometryDesk desk;
    drawTriangle(desk);
    ASSERT_TRUE(setLength(desk, desk.lineAt(onAB).id, 420));
    markAngle(desk, a, b, c);
    const support::Bytes before = desk.state();
    // An angle of 180 is allowed in itself, as an open corner takes it. Here the corner belongs to
    // a closed triangle with one side held at 420, so the request fails and must leave no
    // half-made change.
    EXPECT_FALSE(setLength(desk, desk.marks(GeometryComponent::AngleEquality).at(0).id, 180));
    EXPECT_EQ(desk.state(), before);

    // The side would run past its corner.
    desk.component.clearPage();
    desk.draw(desk.pen.circle({400, 400}, 200));
    // The three corners lie on the circle to within a unit: (541, 259) is 141 from the centre both
    // ways, which makes about 199.4. The side asked for below is a chord, and 550 exceeds the
    // diameter of 400.
    desk.draw(desk.pen.polygon({{200, 400}, {541, 259}, {500, 573}}));
    const std::string inscribed = describe(desk);
    EXPECT_FALSE(setLength(desk, desk.lineAt({350, 486}).id, 550));
    EXPECT_EQ(describe(desk), inscribed);
}

TEST(Items, AFreeLineAndAnOpenCornerTakeTheExtremeValues) {
    GeometryDesk desk;
    desk.draw(farLine(desk));
    const long line = desk.items(DrawnItem::Line).at(0).id;
    EXPECT_TRUE(setLength(desk, line, 1280) && setLength(desk, line, 0.11f));
    for (const support::Device device : support::everyDevice) {
        SCOPED_TRACE(device);
        desk.device = device;
        // The page is emptied for each device, so the summary below counts what this pass drew and
        // nothing left by the one before.
        desk.component.clearPage();
        // The path b, a, c has no closing side, so the angle at its corner is free to open.
        desk.draw(desk.pen.through({b, a, c}));
        markAngle(desk, a, b, c);
        EXPECT_TRUE(setLength(desk, desk.marks(GeometryComponent::AngleEquality).at(0).id, 180));
        // At 180 degrees the two arms lie in one direction and become a single line, so the
        // summary counts one line and not two.
        EXPECT_EQ(desk.summary(), "1 lines");
    }
}

TEST(Items, ThePiecesOfALineKeepTheirLabelsWhenItIsCutAnew) {
    // A piece this short fuses with its neighbour in every beautification, and is cut off again.
    for (const Point shortened : {Point(170, 500), Point(450, 500)}) {
        GeometryDesk desk;
        desk.draw(desk.pen.through({a, b}));
        // This line starts at (250, 500) on the first one and cuts it into a left and a right
        // piece, each with an id of its own.
        desk.draw(desk.pen.through({{250, 500}, {330, 300}}));
        const long left = desk.lineAt({170, 500}).id, right = desk.lineAt({450, 500}).id;
        setLabel(desk, left, "left");
        setLabel(desk, right, "right");
        ASSERT_TRUE(setLength(desk, desk.lineAt(shortened).id, 10));
        // New ink starts another beautification, in which the line is cut anew. The ids taken
        // before it must still lead to the right labels, whichever piece was shortened to 10.
        desk.draw(farLine(desk));
        EXPECT_EQ(desk.component.getItemInfo(left).getLabel(), "left") << shortened;
        EXPECT_EQ(desk.component.getItemInfo(right).getLabel(), "right") << shortened;
    }
}

TEST(Items, ALengthKeepsTheStrokesThatWait) {
    GeometryDesk desk;
    drawTriangle(desk);
    const long side = desk.lineAt(onAC).id;
    // These two strokes are traced but not settled when the length is set. The three sides and
    // both strokes make five lines, so the request must not drop ink that is still waiting.
    desk.trace(farLine(desk, 600));
    desk.trace(farLine(desk, 800));
    EXPECT_TRUE(setLength(desk, side, 250));
    EXPECT_EQ(desk.summary(), "5 lines");
    EXPECT_NEAR(desk.component.getItemLength(side).getValue(), 250, 0.06f);
}

TEST(Items, ALabelStaysUntilItIsRemovedOrUndone) {
    GeometryDesk desk;
    drawTriangle(desk);
    const long side = desk.lineAt(onAC).id;
    setLabel(desk, side, "côté");
    desk.draw(farLine(desk));
    // A label alone does not switch on the display of the value; giving a length does, as the next
    // lines show.
    EXPECT_FALSE(desk.component.getItemInfo(side).getDisplayValue());
    setLength(desk, side, 280);
    EXPECT_TRUE(desk.component.getItemInfo(side).getDisplayValue());
    setLabel(desk, side, "");

    // Entry n is the label after n steps: triangle, label, far line, length, label removed. The
    // first undo goes back from step 5 to step 4, where the label is "côté" again; the undo to
    // step 1 takes it away.
    const char* labels[] = {"", "", "côté", "côté", "côté", ""};
    for (int step = 4; step > 0; --step) {
        ASSERT_TRUE(desk.component.undo());
        EXPECT_EQ(desk.component.getItemInfo(side).getLabel(), labels[step]) << step;
    }
    ASSERT_TRUE(desk.component.undo());
    for (int step = 1; step <= 5; ++step) {
        ASSERT_TRUE(desk.component.redo());
        // The side is looked up by its place here, so the check does not depend on the id it has
        // after the redo.
        EXPECT_EQ(labelAt(desk, onAC), labels[step]) << step;
    }
    EXPECT_EQ(labelAt(desk, onAB), "");
}

TEST(Items, ALabelForAStrokeThatHasNotSettledGoesToWhatItBecomes) {
    GeometryDesk desk(GeometryDesk::longestTimeout);
    desk.trace(farLine(desk));
    // With the longest timeout the ink is still a raw stroke at this point, and its id is that of
    // a stroke. The label is then looked for at the place of the line.
    setLabel(desk, desk.items(DrawnItem::Stroke).at(0).id, "new");
    EXPECT_EQ(labelAt(desk, {790, 825}), "new");
}

TEST(Items, AValueForOneOfTwoEqualAnglesAtOneVertexGoesBetweenItsOwnArms) {
    // Seen from the vertex the ends lie at 0, 45 and about 100 degrees, so the two angles are
    // about 45 and 55 before the marks make them equal.
    const Point vertex(200, 600), ends[] = {{600, 600}, {470, 330}, {130, 220}};
    for (const std::size_t chosen : {0u, 1u}) {
        GeometryDesk desk;
        desk.trace(desk.pen.through({ends[0], vertex, ends[2]}));
        desk.draw(desk.pen.through({vertex, ends[1]}));
        desk.draw(desk.pen.angleArc(vertex, ends[0], ends[1], 50));
        desk.draw(desk.pen.angleArc(vertex, ends[1], ends[2], 65));
        ASSERT_TRUE(
            setLength(desk, desk.marks(GeometryComponent::AngleEquality).at(chosen).id, 55));
        // Both angles are measured whichever mark got the value: the chosen one has to take 55
        // between its own arms, and the equality has to carry it to the other.
        EXPECT_NEAR(degreesAt(desk, vertex, ends[0], ends[1]), 55, 0.1f) << chosen;
        EXPECT_NEAR(degreesAt(desk, vertex, ends[1], ends[2]), 55, 0.1f) << chosen;
    }
}

TEST(Items, EveryIdThatIsDrawnWorksAlsoAfterARedo) {
    GeometryDesk desk;
    // Shows the implied constraints too, so that their ids are among those tried below.
    desk.component.setBooleanValue(GeometryComponent::ShowAllAppliedConstraints, true);
    drawTriangle(desk);
    markAngle(desk, a, b, c);
    markAngle(desk, b, a, c);
    desk.draw(desk.pen.circle({750, 750}, 100));
    desk.drawDot({800, 200});
    while (desk.component.undo()) {
    }
    while (desk.component.redo()) {
    }

    std::set<long> ids;
    const std::vector<DrawnItem> items = desk.picture().items();
    for (const DrawnItem& item : items) {
        // insert reports false for a value already in the set, so two items with the same id fail
        // here.
        EXPECT_TRUE(ids.insert(item.id).second);
        EXPECT_TRUE(desk.component.select(item.id));
        EXPECT_TRUE(desk.component.getItemLength(item.id).valid());
    }
    for (const DrawnItem& item : items) {
        // Marks are left out because they take no label.
        if (!item.constraint)
            setLabel(desk, item.id, std::to_string(item.id).c_str());
    }
    desk.draw(farLine(desk, 550));
    int labelled = 0;
    for (const DrawnItem& item : desk.picture().items())
        labelled += !desk.component.getItemInfo(item.id).getLabel().isEmpty();
    // Three sides, the circle and the dot carry labels; the line added last has none. A label lost
    // or doubled in the new beautification changes the count.
    EXPECT_EQ(labelled, 5);
}

TEST(Items, TheInformationBoxAvoidsTheInk) {
    GeometryDesk desk;
    desk.component.disableImplicitDisplay(~0);
    desk.drawDot({300, 300});
    const DrawnItem dot = desk.items(DrawnItem::Point).at(0);
    const auto corner = [&] {
        // Measured from the dot, so the expected numbers do not depend on where exactly the dot
        // settled.
        return desk.component.getRectForInfoDisplay(dot.id, 100, 50).topLeft() - firstOf(dot);
    };
    // The box is 100 wide and 50 high: -50 centres it on the dot, and 12.5 is the gap between
    // them.
    EXPECT_TRUE(corner().almostEquals({-50, 12.5f})) << corner();
    // This line begins 40 beyond the dot and runs through the first place of the box, so the box
    // moves to the other side with the same gap: -12.5 - 50 = -62.5.
    desk.draw(desk.pen.through({{300, 340}, {300, 600}}));
    EXPECT_TRUE(corner().almostEquals({-50, -62.5f})) << corner();
    // The box now starts near x = 250, and this line passes at x = 240, close enough to push it
    // over to the right of the dot.
    desk.draw(desk.pen.through({{240, 100}, {240, 500}}));
    EXPECT_GT(corner().x(), 0);
}

}  // namespace
