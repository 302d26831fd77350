#include "jni/proxyuserparams.h"

#include <string>

#include "ink/jniuserparams.h"
#include "jni/conversions.h"

namespace jni {

namespace {

constinit JavaClass inkItemClass("com/quentacore/InkItem");
constinit JavaClass transformClass("com/quentacore/Transform");

/// Gives what a step has found, and logs the line when that is nothing.
template <class Found>
Found orReport(Found found, const char* line) {
    if (!found)
        report(std::string(line) + "\n");
    return found;
}

}  // namespace

void UserParamsProxy::release() {
    peers.release();
}

UserParamsProxy::UserParamsProxy(jobject listener, const Names& names) : names(names) {
    const JavaCall call;
    if (call.hasEnvironment(names.proxy) &&
        orReport(peers.hold(call.env, {.listener = listener}).listener,
                 "Cannot create global reference to java userParamListener object") &&
        orReport(inkItemClass.load(call.env),
                 "Cannot create global reference to java InkItem class") &&
        orReport(transformClass.load(call.env),
                 "Cannot create global reference to java Transform class"))
        kx::JniInkItemUserParams::findRegistry();
}

UserParamsProxy::~UserParamsProxy() {
    const JavaCall call;
    if (call.hasEnvironment((std::string("~") + names.proxy).c_str()))
        peers.release(call.env);
}

jobject UserParamsProxy::derivedObject(JavaCall& call, const kx::InkItem& source,
                                       const kx::InkItem& derived, int firstPoint,
                                       const nivu::Transform& transform) const {
    const auto failure = [this](const std::string& line) -> jobject {
        report(names.linePrefix + line + "\n");
        return nullptr;
    };
    if (!call.env)
        return failure("Cannot get java VM environment :::: createUserParamsFrom ::::");
    const jobject listener = peers.borrow(call).listener;
    if (!listener)
        return failure(std::string(names.listenerObject) + " is already garbage collected");
    const jmethodID newItem = call.handleConstructor(inkItemClass);
    if (!newItem)
        return failure("Cannot get ID of InkItem constructor");
    const jmethodID newTransform = call.handleConstructor(transformClass);
    if (!newTransform)
        return failure("Cannot get ID of Transform constructor");
    const jobject javaSource = call.wrap(inkItemClass, newItem, source);
    const jobject javaDerived = call.wrap(inkItemClass, newItem, derived);
    const jobject javaTransform = call.wrap(transformClass, newTransform, transform);
    if (!javaSource || !javaDerived || !javaTransform)
        return nullptr;

    const jclass type = call.env->GetObjectClass(listener);
    if (!type)
        return failure("Cannot get class of java userParamListener object");
    const jmethodID method = call.method(type, "createUserParamsFrom",
                                         "(Lcom/quentacore/InkItem;Lcom/quentacore/InkItem;I"
                                         "Lcom/quentacore/Transform;)Ljava/lang/Object;");
    if (!method)
        return failure(std::string("Cannot get ID of ") + names.userParams +
                       ".createUserParamsFrom method");
    if (const jobject object =
            call.callObject(listener, method, javaSource, javaDerived, firstPoint, javaTransform))
        return object;
    return failure(
        "Invalid UserParam return by the UserParamListener from createUserParamsFrom call");
}

}  // namespace jni

namespace kx {

namespace {

using jni::inkItemClass;
using jni::JavaCall;
using jni::orReport;

constexpr char anyGeometryProxy = 0;  ///< its address is the owner of their callbacks

/// What the two conversions need before they can call Java.
struct Conversion {
    jobject listener = nullptr;
    jmethodID method = nullptr;
    jmethodID newItem = nullptr;

    bool prepare(JavaCall& call, const jni::JavaPeers& peers, const std::string& name,
                 const char* signature, const char* lineWithoutClass) {
        listener = peers.borrow(call).listener;
        if (!orReport(listener, "inkItemUserParamsListenerObject is already garbage collected"))
            return false;
        const jclass type = orReport(call.env->GetObjectClass(listener), lineWithoutClass);
        if (!type)
            return false;
        method = call.method(type, name.c_str(), signature);
        if (!method) {
            jni::report("Cannot get ID of InkItemUserParamsListener." + name + " method\n");
            return false;
        }
        newItem = call.handleConstructor(inkItemClass);
        return orReport(newItem, "Cannot get ID of InkItem constructor");
    }
};

}  // namespace

ProxyInkItemUserParamsListener::ProxyInkItemUserParamsListener(jobject listener)
    : UserParamsProxy(listener, {.proxy = "ProxyInkItemUserParamsListener",
                                 .linePrefix = "",
                                 .listenerObject = "inkItemUserParamsListenerObject",
                                 .userParams = "InkItemUserParams"}) {}

nivu::SharedPtr<InkItemUserParams> ProxyInkItemUserParamsListener::createUserParamsFrom(
    const InkItem& source, const InkItem& derived, int firstPoint,
    const nivu::Transform& transform) {
    JavaCall call;
    const jobject object = derivedObject(call, source, derived, firstPoint, transform);
    return object ? std::make_shared<JniInkItemUserParams>(object) : nullptr;
}

std::vector<char> ProxyInkItemUserParamsListener::fromUserParamsToBytes(
    const InkItem& item, nivu::SharedPtr<InkItemUserParams> params) {
    const auto* const javaHeld = dynamic_cast<const JniInkItemUserParams*>(params.get());
    if (!javaHeld)
        return {};
    JavaCall call;
    Conversion java;
    if (!call.hasEnvironment("fromUserParamsToBytes") ||
        !java.prepare(call, peers, "fromUserParamsToBytes",
                      "(Lcom/quentacore/InkItem;Ljava/lang/Object;)[B",
                      "Cannot get class of java InkItemUserParamsListenerClass object"))
        return {};
    const jobject javaItem = call.wrap(inkItemClass, java.newItem, item);
    if (!javaItem)
        return {};
    const jobject object = javaHeld->getObject();
    const jobject bytes = call.callObject(java.listener, java.method, javaItem, object);
    if (object)
        call.env->DeleteGlobalRef(object);
    if (!orReport(bytes,
                  "Invalid byte array return by the InkItemUserParamsListener from "
                  "fromUserParamsToBytes call"))
        return {};
    return jni::bytesOf(call.env, static_cast<jbyteArray>(bytes));
}

nivu::SharedPtr<InkItemUserParams> ProxyInkItemUserParamsListener::fromBytesToUserParams(
    const InkItem& item, const std::vector<char>& bytes) {
    JavaCall call;
    Conversion java;
    if (!call.hasEnvironment("fromBytesToUserParam") ||
        !java.prepare(call, peers, "fromBytesToUserParams",
                      "(Lcom/quentacore/InkItem;[B)Ljava/lang/Object;",
                      "Cannot get class of java inkItemUserParamListener object") ||
        !orReport(!bytes.empty(), "fromBytesToUserParam call with empty bytes vector"))
        return nullptr;
    const jobject javaItem = call.wrap(inkItemClass, java.newItem, item);
    const jobject javaBytes = javaItem ? jni::newByteArray(call.env, bytes) : nullptr;
    if (!javaBytes)
        return nullptr;
    const jobject object = orReport(
        call.callObject(java.listener, java.method, javaItem, javaBytes),
        "Invalid userParams return by the UserParamListener from fromBytesToUserParam call");
    return object ? std::make_shared<JniInkItemUserParams>(object) : nullptr;
}

ProxyGeometryUserParamsListener::ProxyGeometryUserParamsListener(jobject listener)
    : UserParamsProxy(listener, {.proxy = "ProxyGeometryUserParamsListener",
                                 .linePrefix = "AAAAA ",
                                 .listenerObject = "geometryUserParamsListenerObject",
                                 .userParams = "GeometryUserParams"}) {}

bool ProxyGeometryUserParamsListener::isInCallback() {
    return JavaCall::isInCallbackOf(&anyGeometryProxy);
}

nivu::SharedPtr<InkItemUserParams> ProxyGeometryUserParamsListener::createUserParamsFrom(
    const InkItem& source, const InkItem& derived, int firstPoint,
    const nivu::Transform& transform) {
    using geometry::GeometryUserParams;
    JavaCall call(&anyGeometryProxy);
    const jobject object = derivedObject(call, source, derived, firstPoint, transform);
    if (!object)
        return nullptr;
    const auto derivation = std::dynamic_pointer_cast<GeometryUserParams>(
        GeometryUserParamsListener::createUserParamsFrom(source, derived, firstPoint, transform));
    return derivation ? std::make_shared<GeometryUserParams>(*derivation, object)
                      : std::make_shared<GeometryUserParams>(object);
}

}  // namespace kx

namespace jni {

kx::InkItemUserParamsListener* proxyOf(kx::InkItemUserParamsListener* listener,
                                       jobject javaListener) {
    if (!listener || dynamic_cast<UserParamsProxy*>(listener))
        return listener;
    return kx::ProxyInkItemUserParamsListenerTable::getOrCreate(listener, javaListener);
}

kx::InkItemUserParamsListener* geometryProxyOf(geometry::GeometryUserParamsListener* listener,
                                               jobject javaListener) {
    if (!listener || dynamic_cast<UserParamsProxy*>(listener))
        return listener;
    return geometry::ProxyGeometryUserParamsListenerTable::getOrCreate(listener, javaListener);
}

void deleteUserParamsListener(kx::InkItemUserParamsListener* listener) {
    if (!listener || dynamic_cast<UserParamsProxy*>(listener))
        return;
    kx::ProxyInkItemUserParamsListenerTable::retire(listener);
    geometry::ProxyGeometryUserParamsListenerTable::retire(listener);
    delete listener;
}

nivu::SharedPtr<kx::InkItemUserParams> userParamsOfId(int id) {
    return std::make_shared<kx::JniInkItemUserParams>(id);
}

int userParamsId(const kx::InkItem& item) {
    const auto javaHeld = std::dynamic_pointer_cast<kx::JniInkItemUserParams>(item.userParams());
    return javaHeld ? javaHeld->getUserParamsId() : 0;
}

int userParamsId(const kx::Segment& word, int characterIndex) {
    const kx::Candidate reading = word.selectedCandidate();
    if (reading.type() != kx::Candidate::Word)
        throw JavaError{RuntimeException, "kx::Segment candidate type is not Word"};
    if (characterIndex < 0 || characterIndex >= reading.segments().size())
        throw JavaError{RuntimeException, "kx::Segment character index parameter is not valid"};
    const nivu::List<kx::InkItem> items = reading.segments().at(characterIndex).items();
    if (items.isEmpty())
        throw JavaError{RuntimeException, "kx::Segment character index InkItems list is empty"};
    if (!items.first().is(kx::InkItem::CharBox) && !items.first().is(kx::InkItem::GuideBox))
        throw JavaError{RuntimeException, "kx::Segment character index InkItem type is not valid"};
    return userParamsId(items.first());
}

kx::Segment withUserParamsListener(const kx::Segment& segment,
                                   kx::InkItemUserParamsListener* listener) {
    nivu::List<kx::InkItem> items = segment.items();
    bool changed = false;
    for (kx::InkItem& item : items)
        changed |= item.updateUserParamsListener(listener);
    return changed ? segment.rebased(items) : segment;
}

}  // namespace jni
