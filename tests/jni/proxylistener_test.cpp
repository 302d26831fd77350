#include "jni/proxylistener.h"

#include <atomic>
#include <functional>

#include "bindingtest.h"
#include "im/cursive/cursiveinputmethod.h"

namespace {

using kx::InkField;
using kx::InputMethod;
using kx::ProxyListener;

const std::string withInputMethod = "(Lcom/quentacore/InputMethod;";

/// Notes the gestures whose default edits are asked of it.
class EditRecorder : public kx::CursiveInputMethod {
public:
    using Field = const InkField&;
    using At = const kx::InkLocation&;
    using Over = const kx::InkRange&;

    InkField defaultSpaceGesture(Field) override { return note("space"); }
    InkField defaultBackspaceGesture(Field) override { return note("backspace"); }
    InkField defaultReturnGesture(Field, At) override { return note("return"); }
    InkField defaultSingleTapGesture(Field, At) override { return note("singleTap"); }
    InkField defaultInsertGesture(Field, At, bool) override { return note("insert"); }
    InkField defaultJoinGesture(Field, At, float) override { return note("join"); }
    InkField defaultEraseGesture(Field, Over, bool) override { return note("erase"); }
    InkField defaultOverwriteGesture(Field, Over) override { return note("overwrite"); }
    InkField defaultSelectionGesture(Field, Over) override { return note("selection"); }
    InkField defaultUnderlineGesture(Field, Over) override { return note("underline"); }
    InkField defaultAngleGesture(Field, Over) override { return note("angle"); }

    std::string edits;

private:
    InkField note(const std::string& gesture) {
        edits += gesture + "Gesture";
        return {};
    }
};

class ProxyListenerTest : public BindingTest {
protected:
    const jobject javaInputMethod = java.newObject("com/quentacore/InputMethod");
    EditRecorder inputMethod;
};

TEST_F(ProxyListenerTest, EachCallbackReachesTheJavaMethodOfItsNameOrElseDoesItsEdit) {
    InputMethod* const source = &inputMethod;
    ProxyListener proxy(javaInputMethod, java.newObject("a/Complete"));
    const std::string location = "Lcom/quentacore/InkLocation;",
                      range = "Lcom/quentacore/InkRange;";
    const struct {
        std::string name, second;
        std::function<void()> call;
    } cases[] = {
        {"configured", "I", [&] { proxy.configured(source, InputMethod::Error::None); }},
        {"spaceGesture", "", [&] { proxy.spaceGesture(source); }},
        {"backspaceGesture", "", [&] { proxy.backspaceGesture(source); }},
        {"returnGesture", location, [&] { proxy.returnGesture(source, {}); }},
        {"singleTapGesture", location, [&] { proxy.singleTapGesture(source, {}); }},
        {"insertGesture", location, [&] { proxy.insertGesture(source, {}); }},
        {"joinGesture", location, [&] { proxy.joinGesture(source, {}); }},
        {"eraseGesture", range, [&] { proxy.eraseGesture(source, {}); }},
        {"overwriteGesture", range, [&] { proxy.overwriteGesture(source, {}); }},
        {"selectionGesture", range, [&] { proxy.selectionGesture(source, {}); }},
        {"underlineGesture", range, [&] { proxy.underlineGesture(source, {}); }},
        {"update", "", [&] { proxy.update(source); }},
        {"flowSync", "I", [&] { proxy.flowSync(source, 1); }},
    };
    std::string heard;
    for (const auto& c : cases) {
        java.addMethod("a/Complete", c.name, withInputMethod + c.second + ")V",
                       [&](const Arguments& arguments) {
                           EXPECT_EQ(arguments[1].l, javaInputMethod);
                           heard += c.name;
                           return jvalue();
                       });
        c.call();
        EXPECT_EQ(std::exchange(heard, ""), c.name);
    }
    EXPECT_EQ(inputMethod.edits, "");
    EXPECT_EQ(java.localReferences(), 0);
    EXPECT_EQ(log.text(), "");

    proxy.releasePeers();
    for (const auto& c : cases) {
        c.call();
        EXPECT_EQ(std::exchange(inputMethod.edits, ""), c.name.ends_with("Gesture") ? c.name : "");
    }
    EXPECT_EQ(heard, "");
}

TEST_F(ProxyListenerTest, WhatJavaIsNotToldOfDoesItsEdit) {
    ProxyListener proxy(javaInputMethod, java.newObject("a/Empty"));
    proxy.angleGesture(&inputMethod, {});
    EXPECT_EQ(inputMethod.edits, "angleGesture");
}

TEST_F(ProxyListenerTest, ACallbackThatCanNotBeMadeIsLogged) {
    ProxyListener proxy(javaInputMethod, java.newObject("a/Empty"));
    std::thread([&] { proxy.update(&inputMethod); }).join();
    jni::NativeCall native(env);
    proxy.flowSync(&inputMethod, 1);
    const std::vector<support::LogEntry> expected = {
        {3, "JNI", "Cannot get java VM environment :::: update ::::\n"},
        {3, "JNI", "Cannot get ID of InputMethodListener.flowSync method\n"}};
    EXPECT_EQ(log.entries(), expected);
    EXPECT_TRUE(native.raiseKept());
    EXPECT_TRUE(takeException().starts_with("java/lang/NoSuchMethodError"));
}

using ProxyListenerThreads = ProxyListenerTest;

TEST_F(ProxyListenerThreads, ListenersChangeAndOwnersGoWhileTheWorkerCalls) {
    std::atomic<int> markers = 0;
    java.addMethod("a/Busy", "update", withInputMethod + ")V", [&](const Arguments&) {
        java.raise("a/Fault: of the listener");
        return jvalue();
    });
    java.addMethod("a/Busy", "flowSync", withInputMethod + "I)V", [&](const Arguments&) {
        ++markers;
        return jvalue();
    });
    const jobject javaListener = java.newObject("a/Busy");
    const jni::PlainInputMethodListener listener;
    kx::InputMethodConfig config;
    config.addResource(ENGINE_RESOURCES "/en_US-ak-cur.res");
    { const ProxyListener loadsItsClasses(javaInputMethod, javaListener); }
    const int references = java.globalReferences();

    const auto useOne = [&] {
        InputMethod* const owner = new kx::CursiveInputMethod;
        jni::setConfig(*owner, config);
        std::thread replacing = attachedThread([&] {
            for (int i = 0; i < 40; ++i)
                jni::setListener(*owner, javaInputMethod, i % 4 ? &listener : nullptr,
                                 javaListener);
        });
        for (int i = 0; i < 20; ++i) {
            jni::setListener(*owner, javaInputMethod, &listener, javaListener);
            owner->setFlowMarker(i);
        }
        replacing.join();
        owner->setFlowMarker(0);
        owner->waitIdle();
        owner->setFlowMarker(0);
        jni::deleteInputMethod(owner);
    };
    for (int round = 0; round < 5; ++round) {
        std::thread other = attachedThread(useOne);
        useOne();
        other.join();
    }
    EXPECT_GE(markers, 10);
    EXPECT_EQ(java.globalReferences(), references);
}

}  // namespace
