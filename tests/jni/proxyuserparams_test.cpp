#include "jni/proxyuserparams.h"

#include <algorithm>
#include <array>

#include "bindingtest.h"

namespace {

using kx::InkItem;

class ProxyUserParams : public BindingTest {
protected:
    /// Its objects are byte arrays, which it stores as they are.
    jobject listenerThatStores(const std::string& className) {
        const auto second = [this](const Arguments& arguments) {
            ++calls;
            return arguments[2];
        };
        java.addMethod(className, "fromUserParamsToBytes",
                       "(Lcom/quentacore/InkItem;Ljava/lang/Object;)[B", second);
        java.addMethod(className, "fromBytesToUserParams",
                       "(Lcom/quentacore/InkItem;[B)Ljava/lang/Object;", second);
        return java.newObject(className);
    }

    int calls = 0;
};

TEST_F(ProxyUserParams, ObjectsGoToBytesAndBack) {
    kx::ProxyInkItemUserParamsListener proxy(listenerThatStores("a/Storing"));
    const int references = java.globalReferences();
    const std::vector<char> bytes = {'a', '\0', '\xFF'};
    auto params = proxy.fromBytesToUserParams(InkItem(), bytes);
    ASSERT_EQ(registry.objects.size(), 1u);
    EXPECT_EQ(java.bytesOf(registry.objects.begin()->second), std::string("a\0\xFF", 3));
    EXPECT_EQ(proxy.fromUserParamsToBytes(InkItem(), params), bytes);
    params.reset();
    EXPECT_TRUE(registry.objects.empty());
    EXPECT_EQ(java.globalReferences(), references);
    EXPECT_EQ(java.localReferences(), 0);
}

TEST_F(ProxyUserParams, JavaIsNotAskedAboutWhatIsNotItsOwn) {
    kx::ProxyInkItemUserParamsListener proxy(listenerThatStores("a/Unasked"));
    InkItem item;
    item.setUserParams(std::make_shared<kx::InkItemWidthColorUserParams>(3, 4), &proxy);
    EXPECT_EQ(jni::userParamsId(item), 0);
    EXPECT_TRUE(proxy.fromUserParamsToBytes(item, item.userParams()).empty());
    EXPECT_TRUE(proxy.fromUserParamsToBytes(item, nullptr).empty());
    EXPECT_FALSE(proxy.fromBytesToUserParams(item, {}));
    std::thread([&] { EXPECT_FALSE(proxy.createUserParamsFrom(item, item, 0, {})); }).join();
    EXPECT_EQ(calls, 0);
    EXPECT_EQ(log.text(),
              "fromBytesToUserParam call with empty bytes vector\n"
              "Cannot get java VM environment :::: createUserParamsFrom ::::\n");
}

TEST_F(ProxyUserParams, AListenerThatLacksItsMethodsOrIsGoneIsLoggedAndGivesNothing) {
    const jobject listener = java.newObject("a/Lacking");
    kx::ProxyInkItemUserParamsListener ink(listener);
    kx::ProxyGeometryUserParamsListener sketch(listener);
    const auto params = jni::userParamsOfId(-1);
    const auto callAll = [&] {
        EXPECT_FALSE(ink.createUserParamsFrom({}, {}, 0, {}));
        EXPECT_TRUE(ink.fromUserParamsToBytes({}, params).empty());
        EXPECT_FALSE(ink.fromBytesToUserParams({}, {'a'}));
        EXPECT_FALSE(sketch.createUserParamsFrom({}, {}, 0, {}));
    };
    callAll();
    ink.release();
    sketch.release();
    callAll();

    std::string lines;
    for (const support::LogEntry& entry : log.entries())
        lines += entry.text.starts_with("A Java callback has thrown") ? "" : entry.text;
    const std::string gone = "inkItemUserParamsListenerObject is already garbage collected\n";
    EXPECT_EQ(lines,
              "Cannot get ID of InkItemUserParams.createUserParamsFrom method\n"
              "Cannot get ID of InkItemUserParamsListener.fromUserParamsToBytes method\n"
              "Cannot get ID of InkItemUserParamsListener.fromBytesToUserParams method\n"
              "AAAAA Cannot get ID of GeometryUserParams.createUserParamsFrom method\n" +
                  gone + gone + gone +
                  "AAAAA geometryUserParamsListenerObject is already garbage collected\n");
}

using ProxyUserParamsThreads = ProxyUserParams;

TEST_F(ProxyUserParamsThreads, AllGetOneProxyWhichOutlivesItsListener) {
    java.addMethod("a/Shared", "createUserParamsFrom",
                   "(Lcom/quentacore/InkItem;Lcom/quentacore/InkItem;ILcom/quentacore/Transform;)"
                   "Ljava/lang/Object;",
                   [](const Arguments&) { return jvalue{.l = nullptr}; });
    const jobject javaListener = java.newObject("a/Shared");
    { const kx::ProxyInkItemUserParamsListener loadsItsClasses(javaListener); }
    const int references = java.globalReferences();

    for (int round = 0; round < 20; ++round) {
        auto* const listener = new kx::InkItemUserParamsListener;
        std::array<kx::InkItemUserParamsListener*, 4> proxies{};
        std::vector<std::thread> threads;
        for (auto& proxy : proxies)
            threads.push_back(
                attachedThread([&] { proxy = jni::proxyOf(listener, javaListener); }));
        for (std::thread& thread : threads)
            thread.join();
        EXPECT_EQ(std::count(proxies.begin(), proxies.end(), proxies[0]), 4);
        EXPECT_EQ(java.globalReferences(), references + 1);

        std::thread deriving = attachedThread([&] {
            for (int i = 0; i < 5; ++i)
                proxies[0]->createUserParamsFrom(InkItem(), InkItem(), 0, {});
        });
        jni::deleteUserParamsListener(listener);
        deriving.join();
        EXPECT_EQ(java.globalReferences(), references);
    }
}

}  // namespace
