/*
 * Runs the beautifier from an input field to a result field. Strokes are first rewritten as ideal
 * primitives, then the first pass finds and solves constraints, an optional second pass refines
 * them, and the result is built from bridges and constraints. Tolerances live in process-wide
 * variables, so each run holds a lock while it sets and uses them. The two value setters only swap
 * partial marks for explicit value records in the tree; they solve nothing and take no lock.
 */
#include "sketch/beautifier/sketchformatter.h"

#include <cmath>
#include <mutex>

#include "ink/beautification/formatter.h"
#include "sketch/beautifier/stages.h"

namespace kx {
namespace {

using geometry::GeometryKeys;
using geometry::GeometryParameters;

// The page diagonal at which the scale is 1, for example that of a page of 1024 by 768.
constexpr float unitPageDiagonal = 1280;
constexpr std::int32_t mostIdsBeforeReset = 9999;
/// More than the implied constraints of one request are dated back from it.
constexpr std::int64_t requestGapMs = 100;

/// Keeps other runs out while it lives, with the process-wide tuning values set for one page.
class TunedRun {
public:
    // The lock is taken in the initialiser, before the body writes any shared value. No destructor
    // puts the values back: they stay until the next run sets its own.
    explicit TunedRun(const GeometryParameters& params) : lock(tuningMutex()) {
        // A page of 2048 by 1536 has a diagonal of 2560 and so a scale of 2. The sampling step and
        // length tolerance become 20, the length precision 0.06.
        const float scale = std::hypot(params.value(GeometryKeys::DrawingWidth),
                                       params.value(GeometryKeys::DrawingHeight)) /
                            unitPageDiagonal;
        SketchFormatter::Scale = scale;
        nivu::PrimitiveData::DefaultSamplingStep = 10.0f * scale;
        Constraint::LengthTolerance = 10.0f * scale;
        Item::LengthPrecision = 0.03f * scale;
        // The counter restarts only between runs: 9999 is left alone, 10000 goes back to 0.
        if (SketchFormatter::globalID > mostIdsBeforeReset)
            SketchFormatter::globalID = 0;
    }

private:
    /// Only the locks of user parameters and of the log are taken under it.
    static std::recursive_mutex& tuningMutex() {
        // Recursive because fontifyApplyGesture holds a run while it calls findApplyConstraints,
        // which starts another on the same thread. A plain mutex would lock up there.
        static std::recursive_mutex mutex;
        return mutex;
    }

    const std::lock_guard<std::recursive_mutex> lock;
};

/// Now, but clearly later than every stored request: their order decides which of them gives way,
/// and must hang neither on the speed of the machine nor on a clock that was set back.
nivu::TimeStamp runTimeStamp(const InkField& field) {
    nivu::TimeStamp stamp;
    for (const Segment& segment : field.segments(Candidate::Constraint)) {
        const auto record =
            std::dynamic_pointer_cast<ConstraintData>(segment.selectedCandidate().typeParams());
        // Implicit records don't count. With a request stored at 5000 ms and a clock set back to
        // 4000, the stamp becomes 5100; with the clock at 9000 it stays 9000.
        if (record && record->category == ConstraintData::Explicit)
            stamp = std::max(stamp, record->timeStamp.shifted(requestGapMs));
    }
    return stamp;
}

/// With its tree rewritten, and without its tags.
InkField rewritten(const InkField& field, BeautifyFunc callback, void* context) {
    // Only the tree goes through the callback, so layout and pending strokes have to be carried
    // over by hand.
    InkField result;
    result.setTopLevelSegment(field.topLevelSegment().beautified(0, callback, context));
    result.setInkLayout(field.inkLayout());
    result.setPendingStrokes(field.pendingStrokes());
    return result;
}

/// A value for the first marks of one kind.
struct ValueRequest {
    ConstraintData::TangibleType markType;
    ConstraintData::AtomicType atomicType;
    ConstraintData::TangibleType valueType;
    // In radians for an angle; a length is taken as given.
    float value;
};

Segment valueConstraintFunc(int, const Segment& segment, void* context) {
    // The context must point to a ValueRequest that outlives the rewriting, as the cast can't
    // check it.
    const ValueRequest& request = *static_cast<const ValueRequest*>(context);
    Candidate candidate = segment.selectedCandidate();
    if (candidate.type() == Candidate::HorizontalPair)
        return recurseOnSelectedBranch(segment, valueConstraintFunc, context);
    const auto mark = std::dynamic_pointer_cast<ConstraintData>(candidate.typeParams());
    if (candidate.type() != Candidate::Constraint || !mark || !mark->partial ||
        mark->tangibleType != request.markType)
        return segment;

    // A new record is made because the mark is shared with the input field, which must not change.
    // Only the points, and for an angle the path, are taken from the mark.
    ConstraintData record(request.atomicType, request.valueType);
    record.value = request.value;
    record.setExplicit(true);
    record.isNew = true;
    record.gesturePoint = mark->gesturePoint;
    record.anchorPoint = mark->anchorPoint;
    if (request.valueType == ConstraintData::AngleValue)
        record.gesturePath = mark->gesturePath;
    candidate.setTypeParams(record.shared());
    return segmentWith(candidate, segment.inkRange());
}

// The request is taken by value so that its address stays valid as the context throughout the
// call.
InkField withValue(const InkField& field, ValueRequest request) {
    return field.isEmpty() ? field : rewritten(field, valueConstraintFunc, &request);
}

}  // namespace

InkField SketchFormatter::fontifyShapesField(const InkField& field, GeometryParameters params) {
    if (field.isEmpty())
        return field;
    return fontifyApplyGesture(field, std::move(params), {}, ConstraintData::NoTangibleType, {});
}

InkField SketchFormatter::fontifyApplyGesture(const InkField& field, GeometryParameters params,
                                              const nivu::List<InkItem>& gestureItems,
                                              ConstraintData::TangibleType gesture,
                                              const InkRange& gestureRange) {
    // Taken before the rewriting, so that fontifyShapeSegment also works with this page's values
    // and under the lock, not just the inner call.
    const TunedRun run(params);
    // Collected from the field before it is rewritten, then shared by all callbacks. Each adds the
    // parameters it hands out, which is how later primitives of a stroke learn that they are
    // taken.
    TakenUserParams taken = userParamsOfBeautifiedInk(field);
    InkField result =
        findApplyConstraints(rewritten(field, fontifyShapeSegment, &taken), std::move(params),
                             gestureItems, gesture, gestureRange, true);
    // findApplyConstraints restores the layout alone, so the pending strokes are put back here.
    result.setPendingStrokes(field.pendingStrokes());
    return result;
}

InkField SketchFormatter::findApplyConstraints(const InkField& field, GeometryParameters params,
                                               const nivu::List<InkItem>& gestureItems,
                                               ConstraintData::TangibleType gesture,
                                               const InkRange& gestureRange, bool secondPass) {
    const TunedRun run(params);
    const nivu::TimeStamp timeStamp = runTimeStamp(field);
    sketchTrace() << "";
    sketchTrace() << traceRule();
    sketchTrace() << traceRule();
    sketchTrace() << (gesture == ConstraintData::NoTangibleType
                          ? "=====> Find Apply Constraints:"
                          : "=====> Find Apply Constraints with explicit gesture:");

    auto [bridges, constraints] =
        runFirstPass(field, {gestureItems, gesture, gestureRange}, params, timeStamp);
    // Changes both lists in place, so the result below is built from what this pass leaves.
    if (secondPass)
        runSecondPass(bridges, constraints, params, timeStamp);

    InkField result = buildResultField(bridges, constraints, params);
    result.setInkLayout(field.inkLayout());
    return result;
}

// The lock is gone on return, but the values remain in force, which is the whole effect of the
// call.
void SketchFormatter::tuneFor(const GeometryParameters& params) {
    const TunedRun run(params);
}

InkField SketchFormatter::setAngleValueConstraint(const InkField& field, float degrees) {
    // Applies to partial angle equality marks. 90 degrees become 0.5 times PI, about 1.571.
    return withValue(field, {ConstraintData::AngleEquality, ConstraintData::Angle,
                             ConstraintData::AngleValue, degrees / 180.0f * nivu::geom::PI});
}

InkField SketchFormatter::setLengthValueConstraint(const InkField& field, float length) {
    return withValue(field, {ConstraintData::LengthEquality, ConstraintData::LengthRatio,
                             ConstraintData::LengthValue, length});
}

InkField Formatter::fontifyShapesField(const InkField& field, const GeometryParameters& params) {
    return SketchFormatter::fontifyShapesField(field, params);
}

const char* traceRule() {
    // Static, so that the returned pointer stays valid after the call; a local string would take
    // its characters with it.
    static const std::string rule(90, '=');
    return rule.c_str();
}

}  // namespace kx
