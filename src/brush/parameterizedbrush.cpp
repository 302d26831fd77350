#include "brush/parameterizedbrush.h"

#include <array>
#include <locale>
#include <sstream>

#include "brush/recordfields.h"

namespace nivu {

namespace {

using ColorField = std::array<std::uint8_t, 4>;

}  // namespace

const char* ParameterizedBrush::c_strSmoothing(const Smoothing& smoothing) {
    switch (smoothing) {
        case Smoothing::Quad:
            return "Quad";
        case Smoothing::Full:
            return "Full";
        default:
            return "None";
    }
}

String ParameterizedBrush::getHash() const {
    std::ostringstream key;
    key.imbue(std::locale::classic());
    key << strokeWidth << inkColor.packed() << static_cast<int>(smoothingType)
        << static_cast<int>(preset.getBrushType()) << static_cast<int>(preset.getStyle());
    return key.str();
}

std::vector<char> ParameterizedBrush::getSerializedParameterizedBrush() const {
    std::vector<char> record;
    brushrecord::append(record, ColorField{inkColor.redComponent(), inkColor.greenComponent(),
                                           inkColor.blueComponent(), inkColor.alphaComponent()});
    brushrecord::append(record, strokeWidth);
    brushrecord::append(record, smoothingType);
    const std::vector<char> presetRecord = preset.getSerializedBrush();
    record.insert(record.end(), presetRecord.begin(), presetRecord.end());
    return record;
}

void ParameterizedBrush::setSerializedParametrizedBrush(std::istream& stream) {
    ParameterizedBrush brush;
    const auto [red, green, blue, alpha] = brushrecord::read<ColorField>(stream);
    brush.setBrushColor(Color(red, green, blue, alpha));
    brush.setWidth(brushrecord::read<float>(stream));
    brush.setSmoothingType(brushrecord::read<Smoothing>(stream));
    brush.preset.setSerializedBrush(stream);
    if (stream)
        *this = brush;
}

}  // namespace nivu
