/*
 * Checks the measures by which EditFeatures compares new, wet ink with the dry words already on
 * the page. Small builders make segments whose boxes are simple numbers, so that the expected
 * shares can be worked out by hand; y grows downwards throughout. Wet ink is measured by itself
 * first, with computeAbsoluteFeatures, and is then passed to computeRelativeFeatures of a dry word
 * or asked for computeInBetweenFeatures with the words on both sides. Those two calls leave their
 * results on the dry words. The last test runs the whole sequence on degenerate ink and asks only
 * for finite numbers.
 */
#include "im/edit/editfeatures.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "core/log.h"
#include "ink/shapedata.h"
#include "support/inkbuilders.h"

using namespace kx;
using nivu::Path;
using nivu::Point;
using nivu::Rect;
using nivu::geom::halfPI;
using nivu::geom::PI;
using support::drawn;

namespace {

// The reading is appended and selected before the strokes go in, so the label belongs to the
// selected candidate when EditFeatures looks for guide lines. With the default label the segment
// still has a selected candidate, only without text.
Segment inkOf(std::initializer_list<InkItem> items, const nivu::String& label = nivu::String()) {
    Candidate reading;
    reading.setLabel(label);
    Segment segment;
    segment.append(reading);
    segment.selectLastCandidate();
    for (const InkItem& item : items)
        segment.append(InkRange(item));
    return segment;
}

// A diagonal between two corners has exactly the given box as its bounds, so a test can state its
// ink as a rectangle. A width or height of 0 gives an upright or a flat line.
InkItem boxStroke(const Rect& box, long long time = 1000) {
    return support::stroke({box.topLeft(), box.bottomRight()}, time);
}

/// A character of one stroke from (x, 100) up to (x + 8, 90), with a midline shift of 10.
Segment characterAt(float x, const nivu::String& label = "a") {
    support::Pen pen;
    pen.x = x;
    return pen.character(label);
}

// Wet ink must have its absolute features before a dry word is measured against it, so the helper
// does both steps. The label stays empty, as wet ink has not been read yet.
EditFeatures wetFeatures(std::initializer_list<InkItem> items, float midlineShift = 10) {
    EditFeatures features(inkOf(items));
    features.computeAbsoluteFeatures(midlineShift);
    return features;
}

}  // namespace

TEST(EditFeatures, GuideLinesFollowFromTheCharacter) {
    // The box runs from y = 20 to 60, so its height is 40. An "a" fills its midline band: shift
    // 40, baseline at the bottom. A "b" has an ascender, which leaves 27.5 of the 40. A "g" has
    // the same shift but hangs below the line, so its baseline is 20 + 27.5 = 47.5. Two
    // characters, "ga", are treated like "a", a full stop gets twice its height, and "?", digits
    // such as "4" and an empty label get half.
    const struct {
        const char* label;
        float midlineShift, baseline;
    } cases[] = {
        {"a", 40, 60}, {"b", 27.5f, 60}, {"T", 32.8f, 60}, {"g", 27.5f, 47.5f}, {"ga", 40, 60},
        {".", 80, 60}, {"?", 20, 60},    {"4", 20, 60},    {"", 20, 60},
    };
    for (const auto& c : cases) {
        const Segment segment = EditFeatures(inkOf({boxStroke({10, 20, 30, 40})}, c.label)).segment;
        EXPECT_FLOAT_EQ(segment.midlineShift(), c.midlineShift) << c.label;
        EXPECT_FLOAT_EQ(segment.baseline(), c.baseline) << c.label;
        EXPECT_EQ(segment.baselineSkew(), 0) << c.label;
    }
}

TEST(EditFeatures, KnownGuideLinesStay) {
    Segment segment = inkOf({boxStroke({10, 20, 30, 40})}, "g");
    // Setting the shift beforehand keeps the label from being used: the baseline is the bottom of
    // the box, 60, and not the 47.5 that a "g" of this size gets in the test above.
    segment.setMidlineShift(33);
    EXPECT_EQ(EditFeatures(segment).segment.midlineShift(), 33);
    EXPECT_EQ(EditFeatures(segment).segment.baseline(), 60);

    // A string holder has no strokes to take guide lines from, so the skew stays undefined instead
    // of becoming 0.
    const Segment typed = inkOf({InkItem::createStringHolder(1)}, "g");
    EXPECT_EQ(EditFeatures(typed).segment.baselineSkew(), Segment::baselineSkewUndefined);
}

TEST(EditFeatures, ClipsInkAtTheBorder) {
    const Rect rect(0, 0, 10, 10);
    // A point on the border counts as inside, as (10, 2) shows by starting its part unchanged. The
    // line from (-5, 5) to (15, 5) has both ends outside and yields its part from right to left,
    // because the crossings are ordered by edge and not by the direction of drawing. The line from
    // (-5, 8) to (3, 16) has bounds that overlap the square but passes below its corner, so
    // nothing comes out; comparing bounds alone would not be enough.
    const struct {
        std::initializer_list<Point> stroke;
        nivu::List<Path> parts;
    } cases[] = {
        {{{1, 1}, {9, 9}}, {Path({{1, 1}, {9, 9}})}},
        // Coming in, a part goes from the border to the second point inside.
        {{{-4, 2}, {4, 2}, {6, 2}, {8, 8}}, {Path({{0, 2}, {6, 2}, {8, 8}})}},
        {{{-4, 2}, {4, 2}}, {Path({{0, 2}, {4, 2}})}},
        {{{10, 2}, {4, 2}, {4, -4}}, {Path({{10, 2}, {4, 2}, {4, 0}})}},
        // Crossings come in the order top, right, bottom, left.
        {{{-5, 5}, {15, 5}}, {Path({{10, 5}, {0, 5}})}},
        {{{5, 15}, {5, -5}, {8, -5}, {8, 15}}, {Path({{5, 0}, {5, 10}}), Path({{8, 0}, {8, 10}})}},
        // A corner belongs to one edge.
        {{{-5, 5}, {5, -5}}, {Path({{0, 0}})}},
        {{{5, -5}, {15, 5}}, {Path({{10, 0}})}},
        {{{-5, 8}, {3, 16}}, {}},
        {{{20, 20}, {30, 30}}, {}},
    };
    for (const auto& c : cases) {
        const EditFeatures features(inkOf({support::stroke(c.stroke)}));
        const nivu::List<Path> parts = features.insideSubPathList(rect);
        EXPECT_EQ(parts, c.parts) << c.stroke.begin()[0] << c.stroke.begin()[1] << parts.size();
    }
}

TEST(EditFeatures, CoveredExtentCountsWholeUnitsOnce) {
    const Rect zone(0, 0, 100, 100);
    // The strokes from x = 10 to 25 and from 20 to 35 cover 25 units together, as the shared 5
    // count once; their heights, 5 each, add up to 10 without the gap between them. A fractional
    // width of 30.6 gives 30. Ink without extent still counts as 1, and ink from -50 to 250 is cut
    // to the 100 of the zone.
    const struct {
        nivu::List<Rect> strokes;
        float width, height;
    } cases[] = {
        {{{10.2f, 20, 30.6f, 5}}, 30, 5},
        {{{10, 20, 15, 5}, {20, 60, 15, 5}}, 25, 10},
        {{{10, 20, 0, 5}}, 1, 5},
        {{{-50, 20, 300, 0}}, 100, 1},
    };
    for (const auto& c : cases) {
        Segment ink;
        for (const Rect& box : c.strokes)
            ink.append(InkRange(boxStroke(box)));
        EXPECT_EQ(EditFeatures(ink).insideWidth(zone), c.width);
        EXPECT_EQ(EditFeatures(ink).insideHeight(zone), c.height);
    }
}

TEST(EditFeatures, FindsPointsByTheLengthOfTheInk) {
    const Path path({{0, 0}, {10, 0}, {20, 0}, {30, 0}});
    // The points lie at lengths 0, 10, 20 and 30. Lengths before the start or past the end are
    // held to the first and last index, so the result can be used on the path directly. Halfway
    // lengths do not all go the same way: 5 and 15 give the earlier point, 25 the later one.
    const struct {
        float length;
        int index;
    } cases[] = {{-1, 0}, {5, 0}, {10, 1}, {15, 1}, {16, 2}, {20, 2}, {25, 3}, {30, 3}, {40, 3}};
    for (const auto& c : cases)
        EXPECT_EQ(EditFeatures::indexAtLength(c.length, 30, path), c.index) << c.length;
}

TEST(EditFeatures, TellsHowAStrokeRuns) {
    using Features = EditFeatures;
    // Orientation compares the start with the end of a single path; no path, or two of them, gives
    // none. Equal travel on both axes, as from (0, 0) to (10, 10), counts as vertical. Changes
    // concern the horizontal direction only and start out as rightward, so a stroke that goes left
    // at once already has one. The step from the end of one path to the start of the next counts
    // too: from 5 back to 3 and on to 6 makes two.
    const struct {
        nivu::List<Path> paths;
        int orientation, changes;
    } cases[] = {
        {{}, Features::NoOrientation, 0},
        {{Path({{0, 0}, {10, 10}})}, Features::TopToBottomStroke, 0},
        {{Path({{0, 0}, {-10, 2}})}, Features::RightToLeftStroke, 1},
        {{Path({{0, 0}, {5, 0}, {3, 0}, {6, 0}})}, Features::LeftToRightStroke, 2},
        {{Path({{0, 0}, {0, -6}})}, Features::BottomToTopStroke, 0},
        {{Path({{0, 0}, {5, 0}}), Path({{3, 0}, {6, 0}})}, Features::NoOrientation, 2},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Features::computeOrientation(c.paths), c.orientation);
        EXPECT_EQ(Features::computeNumberOfDirectionChanges(c.paths), c.changes);
    }
}

TEST(EditFeatures, MeasuresInkByItself) {
    // Three sides of a square: 30 of 40 along the hull, and 10 to close it.
    const EditFeatures open = wetFeatures({drawn({{0, 0}, {10, 0}, {10, 10}, {0, 10}})});
    EXPECT_FLOAT_EQ(open.length, 30);
    EXPECT_FLOAT_EQ(open.density, 1);
    EXPECT_FLOAT_EQ(open.straightness, std::sqrt(200.f) / 30);
    EXPECT_EQ(open.boxStraightness, 0);
    EXPECT_FLOAT_EQ(open.lineFlatness, 0.5f);
    EXPECT_EQ(open.directionChanges, 1);

    // The box is 40 by 10, so box straightness is 1 - 10 / 40 = 0.75. A midline shift of -1, which
    // is also what getMeanMidlineShift returns when no shift is known, gives no height to compare
    // with, so lineFlatness is 0.
    const EditFeatures flat = wetFeatures({drawn({{0, 0}, {40, 10}})}, -1);
    EXPECT_FLOAT_EQ(flat.straightness, 1);
    EXPECT_FLOAT_EQ(flat.boxStraightness, 0.75f);
    EXPECT_EQ(flat.lineFlatness, 0);
}

TEST(EditFeaturesAgainstWords, OrderAndLines) {
    const Segment dry = characterAt(0);  // its line runs from 80 to 110, or 120 when wide
    // Being after needs a real gap: the word ends at x = 8, so ink starting at 9 is after it and
    // ink starting at 8 is not. Vertically, ink ending at 79 lies above the line's top of 80,
    // while 81 reaches into it. The strict check is not just a narrower form of the others: it is
    // true for ink from 60 to 81, which the normal check keeps on the line, and false for ink from
    // 112 to 122, which the normal check puts on another one.
    const struct {
        Rect wet;
        bool isAfter, isBefore, isOther, isOtherWide, isStrictlyOther;
    } cases[] = {
        {{9, 90, 10, 10}, true, false, false, false, false},
        {{8, 90, 10, 10}, false, false, false, false, false},
        {{-20, 90, 10, 10}, false, true, false, false, false},
        {{0, 60, 10, 19}, false, false, true, true, true},
        {{0, 60, 10, 21}, false, false, false, false, true},
        {{0, 112, 10, 10}, false, false, true, false, false},
        {{0, 121, 10, 10}, false, false, true, true, true},
        {{0, 60, 10, 70}, false, false, false, false, false},
    };
    for (const auto& c : cases) {
        const Segment wet = inkOf({boxStroke(c.wet)});
        EXPECT_EQ(EditFeatures::wetInkIsAfterDryInk(wet, dry, InkLayout::LtoR, 0), c.isAfter);
        // Reading from right to left turns the sides round, so the column for "before" is also the
        // expected value for "after" in that direction.
        EXPECT_EQ(EditFeatures::wetInkIsAfterDryInk(wet, dry, InkLayout::RtoL, 0), c.isBefore);
        EXPECT_EQ(EditFeatures::wetInkIsOnADifferentLineFromDryInk(wet, dry, false), c.isOther)
            << c.wet;
        EXPECT_EQ(EditFeatures::wetInkIsOnADifferentLineFromDryInk(wet, dry, true), c.isOtherWide)
            << c.wet;
        EXPECT_EQ(EditFeatures::wetInkIsOnAStrictDifferentLineFromDryInk(wet, dry),
                  c.isStrictlyOther)
            << c.wet;
    }
    // A word that consists of a guide box takes ink from anywhere as being on its line, even here,
    // where the wet ink ends at 5 and the box starts at 90.
    Segment boxed = inkOf({InkItem::createGuideBox({0, 90, 8, 10})}, "a");
    boxed = EditFeatures(boxed).segment;
    EXPECT_FALSE(EditFeatures::wetInkIsOnADifferentLineFromDryInk(inkOf({boxStroke({0, 0, 5, 5})}),
                                                                  boxed, false));
}

TEST(EditFeaturesAgainstWords, ClosenessInTimeIsFromEndToStart) {
    support::Pen pen;
    const Segment dry = pen.character("a");  // ends at 1040
    pen.time = 2039;
    // 2039 - 1040 = 999 is under the limit of 1000. One unit later the gap equals the limit and no
    // longer counts as close.
    EXPECT_TRUE(EditFeatures::inksAreCloseInTime(pen.character("b"), dry, 1000));
    pen.time = 2040;
    EXPECT_FALSE(EditFeatures::inksAreCloseInTime(pen.character("b"), dry, 1000));
    // With the roles swapped, the first ink starts before the other one ends. The gap is negative,
    // so it passes even with a limit of 0.
    EXPECT_TRUE(EditFeatures::inksAreCloseInTime(dry, pen.character("b"), 0));
}

TEST(EditFeaturesAgainstWords, OverlapReachesToTheLinesAround) {
    const Segment dry = characterAt(0);  // its zone runs from (0, 80) to (8, 110), wide to 120
    // Touching is not overlapping: ink ending at 81 overlaps the zone that starts at 80, ink
    // ending at 80 does not. The check for shapes uses other bounds, reaching ink at x = 9, one
    // unit past the word, but not at 10, and not ink that starts at 112.
    const struct {
        Rect wet;
        bool overlaps, overlapsWide, overlapsShape;
    } cases[] = {
        {{7, 60, 10, 21}, true, true, true},    {{7, 60, 10, 20}, false, false, true},
        {{7, 112, 10, 5}, false, true, false},  {{9, 90, 10, 5}, false, false, true},
        {{10, 90, 10, 5}, false, false, false},
    };
    for (const auto& c : cases) {
        const Segment wet = inkOf({boxStroke(c.wet)});
        EXPECT_EQ(EditFeatures::wetInkOverlapsDryInk(wet, dry, false, false), c.overlaps) << c.wet;
        EXPECT_EQ(EditFeatures::wetInkOverlapsDryInk(wet, dry, true, false), c.overlapsWide)
            << c.wet;
        EXPECT_EQ(EditFeatures::wetInkOverlapsDryInk(wet, dry, false, true), c.overlapsShape)
            << c.wet;
    }
}

TEST(EditFeaturesAgainstWords, AnArcIsAlsoWhereItsCentreIs) {
    // The arc's own ink stays 50 units from its centre, while the wet box reaches only about 7
    // units from it. The two never meet, so the overlap can come only from the centre given in the
    // type parameters; that is why the reading needs both its type and its parameters.
    ArcData arc;
    arc.setCenter(100, 100);
    arc.setMaxRadius(50);
    arc.setMinRadius(50);
    arc.setSweepAngle(halfPI);
    Candidate reading;
    reading.setType(Candidate::Arc);
    reading.setTypeParams(arc.shared());
    Segment dry;
    dry.append(reading);
    dry.selectLastCandidate();
    dry.append(InkRange(InkItem::createArc(arc.shared(), InkRange(), nivu::TimeStamp(1000))));
    dry = EditFeatures(dry).segment;
    const Segment wet = inkOf({boxStroke({95, 95, 10, 10})});
    EXPECT_TRUE(EditFeatures::wetInkOverlapsDryInk(wet, dry, false, true));
}

TEST(EditFeaturesAgainstWords, SharesOfZones) {
    // The character fills (0, 90) to (8, 100), its midline band too.
    const struct {
        const char* gesture;
        InkItem stroke;
        float HSR, BHSR, EXHSR, UHSR, VSR, MSR;
        bool touchesMidBand, differentBaseline;
    } cases[] = {
        {"strike-through", drawn({{-5, 95}, {25, 95}}), 1, 1, 1, 0, 0.1f, 1, true, false},
        {"half a strike", drawn({{4, 95}, {25, 95}}), 0.5f, 0.5f, 0.5f, 0, 0.1f, 0.5f, true, false},
        {"underline", drawn({{-5, 108}, {25, 108}}), 0, 0, 1, 1, 0, 0, false, false},
        {"low underline", drawn({{-5, 112}, {25, 112}}), 0, 0, 0, 1, 0, 0, false, true},
        {"cut", drawn({{4, 80}, {4, 110}}), 0.125f, 0.125f, 0.125f, 0.125f, 1, 1, true, false},
    };
    for (const auto& c : cases) {
        EditFeatures dry(characterAt(0));
        dry.computeRelativeFeatures(wetFeatures({c.stroke}), false);
        EXPECT_FLOAT_EQ(dry.HSR, c.HSR) << c.gesture;
        EXPECT_FLOAT_EQ(dry.BHSR, c.BHSR) << c.gesture;
        EXPECT_FLOAT_EQ(dry.EXHSR, c.EXHSR) << c.gesture;
        EXPECT_FLOAT_EQ(dry.UHSR, c.UHSR) << c.gesture;
        EXPECT_FLOAT_EQ(dry.VSR, c.VSR) << c.gesture;
        EXPECT_FLOAT_EQ(dry.MSR, c.MSR) << c.gesture;
        EXPECT_EQ(dry.touchesMidBand, c.touchesMidBand) << c.gesture;
        EXPECT_EQ(dry.differentBaseline, c.differentBaseline) << c.gesture;
    }
}

TEST(EditFeaturesAgainstWords, CoverageOfBoxes) {
    EditFeatures dry(characterAt(0));  // its diagonal has a point at (4, 95)
    dry.computeRelativeFeatures(wetFeatures({boxStroke({2, 95, 20, 20})}), false);
    // The wet box covers x 2 to 8 and y 95 to 100 of the word, 30 of its 80 square units.
    EXPECT_FLOAT_EQ(dry.CV, 6 * 5 / 80.f);
    EXPECT_FLOAT_EQ(dry.MCV, dry.CV);
    // Only the word's ink inside the wet box counts: the diagonal enters at (2, 97.5) and leaves
    // at its point (4, 95).
    EXPECT_EQ(dry.insideRect, Rect(2, 95, 2, 2.5f));

    // What the word has inside the next box comes on top.
    dry.computeRelativeFeatures(wetFeatures({boxStroke({5, 91, 2, 9})}), false);
    EXPECT_FLOAT_EQ(dry.CV, 2 * 9 / 80.f);
    // The middle half spans x 2 to 6, and of the wet ink's span from 5 to 7 one unit out of two
    // lies there.
    EXPECT_FLOAT_EQ(dry.MCV, 0.5f);  // half of the wet ink is in the middle half of the word
    EXPECT_EQ(dry.insideRect, Rect(2, 91.25f, 5, 6.25f));
}

TEST(EditFeaturesAgainstWords, SmallMarksHaveNoBaselineOfTheirOwn) {
    for (const char* label : {".", "a"}) {
        EditFeatures dry(characterAt(0, label));
        dry.computeRelativeFeatures(wetFeatures({drawn({{0, 130}, {9, 130}})}), false);
        // Both words have the same ink, and the wet line at y = 130 is far below both. Only the
        // label makes the difference, so the full stop must not report another baseline.
        EXPECT_EQ(dry.differentBaseline, dry.segment.selectedCandidate().label() == "a");
    }
}

TEST(EditFeaturesAgainstWords, CountsCrossings) {
    const EditFeatures wet =
        wetFeatures({drawn({{-5, 93}, {15, 93}}), drawn({{-5, 97}, {15, 97}})});
    const Rect box(0, 90, 8, 10);
    // Each wet line crosses the character's diagonal once, and the character at x = 30 lies beyond
    // their end at 15. A typed character has no strokes, so its box is crossed instead: two lines
    // through the left and right sides make 4. For "√" with the same box, each line counts once.
    const struct {
        Segment dry;
        int crossings;
    } cases[] = {
        {characterAt(0), 2},
        {characterAt(30), 0},
        {inkOf({InkItem::createCharBox(box)}, "x"), 4},
        {inkOf({InkItem::createCharBox(box)}, "√"), 2},
    };
    for (const auto& c : cases) {
        EditFeatures dry(c.dry);
        dry.computeRelativeFeatures(wet, true);
        EXPECT_EQ(dry.NI, c.crossings) << c.dry.selectedCandidate().label();
    }
}

TEST(EditFeaturesBetweenWords, CutsAndLinks) {
    // Characters from 0 to 8 and from 20 to 28, with a gap of 12.
    const struct {
        const char* gesture;
        InkItem stroke;
        float upcut, undcut, undjoin, undCV;
    } cases[] = {
        {"cut", drawn({{14, 80}, {14, 110}}), 1, 1, 1.5f / 12, 0},
        {"cut from the baseline", drawn({{14, 100}, {14, 120}}), 0, 1 / 3.f, 1.5f / 12, 0.2f},
        {"link", drawn({{8, 103}, {20, 103}}), 0, 1 / 15.f, 1.5f, 2.4f},
        {"long line", drawn({{-20, 103}, {40, 103}}), 0, 1 / 15.f, 0, 0},
    };
    for (const auto& c : cases) {
        EditFeatures before(characterAt(0));
        EditFeatures after(characterAt(20));
        wetFeatures({c.stroke}).computeInBetweenFeatures(&before, &after, 10, false, false);
        EXPECT_TRUE(after.space) << c.gesture;
        EXPECT_FLOAT_EQ(after.upcutR, c.upcut) << c.gesture;
        EXPECT_FLOAT_EQ(after.undcutR, c.undcut) << c.gesture;
        EXPECT_FLOAT_EQ(after.undjoinR, c.undjoin) << c.gesture;
        EXPECT_FLOAT_EQ(after.undCV, c.undCV) << c.gesture;
        // The result goes to one of the two words, here the one after the gap; the other keeps its
        // zero.
        EXPECT_EQ(before.undcutR, 0) << c.gesture;
    }
}

TEST(EditFeaturesBetweenWords, ZoneOfLinks) {
    // From half a midline shift above the baseline to half of one below it.
    const struct {
        float y;
        bool narrowTop, deepBottom, isLink;
    } cases[] = {
        {96, false, false, true},   {96, true, false, false}, {98, true, false, true},
        {106, false, false, false}, {106, false, true, true}, {131, false, true, false},
    };
    for (const auto& c : cases) {
        EditFeatures before(characterAt(0));
        EditFeatures after(characterAt(20));
        wetFeatures({drawn({{8, c.y}, {20, c.y}})})
            .computeInBetweenFeatures(&before, &after, 10, c.narrowTop, c.deepBottom);
        EXPECT_EQ(after.undjoinR > 0, c.isLink) << c.y;
    }
}

TEST(EditFeaturesBetweenWords, OneWordKeepsTheResult) {
    const EditFeatures cut = wetFeatures({drawn({{14, 80}, {14, 110}})});
    // Returns which of the two words received the cut, as (before, after). A null label means that
    // there is no word on that side: the object is still built, but a null pointer is passed in
    // its place.
    const auto keeper = [&cut](const char* labelBefore, const char* labelAfter) {
        EditFeatures before(characterAt(0, labelBefore ? labelBefore : ""));
        EditFeatures after(characterAt(20, labelAfter ? labelAfter : ""));
        cut.computeInBetweenFeatures(labelBefore ? &before : nullptr, labelAfter ? &after : nullptr,
                                     10, false, false);
        return std::pair(before.upcutR == 1, after.upcutR == 1);
    };
    // The word after the gap normally keeps the result. An Arabic word before it takes it over,
    // and a missing neighbour leaves it to the word that is there. With neither word, the call has
    // to return without writing anything.
    EXPECT_EQ(keeper("a", "b"), std::pair(false, true));
    EXPECT_EQ(keeper("ب", "b"), std::pair(true, false));
    EXPECT_EQ(keeper("a", nullptr), std::pair(true, false));
    EXPECT_EQ(keeper(nullptr, "ب"), std::pair(false, true));
    EXPECT_EQ(keeper(nullptr, nullptr), std::pair(false, false));
}

TEST(EditFeaturesOfGestures, Erasures) {
    // Draws a zigzag between x = 0 and x = 40 that moves down by slant with each pass. The first
    // round only adds the starting point at the origin, so count passes need count + 1 rounds.
    const auto passes = [](int count, float slant) {
        Path path;
        for (int i = 0; i <= count; ++i)
            path.addSampledLine(path.isEmpty() ? Point() : path.lastElement(),
                                Point(i % 2 ? 40 : 0, slant * static_cast<float>(i)), 2.f);
        return InkItem::createStroke(path, nivu::TimeStamp(1000));
    };
    // The number of passes separates the two gestures: three are a strike-through only, seven a
    // scratch-out only, and five score high for both. Passes only 15 wide score for neither with a
    // midline shift of 10. Orientation is an angle in radians, negative when the ink rises to the
    // right, and close to a quarter turn for the steep zigzag.
    const struct {
        const char* gesture;
        nivu::List<InkItem> strokes;
        float scratchOut, strikeThrough, orientation;
    } cases[] = {
        {"line", {drawn({{0, 0}, {40, 0}})}, 0, 1, 0},
        {"right angle", {drawn({{0, 0}, {40, 0}, {40, 40}})}, 0, 0.5f, 0},
        {"five passes down", {passes(5, 2)}, 0.95f, 0.97f, 0.01f},
        {"five tilted passes",
         {drawn({{0, 0}, {40, -4}, {0, -2}, {40, -6}, {0, -4}, {40, -8}})},
         0.975f,
         0.985f,
         -0.08f},
        {"seven passes", {passes(7, 2)}, 0.96f, 0, 0.01f},
        {"three passes", {passes(3, 2)}, 0, 0.97f, 0.02f},
        {"two lines", {drawn({{0, 0}, {40, 0}}, 1), drawn({{0, 9}, {40, 9}}, 2)}, 0, 0.93f, -0.07f},
        {"short passes", {drawn({{0, 0}, {15, 1}, {0, 2}, {15, 3}})}, 0, 0, 0.02f},
        {"steep",
         {drawn({{0, 0}, {2, 40}, {4, 0}, {6, 40}, {8, 0}, {10, 40}})},
         0.97f,
         0.97f,
         1.56f},
    };
    for (const auto& c : cases) {
        Segment ink;
        for (const InkItem& stroke : c.strokes)
            ink.append(InkRange(stroke));
        EditFeatures wet(ink);
        wet.computeAbsoluteFeatures(10);
        EXPECT_NEAR(wet.scratchOutScore, c.scratchOut, 0.02f) << c.gesture;
        EXPECT_NEAR(wet.strikeThroughScore, c.strikeThrough, 0.02f) << c.gesture;
        EXPECT_NEAR(wet.mainOrientation, c.orientation, 0.02f) << c.gesture;
    }
}

TEST(EditFeaturesOfGestures, PigTail) {
    // Loops above their start, from its lowest point on; both ways round.
    const auto loop = [](int points, float turns, Point shift) {
        Path path;
        for (int i = 0; i <= points; ++i) {
            const float part = static_cast<float>(i) / static_cast<float>(points);
            const float angle = turns * nivu::geom::twoPI * part;
            path.lineTo(30 * std::sin(angle) + shift.x() * part,
                        30 * std::cos(angle) + shift.y() * part);
        }
        return path;
    };
    // Rounds the points as a coarse digitizer would. The slow loop moves only about half a unit
    // per step, so many neighbours coincide or jump by a whole unit in a few fixed directions, and
    // the score must not suffer from that noise.
    const auto onWholePixels = [](const Path& path) {
        Path pixels;
        for (const Point& point : path.points())
            pixels.lineTo(std::round(point.x()), std::round(point.y()));
        return pixels;
    };
    // Two turns do not exceed 1. Ending 5 lower or 5 further left than the start rules the loop
    // out, which is why the good loops drift slightly to the right. The dot has a length of 0 and
    // must still give a score of 0.
    const struct {
        const char* gesture;
        Path path;
        float score;
    } cases[] = {
        // The turns in the first and the last eighth do not count.
        {"one turn", loop(64, 1, {0.1f, 0}), 0.875f},
        {"one turn the other way", loop(64, -1, {0.1f, 0}), 0.875f},
        {"two turns", loop(64, 2, {0.1f, 0}), 1},
        {"points of a slow hand", onWholePixels(loop(600, 1.5f, {60, 0})), 1},
        {"few points", loop(6, 1, {0.1f, 0}), 5 / 6.f},
        {"few points the other way", loop(6, -1, {0.1f, 0}), 5 / 6.f},
        {"ends lower", loop(64, 1, {0, 5}), 0},
        {"ends further left", loop(64, 1, {-5, 0}), 0},
        {"straight", Path({{0, 0}, {10, 0}, {20, 0}, {30, 0}}), 0},
        {"dot", Path({{5, 5}, {5, 5}, {5, 5}}), 0},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(EditFeatures::computePigTailScore(c.path.length(), {c.path}), c.score, 0.02f)
            << c.gesture;
}

TEST(EditFeaturesOfGestures, MarksOfSketches) {
    const float diagonal = nivu::geom::quarterPI;
    Path bow;
    bow.addSampledArc(Point(), 0, 60, 60, 0, halfPI, 30);
    // The length direction points from the end of the stroke back to its start: the tick ends 40
    // right of and 40 above its start, so the way back is down and to the left, 3/4 of pi. For the
    // short side the way back is (-50, -10), which gives -2.94.
    const struct {
        const char* mark;
        InkItem stroke;
        float perpendicular, angle, arrow, arrowDirection, length, lengthDirection;
    } cases[] = {
        {"tick", drawn({{0, 40}, {40, 0}}), 0, 0, 0, 0, 1, 3 * diagonal},
        {"arrow head", drawn({{0, -40}, {40, 0}, {0, 40}}), 1, 4 / 9.f, 1, 0, 0.25f, -halfPI},
        {"arrow head with a lead-in", drawn({{-16, -24}, {0, -40}, {40, 0}, {0, 40}}), 0, 0, 0.83f,
         0, 0, 0},
        {"short side", drawn({{0, 0}, {50, 0}, {50, 10}}), 0.31f, 4 / 9.f, 1, -3 * diagonal, 0.25f,
         -2.94f},
        {"bow", InkItem::createStroke(bow, nivu::TimeStamp(1)), 0, 1, 0.5f, -diagonal, 0.56f,
         -diagonal},
    };
    for (const auto& c : cases) {
        const EditFeatures wet = wetFeatures({c.stroke});
        EXPECT_NEAR(wet.perpendicularScore, c.perpendicular, 0.02f) << c.mark;
        EXPECT_NEAR(wet.angleScore, c.angle, 0.02f) << c.mark;
        EXPECT_NEAR(wet.arrowScore, c.arrow, 0.02f) << c.mark;
        EXPECT_NEAR(wet.arrowDirection, c.arrowDirection, 0.1f) << c.mark;
        EXPECT_NEAR(wet.lengthScore, c.length, 0.02f) << c.mark;
        EXPECT_NEAR(wet.lengthDirection, c.lengthDirection, 0.1f) << c.mark;
    }
}

TEST(EditFeaturesOfGestures, FlatStrokesToTheSide) {
    // One stroke has to run sideways without turning back and stay flat: 20 high over 100 wide
    // passes, 40 does not. Stepping back from x = 70 to 50 or adding a second stroke rules it out.
    const struct {
        std::initializer_list<InkItem> strokes;
        bool isLeft, isRight;
    } cases[] = {
        {{drawn({{0, 0}, {100, 20}})}, false, true},
        {{drawn({{100, 0}, {0, 20}})}, true, false},
        {{drawn({{0, 0}, {100, 40}})}, false, false},
        {{drawn({{0, 0}, {70, 20}, {50, 0}, {100, 0}})}, false, false},
        {{drawn({{0, 0}, {100, 20}}, 1), drawn({{0, 0}, {100, 20}}, 2)}, false, false},
    };
    for (const auto& c : cases) {
        // The constructor is enough here; both checks work without computeAbsoluteFeatures.
        const EditFeatures wet(inkOf(c.strokes));
        EXPECT_EQ(wet.isGestureLeft(), c.isLeft);
        EXPECT_EQ(wet.isGestureRight(), c.isRight);
    }
}

TEST(EditFeatures, OddInkGivesFiniteMeasures) {
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    constexpr float huge = std::numeric_limits<float>::max();
    // These inks provoke divisions by zero through missing or coinciding points, spread NaN
    // through sums and comparisons, and overflow: the distance between -huge and huge is already
    // infinite as a float. The ordinary character at the end lets odd ink meet normal ink in both
    // roles.
    const Segment inks[] = {
        Segment(),
        inkOf({support::stroke({{0, 0}})}),
        inkOf({support::stroke({{4, 95}, {4, 95}, {4, 95}})}),
        inkOf({InkItem::createStringHolder(3)}, "abc"),
        inkOf({support::stroke({{0, 0}, {nan, 5}, {10, 10}, {0, nan}, {5, 5}, {7, 95}})}),
        inkOf({support::stroke({{-huge, 0}, {huge, 5}, {-huge, 9}, {huge, huge}, {0, -huge}})}),
        characterAt(0),
    };
    using Feature = float EditFeatures::*;
    constexpr Feature measures[] = {&EditFeatures::length,
                                    &EditFeatures::density,
                                    &EditFeatures::straightness,
                                    &EditFeatures::boxStraightness,
                                    &EditFeatures::lineFlatness,
                                    &EditFeatures::scratchOutScore,
                                    &EditFeatures::strikeThroughScore,
                                    &EditFeatures::mainOrientation,
                                    &EditFeatures::HSR,
                                    &EditFeatures::BHSR,
                                    &EditFeatures::RHSR,
                                    &EditFeatures::EXHSR,
                                    &EditFeatures::UHSR,
                                    &EditFeatures::VSR,
                                    &EditFeatures::MSR,
                                    &EditFeatures::MCV,
                                    &EditFeatures::CV,
                                    &EditFeatures::pigTailScore,
                                    &EditFeatures::upcutR,
                                    &EditFeatures::undcutR,
                                    &EditFeatures::undjoinR,
                                    &EditFeatures::undCV,
                                    &EditFeatures::perpendicularScore,
                                    &EditFeatures::angleScore,
                                    &EditFeatures::arrowScore,
                                    &EditFeatures::arrowDirection,
                                    &EditFeatures::lengthScore,
                                    &EditFeatures::lengthDirection};
    for (const Segment& wetInk : inks) {
        for (const Segment& dryInk : inks) {
            for (const float midlineShift : {-1.f, 0.f, 10.f}) {
                EditFeatures wet(wetInk);
                EditFeatures dry(dryInk);
                EditFeatures next(characterAt(20));
                // The order matters, as the dry word reads what the wet ink has just computed
                // about itself. Then dry serves as the word after the gap, so the in-between
                // measures are written with odd ink on that side too.
                wet.computeAbsoluteFeatures(midlineShift);
                dry.computeRelativeFeatures(wet, true);
                wet.computeInBetweenFeatures(&next, &dry, midlineShift, false, false);
                // The loops go by reference because the message subtracts array addresses to tell
                // which wet ink, dry ink and measure failed; copies would make those indexes
                // meaningless.
                for (const Feature& measure : measures)
                    EXPECT_TRUE(std::isfinite(wet.*measure) && std::isfinite(dry.*measure))
                        << &wetInk - inks << " " << &dryInk - inks << " " << &measure - measures
                        << " " << wet.*measure << " " << dry.*measure;
            }
        }
    }
}
