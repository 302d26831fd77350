#pragma once

#include "core/flags.h"
#include "sketch/items/intersection.h"
#include "sketch/items/item.h"
#include "sketch/items/planegeometry.h"

namespace kx {

/// A point of a drawn primitive.
///
/// Nobody writes its output: constraints hand it loci, and from the second on it lies on the
/// crossing of them all that its half-planes and the bounds of its line allow. Of several such
/// crossings it takes the one nearest to the last reference point, or else to where it was drawn.
class SketchPoint : public Item {
public:
    /// The role on its bridge.
    enum Position : int { Begin = 1, Center = 2, Focal = 4, Internal = 8, End = 16 };
    using Positions = nivu::Flags<Position>;
    static constexpr Positions Extremities = Begin | End;
    static constexpr Positions AnyPosition = 255;

    SketchPoint(const BridgePtr& bridge, Position position, const nivu::Point& drawn,
                int extremityCount);

    SketchPoint* asPoint() override { return this; }
    const SketchPoint* asPoint() const override { return this; }
    Position position() const { return state.position; }
    void setPosition(Position position) { state.position = position; }
    nivu::Point pointIn() const override { return state.input; }
    nivu::Point pointOut() const override;
    /// The loci, in the order in which they were taken.
    const nivu::List<Intersection>& intersectionFunctions() const { return state.loci; }
    int halfPlanesCount() const { return state.halfPlanes.size(); }

    bool trySetIntersection(const Intersection& locus, const nivu::String& reason) override;
    bool trySetIntersection(const Intersection& locus, const HalfPlane& side,
                            const nivu::String& reason) override;
    bool trySetIntersection(const Intersection& locus, const nivu::Point& reference,
                            const nivu::String& reason);
    bool trySetIntersection(const Intersection& locus, const HalfPlane& side,
                            const nivu::Point& reference, const nivu::String& reason);
    bool trySetFromInput(const nivu::String& reason) override;
    /// A line through the drawn point: square to the point's only locus, else at the angle.
    Intersection createNewIntersectionFromInput(float angle) const;

    /// Sets the output anew from all loci; false, and nothing changes, when no crossing is left.
    bool tryComputeOut();
    /// For an end of a line whose other end is solved: the candidates that its bounds allow.
    nivu::List<nivu::Point> filterPointsWithLengthBounds(
        const nivu::List<nivu::Point>& candidates) const;
    nivu::List<nivu::Point> filterPointsWithSlopeBounds(
        const nivu::List<nivu::Point>& candidates) const;
    /// The first of the nearest; `nowhere` without candidates.
    static nivu::Point findClosestPoint(const nivu::Point& reference,
                                        const nivu::List<nivu::Point>& candidates);

    /// The coordinates in the frame turned by the angle, as far as they are known: both of the
    /// output, or only y (x is `farAway`) when the first locus is a line of that direction.
    bool hasRotatedCoord(float angle, float& x, float& y) const;
    /// The n-th, from 0, of the half-planes whose boundary is square to a line.
    bool hasHalfPlaneForIntersection(const Intersection& locus, HalfPlane& halfPlane, int n) const;
    /// Whether it was drawn on the bridge's drawn primitive.
    bool isOn(const BridgePtr& bridge) const;

    /// Whatever its loci say.
    void moveOutput(const nivu::Point& place) { state.output = place; }
    void setOutFromIn() override;
    void setInFromOut() override { state.input = state.output; }
    void backup() override;
    void restore() override;

    float weight() const override { return static_cast<float>(state.loci.size()) + addedWeight; }
    using Item::matches;
    bool matches(const Item& other) const override;
    nivu::String name(bool padded) const override;
    nivu::String drawId(bool padded) const override;

    int extremityCount;  ///< how many ends of drawn primitives it stands for

private:
    struct State {
        Position position = Internal;
        nivu::Point input;
        nivu::Point output = nowhere;
        nivu::List<Intersection> loci;
        nivu::List<HalfPlane> halfPlanes;
        nivu::List<nivu::Point> references;
    };

    // The reference may be null.
    bool tryLocus(const Intersection& locus, const nivu::Point* reference,
                  const nivu::String& reason);
    bool tryLocusOnSide(const Intersection& locus, const HalfPlane& side,
                        const nivu::Point* reference, const nivu::String& reason);

    State state;
    std::optional<State> savedState;
    int savedExtremityCount = 0;
};

InkDebug operator<<(InkDebug debug, const SketchPoint& point);

}  // namespace kx
