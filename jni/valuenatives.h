#pragma once

// The natives of values that do more than call one operation.

#include <jni.h>

#include "core/color.h"
#include "core/path.h"

namespace jni {

/// Writes `count` points from `start` on into the arrays, each at its own index. Does nothing when
/// the path or one of the arrays lacks any of these indexes.
void copyElements(JNIEnv* env, const nivu::Path& path, int start, int count, jfloatArray xs,
                  jfloatArray ys);

/// A channel of a colour as Java holds it: by an address that nobody frees.
struct ColorComponent {
    static const ColorComponent* of(nivu::byte value);

    nivu::byte value;
};

}  // namespace jni
