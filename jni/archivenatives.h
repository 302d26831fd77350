#pragma once

// The natives of an archive that do more than call it.

#include <jni.h>

#include "utils/archive.h"

namespace jni {

/// Reads a copy of the array.
kx::Archive* newArchive(JNIEnv* env, jbyteArray bytes, unsigned int version);
/// All that was written into memory; no bytes for any other archive.
jbyteArray writtenBytes(JNIEnv* env, kx::Archive& archive);

/// Throws when the archive has failed.
void checkNotFailed(const kx::Archive& archive);

/// In the archive's own direction. A file is flushed at once: Java can't ask how its closing went.
template <class T>
void transfer(kx::Archive& archive, T& value) {
    archive.transfer(value);
    archive.flushStream();
    checkNotFailed(archive);
}

/// The same for a new, empty value. Without a listener the archive keeps the one that it has.
template <class T>
T transferNew(kx::Archive& archive, kx::InkItemUserParamsListener* listener) {
    if (listener)
        archive.userParamsListener = listener;
    T value{};
    transfer(archive, value);
    return value;
}

}  // namespace jni
