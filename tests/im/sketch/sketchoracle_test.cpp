/*
 * Tests the oracle's decisions directly, without an input method. The fixture gives it a probe
 * that records the calls, the delay and the field it is handed. Tagging comes first and works out
 * what is frozen and how long to wait; dispatching then decides whether a pending stroke erases
 * something, is kept or is dropped. The last test needs no oracle and looks only at where the data
 * of a primitive comes from.
 */
#include "im/sketch/sketchoracle.h"

#include "im/sketch/livesketchtest.h"
#include "support/editprobe.h"

using namespace support;
using namespace support::sketch;
using kx::InkField;

namespace {

class SketchOracle : public SharedEngineTest {
protected:
    SketchOracle() {
        // Set before the oracle is made, so that it knows no other time-out; the delays expected
        // below count from these 10000.
        config.setFreezeTimeout(10000);
        oracle.emplace(&config, &probe, &settings);
        EXPECT_TRUE(oracle->init());
    }

    void tag(const InkField& field) {
        oracle->processTagTask(field);
        oracle->notifyTagsOrDelay();
    }

    /// What the stroke, drawn long after the field, is reported as.
    std::string decide(InkField field, const PenStroke& stroke) {
        // A minute old and so well past the time-out, which leaves nothing to wait for before the
        // decision.
        field.setPendingStrokes({kx::InkItem::createStroke(strokes({stroke}).first().path(),
                                                           nivu::TimeStamp().shifted(-60000))});
        tag(field);
        oracle->processDispatchTask({});
        // The probe sees "append" both for a stroke that is kept and for one thrown away; only the
        // pending strokes tell them apart.
        const bool isDropped =
            probe.calls.back() == "append" && probe.field.pendingStrokes().isEmpty();
        return isDropped ? "dropped" : probe.calls.back();
    }

    // These must stay above the oracle, which holds pointers to them and is destroyed first.
    kx::InputMethodConfig config;
    EditProbe probe;
    kx::SketchSettings settings;
    std::optional<kx::SketchOracle> oracle;
};

/// With one more line, whose stroke ends so many milliseconds from now.
InkField withLineAt(const InkField& field, int64_t fromNow) {
    const kx::InkItem ink = stroke({a, b}, nivu::TimeStamp().shifted(fromNow).milliseconds());
    kx::Candidate shape;
    shape.setType(kx::Candidate::Shape);
    shape.setSegments({primitiveSegment(line(a, b), ink)});
    return withSegment(field, kx::Segment::fromCandidate(shape));
}

TEST_F(SketchOracle, EachShapeFreezesOneTimeOutAfterItWasDrawn) {
    // An age of 4000 leaves 10000 - 4000 = 6000. A time 15000 ahead is held to one full time-out,
    // and one a whole hour ahead counts as due at once.
    const struct {
        int64_t fromNow;
        int delay;
    } cases[] = {{-11000, 0}, {-4000, 6000}, {15000, 10000}, {3600000, 0}};
    const InkField old = Drawing(polygon({a, b, c})).beautify().field;
    for (const auto& each : cases) {
        const InkField field = withLineAt(old, each.fromNow);
        // Everything is handed over as frozen, the new line too, so the oracle has to take the tag
        // back from a line whose time is not up.
        tag(field.taggedWith({kx::InkTag::Frozen, field.topLevelSegment().inkRange()}));
        // Half the delay is allowed, to cover the time the test itself takes; for a delay of 0
        // that means exactly 0.
        EXPECT_NEAR(probe.delay, each.delay, each.delay / 2) << each.fromNow;
        EXPECT_EQ(probe.field.tagRange(kx::InkTag::Frozen),
                  (each.delay == 0 ? field : old).topLevelSegment().inkRange())
            << each.fromNow;
    }
}

TEST_F(SketchOracle, AScribbleMustCrossOrCoverWhatItErases) {
    SketchPen pen(0);
    const InkField slanted = Drawing({line({100, 100}, {300, 300})}).beautify().field;
    // The scribble from 131 to 269 has its corners 69 × √2 ≈ 98 from the centre, within the radius
    // of 100, so it does not touch the outline and is dropped.
    const InkField round = Drawing({circle({200, 200}, 100)}).beautify().field;
    const struct {
        const char* name;
        InkField field;
        PenStroke stroke;
        const char* outcome;
    } cases[] = {
        {"half of the box", slanted, pen.scribble({100, 100, 200, 100}), "erase"},
        {"a third of it", slanted, pen.scribble({100, 100, 200, 66}), "dropped"},
        {"inside a circle", round, pen.scribble({131, 131, 138, 138}), "dropped"},
        {"over a circle", round, pen.scribble({95, 95, 210, 110}), "erase"},
        {"slowly, between the points", slanted, pen.scribble({90, 93, 220, 220}, 200), "erase"},
        {"slowly, over the points", Drawing({line({200, 100}, {200, 180})}).beautify().field,
         pen.scribble({185, 95, 30, 80}, 9), "erase"},
        {"too few passes", slanted, pen.through({{100, 100}, {300, 160}, {100, 220}, {300, 280}}),
         "append"},
    };
    for (const auto& each : cases)
        EXPECT_EQ(decide(each.field, each.stroke), each.outcome) << each.name;
}

TEST_F(SketchOracle, OnlyExplicitMarksAreErasedAndEachByItself) {
    SketchPen pen(0);
    const Point first(300, 100), second(300, 300);
    Drawing drawing({line({100, 100}, {500, 100}), line({100, 300}, {500, 300})});
    drawing.beautify();
    // The scribble covers only 40 of a line of 400 and there are no marks yet, so nothing is
    // erased.
    EXPECT_EQ(decide(drawing.field, pen.scribble({280, 81, 40, 40})), "dropped");
    drawing.tick(first).tick(second);
    // Stops here on failure, since the range below means something only after an erase. It must
    // hold the tick at (300, 100) alone, not the one at (300, 300).
    ASSERT_EQ(decide(drawing.field, pen.scribble({280, 81, 40, 40})), "erase");
    EXPECT_TRUE(probe.range.is(kx::InkItem::Constraint));
    EXPECT_EQ(probe.range.rangeCount(), 1);
}

TEST_F(SketchOracle, AStrokeWithoutPointsThatComesDuringADecisionIsDropped) {
    InkField field;
    field.setPendingStrokes({stroke({a, b})});
    tag(field);
    oracle->processDispatchTask({kx::InkItem::createStroke(nivu::Path()), stroke({a, c})});
    // One stroke was pending and two came in; the one without points is left out, which makes two.
    EXPECT_EQ(probe.field.pendingStrokes().size(), 2);
}

// The two lines differ, so the result shows its source: the ink's own line if it was created as
// one, otherwise, for a plain stroke or no ink, the line that was read.
TEST(SketchPrimitiveData, IsThatOfTheInkIfThatHasAny) {
    const Figure read = line(a, b), written = line(a, c);
    const kx::InkItem item = kx::InkItem::createLine(written, nivu::TimeStamp());
    const auto dataOf = [&](const kx::InkRange& ink) {
        return kx::SketchOracle::getPrimitiveData(primitiveSegment(read, ink));
    };
    EXPECT_EQ(dataOf(item), item.typeParams());
    EXPECT_EQ(dataOf(stroke({a, b})), read);
    EXPECT_EQ(dataOf({}), read);
}

}  // namespace
