/*
 * Checks how Transform changes, composes and inverts, above all by mapping points. The cases for
 * the linear part have no translation, since that follows a rule of its own. expectNear() allows
 * 1e-4 for rounding; exact comparisons stand where noise must be gone.
 */
#include "core/transform.h"

#include <gtest/gtest.h>

#include <functional>

#include "core/log.h"

using namespace nivu;

namespace {

void expectNear(const Point& actual, const Point& expected) {
    EXPECT_TRUE(actual.almostEquals(expected, 1e-4f)) << actual << " for " << expected;
}

}  // namespace

TEST(Transform, ChangesTheInputOfTheLinearPart) {
    const Transform old(2, 3, 0, 0, 0.5f, -1);
    const Point point(3, 7);
    // changedInput is the point (3, 7) after the change, so shear(2, 5) gives 3 + 2 * 7 = 17 and 7
    // + 5 * 3 = 22.
    const struct {
        std::function<void(Transform&)> change;
        Point changedInput;
    } cases[] = {
        {[](Transform& t) { t.scale(2, 5); }, {6, 35}},
        {[](Transform& t) { t.shear(2, 5); }, {17, 22}},
        {[](Transform& t) { t.rotate(geom::halfPI); }, {-7, 3}},
        {[](Transform& t) { t.rotate(-geom::halfPI); }, {7, -3}},
        {[](Transform& t) { t.rotate(-geom::PI); }, {-3, -7}},
        {[](Transform& t) { t.rotate(0.3f); }, point.rotated(-0.3f)},
    };
    for (const auto& c : cases) {
        Transform changed = old;
        c.change(changed);
        expectNear(changed.map(point), old.map(c.changedInput));
    }
}

TEST(Transform, ScalesItsTranslation) {
    Transform transform(2, 3, 10, 20);
    transform.translate(1, 2);
    transform.scale(2, 5);
    // Translating only adds, giving (11, 22); the later scale multiplies that to (22, 110).
    EXPECT_EQ(transform.map(Point(1, 1)), Point(4 + 22, 15 + 110));
}

TEST(Transform, HalfTurnHasNoNoise) {
    Transform transform;
    transform.rotate(0.000005f);
    EXPECT_EQ(transform.getXShearing(), 0);
    // 3.14159f misses pi by about 0.000003, so tiny sines must be snapped to zero for these exact
    // results.
    transform.rotate(3.14159f);
    EXPECT_EQ(transform.getXScale(), -1);
    EXPECT_EQ(transform.getYScale(), -1);
    EXPECT_EQ(transform.getXShearing(), 0);
    EXPECT_EQ(transform.getYShearing(), 0);
}

TEST(Transform, ComposesAndInverts) {
    const Transform first(2, 3, 10, 20, 0.5f, -1);
    const Transform second(0.5f, -2, 1, 2, 3, 4);
    const Point point(3, 7);
    expectNear(first.applied(second).map(point), second.map(first.map(point)));
    expectNear(first.inverted().map(first.map(point)), point);

    // The determinant is 0, so there is no inverse and identity comes back.
    EXPECT_TRUE(Transform(0, 2, 5, 5).inverted().isIdentity());
    EXPECT_EQ(Transform(3, 0, 0, 0).getScaleRatio(), -1);
    EXPECT_EQ(Transform(3, 2, 0, 0).getScaleRatio(), 1.5f);
}

TEST(Transform, MapsPathsAndRectangles) {
    const Path path({{0, 0}, {1, 2}, {1, 2}});
    EXPECT_TRUE(Transform().map(path).sharesDataWith(path));
    EXPECT_EQ(Transform(2, 3, 1, 0).map(path), Path({{1, 0}, {3, 6}, {3, 6}}));

    Transform quarterTurn;
    quarterTurn.rotate(geom::halfPI);
    // (x, y) goes to (-y, x), so y from 2 to 22 becomes x from -22 to -2.
    EXPECT_EQ(quarterTurn.map(Rect(1, 2, 10, 20)), Rect(-22, 1, 20, 10));
}
