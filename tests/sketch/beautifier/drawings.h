#pragma once

// What the tests of the beautifier ask of every drawing.

#include <gtest/gtest.h>

#include "sketch/items/planegeometry.h"
#include "support/sketch/sketchfield.h"
#include "support/sketch/sketchjudge.h"

namespace support::sketch {

/// Twice the solver's precision on the default page.
inline constexpr float exact = 0.06f;

/// All that is reported holds, and further runs move nothing and forget no request.
inline void expectSound(Drawing drawing, int runs = 2) {
    const kx::InkField before = drawing.field;
    EXPECT_EQ(brokenPromises(before), "");
    for (int run = 0; run < runs; ++run)
        drawing.beautify();
    EXPECT_EQ(brokenPromises(drawing.field), "");
    EXPECT_LT(largestMove(before, drawing.field), exact / 2);
    EXPECT_LT(largestMove(drawing.field, before), exact / 2);
    EXPECT_EQ(requestsOf(drawing.field), requestsOf(before));
}

/// A closed figure whose corners are followed while they move. It is the first in its drawing.
class Polygon {
public:
    /// Bit n of `reversed` turns the side from corner n round.
    explicit Polygon(const std::vector<Point>& corners, unsigned reversed = 0)
        : count(corners.size()), reversed(reversed) {
        Figures sides;
        for (size_t n = 0; n < count; ++n) {
            const Point &from = corners[n], &to = corners[(n + 1) % count];
            sides.push_back(isReversed(n) ? line(to, from) : line(from, to));
        }
        drawing = Drawing(sides).beautify();
    }

    Point corner(size_t n) const { return endOfSide(n, false); }
    /// Of the side from corner n to the next.
    Point middle(size_t n) const { return Point::middle(corner(n), corner(n + 1)); }
    float length(size_t n) const { return nivu::pointDistance(corner(n), corner(n + 1)); }
    float degrees(size_t n) const { return degreesAt(corner(n), corner(n + 1), previous(n)); }
    float widestGap() const {
        float widest = 0;
        for (size_t n = 0; n < count; ++n)
            widest = std::max(widest, nivu::pointDistance(endOfSide(n, true), corner(n + 1)));
        return widest;
    }

    void rightAngle(size_t n) { drawing.rightAngle(corner(n), corner(n + 1), previous(n)); }
    void setAngle(size_t n, float value) {
        drawing.setAngle(corner(n), corner(n + 1), previous(n), value);
    }
    void setLength(size_t n, float value) { drawing.setLength(middle(n), value); }
    void equalAngles(size_t a, size_t b) {
        for (const size_t n : {a, b})
            drawing.angleMark(corner(n), corner(n + 1), previous(n));
    }
    void equalSides(size_t a, size_t b) { drawing.tick(middle(a)).tick(middle(b)); }
    void parallelSides(size_t a, size_t b) { drawing.chevron(middle(a)).chevron(middle(b)); }

    Drawing drawing;

private:
    bool isReversed(size_t n) const { return (reversed >> (n % count) & 1) != 0; }
    Point previous(size_t n) const { return corner(n + count - 1); }
    Point endOfSide(size_t n, bool last) const {
        const kx::LineData side = linesOf(drawing.field).at(n % count);
        return last == isReversed(n) ? side.p1() : side.p2();
    }

    size_t count;
    unsigned reversed;
};

}  // namespace support::sketch
