// Turns equal angles into given ones where the shape of a triangle is settled.

#include "sketch/beautifier/factories/impliedfactory.h"
#include "sketch/constraints/angleconstraintimpl.h"

namespace kx {
namespace {

using nivu::geom::PI;

constexpr float cornerTolerance = 0.1f;

// The angle lies between the slopes of the two bridges that meet in the corner. orientedAngleValue
// first converts it to suit the way those two are joined.
Constraint cornerAngleIs(const Constraint& corner, float angle) {
    return Constraint::make<AngleConstraintImpl>(
        firstBridge(corner)->slope, lastBridge(corner)->slope, orientedAngleValue(angle, corner), 1,
        cornerTolerance, ConstraintData::NoTangibleType);
}

/// The same, turning the way in which the corner was drawn.
Constraint drawnCornerAngleIs(const Constraint& corner, float angle) {
    const Constraint constraint = cornerAngleIs(corner, angle);
    const ItemList& slopes = constraint->items();
    // The size is kept and just the sign is taken from the drawing. With drawn slopes of 0.2 and
    // 1.2 the difference is -1, so a size of π/3 becomes -π/3.
    constraint->value = std::copysign(
        constraint->value, nivu::normalizedAngle(slopes[0]->floatIn() - slopes[1]->floatIn()));
    return constraint;
}

/// Whether the angle is one of the two that the equality compares.
bool isComparedBy(const Constraint& angle, const Constraint& equality) {
    // An equality lists four arms, the first two for one angle and the last two for the other.
    // Comparing as permutations makes the order within a pair irrelevant.
    const ItemList& arms = equality->items();
    return std::ranges::is_permutation(angle->items(), arms.mid(0, 2)) ||
           std::ranges::is_permutation(angle->items(), arms.mid(2, 2));
}

/// The angle at the apex of an isosceles triangle gives those at its base.
ConstraintList baseAngles(const Constraint& apex, const SketchTriangle& triangle,
                          const ConstraintList& equalities) {
    // The angles of a triangle add up to π, and the two at the base share equally what the apex
    // leaves: an apex of π/2 gives π/4 each. Near a flat apex the result approaches 0, and below
    // SlopePrecision it is not used.
    const float angle = (PI - triangle.apexAngle(apex)) * 0.5f;
    ConstraintList corners;
    for (const Constraint& equality : equalities) {
        if (!isComparedBy(apex, equality) && std::abs(angle) >= Item::SlopePrecision)
            corners.extend(
                {cornerAngleIs(triangle.corner13, angle), cornerAngleIs(triangle.corner23, angle)});
    }
    return corners;
}

/// A second equality on the same three sides makes the triangle equilateral.
ConstraintList equilateralAngles(const Constraint& equality, const SketchTriangle& triangle,
                                 const ConstraintList& equalities) {
    ConstraintList corners;
    for (const Constraint& other : equalities) {
        const ItemList& arms = other->items();
        // An equality over one side names three different slopes in its four arms, so finding all
        // three sides in another one shows that it speaks of the same triangle. The equality
        // itself is left out, as it would match trivially.
        if (other == equality || !contains(arms, triangle.side1->slope) ||
            !contains(arms, triangle.side2->slope) || !contains(arms, triangle.side3->slope))
            continue;
        sketchTrace() << "=====> Creating polygon angles implied solving:";
        // With all three angles equal, each is a third of π. The sign has to come from the
        // drawing, or the triangle could be asked to turn over.
        for (const Constraint& corner : {triangle.corner12, triangle.corner13, triangle.corner23})
            corners.append(drawnCornerAngleIs(corner, PI / 3));
    }
    return corners;
}

std::optional<SketchTriangle> triangleOfArms(const Constraint& equality,
                                             const ConstraintList& junctions) {
    const ItemList& arms = equality->items();
    // One arm occurs in both angles, so the third side is whichever of the last two is not in the
    // first pair. For arms A, C, B, C it is at index 2; for A, C, C, B it is at index 3.
    const int third = arms[2] == arms[0] || arms[2] == arms[1] ? 3 : 2;
    return SketchTriangle::of(bridgeAt(equality, 0), bridgeAt(equality, 1),
                              bridgeAt(equality, third), junctions);
}

}  // namespace

// Works in two rounds. Given angles yield base angles, then pairs of angle equalities yield
// corners of π/3. The constraints implied so far must be passed in, since equalities derived from
// equal sides count as well.
ConstraintList ImpliedFactory::findPolygonImpliedSolvingConstraints(
    ConstraintList& impliedSources, const ConstraintList& impliedConstraints,
    const ConstraintList& explicitConstraints, const ConstraintList& junctions) {
    // Partial requests are left out, both as known angles and as equalities.
    const ConstraintList complete =
        selected(explicitConstraints, [](const Constraint& c) { return !c->partial; });
    const ConstraintList equalities =
        selected(concatenated(complete, impliedConstraints), isEqualityOverOneSide);
    ConstraintList result;
    const auto add = [&](const Constraint& source, const ConstraintList& implied) {
        stampBefore(source, implied);
        markImplied(implied);
        // The source is recorded whenever its triangle was found, even if the list of implied
        // constraints is empty.
        impliedSources.append(source);
        result.extend(implied);
    };
    for (const Constraint& angle : ofType(complete, ConstraintData::Angle)) {
        if (const auto triangle = SketchTriangle::around(angle, junctions))
            add(angle, baseAngles(angle, *triangle, equalities));
    }
    for (const Constraint& equality : equalities) {
        if (const auto triangle = triangleOfArms(equality, junctions))
            add(equality, equilateralAngles(equality, *triangle, equalities));
    }
    return result;
}

}  // namespace kx
