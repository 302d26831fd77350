#pragma once

// The stages of one run of the beautifier, in their order.

#include <set>

#include "ink/field/inkfield.h"
#include "sketch/beautifier/connectivity.h"
#include "sketch/parameters/geometryparameters.h"

namespace kx {

/// The host's data that a primitive has already. Known for each run by itself: the result of an
/// earlier one may have been thrown away.
using TakenUserParams = std::set<const InkItemUserParams*>;
TakenUserParams userParamsOfBeautifiedInk(const InkField& field);

/// Gives each recognised primitive that still has its drawn ink one item along its ideal form.
/// The context is the `TakenUserParams` of this run.
Segment fontifyShapeSegment(int position, const Segment& segment, void* context);

/// One bridge for each primitive, or for pieces that continue each other, in drawing order.
BridgeList buildBridges(const InkField& field);

/// What the user has marked, if anything.
struct SketchGesture {
    nivu::List<InkItem> items;
    ConstraintData::TangibleType type = ConstraintData::NoTangibleType;
    InkRange range;
};

struct SolvedSketch {
    BridgeList bridges;
    ConstraintList constraints;  ///< each applied or not
};

/// Solves what the drawing suggests, what the field has stored, what the gesture asks for, and what
/// follows from them. Whatever is new gets the time stamp.
///
/// The drawing is not spoilt for nothing. When no new request can be met it is solved anew without
/// them. When fresh ink has strayed or come apart it is solved anew with less and less of what it
/// suggests, and the attempt with the fewest flaws counts.
SolvedSketch runFirstPass(const InkField& field, const SketchGesture& gesture,
                          const geometry::GeometryParameters& params,
                          const nivu::TimeStamp& timeStamp);

/// Drops what has shrunk to nothing, merges what lines up, and adds what now holds besides.
void runSecondPass(BridgeList& bridges, ConstraintList& constraints,
                   const geometry::GeometryParameters& params, const nivu::TimeStamp& timeStamp);

/// Writes the solved primitives, and the constraints that hold or wait with their marks.
InkField buildResultField(const BridgeList& bridges, const ConstraintList& constraints,
                          geometry::GeometryParameters& params);

/// The rule that sets off the passes in the trace.
const char* traceRule();

/// A segment with this one candidate, selected.
Segment segmentWith(const Candidate& candidate, const InkRange& ink);

}  // namespace kx
