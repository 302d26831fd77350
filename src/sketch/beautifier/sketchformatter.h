#pragma once

#include "ink/constraintdata.h"
#include "ink/field/inkfield.h"
#include "ink/sketchstate.h"
#include "sketch/parameters/geometryparameters.h"

namespace kx {

class Constraint;
class ItemBridge;

/// The beautifier: makes a field of recognised dots, lines and arcs exact.
///
///   1. Hand over what the shape recogniser gave: corners close, and sides become level, parallel
///      or equal where they nearly are. Ink with a pen stroke in it is fresh and may move; what an
///      earlier run wrote is settled, and moves only for the sake of a new request.
///   2. The result has one `Candidate::Shape` segment with all primitives, then a
///      `Candidate::Constraint` segment for each thing that holds. It is the next run's input.
///   3. Ask for more with a gesture or a value. What was asked for stays through later runs.
///
/// Any thread may call: runs take turns under one lock, under which nothing is called but the
/// listeners of the ink's user parameters. The tolerances follow the page size in the parameters.
class SketchFormatter : public SketchState {
public:
    /// Replaces the drawn ink of each primitive by its ideal form, and beautifies. Layout and
    /// pending strokes are kept; an empty field comes back as it is.
    static InkField fontifyShapesField(const InkField& field, geometry::GeometryParameters params);
    /// The same with a request: `gestureItems` are the strokes of a mark, `gestureRange` is the ink
    /// that it touches, and `gesture` one of `PointJunction`, `Perpendicularity`, `Parallelism`,
    /// `LengthEquality` and `AngleEquality`, or `NoTangibleType` for none.
    static InkField fontifyApplyGesture(const InkField& field, geometry::GeometryParameters params,
                                        const nivu::List<InkItem>& gestureItems,
                                        ConstraintData::TangibleType gesture,
                                        const InkRange& gestureRange);
    /// One run on primitives whose ink has its ideal form already. The second pass merges what has
    /// come to line up and finds what holds besides. The result has no pending strokes.
    static InkField findApplyConstraints(const InkField& field, geometry::GeometryParameters params,
                                         const nivu::List<InkItem>& gestureItems,
                                         ConstraintData::TangibleType gesture,
                                         const InkRange& gestureRange, bool secondPass);

    // Equal lengths and equal angles need a mark each, so the first one drawn waits for another.
    // These two turn every mark that waits into a request for a value, which the next run meets.
    static InkField setAngleValueConstraint(const InkField& field, float degrees);
    static InkField setLengthValueConstraint(const InkField& field, float length);

    /// Sets the process-wide tolerances for that page size, as every run does.
    static void tuneFor(const geometry::GeometryParameters& params);

    // For the factories and the solver. A bridge is one drawn dot, line or arc together with the
    // points and slopes that are solved for it.

    using Bridge = nivu::SharedPtr<ItemBridge>;
    /// As a depth: as far as the joints lead.
    static constexpr int anyDepth = std::numeric_limits<int>::max();

    /// The constraints, of whatever kind, from one of the two bridges to the other.
    static nivu::List<Constraint> getBridgesJunction(const Bridge& a, const Bridge& b,
                                                     const nivu::List<Constraint>& constraints);
    /// The start, then what at most `depth` junctions and connections lead to, nearest first.
    static nivu::List<Bridge> getJoinedBridges(const Bridge& start,
                                               const nivu::List<Constraint>& constraints,
                                               int depth);
    /// All bridges met on the way from the start until the junctions close a loop; else empty.
    static nivu::List<Bridge> getLoopJoinedBridges(const Bridge& start,
                                                   const nivu::List<Constraint>& constraints,
                                                   int depth);
    /// The loop that all the bridges have in common; else empty.
    static nivu::List<Bridge> getConstraintLoopBridges(const nivu::List<Bridge>& bridges,
                                                       const nivu::List<Constraint>& constraints);
    /// Brings those to the front that have a fixed value and share a bridge with the leading ones.
    static void promoteSingleValuedConstraints(nivu::List<Constraint>& constraints);
};

}  // namespace kx
