#pragma once

// How an input method reaches its Java listener, and the natives that set and end that.

#include "im/inputmethodlistener.h"
#include "jni/proxyregistry.h"

namespace kx {

/// Stands on an input method for its Java listener, and calls the method of the same name.
///
/// Java is not told of `progress` and the sketch gestures. Those, and all gestures while the proxy
/// holds no listener, do their default edits.
class ProxyListener final : public InputMethodListener {
public:
    ProxyListener() = default;
    ProxyListener(jobject inputMethod, jobject listener) { hold(inputMethod, listener); }
    ~ProxyListener();

    /// Keeps both objects from being collected, in place of those of before.
    void hold(jobject inputMethod, jobject listener);
    void releasePeers();

    void configured(InputMethod* inputMethod, InputMethod::Error error) override;
    void spaceGesture(InputMethod* inputMethod) override;
    void backspaceGesture(InputMethod* inputMethod) override;
    void returnGesture(InputMethod* inputMethod, const InkLocation& location) override;
    void singleTapGesture(InputMethod* inputMethod, const InkLocation& location) override;
    void insertGesture(InputMethod* inputMethod, const InkLocation& location) override;
    void joinGesture(InputMethod* inputMethod, const InkLocation& location) override;
    void eraseGesture(InputMethod* inputMethod, const InkRange& range) override;
    void overwriteGesture(InputMethod* inputMethod, const InkRange& range) override;
    void selectionGesture(InputMethod* inputMethod, const InkRange& range) override;
    void underlineGesture(InputMethod* inputMethod, const InkRange& range) override;
    void update(InputMethod* inputMethod) override;
    void flowSync(InputMethod* inputMethod, int marker) override;

private:
    /// False when the proxy holds no listener.
    template <class... Argument>
    bool forward(InputMethod* inputMethod, const char* name, const Argument&... argument);

    jni::JavaPeers peers;
};

class ProxyListenerTable : public jni::ProxyRegistry<ProxyListener, InputMethod> {
public:
    static ProxyListener* getProxyForInputMethod(const InputMethod* owner) { return find(owner); }
};

}  // namespace kx

namespace jni {

/// What stands behind a Java listener. It has no state, and does the default edits.
class PlainInputMethodListener final : public kx::InputMethodListener {
public:
    /// The natives call this one for all: the application may delete a listener that it has
    /// replaced while the worker is still inside it.
    static kx::InputMethodListener& shared();
};

// The natives of an input method that do more than call it. The last two throw when they come from
// one of its callbacks, where they would wait for themselves.

void setListener(kx::InputMethod& inputMethod, jobject javaInputMethod,
                 const kx::InputMethodListener* listener, jobject javaListener);
void setConfig(kx::InputMethod& inputMethod, const kx::InputMethodConfig& config);
/// Of any kind; takes null.
void deleteInputMethod(kx::InputMethod* inputMethod);

}  // namespace jni
