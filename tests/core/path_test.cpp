/*
 * Checks the geometry of Path: sharing of its points, closing, hit tests, crossings, sampled lines
 * and arcs, stretching, clipping and convex hulls. Results that floats hold exactly are compared
 * through points(), rounded ones through expectNear. Crossings of long paths and hulls of random
 * points are checked against a plain computation over all segments or points instead of fixed
 * results.
 */
#include "core/path.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

#include "core/log.h"

using namespace nivu;
using Points = std::vector<Point>;

namespace {

// The last point repeats the first, so this path is closed and has five elements.
const Path square({{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}});

// The ASSERT leaves only this helper, but that keeps the loop from reading past the end of
// expected.
void expectNear(const Path& path, const Points& expected) {
    ASSERT_EQ(path.elementCount(), static_cast<int>(expected.size()));
    for (int i = 0; i < path.elementCount(); ++i)
        EXPECT_TRUE(path.elementAt(i).almostEquals(expected[static_cast<size_t>(i)], 1e-4f))
            << i << ": " << path.elementAt(i);
}

}  // namespace

TEST(Path, CopiesAreIndependent) {
    Path path;
    // Paths made without points share one set of data, so a change to one has to detach it first.
    EXPECT_TRUE(path.sharesDataWith(Path()));
    path.lineTo(1, 2);
    const Path copy = path;
    EXPECT_TRUE(copy.sharesDataWith(path));
    // The argument comes from the path being changed, whose data is still shared with copy. Its
    // value must survive the detaching and growing of the storage.
    path.lineTo(path.elementAt(0));
    EXPECT_EQ(copy.points(), Points({{1, 2}}));
    EXPECT_EQ(path.points(), Points({{1, 2}, {1, 2}}));

    Path cleared = copy;
    cleared.clear();
    EXPECT_TRUE(cleared.isEmpty());
    // Everything but the given point is dropped, and that point comes from the same path.
    // Afterwards path and copy have equal contents and hashes without having stayed one object.
    path.startAt(path.lastElement());
    EXPECT_EQ(path, copy);
    EXPECT_EQ(path.hashCode(), copy.hashCode());
    EXPECT_NE(path, cleared);
    EXPECT_TRUE(Path().isEmpty());
}

TEST(Path, ClosesOnce) {
    Path path({{0, 0}, {3, 0}, {3, 4}});
    // The way from the last point (3,4) back to (0,0) is 5 long; closing adds it to 3 + 4, which
    // gives the length of 12 below.
    EXPECT_EQ(path.closingLength(), 5);
    path.close();
    // A closed path gets no further point, so a second call changes nothing.
    path.close();
    EXPECT_EQ(path.points(), Points({{0, 0}, {3, 0}, {3, 4}, {0, 0}}));
    EXPECT_EQ(path.length(), 12);
    EXPECT_EQ(path.boundingRect(), Rect(0, 0, 3, 4));

    Path dot({{5, 6}});
    dot.close();
    // A single point is its own start and end, so it counts as closed without a second element; an
    // empty path never does.
    EXPECT_TRUE(dot.isClosed());
    EXPECT_EQ(dot.elementCount(), 1);
    EXPECT_EQ(dot.boundingRect(), Rect(5, 6, 0, 0));

    Path empty;
    empty.close();
    EXPECT_FALSE(empty.isClosed());
    EXPECT_EQ(empty.closingLength(), 0);
    EXPECT_EQ(empty.boundingRect(), Rect());
}

TEST(Path, SurroundsWhatHasInkOnAllSides) {
    // The missing side at x = 0 does not matter for (5,5). The corner path has no point with x
    // below 2 and y above 8, so it does not surround (2,8). A point on an edge, such as (5,0), is
    // not surrounded either.
    const Path open({{0, 0}, {10, 0}, {10, 10}, {0, 10}});
    const Path corner({{0, 0}, {10, 0}, {10, 10}});
    const struct {
        Path path;
        Point point;
        bool expected;
    } cases[] = {
        {square, {5, 5}, true},  {square, {15, 5}, false},
        {square, {5, 0}, false}, {square, {5, 15}, false},
        {open, {5, 5}, true},    {corner, {2, 8}, false},
        {Path(), {0, 0}, false}, {Path({{1, 1}}), {1, 1}, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.path.surrounds(c.point), c.expected) << c.point;
}

TEST(Path, MeetsRectanglesAndPathsWithItsPoints) {
    EXPECT_TRUE(square.intersects(Rect(10, 10, 5, 5)));
    // The rectangle cuts two sides of the square, but spans only x from 4 to 6 and holds none of
    // its points. Only points count, not the segments between them.
    EXPECT_FALSE(square.intersects(Rect(4, -1, 2, 20)));
    // Taken between points: from (10,10) to (13,14) it is 3 and 4, so 5.
    EXPECT_EQ(square.minDistance(Path({{5, 50}, {13, 14}})), 5);
    // Without points there is no distance, and the largest float makes any real one smaller.
    EXPECT_EQ(square.minDistance(Path()), std::numeric_limits<float>::max());
}

TEST(Path, IntersectionsCountEachCrossingOnce) {
    // A crossing in a vertex belongs to two segments but is listed once. For ends that merely
    // touch, the direction matters: the end (5,0) counts on the segment from 0 to 10, but not on
    // the same segment run from 10 to 0. A lone point has no segments and so crosses nothing.
    const struct {
        const char* name;
        Path a, b;
        List<Point> expected;
    } cases[] = {
        {"cross", Path({{0, 0}, {10, 10}}), Path({{0, 10}, {10, 0}}), {{5, 5}}},
        {"apart", Path({{0, 0}, {10, 10}}), Path({{20, 10}, {30, 0}}), {}},
        {"in a vertex", Path({{0, 0}, {5, 5}, {10, 0}}), Path({{5, 0}, {5, 10}}), {{5, 5}}},
        {"twice",
         Path({{0, 0}, {10, 0}}),
         Path({{2, -1}, {2, 1}, {4, 1}, {4, -1}}),
         {{2, 0}, {4, 0}}},
        {"parallel", Path({{0, 0}, {10, 0}}), Path({{0, 1}, {10, 1}}), {}},
        {"end of the other", Path({{0, 0}, {10, 0}}), Path({{5, 5}, {5, 0}}), {{5, 0}}},
        {"own end", Path({{5, 5}, {5, 0}}), Path({{0, 0}, {10, 0}}), {{5, 0}}},
        {"overlap", Path({{0, 0}, {10, 0}}), Path({{2, 0}, {5, 0}}), {{5, 0}}},
        {"end on a falling segment", Path({{10, 0}, {0, 0}}), Path({{5, 5}, {5, 0}}), {}},
        {"a dot", Path({{0, 0}, {10, 0}}), Path({{5, 0}}), {}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.a.intersections(c.b).vector(), c.expected.vector()) << c.name;
}

TEST(Path, LongPathsCrossInTheOrderOfTheirSegments) {
    Path a, b;
    for (int i = 0; i < 100; ++i) {
        a.lineTo(static_cast<float>(i), static_cast<float>(i * i % 7));
        // This path runs backwards, and its half and quarter offsets keep its vertices off the
        // whole-numbered ones of a.
        b.lineTo(99.5f - static_cast<float>(i), static_cast<float>(i * i % 11) - 2.25f);
    }
    // The reference tries each pair of segments, ordered by the segment of a and then by that of
    // b. Any shortcut in intersections() must keep this order.
    Points expected;
    for (int i = 1; i < 100; ++i)
        for (int j = 1; j < 100; ++j)
            if (const auto crossing = segmentCrossing(a.elementAt(i - 1), a.elementAt(i),
                                                      b.elementAt(j - 1), b.elementAt(j)))
                expected.push_back(*crossing);
    // Makes sure that the comparison below is not one of nearly empty lists.
    EXPECT_GT(expected.size(), 30u);
    EXPECT_EQ(a.intersections(b).vector(), expected);
}

TEST(Path, ArrowHeadLinksToItsTipOnce) {
    // The sides end one unit from the tip, 30 degrees to either side of the direction to the
    // second point: cos 30° is 0.866025 and sin 30° is 0.5.
    const Points head = {{0, 0}, {0.866025f, 0.5f}, {0.866025f, -0.5f}, {0, 0}};
    Path path;
    path.addArrowHead(Point(0, 0), Point(10, 0));
    expectNear(path, head);
    // The path already ends in the tip, so only three of the four points are added: 4 + 3 = 7.
    path.addArrowHead(path.lastElement(), Point(10, 0));
    EXPECT_EQ(path.elementCount(), 7);
    drawLineArrow(path, Point(0, 0), Point(10, 0));
    EXPECT_EQ(path.elementCount(), 11);
}

TEST(Path, SamplesLines) {
    Path byCount;
    // An int asks for a number of points, a float for a step length. One point is too few for a
    // line, so both ends are made.
    byCount.addSampledLine(Point(0, 0), Point(10, 0), 1);
    EXPECT_EQ(byCount.points(), Points({{0, 0}, {10, 0}}));
    // Three points from (10,0) to (10,4), of which the first is already the path's last and is not
    // repeated.
    byCount.addSampledLine(Point(10, 0), Point(10, 4), 3);
    EXPECT_EQ(byCount.points(), Points({{0, 0}, {10, 0}, {10, 2}, {10, 4}}));

    Path byStep;
    // A length of 10 with step 3 is cut into three equal parts of 3.33 instead of leaving a short
    // rest.
    byStep.addSampledLine(Point(0, 0), Point(10, 0), 3.f);
    expectNear(byStep, {{0, 0}, {3.33333f, 0}, {6.66667f, 0}, {10, 0}});
    // The end must be hit exactly, not only within the tolerance of expectNear.
    EXPECT_EQ(byStep.lastElement(), Point(10, 0));
}

TEST(Path, SamplesEllipticArcs) {
    Path quarter;
    // For arcs the number counts the parts, so 2 gives three points. The middle one lies in the
    // direction of 45 degrees as seen from the centre, where x and y offsets are equal: 4 · 2 /
    // sqrt(16 + 4) = 1.79. Scaling cosine and sine by the radii would give 2.83 and 1.41 instead.
    quarter.addSampledArc(Point(10, 20), 0, 4, 2, 0, geom::halfPI, 2);
    const float diagonal = 8 / std::sqrt(20.f);
    expectNear(quarter, {{14, 20}, {10 + diagonal, 20 + diagonal}, {10, 22}});

    Path turned;
    // The second argument turns the ellipse: a quarter turn moves the start from (14,20) to
    // (10,24).
    turned.addSampledArc(Point(10, 20), geom::halfPI, 4, 2, 0, geom::PI, 2);
    expectNear(turned, {{10, 24}, {8, 20}, {10, 16}});

    Path dot;
    // With no parts, or a negative number of them, only the start remains, and the second call
    // does not repeat it.
    dot.addSampledArc(Point(1, 2), 0, 1, 1, 0, 1, 0);
    dot.addSampledArc(Point(1, 2), 0, 1, 1, 0, 1, -1);
    EXPECT_EQ(dot.points(), Points({{2, 2}}));

    Path byStep;
    byStep.addSampledArc(Point(0, 0), 0, 10, 10, 0, geom::PI, 1.f);
    // The half circle is 31.4 long, so a step of 1 gives 31 parts and 32 points.
    EXPECT_EQ(byStep.elementCount(), 32);
    Path coarse;
    coarse.addSampledArc(Point(0, 0), 0, 10, 10, 0, geom::PI, 100.f);
    // However long the step, an arc keeps at least eight parts.
    EXPECT_EQ(coarse.elementCount(), 9);
}

TEST(Path, SamplingSurvivesSenselessNumbers) {
    for (const float step : {0.f, -1.f, NAN, INFINITY}) {
        Path path;
        path.addSampledLine(Point(0, 0), Point(10, 0), step);
        EXPECT_EQ(path.elementCount(), 2) << step;
        path.addSampledArc(Point(0, 0), 0, 10, 10, 0, 1, step);
        // A step without a usable length falls back to the fewest parts: two points for the line,
        // eight parts for the arc. The arc's first point (10,0) is already there, so eight are
        // added.
        EXPECT_EQ(path.elementCount(), 2 + 8) << step;
    }
    // These steps would ask for about 1e31 parts or for infinitely many, so the number must be
    // limited before it is turned into an integer.
    for (const float huge : {1e-30f, std::numeric_limits<float>::denorm_min()}) {
        Path path;
        path.addSampledLine(Point(0, 0), Point(10, 0), huge);
        EXPECT_EQ(path.elementCount(), 100000) << huge;
    }
    Path far;
    far.addSampledLine(Point(0, 0), Point(INFINITY, NAN), 1.f);
    far.addSampledArc(Point(0, 0), NAN, INFINITY, 1, -INFINITY, 1e30f, 1.f);
    // Infinite or undefined ends and radii may give any points, but few of them.
    EXPECT_LT(far.elementCount(), 20);

    Path noRadius;
    noRadius.addSampledArc(Point(3, 4), 0, 0, 0, 0, geom::PI, 1.f);
    // With zero radii all samples fall on the centre and are joined into one point.
    EXPECT_EQ(noRadius.points(), Points({{3, 4}}));
}

TEST(Path, StretchesItsEnds) {
    const Path path({{0, 0}, {6, 0}, {6, 4}});
    // The path is 10 long and 0.4 of that is shared by both ends, so each moves 2 along its own
    // segment; a negative factor shortens them instead.
    expectNear(path.stretch(0.4f), {{-2, 0}, {6, 0}, {6, 6}});
    expectNear(path.stretch(-0.4f), {{2, 0}, {6, 0}, {6, 2}});
    expectNear(Path({{0, 0}, {10, 0}}).stretch(0.2f), {{-1, 0}, {11, 0}});
    // The first two points are equal and give no direction, so the start stays while the end still
    // moves by 1.
    expectNear(Path({{0, 0}, {0, 0}, {10, 0}}).stretch(0.2f), {{0, 0}, {0, 0}, {11, 0}});
    const Path dot({{1, 1}});
    // A single point cannot be stretched and comes back with its data shared.
    EXPECT_TRUE(dot.stretch(2).sharesDataWith(dot));
}

TEST(Path, ClipsIntoPieces) {
    const Path path({{-5, 1}, {1, 1}, {2, 2}, {20, 2}, {30, 3}, {3, 3}, {10, 10}});
    // A piece begins at a point inside and runs up to and including the first point outside,
    // without being cut at the edge: (20,2) ends the first piece. (30,3) has no neighbour before
    // it inside and is dropped, while (10,10) on the edge counts as inside.
    const List<Path> pieces = path.clipped(Rect(0, 0, 10, 10));
    ASSERT_EQ(pieces.size(), 2);
    EXPECT_EQ(pieces[0].points(), Points({{1, 1}, {2, 2}, {20, 2}}));
    EXPECT_EQ(pieces[1].points(), Points({{3, 3}, {10, 10}}));
    EXPECT_TRUE(path.clipped(Rect(100, 100, 1, 1)).isEmpty());
}

TEST(Path, ConvexHullKeepsAllCorners) {
    // Hulls come closed and without points that lie on a side. Points on one line give the way
    // there and back, equal points give a single one, and points with a NaN or infinite coordinate
    // are left out.
    const struct {
        const char* name;
        Points points, expected;
    } cases[] = {
        {"on a side",
         {{0, 0}, {5, 0}, {10, 0}, {10, 10}, {0, 10}},
         {{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}}},
        {"inside",
         {{5, 5}, {10, 0}, {6, 5}, {0, 0}, {10, 10}},
         {{0, 0}, {10, 0}, {10, 10}, {0, 0}}},
        {"on one line", {{1, 1}, {3, 3}, {2, 2}, {0, 0}}, {{0, 0}, {3, 3}, {0, 0}}},
        {"all equal", {{1, 2}, {1, 2}, {1, 2}}, {{1, 2}}},
        {"none", {}, {}},
        {"no numbers",
         {{0, 0}, {NAN, 3}, {4, 0}, {INFINITY, -INFINITY}, {0, 4}},
         {{0, 0}, {4, 0}, {0, 4}, {0, 0}}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Path(c.points).convexHull().points(), c.expected) << c.name;
}

TEST(Path, ConvexHullHoldsEveryPoint) {
    // The fixed seed makes each run test the same points.
    std::mt19937 random(7);
    for (int round = 0; round < 200; ++round) {
        // A narrow grid brings many equal and collinear points.
        std::uniform_int_distribution<int> coordinate(0, round % 10 + 2);
        Points points;
        for (int i = 0; i < 30; ++i)
            points.emplace_back(0.1f * coordinate(random), 0.1f * coordinate(random));
        const Points hull = Path(points).convexHull().points();
        for (size_t i = 1; i < hull.size(); ++i) {
            const Point side = hull[i] - hull[i - 1];
            for (const Point& point : points) {
                const Point way = point - hull[i - 1];
                // The cross product is negative for a point on the outer side of a hull edge. The
                // small allowance covers rounding, as multiples of 0.1 are not exact in floats.
                EXPECT_GE(side.x() * way.y() - side.y() * way.x(), -1e-5f);
            }
        }
        EXPECT_TRUE(Path(hull).isClosed());
    }
}
