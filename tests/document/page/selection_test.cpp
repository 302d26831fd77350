/*
 * Tries gestures against one page that holds a stroke, a line, an arc, a point and a glyph, and
 * compares the ids that come back with those kept from writing. The fixture builds gestures as
 * closures, which the first test hands to probe.select with a layer name; a tap narrows the
 * candidates, while the others fill the selection. The later tests keep a selection and see what a
 * second shape, an erasure or a new item does to it.
 */
#include <cmath>

#include "document/documenttest.h"
#include "document/storable/glyph.h"
#include "document/storable/primitives.h"

using namespace engineapi;
using namespace nivu;
using support::PageProbe;

namespace {

class Selections : public DocumentTest {
protected:
    using Gesture = std::function<void(Reference selection, Reference candidates)>;

    Selections() {
        // The NaN place breaks the stroke: it covers x from 0 to 100 and the lone point at 300. It
        // is written before the pen changes, so it alone stays off the Content layer.
        stroke = probe.write(Stroke(Path({{0, 0}, {100, 0}, {NAN, 0}, {300, 0}})));
        probe.changePen("Content");
        line = probe.write(LinePrimitive(0, 100, false, 100, 200, false));
        // Turned by a quarter, the longer radius of 100 runs along y, so the half sweep goes from
        // (500, 600) by (450, 500) to (500, 400) and leaves the side at (550, 500) empty.
        arc = probe.write(ArcPrimitive(500, 500, 100, 50, geom::halfPI, 0, geom::PI));
        point = probe.write(PointPrimitive(50, 20));
        glyph = probe.write(Glyph("A", {800, 0, 100, 100}));
    }

    Gesture tap(float x, float y) const {
        return [=, this](Reference, Reference candidates) {
            const _kxCircle circle = {x, y, 15};
            call<&InkQueryInterface::restrictToCircle>(engine, candidates, &circle, selecting::add);
        };
    }

    Gesture lasso(std::vector<float> corners) const {
        return [=, this](Reference selection, Reference) {
            EXPECT_TRUE(call<&SelectionInterface::selectPolygon>(
                engine, selection, corners.data(), static_cast<int32_t>(corners.size() / 2),
                selecting::add));
        };
    }

    Gesture trail(std::vector<_kxCircle> circles) const {
        return [=, this](Reference selection, Reference) {
            call<&SelectionInterface::clear>(engine, selection);
            for (const _kxCircle& circle : circles)
                EXPECT_TRUE(call<&SelectionInterface::selectCircle>(engine, selection, &circle,
                                                                    selecting::add));
        };
    }

    Gesture rectangle(_kxRectangle box) const {
        return [=, this](Reference selection, Reference) {
            call<&SelectionInterface::selectRectangle>(engine, selection, &box, selecting::add);
        };
    }

    PageProbe probe{withPages("a").page(0)};
    long stroke, line, arc, point, glyph;
};

}  // namespace

TEST_F(Selections, GesturesSelectWhatTheyHitAmongTheCandidates) {
    const std::vector<float> around = {-9, -9, 110, -9, 110, 30, -9, 30};
    // Two rounds give the inside a winding number of 2, which an even-odd rule would count as
    // outside; the stroke must be found all the same.
    std::vector<float> twiceAround = around;
    twiceAround.insert(twiceAround.end(), around.begin(), around.end());
    // Near misses matter as much as hits: (90, 110) lies in the box around the line but about 57
    // from the line itself, beyond the tap's 15. In the trail, the NaN and infinite circles add
    // nothing, the one at (50, 3) just touches the stroke with its radius of 3, and the repeated
    // one does not add the line twice.
    const struct {
        Gesture gesture;
        const char* layer;
        Ids expected;
    } cases[] = {
        {tap(50, 10), "", {stroke, point}},
        {tap(50, 10), "Content", {point}},
        {tap(50, 10), "Missing", {}},
        {tap(200, 0), "", {}},  // in the gap that the point without a place leaves
        {tap(300, 14), "", {stroke}},
        {tap(90, 110), "", {}},
        {tap(500, 600), "", {arc}},
        {tap(450, 500), "", {arc}},
        {tap(550, 500), "", {}},
        {tap(500, 500), "", {}},
        {tap(850, 50), "", {glyph}},
        {lasso(around), "", {stroke, point}},
        {lasso(twiceAround), "Default", {stroke}},
        {lasso({-9, 300, 300, 300, 300, 90, 290, 90, 290, 290, -9, 290}), "", {}},
        {lasso({}), "", {}},
        {trail({{50, 150, 1},
                {700, 700, 1},
                {NAN, 0, 1},
                {0, 0, INFINITY},
                {50, 3, 3},
                {50, 150, 1}}),
         "",
         {stroke, line}},
        {trail({}), "", {}},
        {rectangle({45, 145, 10, 10}), "", {line}},
        {rectangle({60, 100, 40, 40}), "", {}},
        {rectangle({-1e30f, -1e30f, 2e30f, 2e30f}), "Content", {line, arc, point, glyph}},
        {rectangle({NAN, 0, 9, 9}), "", {}},
        {[](Reference, Reference) {}, "", {}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(probe.idsOf(probe.select(c.gesture, c.layer)), c.expected) << &c - cases;
}

TEST_F(Selections, AShapeReplacesOrAddsWithinTheLayer) {
    const Object selection = newSelection(engine, probe.enginePage.get());
    const Object layer(engine, PagePrivate::getLayer(engine, probe.layout.get(), "Content"));
    // The stroke is only 10 from the circle's centre, so without this restriction it would be
    // selected beside the point.
    call<&PageSelectionInterface::restrictToLayer>(engine, selection.get(), layer.get(),
                                                   selecting::replace);
    const _kxCircle circle = {50, 10, 20};
    call<&SelectionInterface::selectCircle>(engine, selection.get(), &circle, selecting::add);
    EXPECT_EQ(probe.idsOf(selection), Ids{point});
    const _kxRectangle box = {0, 100, 9, 9};
    // The box meets the line at its start (0, 100); with add instead of replace the point would
    // still be there.
    call<&SelectionInterface::selectRectangle>(engine, selection.get(), &box, selecting::replace);
    EXPECT_EQ(probe.idsOf(selection), Ids{line});
}

TEST_F(Selections, HoldWhatWasThereAndStillIs) {
    const Object all = probe.selectAll();
    const long later = probe.write(PointPrimitive(1, 1));
    EXPECT_TRUE(call<&InkInterface::erase>(engine, probe.ink.get(),
                                           probe.queryOf(probe.select(tap(50, 10))).get()));
    // The erased stroke and point drop out of the older selection, and the point written after it
    // does not join.
    EXPECT_EQ(probe.idsOf(all), (Ids{line, arc, glyph}));

    Ids tags;
    for (TagCursor tag = tagsOver(engine, probe.ink.get(), all.get(), "ItemID"); tag.isValid();
         tag.advance())
        tags.push_back(call<&InkTagIteratorInterface::id>(engine, tag.get()));
    EXPECT_EQ(tags, (Ids{line, arc, glyph}));
    probe.erase(all);
    EXPECT_EQ(probe.ids(), Ids{later});
    call<&SelectionInterface::selectAll>(engine, all.get());
    EXPECT_EQ(probe.idsOf(all), Ids{later}) << "all is what there is now";
}
