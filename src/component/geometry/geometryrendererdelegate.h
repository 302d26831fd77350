#pragma once

#include <cstdint>

#include "component/componentrendererdelegate.h"
#include "core/log.h"
#include "core/timestamp.h"

namespace nivu {

/// The constraint that a mark stands for.
struct ConstraintInfo {
    std::int32_t mType = 0;  ///< a `GeometryComponent::ConstraintName`; 0 for a kind without one
    bool mNew = false;       ///< made by the latest stroke or edit
    bool mExplicit = false;  ///< the user asked for it
    bool mPartial = false;   ///< a first mark that waits for its second
    std::int32_t mID = 0;
    bool mApplied = false;
    TimeStamp mTimestamp;
};

/// Base of the application's delegate for a geometry page: tells which of the strokes that are
/// drawn are marks of constraints. Override the drawing operations and the two hooks; an override
/// of `beginItemID` or `endItemID` calls the one here.
class GeometryRendererDelegate : public ComponentRendererDelegate {
public:
    bool init() override { return true; }
    void drawPendingStroke(const Stroke& stroke, long itemID) override;
    void drawLine(const LinePrimitive& line, long itemID) override;
    void beginItemID(long itemID, void* metadata) override;
    void endItemID(long itemID, void* metadata) override;

    // Around the draw call of each mark.
    virtual void beginConstraintDraw(ConstraintInfo /*constraint*/) {}
    virtual void endConstraintDraw() {}

private:
    bool mDrawingConstraint = false;
};

Log operator<<(Log log, const GeometryRendererDelegate& delegate);

}  // namespace nivu
