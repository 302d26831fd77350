#include "ink/beautification/formatter.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "ink/beautification/beautification.h"
#include "ink/beautification/calculationlayout.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {

namespace {

/// One value for every rectangle.
nivu::List<float> repeated(float value, int count) {
    return std::vector<float>(static_cast<size_t>(count), value);
}

CalculationData calculationAt(const nivu::Transform& transform,
                              const nivu::List<nivu::Rect>& rects) {
    CalculationData data;
    data.transform = transform;
    data.rects = rects;
    return data;
}

bool isDefined(float metric) {
    return metric != Segment::baselineUndefined;
}

struct LineMetrics {
    float unit;
    float baseline;
};

/// At which the digits that are typeset already keep their height and place, or else those of the
/// handwriting. What is estimated from boxes would change both with every correction.
LineMetrics lineMetrics(const Segment& calculation, const nivu::List<nivu::Rect>& rects) {
    CalculationData data = calculationAt(nivu::Transform(), rects);
    const nivu::List<Segment> given = calculation.segmentsOfType(Candidate::Terminal);
    const nivu::List<Segment> inUnits = calculation.beautified(0, fontifyCalculationFunc, &data)
                                            .segmentsOfType(Candidate::Terminal);
    std::vector<LineMetrics> metrics;
    for (int i = 0; i < std::min(given.size(), inUnits.size()); ++i) {
        const nivu::Rect box = given[i].inkRange().boundingRect();
        const nivu::Rect boxInUnits = inUnits[i].inkRange().boundingRect();
        const float unit = box.getHeight() / boxInUnits.getHeight();
        if (given[i].is(InkItem::CharBox) && std::isnormal(unit) &&
            given[i].selectedCandidate().label().containsOneCharOf("0123456789"))
            metrics.push_back({unit, box.getBottom() - unit * boxInUnits.getBottom()});
    }
    if (metrics.empty())
        return {calculation.midlineShift(), calculation.baseline()};
    // A digit that was an exponent before is smaller than the others.
    const auto median = metrics.begin() + std::ssize(metrics) / 2;
    std::ranges::nth_element(metrics, median, {}, &LineMetrics::unit);
    return *median;
}

}  // namespace

InkField Formatter::fontifyRange(const InkField& field, const InkRange& range,
                                 const nivu::List<nivu::Rect>& rects,
                                 const nivu::List<float>& baselines,
                                 const nivu::List<float>& midlines) {
    if (field.isEmpty() || baselines.size() != rects.size() || midlines.size() != rects.size()) {
        InkDebug(nivu::Log::InputMethods)
            << "Range not fontified coz empty field or malformed input.";
        return field;
    }
    FontifyRangeData data{range, rects, baselines, midlines};
    InkField result;
    result.setTopLevelSegment(field.topLevelSegment().beautified(0, fontifyRangeFunc, &data));
    result = transferTags(field, result, Candidate::Word);
    result.setInkLayout(field.inkLayout());
    result.setPendingStrokes(field.pendingStrokes());
    return result;
}

InkField Formatter::fontifyRangeOnOneLine(const InkField& field, const InkRange& range,
                                          const nivu::List<nivu::Rect>& rects, float baseline,
                                          float midline) {
    return fontifyRange(field, range, rects, repeated(baseline, rects.size()),
                        repeated(midline, rects.size()));
}

Segment Formatter::fontifyRangeFunc(int, const Segment& segment, void* context) {
    if (segment.selectedCandidate().type() != Candidate::Char)
        return recurseOnSelectedBranch(segment, fontifyRangeFunc, context);
    auto& data = *static_cast<FontifyRangeData*>(context);
    if (segment.isEmpty() || data.next >= data.rects.size() ||
        !data.range.contains(segment.inkRange()))
        return segment;
    const int i = data.next++;
    FontifyData character{{data.rects[i]}, data.baselines[i], data.midlines[i]};
    return fontifyFunc(0, segment, &character);
}

InkField Formatter::transferTags(const InkField& from, const InkField& to, Candidate::Type type) {
    InkField result = to;
    for (const InkTag& tag : from.tags())
        result = transferTag(tag.name(), from, result, type);
    return result;
}

InkField Formatter::transferTag(InkTag::Name name, const InkField& from, const InkField& to,
                                Candidate::Type type) {
    const nivu::List<Segment> before = from.segments(type);
    const nivu::List<Segment> now = to.segments(type);
    const InkRange tagged = from.tagRange(name);
    nivu::List<InkRange> ranges;
    for (int i = 0; i < std::min(before.size(), now.size()); ++i)
        if (tagged.intersects(before[i].inkRange()))
            ranges.append(now[i].inkRange());
    InkField result = to;
    result.setTag(InkTag(name, InkRange::unionOf(ranges)));
    return result;
}

nivu::Transform Formatter::getCalculationFitTransform(const InkField& field,
                                                      nivu::List<nivu::Rect> rects,
                                                      const nivu::Rect& frame) {
    const Segment top = field.topLevelSegment();
    auto [unit, baseline] = lineMetrics(top, rects);
    float pen = top.inkRange().boundingRect().getX();
    const nivu::Transform handwritten(unit, unit, pen, baseline);
    CalculationData data = calculationAt(handwritten, rects);
    top.beautified(0, boundCalculationFunc, &data);
    nivu::Rect bounds = data.bounds;
    if (frame.contains(bounds) || bounds.getWidth() == 0 || bounds.getHeight() == 0)
        return handwritten;

    const float indent = bounds.getX() - pen;
    const float shareAbove = (baseline - bounds.getY()) / bounds.getHeight();
    const float scale = std::min(
        {frame.getWidth() / bounds.getWidth(), frame.getHeight() / bounds.getHeight(), 1.0f});
    if (scale < 1)
        bounds = nivu::Rect(bounds.getX(), baseline - scale * shareAbove * bounds.getHeight(),
                            scale * bounds.getWidth(), scale * bounds.getHeight());
    if (bounds.getX() < frame.getX())
        pen = frame.getX() - scale * indent;
    else if (bounds.getRight() > frame.getRight())
        pen = frame.getRight() - bounds.getWidth() - scale * indent;
    if (bounds.getY() < frame.getY())
        baseline = frame.getY() + shareAbove * bounds.getHeight();
    else if (bounds.getBottom() > frame.getBottom())
        baseline = frame.getBottom() - (1 - shareAbove) * bounds.getHeight();
    return nivu::Transform(scale * unit, scale * unit, pen, baseline);
}

InkField Formatter::fontifyCalculationField(const InkField& field,
                                            const nivu::List<nivu::Rect>& rects,
                                            const nivu::Rect& frame) {
    const Segment top = field.topLevelSegment();
    if (field.isEmpty() || !isDefined(top.baseline()) || !isDefined(top.midlineShift()))
        return field;

    CalculationData data = calculationAt(getCalculationFitTransform(field, rects, frame), rects);
    InkField result = InkField::fromSegment(top.beautified(0, fontifyCalculationFunc, &data));

    // The terminals keep their tags, one by one in tree order. One without ink, the mantissa of a
    // result, was not written either.
    const nivu::List<Segment> written = field.segments(Candidate::Terminal);
    const nivu::List<Segment> typeset = result.segments(Candidate::Terminal);
    for (InkTag::Name name : {InkTag::Transient, InkTag::Active, InkTag::Error}) {
        const InkRange tagged = field.tagRange(name);
        InkRange range;
        for (int i = 0; i < std::min(written.size(), typeset.size()); ++i)
            if (written[i].isEmpty() ? name == InkTag::Transient
                                     : tagged.contains(written[i].inkRange()))
                range.append(typeset[i].inkRange());
        result = result.taggedWith(InkTag(name, range));
    }
    result = result.taggedWith(InkTag(InkTag::Frozen, result.topLevelSegment().inkRange()));
    result.setInkLayout(field.inkLayout());
    return result;
}

}  // namespace kx
