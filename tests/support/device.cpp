/*
 * Turns strokes with ideal points into what a touch screen with a fixed rate and whole pixels
 * would tell. The way is first cut into short steps, then each step gets an arrival time that
 * grows faster in turns, and last the way is sampled at even intervals. The stroke's own start
 * time is kept, while the times of its inner points have no influence. Strokes must have at least
 * one point.
 */
#include "support/device.h"

#include <algorithm>
#include <cmath>
#include <ostream>

namespace support {
namespace {

constexpr float stepLength = 0.5F;  // in pixels
constexpr int stepsOfTurn = 8;      // on either side of a place, to see how far it turns there
constexpr float slowdown = 4;       // by so much longer a hand takes where it turns right back
constexpr float restMs = 40;        // less than any pen waits before its next stroke
constexpr float quickest = 1.5F;    // pixels in a millisecond

/// The same way in small steps.
PenStroke finely(const PenStroke& drawn) {
    PenStroke steps = {drawn.front()};
    for (std::size_t i = 1; i < drawn.size(); ++i) {
        const PenPoint &from = drawn[i - 1], &to = drawn[i];
        // Points at the same place give a count of 0 and add nothing, so a rest within the drawn
        // stroke is lost here.
        const auto count =
            static_cast<int>(std::ceil(std::hypot(to.x - from.x, to.y - from.y) / stepLength));
        for (int k = 1; k <= count; ++k) {
            const float part = static_cast<float>(k) / static_cast<float>(count);
            steps.push_back({std::lerp(from.x, to.x, part), std::lerp(from.y, to.y, part), 0});
        }
    }
    return steps;
}

/// From 0 for straight on to 1 for right back.
float turnAt(const PenStroke& steps, std::size_t place) {
    if (place < stepsOfTurn || place + stepsOfTurn >= steps.size())
        return 0;
    const PenPoint &before = steps[place - stepsOfTurn], &at = steps[place],
                   &after = steps[place + stepsOfTurn];
    const float inX = at.x - before.x, inY = at.y - before.y;
    const float outX = after.x - at.x, outY = after.y - at.y;
    const float lengths = std::hypot(inX, inY) * std::hypot(outX, outY);
    // Half of one minus the cosine: a right angle gives 0.5. If a neighbour lies on the place
    // itself there is no direction, which counts as a full turn.
    return lengths > 0 ? (1 - (inX * outX + inY * outY) / lengths) / 2 : 1;
}

}  // namespace

PenStroke told(const PenStroke& drawn, Device device) {
    if (device == Device::Ideal)
        return drawn;
    const PenStroke steps = finely(drawn);
    std::vector<float> arrivals = {0};
    // Arrivals are in units of one straight step: a right angle costs 1 + 4 * 0.5 = 3, a way right
    // back 5.
    for (std::size_t i = 1; i < steps.size(); ++i)
        arrivals.push_back(arrivals.back() + 1 + slowdown * turnAt(steps, i));

    const int64_t start = drawn.front().time;
    // The drawn duration holds unless the hand would be too quick: 300 pixels give 601 steps and
    // so at least 200 ms.
    const float duration = std::max(static_cast<float>(drawn.back().time - start),
                                    static_cast<float>(steps.size()) * stepLength / quickest);
    const float intervalMs = 1000.0F / (device == Device::At60Hertz ? 60 : 240);
    PenStroke result;
    std::size_t next = 0;
    for (int i = 0; static_cast<float>(i) * intervalMs < duration + restMs; ++i) {
        const float elapsed = static_cast<float>(i) * intervalMs;
        // Compares shares of the whole, arrivals[next] / arrivals.back() with elapsed / duration,
        // multiplied out so that a stroke of one point divides by nothing.
        while (next + 1 < steps.size() && arrivals[next] * duration < elapsed * arrivals.back())
            ++next;
        const PenPoint& place = elapsed < duration ? steps[next] : steps.back();
        // Times are cut to whole milliseconds: 60 Hz gives 0, 16, 33, 50 after the start.
        result.push_back(
            {std::round(place.x), std::round(place.y), start + static_cast<int64_t>(elapsed)});
    }
    return result;
}

PenInk told(const PenInk& drawn, Device device) {
    PenInk result;
    for (const PenStroke& stroke : drawn)
        result.push_back(told(stroke, device));
    return result;
}

std::ostream& operator<<(std::ostream& out, Device device) {
    // In the order of the enumerators, whose values are the indices.
    constexpr const char* names[] = {"an ideal pen", "a device at 60 Hz", "a device at 240 Hz"};
    return out << names[static_cast<int>(device)];
}

}  // namespace support
