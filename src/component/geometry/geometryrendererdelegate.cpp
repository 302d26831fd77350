/*
 * Tells marks of constraints from other drawn items by their metadata. beginItemID() reads it into
 * a ConstraintInfo and opens the pair of hooks, and endItemID() closes the pair by a flag kept
 * between the two calls; items without metadata pass without hooks. The default drawing operations
 * only log.
 */
#include "component/geometry/geometryrendererdelegate.h"

#include <utility>

#include "document/json.h"
#include "hwr/documentengine.h"
#include "ink/constraintdata.h"
#include "ink/inkdebug.h"

namespace nivu {

namespace {

ConstraintInfo constraintOf(_kxReference* metadata) {
    _kxReference* const engine = EngineFactory::instance()->handle();
    const int type = toInt(Json::getNumber(engine, metadata, "tangible-type"));
    ConstraintInfo info;
    // The kind becomes one bit: 3 gives 1 << 3, which is 8. The range is checked first because a
    // shift by a negative or too large count is undefined; such kinds give 0.
    info.mType = type >= 0 && type <= kx::ConstraintData::AngleValue ? 1 << type : 0;
    info.mNew = Json::getBoolean(engine, metadata, "new");
    info.mExplicit = Json::getBoolean(engine, metadata, "explicit");
    info.mPartial = Json::getBoolean(engine, metadata, "partial");
    info.mID = toInt(Json::getNumber(engine, metadata, "id"));
    info.mApplied =
        Json::getNumber(engine, metadata, "applied") == double{kx::ConstraintData::Applied};
    info.mTimestamp = Json::getTimestamp(engine, metadata, "timestamp");
    return info;
}

}  // namespace

void GeometryRendererDelegate::drawPendingStroke(const Stroke&, long) {
    kx::InkDebug(Log::InputMethods) << "-------------drawPendingStroke---------------";
}

void GeometryRendererDelegate::drawLine(const LinePrimitive&, long) {
    kx::InkDebug(Log::InputMethods) << "-------------drawLine---------------";
}

void GeometryRendererDelegate::beginItemID(long, void* metadata) {
    if (!metadata)
        return;
    mDrawingConstraint = true;
    beginConstraintDraw(constraintOf(static_cast<_kxReference*>(metadata)));
}

void GeometryRendererDelegate::endItemID(long, void*) {
    // Clearing the flag in the same step keeps a later item without metadata from closing a pair
    // that it did not open.
    if (std::exchange(mDrawingConstraint, false))
        endConstraintDraw();
}

Log operator<<(Log log, const GeometryRendererDelegate&) {
    return log << "GeometryRendererDelegate :";
}

}  // namespace nivu
