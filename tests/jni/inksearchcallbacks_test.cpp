#include "jni/inksearchcallbacks.h"

#include <atomic>

#include "bindingtest.h"
#include "jni/hooks.h"
#include "jni/javaexception.h"
#include "support/inkbuilders.h"

namespace {

/// The cache names classes of the test's own, whose channel moves no bytes.
class InkSearchCallbacks : public BindingTest {
protected:
    InkSearchCallbacks() {
        const std::string type =
            std::string("a/") + testing::UnitTest::GetInstance()->current_test_info()->name();
        const auto method = [&](const char* name, const char* signature, auto body) {
            java.addMethod(type, name, signature, body);
            return env->GetMethodID(env->FindClass(type.c_str()), name, signature);
        };
        const auto count = [this](const Arguments&) {
            ++calls;
            return jvalue{.z = true};
        };
        cache.channelReadMethod = cache.channelWriteMethod =
            method("move", "(Ljava/nio/ByteBuffer;)I",
                   [this](const Arguments&) { return jvalue{.i = answer}; });
        cache.searchCallBackMethod = method("found", "(Ljava/util/List;)V", count);
        cache.searchCanceledMethod = method("canceled", "()V", count);
        cache.indexingProgressMethod = method("progress", "(II)Z", count);
        cache.listSearchResultClass =
            static_cast<jclass>(env->NewGlobalRef(env->FindClass("a/Results")));
        cache.listSearchResultConstructor =
            env->GetMethodID(cache.listSearchResultClass, "<init>", "(JZ)V");
        object = java.newObject(type);
    }
    ~InkSearchCallbacks() override { cache.clear(env); }

    jni::InkSearchJavaCache& cache = jni::InkSearchJavaCache::instance();
    jobject object;  ///< both the listener and the channel
    std::atomic<int> calls = 0;
    jint answer = 0;
};

TEST_F(InkSearchCallbacks, AChannelsAnswerIsTakenOnlyWhenItCanBeTrue) {
    constexpr size_t failed = ~size_t{0};
    const struct {
        jint answer;
        size_t written, read;
    } cases[] = {{10, 10, 10},    {3, 3, 3},       {0, 0, 0},
                 {-1, 0, failed}, {-5, 0, failed}, {11, 0, failed}};
    jni::ChannelRecord record(env, object, cache.channelReadMethod);
    char bytes[10] = {};
    for (const auto& c : cases) {
        answer = c.answer;
        EXPECT_EQ(InkSearchIndexWriteCallback(bytes, sizeof bytes, &record), c.written) << answer;
        EXPECT_EQ(InkSearchIndexReadCallback(bytes, sizeof bytes, &record), c.read) << answer;
    }
}

using InkSearchCallbacksThreads = InkSearchCallbacks;

TEST_F(InkSearchCallbacksThreads, ListenersAndCopiesComeAndGoWhileTheWorkerCalls) {
    const kx::InkField field =
        kx::InkField::fromItemList(support::strokes(support::Writer().write("ink")));
    kx::InputMethodConfig config;
    config.addResource(ENGINE_RESOURCES "/en_US-ak-cur.res");
    const int references = java.globalReferences();

    for (int round = 0; round < 5; ++round) {
        auto* const search = new kx::InkSearch;
        search->setConfig(config);
        kx::InkSearch* const copy = jni::copyInkSearch(*search);
        std::thread replacing = attachedThread([&] {
            for (int i = 0; i < 20; ++i) {
                jni::JavaSearchListener listener;
                jni::setListener(nivu::currentJavaEnvironment(), *copy, object,
                                 i % 4 ? &listener : nullptr, object);
                copy->cancel();
                jni::JavaSearchListener(listener).searchCanceled();
            }
            jni::deleteInkSearch(copy);
        });
        for (int i = 0; i < 5; ++i) {
            // The channel takes and gives nothing, which is an error unless the run was cancelled.
            try {
                jni::buildIndex(env, *search, field, object, 0);
            } catch (const jni::JavaError&) {
            }
            try {
                jni::search(env, *search, field, "ink", object);
            } catch (const jni::JavaError&) {
            }
        }
        jni::deleteInkSearch(search);
        replacing.join();
    }
    EXPECT_GE(calls, 5 * 15);
    EXPECT_EQ(java.globalReferences(), references);
}

}  // namespace
