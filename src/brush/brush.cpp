#include "brush/brush.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "brush/recordfields.h"

namespace nivu {

namespace {

constexpr std::string_view textureEnding = ".png";
constexpr std::string_view smallTextureEnding = "small.png";
constexpr std::size_t maxTextureNameBytes = 30;
constexpr int presetTextureSize = 64;

/// Every other type goes by the name of the felt pen.
constexpr struct {
    Brush::BrushType type;
    std::string_view name;
} namedPresets[] = {{Brush::BrushType::FountainPen, "FountainPen"},
                    {Brush::BrushType::CalligraphicQuill, "CalligraphicQuill"},
                    {Brush::BrushType::CalligraphicBrush, "CalligraphicBrush"},
                    {Brush::BrushType::Qalam, "Qalam"},
                    {Brush::BrushType::DrawingPencil, "DrawingPencil"}};

std::string cutBetweenCharacters(std::string text, std::size_t maxBytes) {
    if (text.size() <= maxBytes)
        return text;
    const auto continuesCharacter = [](char byte) { return (byte & 0xC0) == 0x80; };
    while (maxBytes > 0 && continuesCharacter(text[maxBytes]))
        --maxBytes;
    text.resize(maxBytes);
    return text;
}

/// The base name in a record's name field. Of a long field only the start is held in memory.
std::string readTextureName(std::istream& stream) {
    constexpr std::int32_t maxHeldBytes = 64;
    const auto length = brushrecord::read<std::int32_t>(stream);
    if (!stream || length < 0) {
        stream.setstate(std::ios::failbit);
        return {};
    }
    char held[maxHeldBytes + 1] = {};
    stream.read(held, std::min(length, maxHeldBytes));
    if (const std::int32_t rest = length - maxHeldBytes;
        rest > 0 && stream.ignore(rest).gcount() != rest)
        stream.setstate(std::ios::failbit);

    std::string name = held;
    if (name.ends_with(smallTextureEnding))
        name.resize(name.size() - smallTextureEnding.size());
    return name;
}

}  // namespace

Brush::Brush() {
    setTextureName("dot");
}

void Brush::configureFeltPen() {
    configurePreset(BrushType::FeltPen, "dot", 0.9f, 0.7f, Style::Plain);
}

void Brush::configureFountainPen() {
    configurePreset(BrushType::FountainPen, "quill", 0.9f, 0.9f, Style::Plain);
}

void Brush::configureCalligraphicQuill() {
    configurePreset(BrushType::CalligraphicQuill, "qalam", 1.0f, 1.3f, Style::Calligraphic);
}

void Brush::configureCalligraphicBrush() {
    configurePreset(BrushType::CalligraphicBrush, "brush", 0.8f, 1.3f, Style::Calligraphic);
}

void Brush::configureQalam() {
    configurePreset(BrushType::Qalam, "qalam", 1.0f, 1.3f, Style::Qalam);
}

void Brush::configureDrawingPencil() {
    configurePreset(BrushType::DrawingPencil, "dot", 0.5f, 1.4f, Style::Pencil);
}

void Brush::configureEraser() {
    configurePreset(BrushType::Eraser, "dot", 0.9f, 1.4f, Style::Eraser);
}

void Brush::configure(const BrushType& type) {
    switch (type) {
        case BrushType::FountainPen:
            return configureFountainPen();
        case BrushType::CalligraphicQuill:
            return configureCalligraphicQuill();
        case BrushType::CalligraphicBrush:
            return configureCalligraphicBrush();
        case BrushType::Qalam:
            return configureQalam();
        case BrushType::DrawingPencil:
            return configureDrawingPencil();
        case BrushType::Eraser:
            return configureEraser();
        default:
            return configureFeltPen();
    }
}

void Brush::configure(const char* description) {
    const std::string_view text = description ? description : "";
    BrushType type = BrushType::FeltPen;
    for (const auto& preset : namedPresets)
        if (text.starts_with(preset.name))
            type = preset.type;
    // The text may be this brush's own texture name, which the preset overwrites.
    const bool dashed = text.find("Dash") != std::string_view::npos;
    configure(type);
    if (dashed)
        setStyle(Style::Dashed);
}

String Brush::getBrushDescription() const {
    std::string description = "FeltPen";
    for (const auto& preset : namedPresets)
        if (preset.type == brushType)
            description = preset.name;
    if (style == Style::Dashed)
        description += ";Dash";
    return description;
}

void Brush::setTextureName(const String& name) {
    static_assert(maxTextureNameBytes + smallTextureEnding.size() < std::tuple_size_v<FileName>);
    textureName = cutBetweenCharacters(name.c_str(), maxTextureNameBytes);
    const auto fileName = [this](std::string_view ending) {
        FileName bytes{};
        const std::string& base = textureName.string();
        std::copy(ending.begin(), ending.end(), std::copy(base.begin(), base.end(), bytes.begin()));
        return bytes;
    };
    textureFileName = fileName(textureEnding);
    smallTextureFileName = fileName(smallTextureEnding);
}

std::vector<char> Brush::getSerializedBrush() const {
    const std::string_view name = getTextureName();
    std::vector<char> record;
    brushrecord::append(record, static_cast<std::int32_t>(name.size()));
    record.insert(record.end(), name.begin(), name.end());
    brushrecord::append(record, textureSize);
    brushrecord::append(record, getWidthMultiplier());
    brushrecord::append(record, getZoomMultiplier());
    brushrecord::append(record, getSaturationMultiplier());
    brushrecord::append(record, style);
    brushrecord::append(record, brushType);
    return record;
}

void Brush::setSerializedBrush(std::istream& stream) {
    Brush brush;
    brush.setTextureName(readTextureName(stream));
    brush.setTextureSize(brushrecord::read<std::int32_t>(stream));
    brush.setWidthMultiplier(brushrecord::read<float>(stream) / widthScale);
    brush.setZoomMultiplier(brushrecord::read<float>(stream));
    brush.setSaturationMultiplier(brushrecord::read<float>(stream) / saturationScale);
    brush.setStyle(brushrecord::read<Style>(stream));
    brush.setBrushType(brushrecord::read<BrushType>(stream));
    if (stream)
        *this = brush;
}

bool operator==(const Brush& a, const Brush& b) {
    return a.textureName == b.textureName && a.textureSize == b.textureSize &&
           a.getWidthMultiplier() == b.getWidthMultiplier() &&
           a.zoomMultiplier == b.zoomMultiplier &&
           a.getSaturationMultiplier() == b.getSaturationMultiplier() && a.style == b.style &&
           a.brushType == b.brushType;
}

void Brush::configurePreset(BrushType type, const char* texture, float width, float saturation,
                            Style presetStyle) {
    setTextureName(texture);
    setTextureSize(presetTextureSize);
    setWidthMultiplier(width);
    setZoomMultiplier(1);
    setSaturationMultiplier(saturation);
    setStyle(presetStyle);
    setBrushType(type);
}

Brushes::Brushes() {
    for (const char* description : {"FountainPen", "CalligraphicQuill", "CalligraphicBrush",
                                    "Qalam", "DrawingPencil", "FeltPen", "FeltPen;Dash"}) {
        Brush preset;
        preset.configure(description);
        addBrush(preset);
    }
}

}  // namespace nivu
