#pragma once

#include "brush/parameterizedbrush.h"
#include "core/color.h"
#include "core/flags.h"
#include "core/list.h"
#include "core/map.h"
#include "ink/constraintdata.h"
#include "sketch/parameters/geometrykeys.h"

namespace geometry {

/// Told on the setter's thread of every setting that is made, also of one that changes nothing.
class GeometryParametersListener {
public:
    virtual void detectionParametersModified() = 0;
    /// For what is displayed, and for all floats, booleans and brushes.
    virtual void displayParametersModified() = 0;

protected:
    ~GeometryParametersListener() = default;
};

/// The settings of geometric sketching: which constraints are detected and displayed, and the
/// sizes, brushes and colours of their marks. Explicit constraints are those that the user asks
/// for, implicit ones those found in the drawing.
///
/// A value: a copy keeps its settings, and has the same listener.
class GeometryParameters {
public:
    using ConstraintNames = nivu::Flags<GeometryKeys::ConstraintName>;
    using FloatParameter = GeometryKeys::FloatParameter;
    using BooleanParameter = GeometryKeys::BooleanParameter;
    using BrushParameter = GeometryKeys::BrushParameter;

    /// Both ends belong to it.
    struct FloatParameterRange {
        float min = 0;
        float max = 0;
    };

    static constexpr nivu::Color GeoBlue{21, 164, 252, 255};
    static constexpr nivu::Color GeoGrey{190, 190, 190, 255};
    static constexpr nivu::Color ConstraintsGreen{213, 195, 3, 255};
    static constexpr nivu::Color ConstraintsPurple{234, 0, 223, 255};
    static constexpr nivu::Color ConstraintsOrange{249, 112, 0, 255};
    static constexpr nivu::Color ConstraintsRed{206, 5, 5, 255};
    static constexpr nivu::Color ConstraintsDarkGreen{60, 213, 175, 255};
    static constexpr nivu::Color ConstraintsBrown{89, 38, 13, 255};
    static constexpr nivu::Color ConstraintsPink{249, 172, 247, 255};
    static constexpr nivu::Color ConstraintsDarkBlue{32, 92, 145, 255};
    static constexpr nivu::Color ConstraintsYellow{255, 230, 3, 255};

    GeometryParameters();

    /// Not owned; may be null. It is told at once that the detection was modified.
    void setListener(GeometryParametersListener* listener);

    // Horizontals, verticals and angle attractions are never explicit, values never implicit.
    void enableExplicitDetection(ConstraintNames names);
    void disableExplicitDetection(ConstraintNames names);
    void enableImplicitDetection(ConstraintNames names);
    void disableImplicitDetection(ConstraintNames names);
    void enableExplicitDisplay(ConstraintNames names);
    void disableExplicitDisplay(ConstraintNames names);
    void enableImplicitDisplay(ConstraintNames names);
    void disableImplicitDisplay(ConstraintNames names);
    ConstraintNames explicitDetected() const { return explicitDetection; }
    ConstraintNames implicitDetected() const { return implicitDetection; }
    ConstraintNames explicitDisplayed() const { return explicitDisplay; }
    ConstraintNames implicitDisplayed() const { return implicitDisplay; }
    /// `value` is the constraint's: an angle value of a quarter turn counts as a perpendicularity.
    bool isDisplayEnabled(kx::ConstraintData::TangibleType type, bool isExplicit,
                          float value) const;

    void setValue(BooleanParameter key, bool value);
    bool value(BooleanParameter key) const;
    /// False, and nobody is told, for a value outside the key's range.
    bool setValue(FloatParameter key, float value);
    float value(FloatParameter key) const;
    void valueRange(FloatParameter key, float& min, float& max) const;
    void setValue(BrushParameter key, const nivu::ParameterizedBrush& brush);
    nivu::ParameterizedBrush value(BrushParameter key) const;

    /// The colours that marks are given in turn. An empty list is ignored; nobody is told.
    void setConstraintColorList(const nivu::List<nivu::Color>& colors);
    nivu::List<nivu::Color> constraintColorList() const { return constraintColors; }

private:
    void detectionModified() const;
    void displayModified() const;

    GeometryParametersListener* listener = nullptr;
    ConstraintNames explicitDetection;
    ConstraintNames implicitDetection;
    ConstraintNames explicitDisplay;
    ConstraintNames implicitDisplay;
    bool showAllAppliedConstraints = false;
    bool dotRecognition = true;
    nivu::Map<FloatParameter, float> floats;
    nivu::Map<BrushParameter, nivu::ParameterizedBrush> brushes;
    nivu::List<nivu::Color> constraintColors;
};

}  // namespace geometry
