#include "ink/field/inklayout.h"

#include <algorithm>
#include <cmath>

namespace kx {

void InkLayout::setGuidelines(float pos, float gap, int count) {
    this->pos = pos;
    this->gap = gap;
    this->count = count;
}

void InkLayout::clearGuidelines() {
    setGuidelines(0, 0, 0);
    midline = ascender = descender = 0;
}

float InkLayout::getNearestGuideline(float y) const {
    if (count == 0 || modifierBits.has(NoSnap))
        return y;
    const double steps = std::floor((double{y} - pos) / gap);
    if (!std::isfinite(steps))
        return pos;
    const int last = std::max(count, 1) - 1;
    const int before = static_cast<int>(std::clamp<double>(steps, 0, last));
    const int after = std::min(before, last - 1) + 1;
    const auto line = [this](int index) { return pos + static_cast<float>(index) * gap; };
    // The later line wins a tie.
    return std::abs(y - line(after)) <= std::abs(y - line(before)) ? line(after) : line(before);
}

InkLayout::Direction InkLayout::getDirectionFromLocale(const nivu::String& locale) {
    const nivu::String language = locale.mid(0, 2);
    for (const char* rightToLeft : {"ar", "he", "ur", "fa"}) {
        if (language == rightToLeft)
            return RtoL;
    }
    return LtoR;
}

}  // namespace kx
