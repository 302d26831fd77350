/*
 * Grows a drawing by random steps for the beautifier to work on. A step either draws a figure or
 * sets a request such as a tick, an angle or a loop, and both choose their places with the help of
 * the lines in the drawing at that moment, so later steps build on what earlier ones left. One
 * generator feeds all choices, which makes the order of its calls part of the result: an extra
 * call changes what follows for a given seed.
 */
#pragma once

#include <random>

#include "sketch/items/planegeometry.h"
#include "support/sketch/sketchfield.h"
#include "support/sketch/sketchjudge.h"

namespace support::sketch {

/// Draws and asks for whatever comes to its mind, often at or near what is there already. The
/// same seed gives the same steps.
class RandomHand {
public:
    /// The page is `scale` times as large as the default one, and so is all that is drawn.
    RandomHand(unsigned seed, float scale) : random(seed), scale(scale) {
        drawing.params.setValue(geometry::GeometryKeys::DrawingWidth, 1024 * scale);
        drawing.params.setValue(geometry::GeometryKeys::DrawingHeight, 768 * scale);
    }

    void step() {
        // With fewer than two lines it draws without tossing; after that, drawing and asking are
        // equally likely.
        if (lines().size() < 2 || below(2) == 0)
            drawSomething();
        else
            askForSomething();
    }

    Drawing drawing;

private:
    // The count must not be zero, since it is a divisor; callers first see to it that there is a
    // choice.
    size_t below(size_t count) { return random() % count; }
    float between(float least, float most) {
        // Ten thousand even steps that leave out the upper bound: between(50, 970) gives 510 for
        // 5000 and 969.908 at the highest.
        return least + (most - least) * static_cast<float>(below(10000)) / 10000;
    }
    // Braces evaluate x before y, which parentheses would not promise; so a seed gives the same
    // point everywhere.
    Point anywhere() { return Point{between(50, 970) * scale, between(50, 720) * scale}; }
    Point roughly(Point place) {
        return place + Point{between(-6, 6) * scale, between(-6, 6) * scale};
    }
    std::vector<kx::LineData> lines() const { return linesOf(drawing.field); }
    kx::LineData someLine() { return lines().at(below(lines().size())); }
    Point onSomeLine() {
        if (lines().empty())
            return anywhere();
        const kx::LineData line = someLine();
        return Point::middle(line.p1(), line.p2());
    }
    Point somePlace() {
        if (lines().empty() || below(3) == 0)
            return anywhere();
        // Once there are lines, one place in three is anywhere, two in nine are near the middle of
        // a line and four in nine near its end.
        return roughly(below(3) == 0 ? onSomeLine() : someLine().p2());
    }

    void drawSomething() {
        const Point a = somePlace(), b = somePlace(), c = anywhere(), d = anywhere();
        const float radius = between(30, 200) * scale;
        const float start = between(-180, 180), sweep = between(40, 300);
        // Only the start of a side strays, so neighbouring sides miss each other by up to 6 *
        // scale each way.
        const auto side = [this](Point from, Point to) { return line(roughly(from), to); };
        const Figures choices[] = {
            {line(a, b)},
            {line(a, c)},
            {side(a, c), side(c, d), side(d, a)},
            {side(c, {d.x(), c.y()}), side({d.x(), c.y()}, d), side(d, {c.x(), d.y()}),
             side({c.x(), d.y()}, c)},
            {circle(a, radius)},
            {arc(a, radius, start, below(2) == 0 ? sweep : -sweep)},
            {ellipse(a, radius, radius / 2, start, 0, below(2) == 0 ? 360 : sweep)},
            {dot(a)},
        };
        drawing.draw(choices[below(std::size(choices))]);
    }

    /// Marks the angle between a line and one that meets its end, if any does.
    template <class Mark>
    void atSomeCorner(Mark mark) {
        const kx::LineData arm = someLine();
        for (const kx::LineData& other : lines()) {
            for (const auto& [near, far] :
                 {std::pair(other.p1(), other.p2()), std::pair(other.p2(), other.p1())}) {
                // The arm is among the lines too; the test of its far end keeps it from making an
                // angle with itself.
                if (near.almostEquals(arm.p2(), 1) && far != arm.p1())
                    return mark(arm.p2(), arm.p1(), far);
            }
        }
    }

    void askForSomething() {
        const float length = between(40, 500) * scale, degrees = between(20, 160);
        switch (below(8)) {
            case 0:
                drawing.tick(onSomeLine()).tick(onSomeLine());
                break;
            case 1:
                drawing.chevron(onSomeLine()).chevron(onSomeLine());
                break;
            case 2:
                atSomeCorner([&](Point v, Point a, Point b) { drawing.rightAngle(v, a, b); });
                break;
            case 3:
                // Equality takes two marks. The lines are looked up anew for the second, as
                // someLine() needs at least one.
                for (int mark = 0; mark < 2 && !lines().empty(); ++mark)
                    atSomeCorner([&](Point v, Point a, Point b) { drawing.angleMark(v, a, b); });
                break;
            case 4:
                atSomeCorner(
                    [&](Point v, Point a, Point b) { drawing.setAngle(v, a, b, degrees); });
                break;
            case 5:
                drawing.setLength(onSomeLine(), length);
                break;
            case 6:
                drawing.loop(someLine().p1(), 40 * scale);
                break;
            default:
                drawing.erase(anywhere());
        }
    }

    std::mt19937 random;
    float scale;
};

}  // namespace support::sketch
