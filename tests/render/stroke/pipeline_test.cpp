/*
 * Checks the elements that turn pen points into a stroke, first one at a time and then joined in a
 * Pipeline. An element takes points through moveTo and lineTo and passes its output to whatever it
 * is connected to, with send closing a run. The tests put a Collector at that end and compare its
 * coordinates and widths with values worked out by hand or by a second method. The later ones run
 * a whole Pipeline, where replay builds the result from the points fed before, and cover withdrawn
 * points, reuse and huge coordinates.
 */
#include "render/stroke/pipeline.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <cmath>

#include "document/storable/stroke.h"
#include "hwr/documentengine.h"
#include "render/stroke/interpolatorsmoothers.h"
#include "render/stroke/pressuresimulator.h"
#include "render/stroke/smoother.h"
#include "support/enginehook.h"

using namespace nivu;
using Smoothing = ParameterizedBrush::Smoothing;
using Points = std::vector<pt3>;

namespace {

/// Holds what it got since it was last cleared.
struct Collector : GraphicPath {
    void send() override { ++sends; }
    int sends = 0;
};

template <class Element>
void feed(Element& element, const Points& points) {
    element.moveTo(points[0].x, points[0].y, points[0].w);
    for (std::size_t i = 1; i < points.size(); ++i)
        element.lineTo(points[i].x, points[i].y, points[i].w);
}

// Connects before feeding, because an element may pass points on while it is being fed. On return
// the element still has the address of the local collector, so it must not be used again without a
// new connection.
Collector through(IPipelineElement&& element, const Points& points) {
    Collector collector;
    element.connectTo(&collector);
    feed(element, points);
    element.send();
    return collector;
}

// xy holds x and y in turn, so a segment takes four floats from an even index: three points give 6
// floats and segments at 0 and 2. With fewer than two points the result is infinite and fails any
// upper bound.
float distanceFrom(const GraphicPath& path, float x, float y) {
    float least = INFINITY;
    for (std::size_t i = 0; i + 3 < path.xy.size(); i += 2)
        least = std::min(least, computePointSegmentSquaredDistance(x, y, path.xy[i], path.xy[i + 1],
                                                                   path.xy[i + 2], path.xy[i + 3]));
    return std::sqrt(least);
}

ParameterizedBrush smoothed(Smoothing smoothing) {
    ParameterizedBrush brush;
    brush.setSmoothingType(smoothing);
    return brush;
}

constexpr Smoothing allSmoothings[] = {Smoothing::None, Smoothing::Quad, Smoothing::CatmullRom,
                                       Smoothing::Full};
const Points zigzag = {{0, 0, 1}, {40, 60, 1}, {80, 0, 1}, {120, 60, 1}, {160, 0, 1}};

}  // namespace

// For Calligraphic the last width, 4360 / 1024, is 5 (p + p) with p = 436 / 1024, so the last two
// pressures are equal. For Plain they are 0.5 and raised, about 0.894, which gives 5 x 1.394 =
// 6.97.
TEST(PressureSimulator, WidthsFollowTheStepsAsTheStyleHasIt) {
    // The second width is 5 (a + b + P1 / 2), the last 5 (P[n - 2] + P[n - 1]).
    const float raised = 0.5f + 11 * 11 * (1120 / 21.0f) / 1024 / 16;
    // The pressures depend on the steps between the xs: 0, 21, 61 and 79.25 are steps of 21, 40
    // and 18.25. scaledWidth is the width 10 times the scale passed to setWidth.
    const struct {
        Brush::Style style;
        float scaledWidth;
        std::vector<float> xs, widths;
    } cases[] = {
        {Brush::Style::Pencil, 10, {0}, {13}},
        {Brush::Style::Dashed, 10, {0, 1, 90, 91, 200}, {13, 12.5, 10, 10, 10}},
        {Brush::Style::Soft, 10, {0, 90, 91}, {8.264648f, 8.261719f, 10}},
        {Brush::Style::Eraser, 10, {0, 14, 54, 154}, {2.4375f, 2.34375f, 5.46875f, 7.5f}},
        // A step of 21 changes nothing here, 40 lowers to the least, 18.25 raises a little.
        {Brush::Style::Plain,
         21 / std::sqrt(0.35f),
         {0, 21, 61, 79.25f},
         {12.1875f, 11.75f, 5 * (1 + raised / 2), 5 * (0.5f + raised)}},
        {Brush::Style::Calligraphic,
         36,
         {0, 500, 1000},
         {13, 10 + 2.5f * 436 / 1024, 4360.f / 1024}},
    };
    for (const auto& c : cases) {
        PressureSimulator simulator;
        simulator.setPenStyle(c.style);
        simulator.setWidth(10, c.scaledWidth / 10);
        Points points;
        for (const float x : c.xs)
            points.push_back({x, 0, 1});
        const Collector got = through(std::move(simulator), points);
        ASSERT_EQ(got.widths.size(), c.widths.size());
        for (std::size_t i = 0; i < c.widths.size(); ++i)
            EXPECT_NEAR(got.widths[i], c.widths[i], 1e-3) << static_cast<int>(c.style) << " " << i;
    }
}

// The unknowns are a'' / 2 at the inner points, which is why the correction below is subtracted
// with 2 λ. At both ends a'' is 0, so 9 points leave 7 unknowns.
TEST(Smoother, FitsTheSmoothingSpline) {
    // The spline's values a minimise |y - a|² + λ ∫ a''², so y - a = λ times the jump of a''' at
    // each point. Solved here by plain elimination, in doubles.
    constexpr int n = 9;
    const double y[n] = {0, 50, -20, 70, 10, 10, 90, -40, 30}, h = 0.5, lambda = 4.0 * 4 * n / 1280;
    double q[n][n - 2] = {}, m[n - 2][n - 1] = {};
    // Column j takes the second difference round point j + 1: with h = 0.5 it holds 2, -4 and 2.
    for (int j = 0; j < n - 2; ++j)
        q[j][j] = q[j + 2][j] = 1 / h, q[j + 1][j] = -2 / h;
    // The right-hand side goes into the extra column n - 2. The terms 4h and h do not depend on k,
    // so they are added for k = 0 alone and not nine times over.
    for (int i = 0; i < n - 2; ++i)
        for (int k = 0; k < n; ++k) {
            m[i][n - 2] += 3 * q[k][i] * y[k];
            for (int j = 0; j < n - 2; ++j)
                m[i][j] += 6 * lambda * q[k][i] * q[k][j] + (k > 0                  ? 0
                                                             : i == j               ? 4 * h
                                                             : std::abs(i - j) == 1 ? h
                                                                                    : 0);
        }
    // Leaves the matrix diagonal, so unknown j is m[j][n - 2] / m[j][j]. j runs downwards because
    // m[row][i] is part of the factor and must change last. No rows are exchanged: the matrix is
    // symmetric and positive definite, so no pivot becomes 0.
    for (int i = 0; i < n - 2; ++i)
        for (int row = 0; row < n - 2; ++row)
            for (int j = n - 2; row != i && j >= i; --j)
                m[row][j] -= m[row][i] / m[i][i] * m[i][j];

    Smoother smoother;
    smoother.setSmoothing(4);
    smoother.setApproximation(1000);  // one line for each piece
    Points points;
    for (int k = 0; k < n; ++k)
        points.push_back({10.f * k, static_cast<float>(y[k]), 1.f + k});
    const Collector got = through(std::move(smoother), points);
    ASSERT_EQ(got.widths.size(), n);
    for (int k = 0; k < n; ++k) {
        double a = y[k];
        for (int j = 0; j < n - 2; ++j)
            a -= 2 * lambda * q[k][j] * m[j][n - 2] / m[j][j];
        // The x grow evenly, so their second differences are 0 and smoothing leaves them in place.
        EXPECT_EQ(got.xy[2 * k], points[k].x);
        EXPECT_NEAR(got.xy[2 * k + 1], a, 1e-3) << k;
        EXPECT_EQ(got.widths[k], points[k].w);
    }
}

TEST(Smoother, FlattensByHalving) {
    Smoother smoother;
    Collector got;
    smoother.connectTo(&got);
    // The controls are (0, 0), (0, 1), (1, 1) and (1, 0). Two rounds of halving give t = 1/4, 1/2,
    // 3/4 and 1, without the start. At 1/4, x is 3 x 0.75 x 0.0625 + 0.015625 = 0.15625 and the
    // width 16 / 4.
    smoother.interpolateBezierCurve({0, 0, 1, 1}, {0, 1, 1, 0}, 0, 16);
    EXPECT_EQ(got.xy, (std::vector<float>{0.15625, 0.5625, 0.5, 0.75, 0.84375, 0.5625, 1, 0}));
    EXPECT_EQ(got.widths, (std::vector<float>{4, 8, 12, 16}));

    got.clear();
    // A test for flatness may never succeed with NaN, so the halving needs a limit of its own; ten
    // rounds give 1024 points.
    smoother.interpolateBezierCurve({0, NAN, 1, 1}, {0, 1, 1, 0}, 0, 16);
    EXPECT_LE(got.widths.size(), 1024);
}

TEST(Smoother, SendsAfterEveryPointWhatOneSolveAtTheEndGives) {
    Smoother once;
    once.setSendsAfterEachPoint(false);
    const Collector eager = through(Smoother(), zigzag), lazy = through(std::move(once), zigzag);
    // One send for each of the five points and the one in through().
    EXPECT_EQ(eager.sends, 6);
    EXPECT_EQ(lazy.sends, 1);
    // The collector's send clears nothing, so this also needs each send to replace what the one
    // before left.
    EXPECT_EQ(eager.xy, lazy.xy);
}

// The quadratic piece runs from midpoint (30, 30) to midpoint (90, 30) with the control (60, 60),
// so its x is 30 + 60 u. Distances are taken to the polyline, so it does not matter where a
// smoother puts its points.
TEST(InterpolatorSmoothers, FollowTheirCurvesWithWidthsThatNeverJump) {
    const Points points = {{0, 0, 2}, {60, 60, 4}, {120, 0, 8}};
    const Collector quad = through(QuadSmoother(), points);
    const Collector catmull = through(CatmullRomSmoother(), points);
    for (float u = 0; u <= 1; u += 0.037f) {
        const float v = 1 - u;
        EXPECT_LT(distanceFrom(quad, 30 + 60 * u, 30 * v * v + 120 * u * v + 30 * u * u), 0.0011f);
        // The controls of the first piece are (10, 10) and (40, 60).
        EXPECT_LT(distanceFrom(catmull, 30 * v * v * u + 120 * v * u * u + 60 * u * u * u,
                               30 * v * v * u + 180 * v * u * u + 60 * u * u * u),
                  0.0011f);
    }
    for (const Collector& got : {quad, catmull}) {
        EXPECT_TRUE(std::is_sorted(got.widths.begin(), got.widths.end()));
        EXPECT_EQ(got.widths.front(), 2);
        EXPECT_EQ(got.widths.back(), 8);
        EXPECT_EQ(got.xy[got.xy.size() - 2], 120);
        EXPECT_EQ(got.sends, 1);
    }
    // The repeated point goes together with its width 9: 3 is halfway between 2 and 4.
    EXPECT_EQ(through(QuadSmoother(), {{0, 0, 2}, {0, 0, 9}, {8, 0, 4}}).widths,
              (std::vector<float>{2, 3, 4}));
}

TEST(InterpolatorSmoothers, PassThePointsOnWithoutAnInterpolator) {
    _kxReference* engine = EngineFactory::instance()->handle();
    support::EngineHook hook;
    hook.operations<engineapi::InterpolatorInterface>(engine).operations = nullptr;
    const std::vector<float> unchanged = {0, 0, 40, 60, 80, 0, 120, 60, 160, 0};
    EXPECT_EQ(through(QuadSmoother(), zigzag).xy, unchanged);
    EXPECT_EQ(through(CatmullRomSmoother(), zigzag).xy, unchanged);
}

// Withdrawing more than was fed ends differently: with 9 the Smoother is left empty, GraphicPath
// keeps all five points and PressureSimulator keeps the first.
TEST(Pipeline, WithdrawnPointsAreAsIfNeverGiven) {
    const auto afterCancel = [](IPipelineElement&& element, unsigned int count) {
        Collector collector;
        feed(element, zigzag);
        element.cancel(count);
        // Connected only now, so the collector sees nothing that was passed on during feeding.
        element.connectTo(&collector);
        element.send();
        return collector.xy;
    };
    const auto firstOf = [](int count) { return Points(zigzag.begin(), zigzag.begin() + count); };
    EXPECT_EQ(afterCancel(Smoother(), 1), through(Smoother(), firstOf(4)).xy);
    EXPECT_TRUE(afterCancel(Smoother(), 9).empty());
    EXPECT_EQ(afterCancel(GraphicPath(), 3), (std::vector<float>{0, 0, 40, 60}));
    EXPECT_EQ(afterCancel(GraphicPath(), 9).size(), 10u);
    // It keeps one more.
    EXPECT_EQ(afterCancel(PressureSimulator(), 4), (std::vector<float>{0, 0, 40, 60}));
    EXPECT_EQ(afterCancel(PressureSimulator(), 9), (std::vector<float>{0, 0}));
}

TEST(Pipeline, EachSmoothingGivesItsOwnCurveAndATapADot) {
    std::vector<std::vector<Point>> curves;
    for (const Smoothing smoothing : allSmoothings) {
        Pipeline pipeline(Pipeline::Type::PreStorage, smoothed(smoothing));
        feed(pipeline, zigzag);
        pipeline.replay();
        const std::vector<Point> curve = pipeline.takePreStorageResult()->path().points();
        EXPECT_TRUE(curve.back().almostEquals({160, 0}, 10));
        EXPECT_EQ(std::count(curves.begin(), curves.end(), curve), 0);
        curves.push_back(curve);
        // A take leaves an empty result and not a null one, so taking twice is allowed.
        EXPECT_TRUE(pipeline.takePreStorageResult()->path().isEmpty());

        feed(pipeline, {{5, 6, 1}, {5, 6, 1}});
        pipeline.replay();
        EXPECT_EQ(pipeline.takePreStorageResult()->path().points(), std::vector{Point(5, 6)});
    }
}

// A replay has to work from the kept input, since the take empties the result and the stored
// stroke, which ends at 9, overwrites it. Type 9, made from a bare number, has to pass the same
// checks as Full.
TEST(Pipeline, AReplayReplacesTheResultAlsoAfterATakeOrAStoredStroke) {
    const Stroke other(Path({{1, 1}, {9, 9}}));
    for (const Pipeline::Type type : {Pipeline::Type::Full, Pipeline::Type{9}})
        for (const Smoothing smoothing : allSmoothings) {
            Pipeline pipeline(type, smoothed(smoothing));
            feed(pipeline, zigzag);
            pipeline.replay();
            const std::vector<float> first = pipeline.result()->xy;
            pipeline.takePreStorageResult();
            pipeline.send(other);
            EXPECT_EQ(pipeline.result()->xy.back(), 9);
            pipeline.replay();
            EXPECT_EQ(pipeline.result()->xy, first);
        }

    Pipeline stored(Pipeline::Type::PostStorage, {});
    stored.takePreStorageResult();
    // Starts without a moveTo. xy[2] is the x of the second point: the line of 3 units is split,
    // and its first new point lies at 1.
    stored.lineTo(0, 0, 60);
    stored.lineTo(3, 0, 60);
    stored.replay();
    EXPECT_NEAR(stored.result()->xy[2], 1, 1e-5);  // 60 x 0.1 / 6
    stored.send(Stroke(Path()));
    EXPECT_TRUE(stored.result()->xy.empty());
}

// Squares overflow from 1e20 on, and with FLT_MAX so does the difference between far and -far.
// Five points make four pieces of at most 1024 points, plus the start.
TEST(Pipeline, PointsAtTheEndsOfTheFloatsGiveABoundedFiniteStroke) {
    for (const Smoothing smoothing : allSmoothings)
        for (const float far : {3e6f, 1e9f, 1e20f, FLT_MAX}) {
            Pipeline pipeline(Pipeline::Type::PreStorage, smoothed(smoothing));
            feed(pipeline, {{0, 0, 1}, {far, far, 1}, {far, -far, 1}, {-far, far, 1}, {1, 1, 1}});
            pipeline.replay();
            const Path path = pipeline.takePreStorageResult()->path();
            EXPECT_LE(path.elementCount(), 4 * 1024 + 1);
            for (const Point& point : path.points())
                ASSERT_TRUE(std::isfinite(point.x()) && std::isfinite(point.y())) << far;
        }
}
