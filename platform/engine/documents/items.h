#pragma once

#include "engine.h"
#include "strokes.h"

/// What the ink of a page consists of. Items never change, so pages, history steps and saves share
/// them. Any float is kept as it is, also one that is no number.
namespace kelantor {

/// Values that the points of a stroke have beside their coordinates.
struct Channel {
    std::string name;
    std::vector<float> values;
};

constexpr size_t coordinateChannels = 2;

/// A stroke; or, in derived classes, an item that gives its outline as one.
class Item : public Object {
public:
    Item(int32_t type, Stroke outline, std::vector<Channel> channels = {});

    int32_t pointCount() const { return static_cast<int32_t>(outline.size()); }
    int32_t isInPlace() const { return 1; }
    const Point* points() const { return outline.data(); }
    void copyPoints(int32_t first, int32_t count, Point* points) const;
    const float* channel(int32_t index) const;
    void copyChannel(int32_t index, int32_t first, int32_t count, float* values,
                     int32_t stride) const;

    const Stroke outline;
    const std::vector<Channel> channels;
    const Box bounds;  ///< of its finite points

private:
    void checkRange(int32_t first, int32_t count) const;
};

/// An arc, a line or a point.
class Primitive : public Item {
public:
    struct Decorations {
        uint32_t first = 0, last = 0;
    };

    /// How many floats the record of a type has.
    static size_t valueCount(int32_t type);

    Primitive(int32_t type, std::vector<float> values, Decorations decorations, std::string unit);

    void data(void* data, size_t size) const;
    uint32_t firstDecoration() const { return decorations.first; }
    uint32_t lastDecoration() const { return decorations.last; }

    const std::vector<float> values;
    const Decorations decorations;
    const std::string unit;
};

class GlyphItem : public Item {
public:
    struct Frame {
        Point corner, across, down;
    };

    GlyphItem(std::string text, const Frame& frame, std::string unit);

    void label(Reference charset, _kxString* label) const { giveText(charset, label, text); }
    void box(_kxRectangle* box) const;

    const std::string text;
    const Frame frame;
    const std::string unit;
};

inline bool isFinite(Point point) {
    return std::isfinite(point.x) && std::isfinite(point.y);
}

}  // namespace kelantor
