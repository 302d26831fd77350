#pragma once

// What the tests of the geometry component draw, and how they read it.

#include <gtest/gtest.h>

#include "sketch/items/planegeometry.h"
#include "support/sketch/geometrydesk.h"
#include "support/sketch/sketchjudge.h"

using geometry::GeometryComponent;
using nivu::Point;
using support::DrawnItem;
using support::GeometryDesk;
using Calls = std::vector<std::string>;

// A triangle about which nothing holds by itself but its corners and its level base.
inline constexpr Point a(100, 500), b(520, 500), c(230, 230);
inline constexpr Point onAB = Point::middle(a, b), onAC = Point::middle(a, c),
                       onBC = Point::middle(b, c);

inline void drawTriangle(GeometryDesk& desk) {
    desk.draw(desk.pen.polygon({a, b, c}));
}

/// Far from the triangle, and unlike its sides.
inline support::PenStroke farLine(GeometryDesk& desk, float y = 800) {
    return desk.pen.through({{700, y}, {880, y + 50}});
}

inline void tickLine(GeometryDesk& desk, Point place) {
    const DrawnItem line = desk.lineAt(place);
    desk.draw(desk.pen.tick(middleOf(line), lastOf(line)));
}

inline void markAngle(GeometryDesk& desk, Point vertex, Point towards1, Point towards2) {
    desk.draw(
        desk.pen.angleArc(desk.endAt(vertex), desk.endAt(towards1), desk.endAt(towards2), 50));
}

/// Between the ends of lines that are nearest to the places.
inline float degreesAt(GeometryDesk& desk, Point vertex, Point towards1, Point towards2) {
    return support::sketch::degreesAt(desk.endAt(vertex), desk.endAt(towards1),
                                      desk.endAt(towards2));
}

/// Whether every end of a line is the end of another.
inline bool isClosed(GeometryDesk& desk) {
    std::vector<Point> ends;
    for (const DrawnItem& line : desk.items(DrawnItem::Line))
        ends.insert(ends.end(), {firstOf(line), lastOf(line)});
    return std::ranges::all_of(ends, [&](Point end) {
        return std::ranges::count_if(ends, [&](Point p) { return p.almostEquals(end, 0.06f); }) > 1;
    });
}

inline bool setLength(GeometryDesk& desk, long id, float value) {
    const bool isSet = desk.component.setItemLength(id, {value, ""});
    desk.settle();
    return isSet;
}

inline void setLabel(GeometryDesk& desk, long id, const char* label, bool displayValue = false) {
    EXPECT_TRUE(desk.component.setItemInfo(id, {label, displayValue}));
    desk.settle();
}

inline std::string labelAt(GeometryDesk& desk, Point place) {
    return desk.component.getItemInfo(desk.lineAt(place).id).getLabel().string();
}

/// Each item with its kind, ends, brush, constraint and label, but not its id.
inline std::string describe(GeometryDesk& desk) {
    std::ostringstream text;
    for (const support::DrawnLayer& layer : desk.picture().layers) {
        for (const DrawnItem& item : layer.items) {
            const geometry::ItemInfo info = desk.component.getItemInfo(item.id);
            text << layer.name << ' ' << item.kind << firstOf(item) << lastOf(item) << ' '
                 << item.brush.width() << ' ' << (item.constraint ? item.constraint->mType : 0)
                 << ' ' << (item.constraint ? 0 : item.brush.color().packed()) << ' '
                 << info.getLabel() << info.getDisplayValue() << '\n';
        }
    }
    return text.str();
}
