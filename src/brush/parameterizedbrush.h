#pragma once

#include <cstdint>
#include <istream>
#include <vector>

#include "brush/brush.h"
#include "core/color.h"

namespace nivu {

/// A brush with what the writer chooses for each stroke: colour, width and smoothing. A value.
class ParameterizedBrush {
public:
    /// Any other value smooths as little as `None`.
    enum class Smoothing : std::int32_t { None = 0, Quad = 1, CatmullRom = 2, Full = 3 };

    /// Purple, 10 wide, with quadratic smoothing.
    ParameterizedBrush() = default;
    explicit ParameterizedBrush(const Brush& brush) : preset(brush) {}

    void setBrushColor(const Color& color) { inkColor = color; }
    Color color() const { return inkColor; }
    void setSmoothingType(Smoothing smoothing) { smoothingType = smoothing; }
    Smoothing smoothing() const { return smoothingType; }
    void setWidth(float width) { strokeWidth = width; }
    float width() const { return strokeWidth; }
    void setBrush(const Brush& brush) { preset = brush; }
    Brush brush() const { return preset; }
    /// As `Brush::configure`. The second argument is not used: the width stays.
    void configureBrush(const char* description, float) { preset.configure(description); }
    void configureBrush(Brush::BrushType type, float) { preset.configure(type); }

    /// "Quad", "Full", and "None" for all others, Catmull-Rom too.
    static const char* c_strSmoothing(const Smoothing& smoothing);
    /// The name under which pages keep this brush's pen style. Its numbers run together, so two
    /// brushes can share one.
    String getHash() const;

    /// Colour, width and smoothing, then the brush's own record.
    std::vector<char> getSerializedParameterizedBrush() const;
    /// Reads one record. A broken one leaves the brush as it was, and the stream failed.
    void setSerializedParametrizedBrush(std::istream& stream);

    friend bool operator==(const ParameterizedBrush&, const ParameterizedBrush&) = default;

private:
    Color inkColor = Color::Purple;
    Smoothing smoothingType = Smoothing::Quad;
    float strokeWidth = 10;
    Brush preset;
};

}  // namespace nivu
