#pragma once

#include <array>
#include <cstdint>
#include <istream>
#include <vector>

#include "core/list.h"
#include "core/string.h"

namespace nivu {

/// How ink looks and how the stroke pipeline treats it: a texture, three multipliers, a style.
/// A value, usually one of the presets.
class Brush {
public:
    /// Decides how the width follows the pen's movement. Any value may come from a record.
    enum class Style : std::int32_t {
        Plain = 0,
        Calligraphic = 1,
        Qalam = 2,
        Soft = 3,  ///< no preset has it
        Pencil = 4,
        Dashed = 5,
        Eraser = 6
    };

    /// The preset that a brush was made from. Any value may come from a record.
    enum class BrushType : std::int32_t {
        FeltPen = 0,
        FountainPen = 1,
        CalligraphicQuill = 2,
        CalligraphicBrush = 3,
        Qalam = 4,
        DrawingPencil = 5,
        Eraser = 6
    };

    /// Calls itself a felt pen, but has all multipliers at 1.
    Brush();

    void configureFeltPen();
    void configureFountainPen();
    void configureCalligraphicQuill();
    void configureCalligraphicBrush();
    void configureQalam();
    void configureDrawingPencil();
    void configureEraser();
    /// The felt pen for an unknown type.
    void configure(const BrushType& type);
    /// The preset whose name the text begins with, else (also for null) the felt pen; dashed when
    /// the text has "Dash" in it.
    void configure(const char* description);
    /// What pages keep of a brush: "Qalam", "FeltPen;Dash". An eraser says "FeltPen".
    String getBrushDescription() const;

    /// Takes the base name, "dot", of which 30 bytes are kept.
    void setTextureName(const String& name);
    /// The file name of the small texture, "dotsmall.png".
    const char* getTextureName() const { return smallTextureFileName.data(); }
    void setTextureSize(int pixels) { textureSize = pixels; }
    int getTextureSize() const { return textureSize; }
    void setWidthMultiplier(float multiplier) { widthMultiplier = multiplier; }
    /// 8 times what was set.
    float getWidthMultiplier() const { return widthScale * widthMultiplier; }
    void setZoomMultiplier(float multiplier) { zoomMultiplier = multiplier; }
    float getZoomMultiplier() const { return zoomMultiplier; }
    void setSaturationMultiplier(float multiplier) { saturationMultiplier = multiplier; }
    /// 6 times what was set.
    float getSaturationMultiplier() const { return saturationScale * saturationMultiplier; }
    void setStyle(Style newStyle) { style = newStyle; }
    Style getStyle() const { return style; }
    void setBrushType(BrushType type) { brushType = type; }
    BrushType getBrushType() const { return brushType; }

    /// The record that lives on in documents and archives: what the getters give, little-endian.
    std::vector<char> getSerializedBrush() const;
    /// Reads one record. A broken one leaves the brush as it was, and the stream failed.
    void setSerializedBrush(std::istream& stream);

    /// Whether all getters agree.
    friend bool operator==(const Brush& a, const Brush& b);

private:
    using FileName = std::array<char, 40>;
    static constexpr float widthScale = 8;
    static constexpr float saturationScale = 6;

    void configurePreset(BrushType type, const char* texture, float width, float saturation,
                         Style presetStyle);

    String textureName;
    FileName textureFileName{};
    FileName smallTextureFileName{};
    std::int32_t textureSize = 64;
    float widthMultiplier = 1;
    float zoomMultiplier = 1;
    float saturationMultiplier = 1;
    Style style = Style::Plain;
    BrushType brushType = BrushType::FeltPen;
};

/// The brushes that a pen offers. At first: fountain pen, calligraphic quill, calligraphic brush,
/// qalam, drawing pencil, felt pen, dashed felt pen.
class Brushes {
public:
    Brushes();

    List<Brush> getBrushes() const { return brushes; }
    void addBrush(const Brush& brush) { brushes.append(brush); }

private:
    List<Brush> brushes;
};

}  // namespace nivu
