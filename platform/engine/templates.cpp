/*
 * Scores how well a group of strokes fits each glyph of an alphabet. Strokes are resampled to
 * equally many points and then normalized as a group, so that position and size drop out and
 * points can be compared index by index. The height and place lost by this come back as an extra
 * cost, at once in matchGlyphs or later through scoreInLine. Costs are added up first, and scoreOf
 * turns the sum into a score.
 */
#include "templates.h"

#include "resource.h"

namespace kelantor {

namespace {

/// What it costs when the top or the bottom is one x-height off.
constexpr float costOfHeight = 0.15F;

// Pairs points by index, which needs equally many in both; reversed compares with the stroke as if
// drawn the other way.
float meanDistance(const SampledStroke& a, const SampledStroke& b, bool reversed) {
    float sum = 0;
    for (size_t i = 0; i < a.points.size(); ++i)
        sum += distance(a.points[i], b.points[reversed ? b.points.size() - 1 - i : i]);
    return sum / static_cast<float>(a.points.size());
}

// Greedy: each glyph stroke takes the nearest stroke still unused, so the order of writing does
// not matter. Both sides must have equally many strokes, or none would be left to take. A gesture
// must also run in the direction of its glyph.
float cost(const Glyph& glyph, std::span<const SampledStroke> group) {
    std::vector<bool> used(group.size());
    float sum = 0;
    for (const SampledStroke& wanted : glyph.normalized) {
        float best = std::numeric_limits<float>::max();
        size_t bestIndex = 0;
        for (size_t i = 0; i < group.size(); ++i) {
            if (used[i])
                continue;
            float found = meanDistance(wanted, group[i], false);
            if (!glyph.isGesture)
                found = std::min(found, meanDistance(wanted, group[i], true));
            if (found < best) {
                best = found;
                bestIndex = i;
            }
        }
        used[bestIndex] = true;
        sum += best;
    }
    return sum / static_cast<float>(group.size());
}

float costOfPlace(const Glyph& glyph, const Box& box, const LineMetrics& line) {
    if (line.xHeight <= 0)
        return 0;
    const auto offset = [&](float inGlyph, float inInk) {
        // In x-heights from the baseline, negative above it: ink at 80 with baseline 100 and
        // x-height 20 gives -1.
        return std::abs(inGlyph - (inInk - line.baseline) / line.xHeight);
    };
    return costOfHeight * (offset(glyph.box.top, box.top) + offset(glyph.box.bottom, box.bottom));
}

float scoreOf(float cost) {
    // A cost of 0.1 scores 0.8; from 0.5 on the score is 0.
    return std::max(0.F, 1 - 2 * cost);
}

bool isAllowed(const Glyph& glyph, const MatchOptions& options) {
    return glyph.isGesture == options.gestures &&
           std::all_of(options.subsets.begin(), options.subsets.end(),
                       [&](const auto* subset) { return subset->allows(glyph.label); });
}

float touchingDistance(const Box& a, const Box& b) {
    return 0.15F * std::min(a.size(), b.size());
}

Box boxOf(std::span<const SampledStroke> group) {
    Box box;
    for (const SampledStroke& stroke : group)
        box.include(stroke.box);
    return box;
}

}  // namespace

SampledStroke::SampledStroke(std::span<const Point> stroke)
    : points(), box(kelantor::boxOf(stroke)) {
    std::ranges::copy(resampled(stroke, points.size()), points.begin());
}

bool areTouching(const SampledStroke& a, const SampledStroke& b) {
    if (!mayTouch(a.box, b.box))
        return false;
    const float tolerance = touchingDistance(a.box, b.box);
    // Tests the points of one stroke against the pieces of the other. It has to run both ways, as
    // a long piece may pass between the points of the other stroke.
    const auto comesNear = [&](const SampledStroke& line, const SampledStroke& points) {
        for (size_t i = 1; i < line.points.size(); ++i) {
            for (const Point point : points.points) {
                if (distance(point, line.points[i - 1], line.points[i]) <= tolerance)
                    return true;
            }
        }
        return false;
    };
    return comesNear(a, b) || comesNear(b, a);
}

bool mayTouch(const Box& a, const Box& b) {
    const float tolerance = touchingDistance(a, b);
    return a.left <= b.right + tolerance && b.left <= a.right + tolerance &&
           a.top <= b.bottom + tolerance && b.top <= a.bottom + tolerance;
}

std::vector<Match> matchGlyphs(const Alphabet& alphabet, std::span<const SampledStroke> group,
                               const MatchOptions& options) {
    if (group.empty())
        return {};
    // Taken from the ink as it lies, since costOfPlace needs the place that normalizing removes.
    const Box box = boxOf(group);
    const std::vector<SampledStroke> inPlace = normalized(group);
    std::vector<Match> matches;
    for (const Glyph& glyph : alphabet.glyphs()) {
        if (glyph.strokes.size() != group.size() || !isAllowed(glyph, options))
            continue;
        const float total =
            cost(glyph, inPlace) + (options.line ? costOfPlace(glyph, box, *options.line) : 0);
        const Match match = {&glyph, scoreOf(total)};
        const auto same = std::ranges::find_if(
            matches, [&](const Match& other) { return other.glyph->label == glyph.label; });
        // A label may have several glyphs; only a strictly better one replaces the match, at the
        // same position.
        if (same == matches.end())
            matches.push_back(match);
        else if (same->score < match.score)
            *same = match;
    }
    std::ranges::stable_sort(matches, std::greater(), &Match::score);
    matches.resize(std::min(matches.size(), options.limit));
    return matches;
}

float scoreInLine(const Match& match, const Box& box, const LineMetrics& line) {
    // A trembling hand changes the shape of a small sign more than that of a letter.
    const float weight = line.xHeight > 0 ? std::min(1.F, box.size() / line.xHeight) : 1;
    // (1 - score) / 2 undoes scoreOf to get the cost of the shape back. A score of 0.8 gives 0.1;
    // with weight 0.5 and 0.03 for the place the cost is 0.08 and the new score 0.84.
    return scoreOf(weight * (1 - match.score) / 2 + costOfPlace(*match.glyph, box, line));
}

std::vector<SampledStroke> normalized(std::span<const SampledStroke> group) {
    const Box box = boxOf(group);
    if (box.isEmpty())
        return {group.begin(), group.end()};
    const Point center = box.center();
    // A single dot has size 0; scale 0 then puts all its points at the centre.
    const float scale = box.size() > 0 ? 1 / box.size() : 0;
    const auto moved = [&](Point point) {
        return Point{(point.x - center.x) * scale, (point.y - center.y) * scale};
    };
    std::vector<SampledStroke> result(group.begin(), group.end());
    for (SampledStroke& stroke : result) {
        std::ranges::transform(stroke.points, stroke.points.begin(), moved);
        stroke.box = kelantor::boxOf(stroke.points);
    }
    return result;
}

}  // namespace kelantor
