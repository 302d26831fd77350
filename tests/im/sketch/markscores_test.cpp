/*
 * Checks how the scores for hand-drawn marks rate the figures near a stroke. A table of cases goes
 * through expectRatings, which lets ratingsOf build an edit context from figures and strokes, run
 * one score function on it and read one rating back from each figure. The score comes as a
 * function pointer and the rating as a pointer to member, so one path serves junctions, angles,
 * lengths and parallels. Each case runs again with an extra stroke, and then the ratings must be
 * zero. The last test looks at the boxes PathCoverage makes of a stroke.
 */
#include "im/sketch/markscores.h"

#include <gtest/gtest.h>

#include "im/sketch/pathcoverage.h"
#include "support/inkbuilders.h"
#include "support/sketch/sketchfield.h"

using namespace support::sketch;
using kx::EditFeatures;
using nivu::Path;

namespace {

using Ratings = std::vector<float>;

// The order of expected is that of figures, since the ratings are read back in the order of the
// context's words; moving a figure within a case means moving its value too.
struct Case {
    const char* name;
    Figures figures;
    Path stroke;
    Ratings expected;  ///< one for each figure
};

Path through(std::initializer_list<Point> corners) {
    return support::drawn(corners).path();
}

// The static cast is unchecked and relies on arc building an ArcData. Angles are in degrees.
Path arcAround(Point center, float radius, float start, float sweep) {
    return std::static_pointer_cast<kx::ArcData>(arc(center, radius, start, sweep))->toPath(1);
}

// The full sweep of 360 degrees brings the stroke back to where it began. It starts at 7 degrees,
// so its ends do not meet on one of the axes that many of the figures lie on.
Path loop(Point center, float radius) {
    return arcAround(center, radius, 7, 360);
}

// Samples the turn in 5 steps only. At radius 21 the middle of such a side is 21 × cos 36° ≈ 17
// from the centre, so the outline runs up to 4 inside the true circle, close to line ends that lie
// 17 and 18 from the centre.
Path quickLoop(Point center, float radius) {
    constexpr int sides = 5;
    Path path;
    path.addSampledArc(center, 0, radius, radius, 0.3f, nivu::geom::twoPI, sides);
    return path;
}

/// With every figure taken as touched by the strokes.
Ratings ratingsOf(void (*compute)(const kx::MarkScene&), float EditFeatures::*rating,
                  const Figures& figures, const std::vector<Path>& strokes) {
    // The drawing is thrown away; only what beautify leaves set is wanted, so this has to come
    // before the context is built and scored.
    Drawing({dot({0, 0})}).beautify();  // for the tolerances of the usual page
    kx::EditContext context(withSettled({}, figures), kx::InkLayout::LtoR);
    // All strokes go into one segment, so the features describe them together; this is how a
    // second stroke can spoil a mark.
    kx::Segment wet;
    for (const Path& stroke : strokes)
        wet.append(kx::ItemRange(kx::InkItem::createStroke(stroke)));
    context.wetFeatures = std::make_unique<EditFeatures>(wet);
    context.wetFeatures->computeAbsoluteFeatures(-1);
    // Filled completely before any address is taken in the next loop, because a container that
    // grows may move its elements and leave the pointers dangling.
    for (const kx::Segment& primitive : primitivesOf(context.field))
        context.dryWords.emplace_back(primitive);
    for (EditFeatures& figure : context.dryWords)
        context.overlappedWords.append(&figure);

    // The score returns nothing and writes its ratings into the figures' features, which the loop
    // below reads through the same pointers.
    compute(kx::MarkScene(context, {}));
    Ratings ratings;
    for (const EditFeatures* figure : context.overlappedWords)
        ratings.push_back(figure->*rating);
    return ratings;
}

// Each case gets fresh contexts from ratingsOf, so no rating carries over from one case, or one
// run, to the next.
void expectRatings(void (*compute)(const kx::MarkScene&), float EditFeatures::*rating,
                   const std::vector<Case>& cases) {
    for (const Case& c : cases) {
        const Ratings ratings = ratingsOf(compute, rating, c.figures, {c.stroke});
        // Guards the indexing of expected below. A mismatch leaves this function at once, so the
        // cases after it are not run.
        ASSERT_EQ(ratings.size(), c.expected.size()) << c.name;
        for (size_t i = 0; i < ratings.size(); ++i)
            EXPECT_NEAR(ratings[i], c.expected[i], 0.015f) << c.name << ", figure " << i;
        // Ratings(n) holds n zeros and the comparison is exact, without the 0.015 allowed above.
        // The added stroke from (0, 0) to (9, 9) lies far from the figures, so its mere presence
        // must cancel the mark.
        EXPECT_EQ(ratingsOf(compute, rating, c.figures, {c.stroke, through({{0, 0}, {9, 9}})}),
                  Ratings(ratings.size()))
            << c.name << ": two strokes are no mark";
    }
}

// Has to stay above the figures that use it, since objects at namespace scope in one file are
// initialised in the order they are written.
const Point o(200, 200);
const Figure east = line(o, {300, 200}), south = line(o, {200, 300});
// Out of reach of the marks, yet ratingsOf still lists it as overlapped, so the score itself has
// to leave it at 0.
const Figure far = line({500, 500}, {600, 500});

// A junction needs two things inside one closed loop: line ends, centres, foci, dots, or outlines
// that pass through. One is too few, and a centre, an end and a line together are too many.
TEST(MarkScores, ALoopJoinsWhenItHoldsTwoThings) {
    // Both begin exactly at o. That matters for the wide loop: round ends that coincide it rates
    // 0, but with one line begun 5 lower, at (200, 205), it rates 1.
    const Figure right = line(o, {500, 200}), down = line(o, {200, 500});
    // These pass through o with no end near it, so the loop holds their middles. The loop of
    // radius 29 at (226, 226) crosses both as well, but o is about 37 from its centre and so
    // outside, and it rates 0.
    const Figure level = line({50, 200}, {350, 200}), upright = line({200, 50}, {200, 350});
    const Path small = loop(o, 20), wide = loop(o, 34);
    // The ellipse at (365, 200) with radii 200 and 120 has its foci √(200² − 120²) = 160 from the
    // centre, so one is at (205, 200), inside the small loop. For the ends at x = 190 and 300,
    // both 55 from the centre at 245, a radius of 75 leaves 20 to spare and rates 1, while 60
    // leaves 5 and rates 0. Of the four lines round o, the one that ends 30 away is outside a
    // radius of 27 and stays at 0 while the others join.
    expectRatings(
        kx::computeApplyRelativeJunctionScore, &EditFeatures::junctionRating,
        {{"ends that meet", {right, down, far}, small, {1, 1, 0}},
         {"a tiny square",
          {east, south},
          through({{195, 195}, {205, 195}, {205, 205}, {195, 205}, {195, 195}}),
          {1, 1}},
         {"a wide loop round them", {right, down}, wide, {0, 0}},
         {"the same round ends apart", {right, line({200, 205}, {200, 505})}, wide, {1, 1}},
         {"an open loop", {right, down}, arcAround(o, 24, 7, 260), {0, 0}},
         {"one end", {right, far}, small, {0, 0}},
         {"one centre", {circle(o, 80), far}, small, {0, 0}},
         {"a centre and a focus", {circle(o, 80), ellipse({365, 200}, 200, 120)}, small, {1, 1}},
         {"one line through it", {level, far}, small, {0, 0}},
         {"two lines through it", {level, upright}, small, {1, 1}},
         {"an end and a circle", {right, circle({110, 200}, 80)}, small, {1, 1}},
         {"a dot and a line", {dot({200, 190}), level}, small, {1, 1}},
         {"a centre, an end and a line", {circle(o, 80), down, level}, small, {0, 0, 0}},
         {"most of the drawing", {east, south}, loop({235, 235}, 80), {0, 0}},
         {"three straight pieces",
          {right, down},
          through({{180, 185}, {230, 185}, {200, 225}, {180, 185}}),
          {0, 0}},
         {"inscribed in a corner", {level, upright}, loop({226, 226}, 29), {0, 0}},
         {"a large loop round ends apart",
          {line({190, 200}, {-200, 210}), line({300, 200}, {700, 210}), far},
          loop({245, 200}, 75),
          {1, 1, 0}},
         {"the base of a cylinder",
          {line({190, 200}, {190, 500}), line({300, 200}, {300, 500}), far},
          loop({245, 200}, 75),
          {0, 0, 0}},
         {"the top of a cup",
          {line({175, 200}, {185, 260}), line({225, 200}, {215, 260}), far},
          loop(o, 31),
          {0, 0, 0}},
         {"a scoop of ice cream on its cone",
          {line({169, 200}, {200, 290}), line({228, 200}, {200, 290}), far},
          loop(o, 30),
          {0, 0, 0}},
         {"a large loop that closes on them",
          {line({190, 200}, {-200, 210}), line({300, 200}, {700, 210}), far},
          loop({245, 200}, 60),
          {0, 0, 0}},
         {"a small loop close round loose ends",
          {line({184, 200}, {-200, 200}), line({216, 200}, {600, 210}), far},
          loop({202, 200}, 21),
          {1, 1, 0}},
         {"the same, told in few points",
          {line({192, 214}, {-28, 527}), line({202, 182}, {200, -200}), far},
          quickLoop({202, 200}, 21),
          {1, 1, 0}},
         {"a loop close round a corner",
          {line({176, 200}, {-200, 200}), line({200, 224}, {200, 500}), far},
          loop(o, 28),
          {1, 1, 0}},
         {"a lamp in one line",
          {line({176, 200}, {-200, 200}), line({224, 200}, {600, 210}), far},
          loop(o, 28),
          {0, 0, 0}},
         {"a wheel between them",
          {line({184, 200}, {-200, 200}), line({216, 200}, {600, 210}), far},
          loop({201, 200}, 18),
          {0, 0, 0}},
         {"a large loop that one more line runs through",
          {line({190, 200}, {-200, 210}), line({300, 200}, {700, 210}),
           line({250, 50}, {250, 350})},
          loop({245, 200}, 75),
          {0, 0, 0}},
         {"a circle on whose rim lines end",
          {line({222, 200}, {500, 200}), line({200, 223}, {200, 500}),
           line({170, 200}, {-100, 200}), line({200, 171}, {200, -100})},
          loop(o, 27),
          {0, 0, 0, 0}},
         {"a loop that misses one end of four",
          {line({210, 200}, {500, 200}), line({200, 210}, {200, 500}),
           line({170, 200}, {-100, 200}), line({200, 190}, {200, -100})},
          loop(o, 27),
          {1, 1, 0, 1}},
         {"a small square at a corner",
          {right, down},
          through({{199, 199}, {219, 199}, {219, 219}, {199, 219}, {199, 199}}),
          {0, 0}},
         {"two dots on one spot", {dot(o), dot(o), far}, small, {0, 0, 0}}});
}

TEST(MarkScores, AnAngleMarkLiesNearTheCornerOfTwoArms) {
    // The arc from -5 to 95 degrees passes each arm, at 0 and 90, by 5 degrees. A stroke across
    // one arm alone still gives 0.16 to both while the corner is the only one; a third line at
    // (300, 200) gives that arm a second corner, and then all get 0. Size counts against the arms:
    // a mark reaching 49 along arms of 100 drops to 0.364, and an arc of radius 130 on arms of 400
    // gets 0.
    const std::vector<Case> cases = {
        {"near", {east, far, south}, arcAround(o, 20, -5, 100), {1, 0, 1}},
        {"nearly half way", {east, south}, through({{249, 199}, {199, 249}}), {0.364f, 0.364f}},
        {"short of both arms", {east, south}, through({{227, 203}, {203, 227}}), {1, 1}},
        {"arms that nearly meet",
         {line({204, 200}, {300, 200}), line({200, 204}, {200, 300})},
         arcAround(o, 20, -5, 100),
         {1, 1}},
        {"large",
         {line(o, {500, 200}), line(o, {200, 500})},
         through({{281, 199}, {199, 281}}),
         {0.4f, 0.4f}},
        {"the head of an arrow in the corner",
         {line({364, 85}, o), line({364, 315}, o), line({530, 200}, o)},
         through({{232, 177}, {196, 198}, {232, 219}}),
         {0, 0, 0}},
        {"an arc of the compass",
         {line(o, {600, 200}), line(o, {200, 600})},
         arcAround(o, 130, -5, 100),
         {0, 0}},
        {"a hasty right angle",
         {line(o, {600, 200}), line(o, {200, 600})},
         through({{220, 175}, {220, 225}, {165, 225}}),
         {1, 1}},
        {"a check box",
         {line(o, {600, 200}), line(o, {200, 600})},
         through({{212, 212}, {232, 212}, {232, 232}, {212, 232}, {213, 224}}),
         {0, 0}},
        {"parallels",
         {east, line({200, 220}, {300, 220})},
         through({{210, 195}, {210, 225}}),
         {0, 0}},
        {"a graph on axes",
         {line(o, {600, 200}), line(o, {200, 600})},
         through({{248, 140}, {240, 210}, {190, 235}, {140, 180}}),
         {0, 0}},
        {"one arm", {east, south}, through({{250, 190}, {250, 210}}), {0.16f, 0.16f}},
        {"one arm of two angles",
         {east, south, line({300, 200}, {300, 300})},
         through({{250, 190}, {250, 210}}),
         {0, 0, 0}},
        {"an arc of an ellipse",
         {east, ellipse({350, 200}, 150, 90, 0, 0, 185)},
         through({{221, 199}, {201, 225}}),
         {1, 1}},
        {"an arc of a circle",
         {east, arc({350, 200}, 150, 0, 185)},
         through({{221, 199}, {199, 225}}),
         {0, 0}}};
    // The same table serves both ratings: one score function fills them, and they must agree in
    // each case.
    expectRatings(kx::computeApplyRelativeAngleScore, &EditFeatures::angleRating, cases);
    expectRatings(kx::computeApplyRelativeAngleScore, &EditFeatures::perpendicularRating, cases);
}

TEST(MarkScores, ATickCrossesOnePrimitiveOnce) {
    // Twenty long, and crosses east at its middle, 10 to each side. The circle, arc and ellipse at
    // (250, 280) all have their top at (250, 200), so it meets them there in the same way, yet
    // only the full circle is rated.
    const Path tick = through({{250, 190}, {250, 210}});
    // The values fall as the tick leaves the ideal: 0.44 when just 3 of its 20 reach past the
    // line, 0.52 when it is 10 from the line's end. The flat pair is one stroke of length 40 at 30
    // degrees to the line, drawn both ways, and its direction alone decides between 0.667 and 1.
    expectRatings(
        kx::computeApplyRelativeLengthScore, &EditFeatures::lengthRating,
        {{"in the middle", {east, far}, tick, {1, 0}},
         {"with its end", {east}, through({{250, 183}, {250, 203}}), {0.44f}},
         {"near the line's end", {east}, through({{210, 190}, {210, 210}}), {0.52f}},
         {"across its loose end", {east}, through({{204, 185}, {204, 215}}), {0}},
         {"across a corner's arm", {east, south}, through({{208, 190}, {208, 210}}), {0.496f, 0}},
         {"a little beyond it", {east}, through({{250, 196}, {250, 226}}), {0.413f}},
         {"a line from it", {east}, through({{250, 194}, {250, 254}}), {0}},
         {"a line to another",
          {east, line({200, 250}, {300, 250})},
          through({{250, 190}, {250, 245}}),
          {0, 0}},
         {"a line between two others",
          {east, line({200, 170}, {300, 170}), line({200, 230}, {300, 230})},
          through({{250, 175}, {250, 225}}),
          {0, 0, 0}},
         {"too small", {east}, through({{244, 194}, {256, 206}}), {0}},
         {"too large", {east}, through({{250, 153}, {250, 248}}), {0}},
         {"large", {east}, through({{220, 180}, {280, 220}}), {0.48f}},
         {"flat", {east}, through({{267.32f, 210}, {232.68f, 190}}), {0.667f}},
         {"flat, the other way", {east}, through({{232.68f, 190}, {267.32f, 210}}), {1}},
         {"two lines", {east, line({200, 205}, {300, 205})}, tick, {0, 0}},
         {"twice", {east}, through({{240, 190}, {250, 210}, {260, 190}}), {0}},
         {"a circle", {circle({250, 280}, 80)}, tick, {0.97f}},
         {"an arc of a circle", {arc({250, 280}, 80, 180, 180)}, tick, {0}},
         {"an ellipse", {ellipse({250, 280}, 160, 80)}, tick, {0}}});
}

TEST(MarkScores, AChevronLiesOnTheMiddleOfOneStraightLine) {
    // The tip is on y = 200, the line that east lies on, with both arms going back 15 and out 15,
    // so the chevron is 30 tall.
    const auto chevronAt = [](float x) {
        return through({{x - 15, 185}, {x, 200}, {x - 15, 215}});
    };
    // On east, whose middle is x = 250, a tip 20 off still gives 0.72 and one 40 off gives 0.
    // Which way the line was drawn makes no difference, but a line of 30, no longer than the
    // chevron is tall, gets nothing.
    expectRatings(
        kx::computeApplyRelativeParallelScore, &EditFeatures::parallelRating,
        {{"in the middle", {east, far}, chevronAt(250), {1, 0}},
         {"against the line", {line({300, 200}, o)}, chevronAt(250), {1}},
         {"beside the middle", {east}, chevronAt(270), {0.72f}},
         {"at the end", {east}, chevronAt(290), {0}},
         {"the head of a short arrow",
          {line({274, 200}, o)},
          through({{234, 179}, {204, 196}, {234, 213}}),
          {0}},
         {"aslant", {east}, through({{251, 181}, {251, 201}, {231, 201}}), {0.49f}},
         {"longer than the line", {line({235, 200}, {265, 200})}, chevronAt(250), {0}},
         {"a pen that trembles at the tip",
          {east},
          through({{235, 185}, {242, 192}, {251, 201}, {250, 200}, {250, 199}, {235, 215}}),
          {0.966f}},
         {"large",
          {line({0, 200}, {500, 200})},
          through({{225, 135}, {290, 200}, {225, 265}}),
          {0.273f}},
         {"two lines", {east, line({200, 208}, {300, 208})}, chevronAt(250), {0, 0}},
         {"a curve", {ellipse({250, 280}, 160, 80, 0, 180, 180)}, chevronAt(250), {0}},
         {"crossing itself",
          {east},
          through({{235, 192}, {256, 205}, {256, 195}, {235, 208}}),
          {0}}});
}

TEST(PathCoverage, BoxesShareAPointAndLeaveNoSegmentOut) {
    using Boxes = nivu::List<nivu::Rect>;
    // The expected boxes show the points of the straight stroke to be 10 apart.
    const auto boxesOf = [](int points) {
        return kx::PathCoverage::boundingBoxes(support::straightStroke(points).path());
    };
    // A box spans two segments, and the next starts at the point where it ended: 0 to 20, then 20
    // to 40. With 4 points the last box holds the one segment left, 20 to 30. A single point has
    // no segment and so no box.
    EXPECT_EQ(boxesOf(5), (Boxes{{0, 0, 20, 0}, {20, 0, 20, 0}}));
    EXPECT_EQ(boxesOf(4), (Boxes{{0, 0, 20, 0}, {20, 0, 10, 0}}));
    EXPECT_EQ(boxesOf(1), Boxes());
}

}  // namespace
