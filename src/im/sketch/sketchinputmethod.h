#pragma once

#include "im/inputmethod.h"
#include "im/sketch/sketchconfig.h"
#include "sketch/parameters/geometryparameters.h"

namespace kx {

class SketchPrivate;

/// Geometric sketching: strokes become dots, lines and arcs, and marks drawn on them constraints.
///
///   1. Configure it with shape knowledge, and hand in strokes. They are recognised at once, and
///      frozen one freeze time-out later.
///   2. When an update brings a wholly frozen field that holds strokes, beautify that with
///      `Formatter::fontifyShapesField` inside `editField`. The input method does not.
///   3. On beautified figures a loop joins, a small corner makes a right angle, ticks make lengths
///      or radii equal, chevrons make parallels, arcs make angles equal, and a scribble erases.
class SketchInputMethod : public InputMethod {
public:
    /// The name stands in log lines.
    explicit SketchInputMethod(const nivu::String& name = nivu::String());
    SketchInputMethod(const SketchInputMethod&) = default;
    ~SketchInputMethod() override;

    /// Any other kind of configuration gives the defaults of sketching. Both empty the field.
    using InputMethod::setConfig;
    void setConfig(const SketchConfig& config);

    /// On any thread, also in a callback; the worker is not waited for. They hold from the next
    /// stroke on. Those that a configuration has too hold until the next configuration.
    void setGeometryParameters(geometry::GeometryParameters params);
    geometry::GeometryParameters geometryParameters() const;
    /// Also configures anew, as before but with these parameters, and waits until it is idle.
    void setGeometryParametersAndConfig(geometry::GeometryParameters params);

    /// Like `waitIdle`, but all strokes so far are judged and frozen now, as if their time had
    /// passed; they stay frozen when they are put back later.
    void settle();

private:
    SketchPrivate* sketch() const;
};

}  // namespace kx
