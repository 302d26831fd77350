#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

namespace kelantor {

/// The usual one of some measures, of which there must be one; the greater of two in the middle.
inline float median(std::vector<float> values) {
    const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
    std::nth_element(values.begin(), middle, values.end());
    return *middle;
}

}  // namespace kelantor
