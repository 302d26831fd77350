/*
 * Stores the settings of geometric sketching: which constraints are detected and displayed, each
 * for explicit and implicit ones, together with sizes, switches, brushes and colours. The
 * constructor derives the display sets from the detection sets. Changes to the sets, sizes,
 * switches and brushes are reported to an optional listener, which learns only whether detection
 * or display was touched and has to read the values back.
 */
#include "sketch/parameters/geometryparameters.h"

#include <cmath>
#include <iterator>
#include <limits>

#include "core/portable.h"

namespace geometry {

using Keys = GeometryKeys;
using ConstraintNames = GeometryParameters::ConstraintNames;

namespace {

// Covers more bits than there are names, so a name added up to bit 27 starts out enabled.
constexpr ConstraintNames allNames = 0x0FFFFFFF;
// Masks of names that the enabling methods strip again, for detection and display alike.
constexpr ConstraintNames neverExplicit = Keys::Horizontal | Keys::Vertical | Keys::AngleAttraction;
constexpr ConstraintNames neverImplicit = Keys::LengthValue | Keys::AngleValue;
// Only hidden by default: unlike the two masks above, these can be enabled for display later.
constexpr ConstraintNames plainJunctions = Keys::PointJunction | Keys::Connection;

constexpr float unlimited = std::numeric_limits<float>::max();

struct FloatSetting {
    float initial;
    GeometryParameters::FloatParameterRange range;
};

/// In the order of the keys.
constexpr FloatSetting floatSettings[] = {
    {200, {100, 500}},           // SingleTapMaxDuration
    {7, {0.01f, unlimited}},     // DotWidth
    {42, {0.01f, unlimited}},    // AngleMarkRadius
    {8, {0.01f, unlimited}},     // AngleMarkSpacing
    {12, {0.0011f, unlimited}},  // LengthMarkSize
    {45, {0, 90}},               // LengthMarkAngle
    {16, {0.01f, unlimited}},    // PerpendicularMarkSize
    {15, {0.01f, unlimited}},    // ParallelMarkSize
    {14, {0.01f, unlimited}},    // JunctionMarkRadius
    {28, {0, unlimited}},        // MinStrokeSize
    {1.5f, {0, unlimited}},      // EllipseRatio
    {18, {0.01f, 90}},           // Spare11
    {132, {0.01f, unlimited}},   // Spare12
    {1024, {0.01f, unlimited}},  // DrawingWidth
    {768, {0.01f, unlimited}},   // DrawingHeight
};
// Catches a missing or surplus row, but not two rows in the wrong order. A key added after
// DrawingHeight has to replace it here and in isKnown.
static_assert(std::size(floatSettings) == Keys::DrawingHeight + 1);

bool isKnown(Keys::FloatParameter key) {
    return key >= 0 && key <= Keys::DrawingHeight;
}

// An unknown key gets the widest range instead of a failure, so setValue stores any finite,
// non-negative number under it.
GeometryParameters::FloatParameterRange rangeOf(Keys::FloatParameter key) {
    return isKnown(key) ? floatSettings[key].range
                        : GeometryParameters::FloatParameterRange{0, unlimited};
}

void assertThat(bool holds, int line) {
    if (!holds)
        nivu::reportAssertion("jni/../../../src/component/geometry/GeometryParameters", line);
}

template <class Key, class Value>
void put(nivu::Map<Key, Value>& map, Key key, const Value& value) {
    // Removed first, so the insertion does not meet an older entry under the key.
    map.remove(key);
    map.insert(key, value);
}

nivu::ParameterizedBrush markBrush(const nivu::Color& color) {
    constexpr float markWidth = 3;
    // Looked up on the first call and shared by the later ones; width, smoothing and colour are
    // set on each new brush.
    static const nivu::Brush preset = nivu::Brushes().getBrushes().first();
    nivu::ParameterizedBrush brush(preset);
    brush.setSmoothingType(nivu::ParameterizedBrush::Smoothing::None);
    brush.setWidth(markWidth);
    brush.setBrushColor(color);
    return brush;
}

}  // namespace

// Each display set is computed from a set before it, so the members have to be declared in this
// order. By default the implicit display thus lacks all of Horizontal, Vertical, AngleAttraction,
// the three junctions and connections, LengthValue and AngleValue, while Parallelism,
// Perpendicularity and the equalities remain.
GeometryParameters::GeometryParameters()
    : explicitDetection(allNames & ~neverExplicit),
      implicitDetection(allNames & ~(neverImplicit | Keys::AngleAttraction)),
      explicitDisplay(explicitDetection & ~(plainJunctions | Keys::LengthValue)),
      implicitDisplay(explicitDisplay & ~(neverImplicit | Keys::CenterJunction)),
      constraintColors{ConstraintsGreen,     ConstraintsPink,     ConstraintsBrown,
                       ConstraintsDarkGreen, ConstraintsPurple,   ConstraintsOrange,
                       ConstraintsYellow,    ConstraintsDarkBlue, ConstraintsRed} {
    // The number of entries so far serves as the key: row 0 goes to key 0, row 1 to key 1. The map
    // must therefore be empty at the start.
    for (const FloatSetting& setting : floatSettings)
        floats.insert(static_cast<FloatParameter>(floats.size()), setting.initial);
    brushes.insert(Keys::DefaultBrush, markBrush(nivu::Color::Purple));
    brushes.insert(Keys::PerpendicularBrush, markBrush(nivu::Color::Black));
    for (const BrushParameter key :
         {Keys::ConstraintBrush, Keys::AngleBrush, Keys::LengthBrush, Keys::ParallelBrush})
        brushes.insert(key, markBrush(GeoBlue));
}

// A new listener is told at once that detection changed, so it can read the current sets. Null
// detaches the old one.
void GeometryParameters::setListener(GeometryParametersListener* newListener) {
    listener = newListener;
    detectionModified();
}

void GeometryParameters::enableExplicitDetection(ConstraintNames names) {
    // Added first and stripped after, so a forbidden name in the argument has no effect. The
    // listener is told even if the set stays the same.
    explicitDetection.add(names).remove(neverExplicit);
    detectionModified();
}

void GeometryParameters::disableExplicitDetection(ConstraintNames names) {
    explicitDetection.remove(names);
    detectionModified();
}

void GeometryParameters::enableImplicitDetection(ConstraintNames names) {
    // AngleAttraction is off by default but not in the mask, so it can be switched on here.
    implicitDetection.add(names).remove(neverImplicit);
    detectionModified();
}

void GeometryParameters::disableImplicitDetection(ConstraintNames names) {
    implicitDetection.remove(names);
    detectionModified();
}

void GeometryParameters::enableExplicitDisplay(ConstraintNames names) {
    explicitDisplay.add(names).remove(neverExplicit);
    displayModified();
}

void GeometryParameters::disableExplicitDisplay(ConstraintNames names) {
    explicitDisplay.remove(names);
    displayModified();
}

void GeometryParameters::enableImplicitDisplay(ConstraintNames names) {
    implicitDisplay.add(names).remove(neverImplicit);
    displayModified();
}

void GeometryParameters::disableImplicitDisplay(ConstraintNames names) {
    implicitDisplay.remove(names);
    displayModified();
}

bool GeometryParameters::isDisplayEnabled(kx::ConstraintData::TangibleType type, bool isExplicit,
                                          float value) const {
    constexpr float rightAngleTolerance = 0.01f;
    // Types beyond AngleValue are not displayed, whatever the sets say; the check also keeps the
    // shift below in range.
    if (type < 0 || type > kx::ConstraintData::AngleValue)
        return false;
    // A right angle is judged as a perpendicularity: 1.575 is within 0.01 of half PI, 1.6 is not.
    // This lets an implicit right angle show although implicit angle values cannot be enabled.
    if (type == kx::ConstraintData::AngleValue &&
        std::abs(value - nivu::geom::halfPI) < rightAngleTolerance)
        type = kx::ConstraintData::Perpendicularity;
    return (isExplicit ? explicitDisplay : implicitDisplay).has(1 << type);
}

void GeometryParameters::setValue(BooleanParameter key, bool value) {
    if (key == Keys::ShowAllAppliedConstraints)
        showAllAppliedConstraints = value;
    else if (key == Keys::DotRecognition)
        dotRecognition = value;
    displayModified();
}

bool GeometryParameters::value(BooleanParameter key) const {
    return key == Keys::ShowAllAppliedConstraints ? showAllAppliedConstraints
                                                  : key == Keys::DotRecognition && dotRecognition;
}

bool GeometryParameters::setValue(FloatParameter key, float value) {
    const FloatParameterRange range = rangeOf(key);
    // Written as a negation so that NaN, for which both comparisons fail, is refused too. The
    // limits themselves are allowed: 100 passes for SingleTapMaxDuration, 99 does not. A refusal
    // keeps the old value and does not tell the listener.
    if (!(range.min <= value && value <= range.max))
        return false;
    put(floats, key, value);
    displayModified();
    return true;
}

float GeometryParameters::value(FloatParameter key) const {
    assertThat(floats.contains(key), 287);
    return floats.value(key);
}

void GeometryParameters::valueRange(FloatParameter key, float& min, float& max) const {
    assertThat(isKnown(key), 304);
    min = rangeOf(key).min;
    max = rangeOf(key).max;
}

void GeometryParameters::setValue(BrushParameter key, const nivu::ParameterizedBrush& brush) {
    put(brushes, key, brush);
    displayModified();
}

nivu::ParameterizedBrush GeometryParameters::value(BrushParameter key) const {
    assertThat(brushes.contains(key), 293);
    return brushes.value(key);
}

void GeometryParameters::setConstraintColorList(const nivu::List<nivu::Color>& colors) {
    // An empty list is ignored, so there is a colour left to use. This setter does not notify the
    // listener.
    if (!colors.isEmpty())
        constraintColors = colors;
}

void GeometryParameters::detectionModified() const {
    if (listener)
        listener->detectionParametersModified();
}

void GeometryParameters::displayModified() const {
    if (listener)
        listener->displayParametersModified();
}

}  // namespace geometry
