#include "jni/proxylistener.h"

#include <optional>
#include <string>

namespace kx {

namespace {

using jni::JavaCall;
using jni::JavaClass;
using jni::report;

constinit JavaClass inkLocationClass("com/quentacore/InkLocation");
constinit JavaClass inkRangeClass("com/quentacore/InkRange");
constinit JavaClass errorClass("com/quentacore/InputMethod$Error");

// What a callback has beside the input method: how it stands in a signature, and its Java form,
// which is empty when it can't be made.

template <class Argument>
constexpr const char* signatureOf = "I";
template <>
constexpr const char* signatureOf<InkLocation> = "Lcom/quentacore/InkLocation;";
template <>
constexpr const char* signatureOf<InkRange> = "Lcom/quentacore/InkRange;";

template <class Value>
std::optional<jobject> wrapped(JavaCall& call, const JavaClass& type, const std::string& typeName,
                               const Value& value) {
    const jmethodID constructor = call.handleConstructor(type);
    if (!constructor) {
        report("Cannot get ID of " + typeName + " constructor\n");
        return std::nullopt;
    }
    const jobject wrapper = call.wrap(type, constructor, value);
    return wrapper ? std::optional(wrapper) : std::nullopt;
}

std::optional<jobject> forJava(JavaCall& call, const InkLocation& location) {
    return wrapped(call, inkLocationClass, "InkLocation", location);
}

std::optional<jobject> forJava(JavaCall& call, const InkRange& range) {
    return wrapped(call, inkRangeClass, "InkRange", range);
}

std::optional<jint> forJava(JavaCall&, int marker) {
    return marker;
}

std::optional<jint> forJava(JavaCall& call, InputMethod::Error error) {
    if (errorClass.load(call.env))
        return static_cast<jint>(error);
    report("Cannot find java class InputMethod.Error\n");
    return std::nullopt;
}

jmethodID findMethod(JavaCall& call, jobject listener, const char* name,
                     const std::string& signature) {
    const jclass type = call.env->GetObjectClass(listener);
    if (!type) {
        report("Cannot get class of java InputMethodListener object\n");
        return nullptr;
    }
    const jmethodID method = call.method(type, name, signature.c_str());
    if (!method)
        report(std::string("Cannot get ID of InputMethodListener.") + name + " method\n");
    return method;
}

template <class... JavaArgument>
void callListener(JavaCall& call, jni::JavaPeers::Objects java, const char* name,
                  const std::string& signature, std::optional<JavaArgument>... argument) {
    if (!(argument && ...))
        return;
    const jmethodID method = findMethod(call, java.listener, name, signature);
    if (!method)
        return;
    if (!java.owner)
        return report("imObject is already garbage collected\n");
    call.callVoid(java.listener, method, java.owner, *argument...);
}

}  // namespace

ProxyListener::~ProxyListener() {
    const JavaCall call;
    if (call.hasEnvironment("~ProxyListener"))
        peers.release(call.env);
}

void ProxyListener::hold(jobject inputMethod, jobject listener) {
    JavaCall call;
    if (!call.hasEnvironment("ProxyListener"))
        return;
    // Before the objects: the worker may call as soon as they are there.
    const bool hasLocation = inkLocationClass.load(call.env);
    const bool hasRange = hasLocation && inkRangeClass.load(call.env);
    if (!hasRange)
        call.failed();
    const jni::JavaPeers::Objects held = peers.hold(call.env, {inputMethod, listener});
    if (!held.owner)
        report("Cannot create global reference to java InputMethod object\n");
    else if (!held.listener)
        report("Cannot create global reference to java InputMethodListener object\n");
    else if (!hasLocation)
        report("Cannot create global reference to java InkLocation class\n");
    else if (!hasRange)
        report("Cannot create global reference to java InkRange class\n");
}

void ProxyListener::releasePeers() {
    peers.release();
}

template <class... Argument>
bool ProxyListener::forward(InputMethod* inputMethod, const char* name,
                            const Argument&... argument) {
    JavaCall call(inputMethod ? inputMethod->driver() : nullptr);
    if (!call.hasEnvironment(name))
        return true;
    const jni::JavaPeers::Objects java = peers.borrow(call);
    if (!java.listener) {
        report("imListenerObject is already garbage collected\n");
        return false;
    }
    const std::string signature =
        (std::string("(Lcom/quentacore/InputMethod;") + ... + signatureOf<Argument>)+")V";
    callListener(call, java, name, signature, forJava(call, argument)...);
    return true;
}

void ProxyListener::configured(InputMethod* inputMethod, InputMethod::Error error) {
    forward(inputMethod, "configured", error);
}

void ProxyListener::spaceGesture(InputMethod* inputMethod) {
    if (!forward(inputMethod, "spaceGesture"))
        InputMethodListener::spaceGesture(inputMethod);
}

void ProxyListener::backspaceGesture(InputMethod* inputMethod) {
    if (!forward(inputMethod, "backspaceGesture"))
        InputMethodListener::backspaceGesture(inputMethod);
}

void ProxyListener::returnGesture(InputMethod* inputMethod, const InkLocation& location) {
    if (!forward(inputMethod, "returnGesture", location))
        InputMethodListener::returnGesture(inputMethod, location);
}

void ProxyListener::singleTapGesture(InputMethod* inputMethod, const InkLocation& location) {
    if (!forward(inputMethod, "singleTapGesture", location))
        InputMethodListener::singleTapGesture(inputMethod, location);
}

void ProxyListener::insertGesture(InputMethod* inputMethod, const InkLocation& location) {
    if (!forward(inputMethod, "insertGesture", location))
        InputMethodListener::insertGesture(inputMethod, location);
}

void ProxyListener::joinGesture(InputMethod* inputMethod, const InkLocation& location) {
    if (!forward(inputMethod, "joinGesture", location))
        InputMethodListener::joinGesture(inputMethod, location);
}

void ProxyListener::eraseGesture(InputMethod* inputMethod, const InkRange& range) {
    if (!forward(inputMethod, "eraseGesture", range))
        InputMethodListener::eraseGesture(inputMethod, range);
}

void ProxyListener::overwriteGesture(InputMethod* inputMethod, const InkRange& range) {
    if (!forward(inputMethod, "overwriteGesture", range))
        InputMethodListener::overwriteGesture(inputMethod, range);
}

void ProxyListener::selectionGesture(InputMethod* inputMethod, const InkRange& range) {
    if (!forward(inputMethod, "selectionGesture", range))
        InputMethodListener::selectionGesture(inputMethod, range);
}

void ProxyListener::underlineGesture(InputMethod* inputMethod, const InkRange& range) {
    if (!forward(inputMethod, "underlineGesture", range))
        InputMethodListener::underlineGesture(inputMethod, range);
}

void ProxyListener::update(InputMethod* inputMethod) {
    forward(inputMethod, "update");
}

void ProxyListener::flowSync(InputMethod* inputMethod, int marker) {
    forward(inputMethod, "flowSync", marker);
}

}  // namespace kx

namespace jni {

namespace {

/// The worker also reaches Java through the listeners of user parameters.
void refuseInCallback(const kx::InputMethod& inputMethod, const char* message) {
    if (inputMethod.isCalledByItsWorker() || JavaCall::isInCallbackOf(inputMethod.driver()))
        throw JavaError{RuntimeException, message};
}

}  // namespace

kx::InputMethodListener& PlainInputMethodListener::shared() {
    static constinit PlainInputMethodListener listener;
    return listener;
}

void setListener(kx::InputMethod& inputMethod, jobject javaInputMethod,
                 const kx::InputMethodListener* listener, jobject javaListener) {
    setProxy<kx::ProxyListener>(&inputMethod, javaInputMethod, listener != nullptr, javaListener,
                                [&](kx::ProxyListener* proxy) { inputMethod.setListener(proxy); });
}

void setConfig(kx::InputMethod& inputMethod, const kx::InputMethodConfig& config) {
    refuseInCallback(inputMethod, "An input method can't be configured by one of its callbacks");
    inputMethod.setConfig(config);
}

void deleteInputMethod(kx::InputMethod* inputMethod) {
    if (!inputMethod)
        return;
    refuseInCallback(*inputMethod, "An input method can't be deleted by one of its callbacks");
    NativeCall::acceptDelete();
    inputMethod->setListener(nullptr);
    deleteOwner<kx::ProxyListenerTable>(inputMethod);
}

}  // namespace jni
