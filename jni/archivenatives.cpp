#include "jni/archivenatives.h"

#include "jni/conversions.h"

namespace jni {

kx::Archive* newArchive(JNIEnv* env, jbyteArray bytes, unsigned int version) {
    if (!bytes)
        throw JavaError{NullPointerException, "null string"};
    const std::vector<char> block = bytesOf(env, bytes);
    return new kx::Archive(reinterpret_cast<const unsigned char*>(block.data()),
                           static_cast<int>(block.size()), version);
}

jbyteArray writtenBytes(JNIEnv* env, kx::Archive& archive) {
    const auto count = static_cast<std::size_t>(archive.getByteCount());
    return newByteArray(env, {reinterpret_cast<const char*>(archive.getBytes()), count});
}

void checkNotFailed(const kx::Archive& archive) {
    if (archive.failed())
        throw JavaError{RuntimeException, archive.isReading() ? "The archive can't be read"
                                                              : "The archive can't be written"};
}

}  // namespace jni
