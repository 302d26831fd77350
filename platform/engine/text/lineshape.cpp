/*
 * Finds the baseline, slope and x-height of a line by trial. The first few matches of each sampled
 * character propose a line that would put that glyph on its ink, first level and then with the
 * slope that the tall glyphs suggest. Each proposal is scored by how well all samples fit it, less
 * a small penalty for straying from the guides. Every sample needs at least one match, since the
 * slope is taken from the front ones.
 */
#include "text/lineshape.h"

#include "median.h"

namespace kelantor {

namespace {

bool isTall(const Glyph& glyph) {
    return glyph.box.height() >= 0.8F;
}

/// The line that puts the glyph where the ink is.
LineShape shapeUnder(const Glyph& glyph, const Box& ink, float skew) {
    // Low glyphs such as a dash have hardly any height to divide by, so their overall size gives
    // the scale.
    const float xHeight =
        isTall(glyph) ? ink.height() / glyph.box.height() : ink.size() / glyph.box.size();
    const Point center = ink.center();
    // The baseline is kept at x = 0, so the rise up to the ink is taken off: at x = 100 a skew of
    // 0.1 takes off 10, which LineShape::at adds again.
    return {skew, center.y - xHeight * glyph.box.center().y - skew * center.x, xHeight};
}

float skewOf(std::span<const Sample> samples) {
    constexpr size_t fewest = 5;
    constexpr float least = 0.02F;  // what a hand strays from a level line
    std::vector<Point> feet;
    for (const Sample& sample : samples) {
        const Glyph& glyph = *sample.matches.front().glyph;
        if (isTall(glyph))
            feet.push_back({sample.box.center().x, shapeUnder(glyph, sample.box, 0).baseline});
    }
    if (feet.size() < fewest)
        return 0;
    std::vector<float> slopes;
    for (size_t i = 0; i < feet.size(); ++i) {
        for (size_t k = i + 1; k < feet.size(); ++k) {
            if (feet[k].x != feet[i].x)
                slopes.push_back((feet[k].y - feet[i].y) / (feet[k].x - feet[i].x));
        }
    }
    // The median of the slopes between all pairs keeps a few wrongly matched glyphs from tilting
    // the line. There are no slopes when all feet share one x.
    const float skew = slopes.empty() ? 0 : median(std::move(slopes));
    return std::abs(skew) < least ? 0 : skew;
}

/// How far the line strays from what the unit says of its lines, in x-heights.
float distanceFromGuides(const TextUnit& unit, const LineShape& line, const Box& ink) {
    constexpr float farthest = 5;
    const LineMetrics metrics = line.at(ink);
    const auto strays = [&](float baseline, float xHeight) {
        return std::abs(metrics.baseline - baseline) / line.xHeight +
               (xHeight > 0 ? std::abs(xHeight / line.xHeight - 1) : 0);
    };
    if (!unit.guideBoxes.empty() && !unit.guideBoxes.front().isEmpty()) {
        // A box from 0 to 100 puts the baseline at 70 and the x-height at 40.
        const Box& box = unit.guideBoxes.front();
        return std::min(farthest,
                        strays(std::lerp(box.top, box.bottom, 0.7F), 0.4F * box.height()));
    }
    if (unit.guideLines.empty())
        return 0;
    const GuideLines& guides = unit.guideLines.front();
    float nearest = guides.position;
    // Compares with the closest of evenly spaced lines: from 100 with a gap of 50, a baseline at
    // 180 is measured against 200.
    if (guides.count > 1 && guides.gap > 0)
        nearest += guides.gap * std::round((metrics.baseline - guides.position) / guides.gap);
    return std::min(farthest, strays(nearest, guides.midlineShift));
}

float scoreOf(std::span<const Sample> samples, const LineShape& line) {
    float score = 0;
    for (const Sample& sample : samples) {
        float best = 0;
        for (const Match& match : sample.matches)
            best = std::max(best, scoreInLine(match, sample.box, line.at(sample.box)));
        score += sample.weight * best;
    }
    return score;
}

}  // namespace

LineShape shapeOf(const TextUnit& unit, std::span<const Sample> characters) {
    constexpr size_t enough = 64;  // characters
    constexpr size_t guesses = 3;  // for each
    constexpr float guideWeight = 0.1F;
    std::vector<Sample> samples;
    // Bounds the work, as each proposal is scored against all samples: 63 characters are all
    // taken, while of 130 every third is, which makes 44.
    for (size_t i = 0; i < characters.size(); i += 1 + characters.size() / enough)
        samples.push_back(characters[i]);
    if (samples.empty())
        return {};
    LineShape best = {.baseline = samples.front().box.bottom};
    float bestScore = std::numeric_limits<float>::lowest();
    for (const float skew : {0.F, skewOf(samples)}) {
        for (const Sample& sample : samples) {
            for (const Match& match :
                 sample.matches.first(std::min(guesses, sample.matches.size()))) {
                const LineShape line = shapeUnder(*match.glyph, sample.box, skew);
                // Flat ink under a tall glyph gives no x-height, and the distance from the guides
                // is divided by it.
                if (line.xHeight <= 0)
                    continue;
                const float score = scoreOf(samples, line) -
                                    guideWeight * distanceFromGuides(unit, line, sample.box);
                // Level proposals come first and a tie changes nothing, so a slope must earn its
                // place.
                if (score > bestScore) {
                    bestScore = score;
                    best = line;
                }
            }
        }
    }
    return best;
}

}  // namespace kelantor
