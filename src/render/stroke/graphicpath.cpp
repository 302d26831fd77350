/*
 * Collects points in two parallel lists: point i has its x and y at 2i and 2i + 1 of `xy`, its
 * width at i.
 */
#include "render/stroke/graphicpath.h"

void GraphicPath::reserve(unsigned int pointCount) {
    xy.reserve(2 * std::size_t{pointCount});
    widths.reserve(pointCount);
}

void GraphicPath::cancel(unsigned int pointCount) {
    if (pointCount > widths.size())
        return;
    // Shrinks first, as `xy` follows its new size: 5 points less 2 leave 3 widths, 6 coordinates.
    widths.resize(widths.size() - pointCount);
    xy.resize(2 * widths.size());
}

void GraphicPath::clear() {
    xy.clear();
    widths.clear();
}

void GraphicPath::lineTo(float x, float y, float width) {
    xy.push_back(x);
    xy.push_back(y);
    widths.push_back(width);
}

void GraphicPath::send() {
    if (!next || widths.empty())
        return;
    next->moveTo(xy[0], xy[1], widths[0]);
    for (std::size_t i = 1; i < widths.size(); ++i)
        next->lineTo(xy[2 * i], xy[2 * i + 1], widths[i]);
}
