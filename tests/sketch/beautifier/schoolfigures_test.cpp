// What pupils draw must still be there when it has been beautified.

#include <random>
#include <sstream>

#include "core/log.h"
#include "drawings.h"
#include "support/recognizertest.h"
#include "support/sketch/livesketch.h"

using namespace support;
using namespace support::sketch;

namespace {

/// Within the square from (0, 0) to (1, 1). Lines that begin or end at one place meet there.
struct SchoolFigure {
    struct Round {
        Point center;
        float radiusX, radiusY;
        // In degrees. The default closes the curve; 180 leaves half of it, and a negative sweep
        // runs the other way round.
        float start = 0, sweep = 360;
    };
    const char* name;
    std::vector<std::vector<Point>> chains;  ///< each a line from every point to the next
    std::vector<Round> rounds;
};

// Corners are matched by exact equality, so one that is shared must be written with the same
// digits in each chain. A chain of n points makes n - 1 pieces. The foot of a height inside a side
// is no shared corner, and damage() does not look whether it is open. The y axis points down.
const SchoolFigure schoolFigures[] = {
    {"triangle with height",
     {{{0, 1}, {1, 1}, {0.35f, 0.1f}, {0, 1}}, {{0.35f, 0.1f}, {0.35f, 1}}},
     {}},
    {"flat triangle", {{{0, 0.8f}, {1, 0.7f}, {0.7f, 0.4f}, {0, 0.8f}}}, {}},
    {"right triangle with median",
     {{{0, 1}, {1, 1}, {0, 0.2f}, {0, 1}}, {{0, 1}, {0.5f, 0.6f}}},
     {}},
    {"rectangle with diagonals",
     {{{0, 0.2f}, {1, 0.2f}, {1, 0.9f}, {0, 0.9f}, {0, 0.2f}},
      {{0, 0.2f}, {1, 0.9f}},
      {{1, 0.2f}, {0, 0.9f}}},
     {}},
    {"quadrilateral", {{{0.1f, 0.9f}, {1, 1}, {0.8f, 0.2f}, {0, 0}, {0.1f, 0.9f}}}, {}},
    {"parallelogram", {{{0, 1}, {0.7f, 1}, {1, 0.3f}, {0.3f, 0.3f}, {0, 1}}}, {}},
    {"trapezoid", {{{0, 0.9f}, {1, 0.9f}, {0.75f, 0.2f}, {0.2f, 0.2f}, {0, 0.9f}}}, {}},
    {"kite",
     {{{0.5f, 0}, {0.9f, 0.35f}, {0.5f, 1}, {0.1f, 0.35f}, {0.5f, 0}}, {{0.5f, 0}, {0.5f, 1}}},
     {}},
    {"house", {{{0, 0.4f}, {0, 1}, {1, 1}, {1, 0.4f}, {0, 0.4f}, {0.5f, 0}, {1, 0.4f}}}, {}},
    {"envelope house",
     {{{0, 1}, {0, 0.4f}, {1, 0.4f}, {1, 1}, {0, 1}, {1, 0.4f}, {0.5f, 0}, {0, 0.4f}, {1, 1}}},
     {}},
    {"star",
     {{{0.5f, 0}, {0.79f, 0.9f}, {0.02f, 0.35f}, {0.98f, 0.35f}, {0.21f, 0.9f}, {0.5f, 0}}},
     {}},
    {"zigzag",
     {{{0, 0.8f},
       {0.17f, 0.2f},
       {0.33f, 0.8f},
       {0.5f, 0.2f},
       {0.67f, 0.8f},
       {0.83f, 0.2f},
       {1, 0.8f}}},
     {}},
    {"pentagon",
     {{{0.5f, 0}, {0.98f, 0.35f}, {0.79f, 0.9f}, {0.21f, 0.9f}, {0.02f, 0.35f}, {0.5f, 0}}},
     {}},
    {"cube",
     {{{0, 0.3f}, {0.7f, 0.3f}, {0.7f, 1}, {0, 1}, {0, 0.3f}},
      {{0, 0.3f}, {0.3f, 0}, {1, 0}, {1, 0.7f}, {0.7f, 1}},
      {{0.7f, 0.3f}, {1, 0}}},
     {}},
    {"cube with hidden edges",
     {{{0, 0.3f}, {0.7f, 0.3f}, {0.7f, 1}, {0, 1}, {0, 0.3f}},
      {{0.3f, 0}, {1, 0}, {1, 0.7f}, {0.3f, 0.7f}, {0.3f, 0}},
      {{0, 0.3f}, {0.3f, 0}},
      {{0.7f, 0.3f}, {1, 0}},
      {{0.7f, 1}, {1, 0.7f}},
      {{0, 1}, {0.3f, 0.7f}}},
     {}},
    {"pyramid",
     {{{0, 0.8f}, {0.6f, 1}, {1, 0.75f}, {0.5f, 0}, {0, 0.8f}}, {{0.6f, 1}, {0.5f, 0}}},
     {}},
    {"prism",
     {{{0, 1}, {0.5f, 1}, {0.2f, 0.6f}, {0, 1}},
      {{0.2f, 0.6f}, {0.7f, 0.1f}, {1, 0.5f}, {0.5f, 1}}},
     {}},
    {"cone", {{{0, 0.8f}, {0.5f, 0}, {1, 0.8f}}}, {{{0.5f, 0.8f}, 0.5f, 0.2f}}},
    {"cone with height",
     {{{0, 0.8f}, {0.5f, 0}, {1, 0.8f}}, {{0.5f, 0}, {0.5f, 0.8f}}},
     {{{0.5f, 0.8f}, 0.5f, 0.15f}}},
    {"cylinder",
     {{{0.1f, 0.15f}, {0.1f, 0.85f}}, {{0.9f, 0.15f}, {0.9f, 0.85f}}},
     {{{0.5f, 0.15f}, 0.4f, 0.15f}, {{0.5f, 0.85f}, 0.4f, 0.15f}}},
    {"sphere", {}, {{{0.5f, 0.5f}, 0.5f, 0.5f}, {{0.5f, 0.5f}, 0.5f, 0.13f}}},
    {"circle in a square",
     {{{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}}},
     {{{0.5f, 0.5f}, 0.5f, 0.5f}}},
    {"circle in a triangle",
     {{{0, 1}, {1, 1}, {0.5f, 0.134f}, {0, 1}}},
     {{{0.5f, 0.711f}, 0.289f, 0.289f}}},
    {"circle round a triangle",
     {{{0.067f, 0.75f}, {0.933f, 0.75f}, {0.5f, 0}, {0.067f, 0.75f}}},
     {{{0.5f, 0.5f}, 0.5f, 0.5f}}},
    {"circle round a square",
     {{{0.146f, 0.146f}, {0.854f, 0.146f}, {0.854f, 0.854f}, {0.146f, 0.854f}, {0.146f, 0.146f}}},
     {{{0.5f, 0.5f}, 0.5f, 0.5f}}},
    {"circle with diameter and radius",
     {{{0, 0.5f}, {1, 0.5f}}, {{0.5f, 0.5f}, {0.75f, 0.067f}}},
     {{{0.5f, 0.5f}, 0.5f, 0.5f}}},
    {"two graphs on axes",
     {{{0, 0.5f}, {1, 0.5f}},
      {{0.5f, 0}, {0.5f, 1}},
      {{0.1f, 0.9f}, {0.9f, 0.2f}},
      {{0.2f, 0.1f}, {0.8f, 0.8f}}},
     {}},
    {"parabola on axes",
     {{{0, 0.9f}, {1, 0.9f}}, {{0.1f, 0}, {0.1f, 1}}},
     {{{0.55f, 0.3f}, 0.35f, 0.45f, 0, 180}}},
    {"polyline on axes",
     {{{0, 0.9f}, {1, 0.9f}},
      {{0.1f, 0}, {0.1f, 1}},
      {{0.1f, 0.9f}, {0.3f, 0.5f}, {0.6f, 0.6f}, {0.9f, 0.1f}}},
     {}},
};

/// Some strokes of these were heard as marks.
const SchoolFigure figuresLikeMarks[] = {
    {"two boxes with a connector",
     {{{0, 0.3f}, {0.38f, 0.3f}, {0.38f, 0.6f}, {0, 0.6f}, {0, 0.3f}},
      {{0.6f, 0.3f}, {1, 0.3f}, {1, 0.6f}, {0.6f, 0.6f}, {0.6f, 0.3f}},
      {{0.38f, 0.45f}, {0.6f, 0.45f}}},
     {}},
    {"triangle with perpendicular bisectors",
     {{{0, 0.9f}, {1, 0.9f}, {0.4f, 0.1f}, {0, 0.9f}},
      {{0.5f, 0.9f}, {0.5f, 0.73f}},
      {{0.7f, 0.5f}, {0.564f, 0.602f}},
      {{0.2f, 0.5f}, {0.352f, 0.576f}}},
     {}},
    {"lamp between two wires",
     {{{0, 0.5f}, {0.38f, 0.5f}}, {{0.62f, 0.5f}, {1, 0.5f}}},
     {{{0.5f, 0.5f}, 0.12f, 0.12f}}},
    {"force parallelogram",
     {{{0, 1}, {0.7f, 1}},
      {{0, 1}, {0.15f, 0.3f}},
      {{0.7f, 1}, {0.85f, 0.3f}},
      {{0.15f, 0.3f}, {0.85f, 0.3f}},
      {{0, 1}, {0.85f, 0.3f}},
      {{0.683f, 0.366f}, {0.85f, 0.3f}, {0.753f, 0.452f}}},
     {}},
    {"bisected angle",
     {{{0, 0.9f}, {1, 0.9f}}, {{0, 0.9f}, {0.5f, 0.034f}}},
     {{{0, 0.9f}, 0.45f, 0.45f, 8, -76}}},
};

/// Sides of these look like the heads of arrows along their diagonals.
const SchoolFigure figuresLikeArrows[] = {
    {"hexagon with diagonals",
     {{{1, 0.5f}, {0.75f, 0.933f}},
      {{0.75f, 0.933f}, {0.25f, 0.933f}},
      {{0.25f, 0.933f}, {0, 0.5f}},
      {{0, 0.5f}, {0.25f, 0.067f}},
      {{0.25f, 0.067f}, {0.75f, 0.067f}},
      {{0.75f, 0.067f}, {1, 0.5f}},
      {{1, 0.5f}, {0, 0.5f}},
      {{0.75f, 0.933f}, {0.25f, 0.067f}},
      {{0.25f, 0.933f}, {0.75f, 0.067f}}},
     {}},
    {"kite with its axis",
     {{{0.5f, 0}, {0.8f, 0.3f}},
      {{0.8f, 0.3f}, {0.5f, 1}},
      {{0.5f, 1}, {0.2f, 0.3f}},
      {{0.2f, 0.3f}, {0.5f, 0}},
      {{0.5f, 0}, {0.5f, 1}}},
     {}},
};

/// The ends of a line, or the middle and the radii of a curve.
struct Place {
    // Anything that is not a line has to be an arc; the cast to a reference throws otherwise.
    explicit Place(const Figure& figure) {
        if (const auto line = std::dynamic_pointer_cast<kx::LineData>(figure))
            *this = Place(line->p1(), line->p2());
        else
            *this = Place(dynamic_cast<const kx::ArcData&>(*figure));
    }
    // The ends are taken first and replaced by middle and radii if the whole is a curve.
    explicit Place(const Whole& whole) : Place(whole.from, whole.to) {
        if (whole.curve)
            *this = Place(*whole.curve);
    }

    float distanceTo(const Place& other) const {
        const auto apart = [](Point a, Point b) { return nivu::pointDistance(a, b); };
        // A line and a curve never count as near each other, so a piece that has changed its kind
        // shows up as moved.
        if (isCurve != other.isCurve)
            return kx::farAway;
        // The larger of the two distances counts. A line may run either way: from (0, 0) to (10,
        // 0) and back again differ by 10 taken straight but by 0 taken crosswise. For a curve the
        // second point holds radii, which must not be swapped with the middle.
        const float straight = std::max(apart(first, other.first), apart(second, other.second));
        return isCurve ? straight
                       : std::min(straight,
                                  std::max(apart(first, other.second), apart(second, other.first)));
    }
    // Meant for lines; for a curve the second point is no place on the page.
    Point endNear(Point corner) const {
        const bool isFirst =
            nivu::pointDistance(first, corner) < nivu::pointDistance(second, corner);
        return isFirst ? first : second;
    }

    bool isCurve = false;
    Point first, second;

private:
    Place(Point from, Point to) : first(from), second(to) {}
    // The larger radius comes first, so it does not matter which one the arc calls the greater.
    // Start, sweep and tilt are left out of the comparison.
    explicit Place(const kx::ArcData& arc)
        : isCurve(true),
          first(arc.center()),
          second(std::max(arc.maxRadius(), arc.minRadius()),
                 std::min(arc.maxRadius(), arc.minRadius())) {}
};

std::vector<Place> placesIn(const kx::InkField& field) {
    std::vector<Place> places;
    for (const Whole& whole : wholesOf(field))
        places.emplace_back(whole);
    return places;
}

// Gives the end of the list when there are no places, which placesNow() relies on.
std::vector<Place>::iterator nearestTo(const Place& place, std::vector<Place>& places) {
    return std::ranges::min_element(places, {},
                                    [&](const Place& other) { return place.distanceTo(other); });
}

/// Draws with a hand that strays by up to 3 each way. The same seed gives the same strokes.
class Pupil {
public:
    explicit Pupil(unsigned seed) : random(seed) {}

    /// In turn, each piece is beautified before the next, which is drawn to where its corners are
    /// by then.
    void draw(const SchoolFigure& figure, Point origin, float size, bool inTurn);
    /// One line for each piece that is not within 60 of where it was drawn, for each corner that
    /// is open and when settled ink has moved; empty when all is well.
    std::string damage() const;

    Drawing drawing;
    // Open to pupilWhoDrew(), which takes sizes and positions from the same sequence as the
    // strokes. One more call anywhere changes all that comes after it.
    std::mt19937 random;

protected:
    struct Piece {
        Place drawn;
        // Kept without the stray of the hand, so that pieces meant to meet have equal corners.
        // Empty for curves.
        std::vector<Point> corners;  ///< where the ends of a line were meant to be

        bool meets(Point corner) const {
            return std::ranges::find(corners, corner) != corners.end();
        }
    };

    Point roughly(Point place);
    Point cornerNow(Point corner) const;
    /// Notes how far what was settled has moved since then.
    void compareWith(const std::vector<Place>& settled);

    // In the order of drawing, on which placesNow() and damage() depend when they match by index.
    std::vector<Piece> pieces;

private:
    void beautify(const Figures& fresh);
    /// Where each piece is now; the last are missing when some are lost.
    std::vector<Place> placesNow() const;

    // The largest move over all runs so far, so an early slip is still reported at the end.
    float settledMove = 0;
};

void Pupil::draw(const SchoolFigure& figure, Point origin, float size, bool inTurn) {
    const auto scaled = [&](Point place) { return Point(place.x() * size, place.y() * size); };
    Figures fresh;
    // Notes the piece before it is beautified, as the hand drew it; damage() measures from there.
    const auto add = [&](const Figure& drawn, const std::vector<Point>& corners) {
        pieces.push_back({Place(drawn), corners});
        fresh.push_back(drawn);
        // The exchange empties the list, so the next piece goes in alone.
        if (inTurn)
            beautify(std::exchange(fresh, {}));
    };
    for (const std::vector<Point>& chain : figure.chains) {
        for (size_t n = 0; n + 1 < chain.size(); ++n) {
            const Point begin = origin + scaled(chain[n]), end = origin + scaled(chain[n + 1]);
            // The stroke aims at where the corner is now, but the piece below remembers where it
            // was planned, since that is what identifies a corner. The start is worked out in a
            // statement of its own, which fixes the order of the random numbers.
            const Point from = roughly(inTurn ? cornerNow(begin) : begin);
            add(line(from, roughly(inTurn ? cornerNow(end) : end)), {begin, end});
        }
    }
    for (const SchoolFigure::Round& round : figure.rounds) {
        const Point center = roughly(origin + scaled(round.center));
        // The radii stray like a place does. A circle uses the first for both, or it would be
        // drawn as an ellipse.
        const Point radii = roughly(scaled({round.radiusX, round.radiusY}));
        const bool isCircle = round.radiusX == round.radiusY;
        add(ellipse(center, radii.x(), isCircle ? radii.x() : radii.y(), 0, round.start,
                    round.sweep),
            {});
    }
    // At once, all pieces reach the beautifier together, and nothing of this figure is settled
    // before.
    if (!inTurn)
        beautify(fresh);
}

std::string Pupil::damage() const {
    constexpr float farthestFromInk = 60;
    std::ostringstream damage;
    // The limit is the tolerance for exact places, far below the 60 allowed between the hand's
    // stroke and its beautified form.
    if (settledMove >= exact)
        damage << "settled ink has moved by " << settledMove << '\n';
    if (wholesOf(drawing.field).size() != pieces.size())
        damage << "there are more pieces, or fewer, than were drawn\n";
    // Shorter than the list of pieces if some are lost; the difference in number has been noted
    // above by then.
    const std::vector<Place> now = placesNow();
    for (size_t n = 0; n < now.size(); ++n) {
        if (const float distance = pieces[n].drawn.distanceTo(now[n]); distance > farthestFromInk)
            damage << "the piece at " << pieces[n].drawn.first << " has moved by " << distance
                   << '\n';
        for (const Point& corner : pieces[n].corners) {
            // Looks back at earlier pieces only, so two pieces are compared once. Where three
            // lines meet there are three pairs to check.
            for (size_t other = 0; other < n; ++other) {
                if (pieces[other].meets(corner) &&
                    nivu::pointDistance(now[n].endNear(corner), now[other].endNear(corner)) > exact)
                    damage << "the corner at " << corner << " is open\n";
            }
        }
    }
    return damage.str();
}

Point Pupil::roughly(Point place) {
    // 1001 even steps: 0 gives -3, 500 gives 0 and 1000 gives 3.
    const auto stray = [this] { return static_cast<float>(random() % 1001) * 0.006f - 3; };
    // Drawn ahead of y in its own statement, as the order of two calls within one argument list is
    // not fixed.
    const float x = stray();
    return place + Point(x, stray());
}

void Pupil::beautify(const Figures& fresh) {
    // Taken before the new ink goes in; on an empty page there is nothing to compare and the move
    // stays 0.
    const std::vector<Place> settled = placesIn(drawing.field);
    drawing.draw(fresh);
    compareWith(settled);
}

void Pupil::compareWith(const std::vector<Place>& settled) {
    std::vector<Place> now = placesIn(drawing.field);
    // Several settled places may find the same nearest one here, unlike in placesNow(), because
    // nothing is removed from the list.
    for (const Place& place : settled)
        settledMove = std::max(settledMove, place.distanceTo(*nearestTo(place, now)));
}

std::vector<Place> Pupil::placesNow() const {
    std::vector<Place> places = placesIn(drawing.field), found;
    // Pieces choose in the order of drawing, and each takes its place off the list, so two that
    // lie close together cannot both claim one. Entry n of the result belongs to piece n.
    for (const Piece& piece : pieces) {
        const auto nearest = nearestTo(piece.drawn, places);
        // Nothing is left to choose from, so this piece and those after it have no entry.
        if (nearest == places.end())
            break;
        found.push_back(*nearest);
        places.erase(nearest);
    }
    return found;
}

Point Pupil::cornerNow(Point corner) const {
    const std::vector<Place> now = placesNow();
    // The earliest piece with this corner decides. Before one has been drawn there, the planned
    // place is used.
    for (size_t n = 0; n < now.size(); ++n) {
        if (pieces[n].meets(corner))
            return now[n].endNear(corner);
    }
    return corner;
}

/// The figure alone, or as the fourth on its page.
Pupil pupilWhoDrew(const SchoolFigure& figure, bool inTurn, bool besideOthers, unsigned seed) {
    // A page of two by two cells, each 510 wide. A figure stays within the first 480 of its cell,
    // which leaves 30 between neighbours for the stray of the hand.
    constexpr unsigned leastSize = 200, mostSize = 480, room = 510;
    Pupil pupil(seed);
    const auto upTo = [&](unsigned most) { return pupil.random() % (most + 1); };
    // Place 3, the lower right, belongs to the figure itself; starting there leaves out the three
    // others.
    for (unsigned place = besideOthers ? 0 : 3; place < 4; ++place) {
        const unsigned size = leastSize + upTo(mostSize - leastSize);
        // A smaller figure has more room to shift: one of size 200 by up to 280, one of 480 not at
        // all.
        const unsigned x = place % 2 * room + upTo(mostSize - size);
        const unsigned y = place / 2 * room + upTo(mostSize - size);
        // Chosen in the last round too, where it is not drawn, so the choice still uses up a
        // random number.
        const SchoolFigure& other = schoolFigures[upTo(std::size(schoolFigures) - 1)];
        pupil.draw(place == 3 ? figure : other, Point(static_cast<float>(x), static_cast<float>(y)),
                   static_cast<float>(size), inTurn);
    }
    return pupil;
}

/// Draws on a device, one stroke for each chain and each curve.
class PupilWithPen : public Pupil {
public:
    // The remainder by 3 picks one of three pens and the remainder by 2 one of two devices. Six
    // hands in a row therefore cover all pairs.
    explicit PupilWithPen(unsigned hand)
        : Pupil(hand),
          sketch(SketchPen(hand % 3 == 0 ? 0.1f : 0.8f, hand + 1, hand % 3 == 2 ? 2 : 4)) {
        sketch.device = hand % 2 == 0 ? Device::At60Hertz : Device::At240Hertz;
    }

    /// In turn, the pen rests before each stroke for so long that it may be a mark.
    void draw(const SchoolFigure& figure, Point origin, float size, bool inTurn) {
        // Same steps as in Pupil, but what is handed over is a stroke, which may contain several
        // pieces.
        PenInk fresh;
        const auto add = [&](const PenStroke& stroke) {
            fresh.push_back(stroke);
            if (inTurn)
                put(std::exchange(fresh, {}));
        };
        const auto placed = [&](Point place) {
            return origin + Point(place.x() * size, place.y() * size);
        };
        for (const std::vector<Point>& chain : figure.chains) {
            // The planned corners identify the pieces, while the way is what the pen follows.
            std::vector<Point> corners, way;
            for (const Point& place : chain) {
                corners.push_back(placed(place));
                // The pieces of this chain are added only after its way is complete, so a corner
                // first reached by this chain is taken as planned, also when the chain returns to
                // it.
                way.push_back(roughly(inTurn ? cornerNow(corners.back()) : corners.back()));
            }
            // One stroke through n points still counts as n - 1 lines, since that is what has to
            // be found on the page.
            for (size_t n = 0; n + 1 < way.size(); ++n)
                pieces.push_back({Place(line(way[n], way[n + 1])), {corners[n], corners[n + 1]}});
            add(sketch.pen.through(way));
        }
        for (const SchoolFigure::Round& round : figure.rounds) {
            // Unlike in Pupil::draw(), neither middle nor radii stray here; the curve is noted
            // just as it is handed to the pen.
            const Point center = placed(round.center);
            const float radiusX = round.radiusX * size, radiusY = round.radiusY * size;
            pieces.push_back(
                {Place(ellipse(center, radiusX, radiusY, 0, round.start, round.sweep)), {}});
            add(sketch.pen.arc({center.x(), center.y(), radiusX, radiusY}, round.start,
                               round.sweep));
        }
        if (!inTurn)
            put(fresh);
    }

    LiveSketch sketch;

private:
    void put(const PenInk& ink) {
        const std::vector<Place> settled = placesIn(drawing.field);
        sketch.put(ink);
        // Copies the result into the drawing, from which cornerNow() and damage() read. Without
        // this they would see the page as it was before the stroke.
        drawing.field = sketch.field();
        compareWith(settled);
    }
};

class LiveSchoolFigures : public SharedEngineTest {};

}  // namespace

TEST(SchoolFigures, WhatIsDrawnStaysDrawn) {
    unsigned seed = 0;
    for (const SchoolFigure& figure : schoolFigures) {
        for (const bool inTurn : {false, true}) {
            for (const bool besideOthers : {false, true}) {
                // Four pupils for each figure, each with a seed of its own. The seed in a failure,
                // with the same figure and flags, gives that drawing again.
                const Pupil pupil = pupilWhoDrew(figure, inTurn, besideOthers, ++seed);
                EXPECT_EQ(pupil.damage(), "")
                    << figure.name << (inTurn ? ", in turn" : ", at once")
                    << (besideOthers ? ", beside others" : "") << ", seed " << seed;
            }
        }
    }
}

TEST(SchoolFigures, ATriangleBecomesEquilateralAlsoBesideOthers) {
    // 0.866 is the height of an equilateral triangle with sides of 1, so only the stray of the
    // hand makes the sides differ.
    const SchoolFigure triangle = {
        "equilateral triangle", {{{0, 0.866f}, {1, 0.866f}, {0.5f, 0}, {0, 0.866f}}}, {}};
    for (unsigned seed = 1; seed <= 8; ++seed) {
        const Pupil pupil = pupilWhoDrew(triangle, false, true, seed);
        const std::vector<Whole> wholes = wholesOf(pupil.drawing.field);
        ASSERT_GE(wholes.size(), 3u);
        std::vector<float> lengths;
        // The triangle is drawn last on its page, so its sides are the last three wholes.
        for (auto side = wholes.end() - 3; side != wholes.end(); ++side)
            lengths.push_back(nivu::pointDistance(side->from, side->to));
        const auto [shortest, longest] = std::ranges::minmax(lengths);
        // Compares the extremes, which covers all three sides. The hand strays by up to 3 each
        // way, so a tolerance of 0.12 is met only if the sides were made equal.
        EXPECT_NEAR(shortest, longest, 2 * exact) << "seed " << seed;
    }
}

TEST_F(LiveSchoolFigures, NoStrokeIsAMarkOrPartOfAnArrow) {
    const auto draw = [](const SchoolFigure& figure, bool inTurn) {
        // Twelve hands use each pair of pen and device twice, at sizes growing from 290 to 455.
        for (unsigned hand = 0; hand < 12; ++hand) {
            PupilWithPen pupil(hand);
            pupil.draw(figure, {100, 100}, 290 + 15 * static_cast<float>(hand), inTurn);
            // An empty text means that no gesture was recognised. The damage is checked as well,
            // since a stroke that was taken for one would be missing as a piece.
            EXPECT_EQ(pupil.sketch.host.gestures(), "") << figure.name << ", hand " << hand;
            EXPECT_EQ(pupil.damage(), "")
                << figure.name << (inTurn ? ", in turn" : ", at once") << ", hand " << hand;
        }
    };
    // Drawn in turn only, as it is the rest before a stroke that lets it pass for a mark.
    for (const SchoolFigure& figure : figuresLikeMarks)
        draw(figure, true);
    // Each side and diagonal is a chain and so a stroke of its own. Two sides can look like an
    // arrowhead whether or not the pen rests in between, hence both ways.
    for (const SchoolFigure& figure : figuresLikeArrows) {
        draw(figure, true);
        draw(figure, false);
    }
}
