#include "jni/ballast.h"

#include "document/storable/stroke.h"
#include "utils/archive.h"

namespace jni {

namespace {

constexpr std::size_t blockBytes = 8192;
/// What a tree of readings takes for each of its ink items, without the ink.
constexpr std::size_t treeBytesOfItem = 100;

struct StrokeParts : nivu::IInkStorablePrivateAccessor {
    static const nivu::StrokePrivate& of(const nivu::Stroke& stroke) {
        return static_cast<const nivu::StrokePrivate&>(*storablePrivate(stroke));
    }
};

}  // namespace

std::size_t unseenBytes(const kx::InkField& field) {
    const auto& ink = field.payload().topLevelSegment.inkRange();
    return static_cast<std::size_t>(ink.rangeCount()) * treeBytesOfItem;
}

std::size_t unseenBytes(const kx::Archive& archive) {
    return static_cast<std::size_t>(archive.getByteCount());
}

std::size_t unseenBytes(const nivu::Stroke& stroke) {
    return StrokeParts::of(stroke).resampler().points().size() * sizeof(float);
}

void addBallast(JNIEnv* env, std::size_t bytes) {
    static constinit thread_local std::size_t owedBytes = 0;
    for (owedBytes += bytes; owedBytes >= blockBytes; owedBytes -= blockBytes) {
        if (const jobject block = env->NewByteArray(blockBytes))
            env->DeleteLocalRef(block);
        else
            env->ExceptionClear();
    }
}

}  // namespace jni
