/*
 * Draws figures as ink strokes, wraps each in a bridge and collects constraints between the
 * bridges, until solve() runs the solver over both lists. The shape methods all end in draw(),
 * which appends to the bridges; ask(), detect() and addInternalConstraints() end in add(), which
 * appends to the constraints. Detection sees only the bridges present when it is called, so
 * strokes have to be drawn first.
 */
#include "support/sketch/bridgeddrawing.h"

#include <algorithm>

#include "sketch/beautifier/solveloop.h"
#include "sketch/constraints/measures.h"

namespace support {

using kx::BridgePtr;
using kx::Constraint;
using kx::ConstraintData;
using kx::ConstraintList;
using kx::ItemPtr;
using nivu::Point;

// The exchange sets the new tolerance and keeps the old one for the destructor. The value is
// shared by all drawings, so drawings that overlap in time must end in reverse order of their
// creation.
BridgedDrawing::BridgedDrawing()
    : toleranceBefore(Constraint::LengthTolerance.exchange(lengthTolerance)) {}

BridgedDrawing::~BridgedDrawing() {
    Constraint::LengthTolerance = toleranceBefore;
}

template <class Data>
BridgePtr BridgedDrawing::draw(const Data& data) {
    // Stamps the first stroke with 1000 ms, the second with 2000 ms.
    const nivu::TimeStamp time(std::int64_t{1000} * (bridges.size() + 1));
    const kx::InkItem stroke = kx::InkItem::createStroke(data.toPath(10), time);
    // The size is read before the append, so a bridge's index is its position in the list.
    bridges.append(kx::ItemBridge::createItemBridge(stroke, data.shared(), bridges.size()));
    return bridges.last();
}

BridgePtr BridgedDrawing::dot(Point position) {
    kx::DotData data;
    data.setPosition(position);
    return draw(data);
}

BridgePtr BridgedDrawing::line(Point from, Point to) {
    return draw(figures::line(from, to));
}

BridgePtr BridgedDrawing::lineAt(Point from, float direction, float length) {
    return line(from, kx::movedAlong(from, length, radians(direction)));
}

BridgePtr BridgedDrawing::circle(Point center, float radius, float start, float sweep) {
    // Passes degrees on, because ellipse() converts them; converting twice would shrink 360 to
    // about 0.11.
    return ellipse(center, radius, radius, 0, start, sweep);
}

BridgePtr BridgedDrawing::ellipse(Point center, float maxRadius, float minRadius, float orientation,
                                  float start, float sweep) {
    return draw(figures::ellipse(center, maxRadius, minRadius, radians(orientation), radians(start),
                                 radians(sweep)));
}

ConstraintList BridgedDrawing::add(const ConstraintList& found) {
    constraints.extend(found);
    return found;
}

ConstraintList BridgedDrawing::ask(const ConstraintList& wanted) {
    for (const Constraint& constraint : wanted) {
        constraint->setExplicit(true);
        constraint->isNew = true;
    }
    return add(wanted);
}

ConstraintList BridgedDrawing::detect(std::initializer_list<ConstraintData::TangibleType> types) {
    ConstraintList found;
    for (const auto type : types) {
        // Relies on the order of the enumeration: the types from Horizontal to Perpendicularity
        // are compared with the angle tolerance of 5, others with the length tolerance of 10.
        const bool isAngle =
            type >= ConstraintData::Horizontal && type <= ConstraintData::Perpendicularity;
        const float tolerance = isAngle ? angleTolerance : lengthTolerance;
        for (int i = 0; i < bridges.size(); ++i) {
            found.extend(Constraint::create(type, bridges[i], tolerance));
            // Starting after i gives each pair once, the older bridge first: three bridges make
            // three single and three pair calls per type.
            for (int j = i + 1; j < bridges.size(); ++j)
                found.extend(Constraint::create(type, bridges[i], bridges[j], tolerance, nullptr));
        }
    }
    return add(found);
}

ConstraintList BridgedDrawing::detectAll() {
    using Type = ConstraintData;
    return detect({Type::PointJunction, Type::Connection, Type::CenterJunction, Type::Horizontal,
                   Type::Vertical, Type::AngleAttraction, Type::Parallelism, Type::Perpendicularity,
                   Type::LengthEquality, Type::RadiusEquality});
}

ConstraintList BridgedDrawing::addInternalConstraints() {
    ConstraintList internal;
    for (const BridgePtr& bridge : bridges)
        internal.extend(Constraint::createInternalBridgeConstraints(bridge));
    return add(internal);
}

bool BridgedDrawing::solve() {
    addInternalConstraints();
    kx::solveConstraints(constraints, bridges);
    // Partial constraints count as fulfilled whatever their state, and an empty list gives true.
    return std::all_of(constraints.begin(), constraints.end(), [](const Constraint& constraint) {
        return constraint->partial || constraint->applicationState == ConstraintData::Applied;
    });
}

ItemPtr beginOf(const BridgePtr& bridge) {
    return bridge->point(kx::SketchPoint::Begin, 0);
}

ItemPtr endOf(const BridgePtr& bridge) {
    return bridge->point(kx::SketchPoint::End, 0);
}

ItemPtr centerOf(const BridgePtr& bridge) {
    return bridge->point(kx::SketchPoint::Center, 0);
}

ItemPtr held(const ItemPtr& item) {
    // Ends as soon as the item has its output or refuses a further step, so an item can also come
    // back unsolved.
    while (!item->hasOutput() && item->trySetFromInput("held")) {
    }
    return item;
}

}  // namespace support
