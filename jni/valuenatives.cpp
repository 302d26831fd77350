#include "jni/valuenatives.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

namespace jni {

void copyElements(JNIEnv* env, const nivu::Path& path, int start, int count, jfloatArray xs,
                  jfloatArray ys) {
    const std::int64_t end = std::int64_t{start} + count;
    if (start < 0 || count <= 0 || end > path.elementCount() || !xs || !ys ||
        end > env->GetArrayLength(xs) || end > env->GetArrayLength(ys))
        return;
    const auto first = path.points().begin() + start;
    std::vector<jfloat> coordinates(static_cast<std::size_t>(count));
    std::transform(first, first + count, coordinates.begin(), [](auto point) { return point.x(); });
    env->SetFloatArrayRegion(xs, start, count, coordinates.data());
    std::transform(first, first + count, coordinates.begin(), [](auto point) { return point.y(); });
    env->SetFloatArrayRegion(ys, start, count, coordinates.data());
}

const ColorComponent* ColorComponent::of(nivu::byte value) {
    static constexpr auto all = [] {
        std::array<ColorComponent, 256> components{};
        for (std::size_t i = 0; i < components.size(); ++i)
            components[i].value = static_cast<nivu::byte>(i);
        return components;
    }();
    return &all[value];
}

}  // namespace jni
