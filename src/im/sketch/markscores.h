#pragma once

// How well a new stroke lies to be each of the marks. What it looks like is weighed elsewhere.

#include <cmath>
#include <vector>

#include "im/edit/editcontext.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"
#include "ink/shapedata.h"
#include "sketch/items/planegeometry.h"
#include "sketch/parameters/geometryparameters.h"

namespace kx {

/// The new stroke and the drawing of one decision, with every path extracted once.
struct MarkScene {
    struct Primitive {
        nivu::List<nivu::Path> paths;
        nivu::SharedPtr<ArcData> arc;  ///< null for dots and lines
        bool isRaw;                    ///< recognised, but not yet beautified

        /// Empty without any.
        nivu::Path firstPath() const { return paths.isEmpty() ? nivu::Path() : paths.first(); }
    };
    struct Impacted {
        EditFeatures* features;
        nivu::Path firstPath;
    };

    /// The context has its wet features, and outlives the scene.
    MarkScene(const EditContext& context, geometry::GeometryParameters params);

    /// Gives the rating to each impacted line or arc whose first path equals one of the chosen; a
    /// junction rating to dots too. One that is not finite counts as 0.
    void assign(float EditFeatures::*rating, const char* label, float value,
                const nivu::List<nivu::Path>& chosen) const;
    /// The mean of the width and the height of the new ink.
    float markSize() const;

    const EditFeatures& wet;
    const geometry::GeometryParameters params;
    bool isOneStroke;   ///< only then can the new ink be a mark
    nivu::Path stroke;  ///< the first; empty without any
    nivu::Rect strokeBox;
    std::vector<Primitive> primitives;
    /// Of the beautified dots, lines and open arcs of ellipses.
    nivu::List<nivu::Path> openPaths;
    /// Of the beautified whole circles.
    nivu::List<nivu::Path> circlePaths;
    std::vector<Impacted> impacted;
};

/// A loop round the place where primitives meet, or should.
void computeApplyRelativeJunctionScore(const MarkScene& scene);
/// A short stroke from one arm of an angle to the other: both as an angle mark and a right angle.
void computeApplyRelativeAngleScore(const MarkScene& scene);
/// A tick across one primitive.
void computeApplyRelativeLengthScore(const MarkScene& scene);
/// A chevron on the middle of one straight line, pointing along it.
void computeApplyRelativeParallelScore(const MarkScene& scene);

// What the scores share.

inline float finiteScore(float score) {
    return std::isfinite(score) ? score : 0;
}
/// Whether the stroke passes so close to the end of a line that it belongs there, as the head of an
/// arrow does.
bool isHeadAt(const nivu::Path& stroke, const nivu::Point& end);
/// 1 up to the reference; a half just beyond it, and less from there on.
float sizeAttenuation(float size, float reference);
bool isLineOrArc(const Segment& segment);

inline constexpr nivu::Log::Type ratingsLog = nivu::Log::Pens;

template <class Value>
void traceRating(const EditFeatures& dry, const char* label, Value value) {
    InkDebug(ratingsLog) << dry.segment << label << value;
}

}  // namespace kx
