// How the sketch oracle rates a stroke as a mark or a scribble.

#include <algorithm>

#include "im/edit/editgeometry.h"
#include "im/edit/scribble.h"
#include "im/sketch/markscores.h"
#include "im/sketch/pathcoverage.h"
#include "im/sketch/sketchoracle.h"
#include "ink/inkdebug.h"

namespace kx {
namespace {

/// A scribble with more is judged by the points that it covers, not by its bounding box.
constexpr int mostPointsOfQuickScribble = 65;
constexpr float erasingShare = 0.4f;

/// The share of the path's points that lie in one of the boxes, which all lie in `bounds`.
float coveredShare(const nivu::Path& path, const nivu::List<nivu::Rect>& boxes,
                   const nivu::Rect& bounds) {
    PathCoverage coverage(path);
    coverage.cover(bounds, [&boxes](const nivu::Point& point) {
        return std::ranges::any_of(boxes,
                                   [&point](const nivu::Rect& box) { return box.contains(point); });
    });
    return ratio(static_cast<float>(coverage.coveredCount()),
                 static_cast<float>(path.elementCount()));
}

/// A scribble that is sparse, for all that its box overlaps, need cover less.
float coverageNeeded(float coverage, float overlap) {
    constexpr float leastOverlap = 0.05f, sparsest = 0.3f;
    if (overlap <= leastOverlap)
        return erasingShare;
    return erasingShare * std::max(coverage / overlap, sparsest);
}

}  // namespace

void SketchOracle::updateRatingsWithRelativeFeatures() {
    InkDebug(ratingsLog) << "updateRatingsWithRelativeFeatures";
    const MarkScene scene(*context, settings->parameters());
    computeApplyRelativeJunctionScore(scene);
    computeApplyRelativeAngleScore(scene);
    computeApplyRelativeLengthScore(scene);
    computeApplyRelativeParallelScore(scene);

    const bool isQuick = scene.stroke.elementCount() <= mostPointsOfQuickScribble;
    // From turn to turn, they hold what it sweeps over, however many points it is told in.
    const nivu::List<nivu::Rect> boxes = PathCoverage::boundingBoxes(fastPolyline(scene.stroke));
    for (const auto& [dry, path] : scene.impacted) {
        traceRating(*dry, "boundingBoxes.count() = ", boxes.size());
        if (isQuick || dry->segment.inkRange().isEmpty()) {
            dry->scratchOutRating = rate(dry->CV, erasingShare, 0.05f);
        } else {
            const float coverage = coveredShare(path, boxes, scene.strokeBox);
            dry->scratchOutRating = rate(coverage, coverageNeeded(coverage, dry->CV), 0.005f);
            traceRating(*dry, "coverage = ", coverage);
        }
        traceRating(*dry, "ScratchOut = ", dry->scratchOutRating);
    }
}

void SketchOracle::updateRatingsWithNumberOfIntersections(int) {
    constexpr double coveringOverlap = 0.9;
    constexpr int crossingsOfArc = 5;
    for (EditFeatures* dry : context->getImpactedFeaturesList()) {
        const Candidate::Type type = dry->segment.selectedCandidate().type();
        const bool isMissed = (type == Candidate::Line && dry->NI == 0) ||
                              (type == Candidate::Arc && dry->NI < crossingsOfArc);
        if (isMissed && double{dry->CV} <= coveringOverlap)
            dry->scratchOutRating = 0;
    }
}

void SketchOracle::updateRatingsWithAbsoluteFeatures() {
    InkDebug(ratingsLog) << "updateRatingsWithAbsoluteFeatures";
    const EditFeatures& wet = *context->wetFeatures;
    const float scribble = finiteScore(scribbleRating(wet));
    // What is as small as a dot and erases nothing is a dot, and no scribble that has missed.
    const nivu::Rect box = inkBox(wet.segment);
    const bool isDot = std::max(box.getWidth(), box.getHeight()) <
                       0.5f * settings->parameters().value(geometry::GeometryKeys::MinStrokeSize);
    const float missedScribble = isDot ? 0 : finiteScore(missedScribbleRating(wet));
    for (EditFeatures* dry : context->getImpactedFeaturesList()) {
        dry->additionalRating = missedScribble;
        dry->scratchOutRating *= scribble;
        traceRating(*dry, "ScratchOut = ", dry->scratchOutRating);
        if (!isLineOrArc(dry->segment))
            continue;
        dry->parallelRating = finiteScore(dry->parallelRating * wet.arrowScore);
        dry->lengthRating = finiteScore(dry->lengthRating * wet.lengthScore);
        dry->perpendicularRating = finiteScore(dry->perpendicularRating * wet.perpendicularScore);
        dry->angleRating = finiteScore(dry->angleRating * wet.angleScore);
        traceRating(*dry, "Junction = ", dry->junctionRating);
        traceRating(*dry, "Parallel = ", dry->parallelRating);
        traceRating(*dry, "Perpendicular = ", dry->perpendicularRating);
        traceRating(*dry, "Length = ", dry->lengthRating);
        traceRating(*dry, "Angle = ", dry->angleRating);
    }
}

}  // namespace kx
