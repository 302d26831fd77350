/*
 * Passes calls on to the SketchPrivate that the constructor creates. Without one, the plain
 * setters and settle do nothing, and the getter returns default parameters.
 */
#include "im/sketch/sketchinputmethod.h"

#include "im/sketch/sketchprivate.h"

namespace kx {

using geometry::GeometryKeys;
using geometry::GeometryParameters;

SketchInputMethod::SketchInputMethod(const nivu::String& name) {
    d = std::make_shared<SketchPrivate>(name, this);
}

SketchInputMethod::~SketchInputMethod() {
    releaseDriver();
}

void SketchInputMethod::setConfig(const SketchConfig& config) {
    if (d)
        sketch()->setSketchConfig(config);
}

void SketchInputMethod::setGeometryParameters(GeometryParameters params) {
    if (d)
        sketch()->setGeometryParameters(std::move(params));
}

GeometryParameters SketchInputMethod::geometryParameters() const {
    return d ? sketch()->geometryParameters() : GeometryParameters();
}

void SketchInputMethod::setGeometryParametersAndConfig(GeometryParameters params) {
    SketchConfig newConfig(config());
    // These reads must come before params is moved from below. They give the new configuration the
    // same three values as the parameters, so that configuring does not bring back older ones.
    newConfig.ellipseRatio = params.value(GeometryKeys::EllipseRatio);
    newConfig.minStrokeSize = params.value(GeometryKeys::MinStrokeSize);
    newConfig.dotRecognition = params.value(GeometryKeys::DotRecognition);
    setGeometryParameters(std::move(params));
    setConfig(newConfig);
    waitIdle();
}

void SketchInputMethod::settle() {
    if (d)
        sketch()->settle();
}

SketchPrivate* SketchInputMethod::sketch() const {
    // The cast holds because the constructor puts a SketchPrivate into d; callers test d for null
    // first.
    return static_cast<SketchPrivate*>(d.get());
}

}  // namespace kx
