/*
 * Gathers what the scoring of a new mark needs, and shares the arithmetic for it. The MarkScene
 * constructor takes the new stroke from the context's wet features, sorts the drawing's dots,
 * lines and arcs by shape, and notes the first path of each impacted feature. Later, assign writes
 * a rating to the features whose first path is among those it is given. The free functions judge
 * nearness, size and kind.
 */
#include "im/sketch/markscores.h"

#include <algorithm>

#include "im/edit/editgeometry.h"

namespace kx {
namespace {

MarkScene::Primitive primitiveOf(const Segment& segment) {
    const InkRange ink = segment.inkRange();
    return {ink.extractPaths(),
            std::dynamic_pointer_cast<ArcData>(segment.selectedCandidate().typeParams()),
            ink.is(InkItem::Stroke)};
}

}  // namespace

// The box is computed from the stroke member, so stroke must stay declared before strokeBox in the
// class.
MarkScene::MarkScene(const EditContext& context, geometry::GeometryParameters params)
    : wet(*context.wetFeatures),
      params(std::move(params)),
      isOneStroke(wet.segment.inkRange().extractPaths().size() == 1),
      stroke(firstPath(wet.segment)),
      strokeBox(stroke.boundingRect()) {
    for (const Segment& segment : context.field.topLevelSegment().segmentsOfType(
             Candidate::Dot, Candidate::Line, Candidate::Arc)) {
        const Primitive& primitive = primitives.emplace_back(primitiveOf(segment));
        if (primitive.isRaw)
            continue;
        const bool isClosed = primitive.arc && primitive.arc->isClosed();
        const bool isCircle = primitive.arc && primitive.arc->isCircle();
        // A closed ellipse and an open arc of a circle go into neither list; without arc data a
        // primitive counts as open.
        if (isClosed && isCircle)
            circlePaths.extend(primitive.paths);
        else if (!isClosed && !isCircle)
            openPaths.extend(primitive.paths);
    }
    for (EditFeatures* features : context.getImpactedFeaturesList())
        impacted.push_back({features, firstPath(features->segment)});
}

void MarkScene::assign(float EditFeatures::*rating, const char* label, float value,
                       const nivu::List<nivu::Path>& chosen) const {
    const bool takesDots = rating == &EditFeatures::junctionRating;
    for (const auto& [features, path] : impacted) {
        const Segment& dry = features->segment;
        const bool isMarkable =
            isLineOrArc(dry) || (takesDots && dry.selectedCandidate().type() == Candidate::Dot);
        if (!isMarkable || path.isEmpty() || std::ranges::find(chosen, path) == chosen.end())
            continue;
        features->*rating = finiteScore(value);
        traceRating(*features, label, features->*rating);
    }
}

float MarkScene::markSize() const {
    const nivu::Rect box = inkBox(wet.segment);
    return (box.getWidth() + box.getHeight()) / 2;
}

bool isHeadAt(const nivu::Path& stroke, const nivu::Point& end) {
    constexpr float clearShare = 0.175f;  // of its length
    // A stroke 100 long has a clearance of 17.5. Its stored points are measured, not the pieces
    // between them.
    const float clearance = clearShare * stroke.length();
    return std::ranges::any_of(stroke.points(), [&](const nivu::Point& point) {
        return pointDistance(point, end) < clearance;
    });
}

float sizeAttenuation(float size, float reference) {
    // With a reference of 10, a size of 10 gives 1, but 15 gives about 0.33 and 20 gives 0.25.
    const float relativeSize = size / reference;
    return relativeSize <= 1 ? 1 : 0.5f / relativeSize;
}

bool isLineOrArc(const Segment& segment) {
    const Candidate::Type type = segment.selectedCandidate().type();
    return type == Candidate::Line || type == Candidate::Arc;
}

}  // namespace kx
