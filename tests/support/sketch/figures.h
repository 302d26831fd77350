#pragma once

// Single dots, lines and arcs for the bridges of the sketch solver, and solving them by hand.

#include <cmath>
#include <random>

#include "sketch/items/itembridge.h"

namespace support {

constexpr float radians(float degrees) {
    return degrees * nivu::geom::PI / 180;
}

}  // namespace support

namespace support::figures {

inline constexpr float degree = nivu::geom::PI / 180;

/// Sets the solver's length precision while it lives; solving runs leave theirs behind.
class Precision {
public:
    explicit Precision(float precision = 0.03f)
        : before(kx::Item::LengthPrecision.exchange(precision)) {}
    ~Precision() { kx::Item::LengthPrecision = before; }

private:
    float before;
};

/// The same numbers with every standard library.
class Dice {
public:
    float between(float low, float high) {
        return low + (high - low) * static_cast<float>(engine() % 100000) / 100000;
    }
    bool toss() { return engine() % 2; }
    nivu::Point onPage() { return {between(0, 1024), between(0, 768)}; }

private:
    std::mt19937 engine{19};
};

inline nivu::Point polar(const nivu::Point& center, float radius, float angle) {
    return center + nivu::Point(radius * std::cos(angle), radius * std::sin(angle));
}

inline kx::LineData line(const nivu::Point& from, const nivu::Point& to, const char* label = "") {
    kx::LineData data;
    data.setP1(from);
    data.setP2(to);
    data.label = label;
    return data;
}

inline kx::ArcData ellipse(const nivu::Point& center, float maxRadius, float minRadius,
                           float orientation, float start = 0, float sweep = nivu::geom::twoPI) {
    kx::ArcData data;
    data.setCenter(center);
    data.setMaxRadius(maxRadius);
    data.setMinRadius(minRadius);
    data.setOrientation(orientation);
    data.setStartAngle(start);
    data.setSweepAngle(sweep);
    return data;
}

inline kx::ArcData circle(const nivu::Point& center, float radius, float start = 0,
                          float sweep = nivu::geom::twoPI, const char* label = "") {
    kx::ArcData data = ellipse(center, radius, radius, 0, start, sweep);
    data.label = label;
    return data;
}

/// A primitive item that was drawn in the 100 ms before `time`.
inline kx::InkItem itemOf(const nivu::PrimitiveData& data, std::int64_t time = 1000) {
    const nivu::TimeStamp start(time - 100), end(time);
    if (dynamic_cast<const kx::DotData*>(&data))
        return kx::InkItem::createDot(data.shared(), start, end);
    if (dynamic_cast<const kx::LineData*>(&data))
        return kx::InkItem::createLine(data.shared(), start, end);
    return kx::InkItem::createArc(data.shared(), kx::InkRange(), start, end);
}

inline kx::BridgePtr bridgeOf(const kx::InkItem& item, int index = 1) {
    return kx::ItemBridge::createItemBridge(item, item.typeParams(), index);
}

inline kx::BridgePtr bridgeOf(const nivu::PrimitiveData& data, std::int64_t time = 1000) {
    return bridgeOf(itemOf(data, time));
}

/// As it was drawn.
inline kx::BridgePtr solved(const kx::BridgePtr& bridge) {
    bridge->setOutFromIn();
    return bridge;
}

/// A point such as a connection puts on a bridge.
inline kx::ItemPtr addInternalPoint(const kx::BridgePtr& bridge, const nivu::Point& at) {
    bridge->addPoint(std::make_shared<kx::SketchPoint>(bridge, kx::SketchPoint::Internal, at, 0));
    return bridge->pointItems.last();
}

/// Gives a free point its output.
inline bool place(const kx::ItemPtr& point, const nivu::Point& at) {
    return point->trySetIntersection(kx::Intersection::createLine(0, at.y()), "test") &&
           point->trySetIntersection(kx::Intersection::createLineThrough(at, nivu::geom::halfPI),
                                     "test");
}

/// Solves what is still open as it was drawn.
inline void solveRest(const kx::BridgePtr& bridge) {
    for (const kx::ItemPtr& item : bridge->items()) {
        if (!item->hasOutput())
            item->setOutFromIn();
    }
}

/// The record of an ink item, which must be of this class.
template <class Figure>
const Figure& recordOf(const kx::InkItem& item) {
    return dynamic_cast<const Figure&>(*item.typeParams());
}

}  // namespace support::figures
