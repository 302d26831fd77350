#include <functional>
#include <stdexcept>

#include "bindingtest.h"
#include "jni/conversions.h"
#include "jni/hooks.h"
#include "jni/proxylistener.h"

namespace {

using Frame = BindingTest;

TEST_F(Frame, CppExceptionsBecomeTheirJavaKin) {
    const struct {
        std::function<void()> operation;
        std::string javaClass, message;
    } cases[] = {
        {[] { throw std::bad_alloc(); }, "java/lang/OutOfMemoryError", std::bad_alloc().what()},
        {[] { throw std::logic_error("why"); }, "java/lang/RuntimeException", "why"},
        {[] { throw "text"; }, "java/lang/UnknownError", "Unknown exception in native code"},
        {[] {
             throw jni::JavaError{jni::IOException, "full"};
         },
         "java/io/IOException", "full"},
        {[] {
             throw jni::JavaError{jni::ExceptionCode(10), ""};
         },
         "java/lang/UnknownError", ""},
    };
    for (const auto& c : cases) {
        java.addClass(c.javaClass);
        java.raise("a/Earlier: is replaced");
        try {
            c.operation();
        } catch (...) {
            jni::raiseCaughtException(env);
        }
        EXPECT_EQ(takeException(), c.javaClass + ": " + c.message);
    }
}

TEST_F(Frame, ABoolGoesIntoAnAtomicBoolean) {
    int stored = -1;
    java.addMethod("a/Atomic", "set", "(Z)V", [&](const Arguments& arguments) {
        stored = arguments[1].i;
        return jvalue();
    });
    jni::BooleanResult result;
    ASSERT_TRUE(result.bind(env, java.newObject("a/Atomic")));
    result.store(env);
    EXPECT_EQ(stored, 0);

    EXPECT_FALSE(result.bind(env, java.newObject("a/Other")));
    EXPECT_EQ(takeException(), "java/lang/NoSuchMethodError: a/Other.set(Z)V");
    EXPECT_TRUE(log.text().starts_with("Cannot find the method set(boolean)"));
}

TEST_F(Frame, TheIndirectHooksKeepWhatTheyFindAndLetGoOfIt) {
    const auto nothing = [](const Arguments&) { return jvalue(); };
    java.addMethod("java/nio/channels/ReadableByteChannel", "read", "(Ljava/nio/ByteBuffer;)I",
                   nothing);
    java.addClass("java/nio/channels/WritableByteChannel");
    java.addMethod("com/quentacore/ListSearchResult", "<init>", "(JZ)V", nothing);
    const jni::InkSearchJavaCache& cache = jni::InkSearchJavaCache::instance();

    EXPECT_EQ(JNI_OnLoadIndirect(javaVM), JNI_VERSION_1_4);
    EXPECT_TRUE(cache.channelReadMethod && cache.writableByteChannelClass &&
                cache.listSearchResultConstructor);
    EXPECT_FALSE(cache.channelWriteMethod || cache.inkSearchListenerClass);
    const int references = java.globalReferences();
    JNI_OnLoadIndirect(javaVM);
    EXPECT_EQ(java.globalReferences(), references);

    const kx::InputMethod owner;
    kx::ProxyListener proxy;
    kx::ProxyListenerTable::addProxy(&proxy, &owner);
    JNI_OnUnloadIndirect(javaVM);
    EXPECT_FALSE(kx::ProxyListenerTable::getProxyForInputMethod(&owner));
    EXPECT_FALSE(cache.readableByteChannelClass || cache.channelReadMethod);
    EXPECT_EQ(java.globalReferences(), references - 3);
}

}  // namespace
