/*
 * Buffers a stroke as flat x, y, w triples and replays it to the next element on `send`, with
 * points spaced by the width. Until then the next element hears only of reservations and clearing.
 * Sending leaves the buffer as it was, so a stroke can be sent again.
 */
#include "document/storable/resampler.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace {

constexpr int maxPointsPerSegment = 100000;
constexpr int maxSpacedPoints = 1000000;

struct Sample {
    float x, y, w;
};

// NaN fails the comparison, so it is turned down as well.
bool isPositiveAndFinite(float value) {
    return value > 0 && std::isfinite(value);
}

/// Walks along a stroke and emits its spaced points.
class Walk {
public:
    Walk(IPipelineElement& target, float step) : target(target), step(step) {}

    // With step 0.1 and width 10 the points lie 1 apart. A segment of length 2.5 gets them at t =
    // 0.4 and 0.8; the remaining 0.2 of it leaves `carried` at 0.5, so the next segment of that
    // width starts with a point after 0.5.
    void along(const Sample& from, const Sample& to) {
        if (emitted >= maxSpacedPoints)
            return target.lineTo(to.x, to.y, to.w);
        const float dx = to.x - from.x, dy = to.y - from.y;
        const float length = std::sqrt(dx * dx + dy * dy);
        // The width at the start of the segment sets the spacing for all of it.
        const float stepDistance = step * from.w;
        // The length may be 0 here; the quotient is used only after both lengths have passed the
        // test below.
        const float first = (stepDistance - carried) / length;
        if (!isPositiveAndFinite(stepDistance) || !isPositiveAndFinite(length))
            carried = 0;
        else if (first > 1)
            carried += length;
        else
            carried = length * emit(from, to, first, stepDistance / length);
    }

private:
    /// Gives the part of the segment that is left behind the last point, 0 when it was cut short.
    float emit(const Sample& from, const Sample& to, float t, float increment) {
        // The count ends the loop even when the increment is too small to change `t`. The overall
        // limit is tested only between segments, so the last spaced segment may run past it.
        for (int count = 0; count < maxPointsPerSegment && std::isfinite(t); ++count) {
            const float rest = 1 - t;
            target.lineTo(rest * from.x + t * to.x, rest * from.y + t * to.y,
                          rest * from.w + t * to.w);
            ++emitted;
            t += increment;
            if (t > 1)
                return rest;
        }
        return 0;
    }

    IPipelineElement& target;
    const float step;
    float carried = 0;  ///< the way since the last emitted point
    int emitted = 0;
};

}  // namespace

void Resampler::reserve(unsigned int pointCount) {
    store.reserve(valuesPerPoint * pointCount);
    if (next)
        next->reserve(pointCount);
}

void Resampler::cancel(unsigned int pointCount) {
    // Cancelling more points than there are empties the store. With 5 points, cancelling 2 leaves
    // 15 - 6 = 9 values. The next element is cleared, since its spaced points do not match these
    // one to one.
    store.resize(store.size() - std::min(store.size(), valuesPerPoint * pointCount));
    if (next)
        next->clear();
}

void Resampler::clear() {
    store.clear();
    if (next)
        next->clear();
}

// Replaces the stroke held so far, without telling the next element.
void Resampler::moveTo(float x, float y, float w) {
    store.assign({x, y, w});
}

void Resampler::lineTo(float x, float y, float w) {
    if (store.empty())
        throw std::out_of_range("Resampler::lineTo before moveTo");
    const float* last = &store[store.size() - valuesPerPoint];
    // Only the position counts: a repeated point with another width is dropped too, and the
    // earlier width stays.
    if (last[0] == x && last[1] == y)
        return;
    store.push_back(x);
    store.push_back(y);
    store.push_back(w);
}

void Resampler::send() {
    if (!next || store.empty())
        return;
    Sample last = {store[0], store[1], store[2]};
    next->moveTo(last.x, last.y, last.w);
    Walk walk(*next, spacingFactor);
    for (std::size_t i = valuesPerPoint; i < store.size(); i += valuesPerPoint) {
        const Sample point = {store[i], store[i + 1], store[i + 2]};
        walk.along(last, point);
        last = point;
    }
    // The spaced points need not hit the end of the stroke, so it is sent in any case. A stroke of
    // one point becomes a `moveTo` and a `lineTo` at the same place.
    next->lineTo(last.x, last.y, last.w);
    next->send();
}
