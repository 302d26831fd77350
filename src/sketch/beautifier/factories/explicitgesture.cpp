// What each of the five marks asks for.

#include "sketch/beautifier/factories/explicitfactory.h"
#include "sketch/beautifier/sketchformatter.h"
#include "sketch/beautifier/verification.h"

namespace kx {
namespace {

using Name = geometry::GeometryKeys;

/// In degrees: two lines are always within it of running the same way, or else opposite ways.
constexpr float anySlope = 90;

// Wide enough for lines of clearly different drawn lengths to be made equal on request.
float anyLength() {
    return Constraint::LengthTolerance * 500.0f;
}

/// The first stroke of a gesture.
struct Mark {
    nivu::Path path;
    // The barycenter of the stroke. It is checked to be finite before a mark is used.
    nivu::Point center;
};

ConstraintList junctionsIn(const nivu::Rect& box, const nivu::List<BridgeList>& pairs) {
    ConstraintList result;
    for (const BridgeList& pair : pairs)
        result.extend(ExplicitFactory::createJunctionsFromGesture(pair[0], pair[1], box));
    return result;
}

// Helper constraints without a tangible type are left out. The others keep the stroke, which a
// second mark or a later rebuilding reads again.
void keepMark(const ConstraintList& constraints, const Mark& mark) {
    for (const Constraint& constraint : constraints) {
        if (constraint->tangibleType == ConstraintData::NoTangibleType)
            continue;
        constraint->gesturePoint = mark.center;
        constraint->gesturePath = mark.path;
    }
}

// The drawn angle hardly matters: with this tolerance, two lines at 60 degrees are made
// perpendicular too. The value itself is in radians.
ConstraintList rightAngles(const Mark& mark, const nivu::List<BridgeList>& pairs) {
    ConstraintList result;
    for (const BridgeList& pair : pairs)
        result.extend(Constraint::createTangibleAngleValueOrPerpendicularity(
            pair[0], pair[1], mark.center, mark.path, nivu::geom::halfPI,
            ExplicitFactory::anyAngle));
    keepMark(result, mark);
    return result;
}

// Without a pending constraint each line is made parallel to itself, as a partial constraint that
// remembers the line. With one, its first line becomes the partner of each line hit now.
ConstraintList parallels(const BridgeList& hit, const Constraint& pending) {
    ConstraintList result;
    for (const BridgePtr& line : hit) {
        const BridgePtr partner = pending ? firstBridge(pending) : line;
        // A second mark on the same line completes nothing.
        if (pending && partner == line)
            continue;
        const ConstraintList made =
            Constraint::create(ConstraintData::Parallelism, partner, line, anySlope, nullptr);
        // Takes only a clear answer: neither none nor several.
        if (made.size() != 1)
            continue;
        made.first()->partial = !pending;
        result.extend(made);
    }
    return result;
}

// Only the first two bridges under the mark count, and they must share a joint. A first mark
// compares their angle with itself, and a second mark compares it with the angle of the pending
// constraint.
ConstraintList equalAngles(const Mark& mark, const BridgeList& hit, const Constraint& pending,
                           const ConstraintList& joints) {
    if (hit.size() < 2)
        return {};
    const ConstraintList newVertices = SketchFormatter::getBridgesJunction(hit[0], hit[1], joints);
    // The pending pair is looked up among the joints of this run, so the constraint is dropped if
    // its two lines no longer meet.
    const ConstraintList firstVertices =
        pending ? SketchFormatter::getBridgesJunction(bridgeAt(pending, 0), bridgeAt(pending, 1),
                                                      joints)
                : newVertices;
    if (firstVertices.isEmpty() || newVertices.isEmpty())
        return {};
    // When two bridges share several joints, the last one is the vertex.
    const Constraint &first = firstVertices.last(), &second = newVertices.last();
    const ConstraintList result = Constraint::createTangibleAngleEqualityConstraint(
        firstBridge(first), lastBridge(first), firstBridge(second), lastBridge(second),
        pending ? pending->gesturePath : mark.path, mark.path, ExplicitFactory::anyAngle, true);
    // Refuses the same stroke seen again and a second mark on the same angle. A first mark is
    // exempt, since comparing an angle with itself is what makes it a first mark.
    if (pending &&
        (pending->gesturePath == mark.path || std::ranges::any_of(result, comparesAngleWithItself)))
        return {};
    keepMark(result, mark);
    if (!pending) {
        // Only the equality itself waits for a partner; other constraints made along with it are
        // not partial.
        for (const Constraint& equality : ofType(result, ConstraintData::AngleEquality)) {
            equality->partial = true;
            equality->anchorPoint = first->items().first()->pointIn();
        }
    }
    return result;
}

/// (0, 0) when the mark does not cross the ink.
nivu::Point crossingOf(const BridgePtr& line, const Mark& mark) {
    // A line can consist of several strokes. The first one that the mark crosses decides, with its
    // first crossing.
    for (const nivu::Path& path : line->inkRange.extractPaths()) {
        if (const nivu::List<nivu::Point> found = path.intersections(mark.path); !found.isEmpty())
            return found.first();
    }
    return {};
}

// Takes the first line under the mark or, if radii are allowed, the first line or circular bridge,
// whichever comes earlier. It is made equal to itself and left partial.
ConstraintList firstLengthMark(const Mark& mark, const BridgeList& hit, bool radii) {
    const auto marked = std::ranges::find_if(hit, [radii](const BridgePtr& bridge) {
        return bridge->isLine() || (radii && bridge->isCircular());
    });
    if (marked == hit.end())
        return {};
    const BridgePtr& bridge = *marked;
    const ConstraintList made = Constraint::create(
        bridge->isLine() ? ConstraintData::LengthEquality : ConstraintData::RadiusEquality, bridge,
        bridge, anyLength(), nullptr);
    if (made.isEmpty())
        return {};
    const Constraint& equality = made.first();
    equality->partial = true;
    if (bridge->isLine()) {
        // The second mark uses this point to find out which part of the first line was meant.
        equality->gesturePoint = equality->anchorPoint = crossingOf(bridge, mark);
        equality->gesturePath = mark.path;
        const nivu::Point begin = beginPoint(bridge)->pointIn(), end = endPoint(bridge)->pointIn();
        // Both parts are the whole line for now, in the order begin, begin, end, end. Rebuilding
        // then finds the same length twice and so keeps the constraint partial.
        equality->referencePoints = {begin, begin, end, end};
    }
    return {equality};
}

// Joins the pending bridge with the first bridge under the new mark; further bridges are ignored.
ConstraintList secondLengthMark(const Mark& mark, const BridgeList& hit, bool radii,
                                const Constraint& pending, const ConstraintList& known) {
    if (hit.isEmpty())
        return {};
    const BridgePtr first = firstBridge(pending), &second = hit.first();
    // Gives nothing unless both are lines, so circular bridges depend on the radius equality
    // below. One line may serve twice if the marks are on different parts of it.
    ConstraintList result = ExplicitFactory::createLengthEquality(
        first, second, pending->gesturePoint, mark.center, known);
    if (radii && first != second)
        result.extend(Constraint::create(ConstraintData::RadiusEquality, first, second, anyLength(),
                                         nullptr));
    return result;
}

}  // namespace

ConstraintList ExplicitFactory::createFromGesture(
    const BridgeList& bridges, const nivu::List<InkItem>& gestureItems,
    ConstraintData::TangibleType gesture, const InkRange& gestureRange,
    const ConstraintList& explicitConstraints, const ConstraintList& junctions,
    const ConstraintList& connections, const ConstraintList& allConstraints,
    const geometry::GeometryParameters& params) {
    if (gestureItems.isEmpty() || gestureItems.first().isEmpty())
        return {};
    // The first stroke alone gives the mark. Only the loop of a junction uses the box around all
    // strokes.
    const Mark mark = {gestureItems.first().path(), gestureItems.first().barycenter()};
    if (!isFinite(mark.center))
        return {};
    const BridgeList hit = findItemBridgeInkRange(bridges, gestureRange);
    // Found by the type of the gesture, so a waiting parallel is not completed by a mark for
    // angles.
    Constraint pending = findPartialConstraint(gesture, explicitConstraints);

    ConstraintList result;
    switch (gesture) {
        case ConstraintData::PointJunction:
            result = junctionsIn(InkItem::boundingRect(gestureItems),
                                 findItemBridgePairs(hit, gestureRange));
            break;
        case ConstraintData::Perpendicularity:
            result = rightAngles(mark, findItemBridgePairs(hit, gestureRange));
            break;
        case ConstraintData::Parallelism:
            result = parallels(hit, pending);
            break;
        case ConstraintData::AngleEquality:
            // With angle equality switched off, the waiting constraint is no longer new and is
            // forgotten here, so this mark counts as a first one.
            if (pending && !params.explicitDetected().has(Name::AngleEquality))
                std::exchange(pending, {})->isNew = false;
            result = equalAngles(mark, hit, pending, concatenated(junctions, connections));
            break;
        case ConstraintData::LengthEquality: {
            const bool radii = params.explicitDetected().has(Name::RadiusEquality);
            // A first mark on a circular bridge waits as a radius equality, though the gesture is
            // the same as for lengths.
            if (!pending)
                pending =
                    findPartialConstraint(ConstraintData::RadiusEquality, explicitConstraints);
            result = pending ? secondLengthMark(mark, hit, radii, pending, allConstraints)
                             : firstLengthMark(mark, hit, radii);
            break;
        }
        default:
            break;
    }
    // Covers the helper constraints too, such as the ties of new lengths.
    for (const Constraint& constraint : result) {
        constraint->isNew = true;
        constraint->setExplicit(true);
    }
    return result;
}

Constraint ExplicitFactory::findPartialConstraint(ConstraintData::TangibleType type,
                                                  const ConstraintList& constraints) {
    for (const Constraint& constraint : constraints) {
        if (constraint->tangibleType == type && constraint->partial)
            return constraint;
    }
    return {};
}

BridgeList ExplicitFactory::findItemBridgeInkRange(const BridgeList& bridges,
                                                   const InkRange& range) {
    return selected(bridges, [&](const BridgePtr& b) { return b->inkRange.intersects(range); });
}

nivu::List<BridgeList> ExplicitFactory::findItemBridgePairs(const BridgeList& bridges,
                                                            const InkRange& range) {
    const BridgeList hit = findItemBridgeInkRange(bridges, range);
    nivu::List<BridgeList> pairs;
    for (int i = 0; i < hit.size(); ++i) {
        // Starts behind i, so no bridge is paired with itself and no pair comes twice. Three
        // bridges give (0, 1), (0, 2) and (1, 2); a single one gives no pair.
        for (int j = i + 1; j < hit.size(); ++j)
            pairs.append({hit[i], hit[j]});
    }
    return pairs;
}

}  // namespace kx
