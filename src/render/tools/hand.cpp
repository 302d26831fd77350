/*
 * Turns pen movement into offsets for a movable handle, which does the actual moving. Pen down
 * sets the anchor, each move reports the distance from it, and pen up confirms the move.
 */
#include "render/tools/hand.h"

#include <cmath>

#include "render/tools/toolprivate.h"

namespace nivu {

namespace {

class HandPrivate : public ToolPrivate {
public:
    // It has no use for the page, and is not told of the next one: so it keeps none alive.
    HandPrivate() : ToolPrivate(nullptr, nullptr) {}

    NIVUTool type() const override { return NIVUTool::Hand; }

    void penDown(const pt3& point) override { anchor = point; }

    void penMove(const pt3& point) override {
        // Offsets count from the anchor and do not add up: down at 10, then 15 and 18, reports 5
        // and 8.
        const float dx = point.x - anchor.x, dy = point.y - anchor.y;
        // Leaves out offsets that overflowed or are not a number.
        if (handle && std::isfinite(dx) && std::isfinite(dy))
            handle->offsetMove(dx, dy);
    }

    void penUp(const pt3& point) override {
        if (point.x != anchor.x && point.y != anchor.y)
            penMove(point);
        // Confirmed even when the pen never moved.
        if (handle)
            handle->validateMove();
    }

    void penAbort() override {}

    NIVU_HAND_MODE mode = NIVU_HAND_MODE::MoveView;
    pt3 anchor;
    IMovable* handle = nullptr;
};

}  // namespace

Hand::Hand(Page*) : ToolHandle(std::make_shared<HandPrivate>()) {}

void Hand::setHandMode(NIVU_HAND_MODE mode) {
    as<HandPrivate>().mode = mode;
}

NIVU_HAND_MODE Hand::handMode() const {
    return as<HandPrivate>().mode;
}

void Hand::setHandle(IMovable* handle) {
    as<HandPrivate>().handle = handle;
}

}  // namespace nivu
