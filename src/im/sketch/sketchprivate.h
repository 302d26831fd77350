#pragma once

#include "im/inputmethodprivate.h"
#include "im/sketch/sketchconfig.h"
#include "im/sketch/sketchsettings.h"

namespace kx {

/// The driver of geometric sketching: its parts, its parameters, and what each gesture does to a
/// drawing. The gestures of writing leave a drawing as it is.
class SketchPrivate : public InputMethodPrivate {
public:
    SketchPrivate(const nivu::String& name, InputMethod* inputMethod);
    ~SketchPrivate() override;

    /// With the defaults of sketching.
    void setConfig(const InputMethodConfig& newConfig) override;
    void setSketchConfig(const SketchConfig& newConfig);
    void setGeometryParameters(geometry::GeometryParameters params);
    geometry::GeometryParameters geometryParameters() const;
    void settle();

    // Each beautifies the whole drawing, also what was only recognised so far, and keeps the
    // strokes that wait.

    /// A primitive goes when any of its ink is in the range, a constraint when any of its marks is.
    InkField defaultEraseGesture(const InkField& field, const InkRange& range, bool) override;
    InkField defaultJunctionGesture(const InkField& field, const InkRange& range) override;
    InkField defaultPerpendicularGesture(const InkField& field, const InkRange& range) override;
    InkField defaultAngleGesture(const InkField& field, const InkRange& range) override;
    InkField defaultParallelGesture(const InkField& field, const InkRange& range) override;
    InkField defaultLengthEqualityGesture(const InkField& field, const InkRange& range) override;

    bool validate(const InkField&) override { return true; }

private:
    /// With what the strokes of the last gesture ask of the ink in the range.
    InkField constrained(const InkField& field, ConstraintData::TangibleType type,
                         const InkRange& range) const;

    SketchConfig sketchConfig;  ///< the recogniser's; replaced only while there is none
    SketchSettings settings;
};

std::ostream& operator<<(std::ostream& stream, const SketchPrivate& driver);

}  // namespace kx
