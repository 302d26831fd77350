#pragma once

// The application's Java objects on ink items, and the proxies of the listeners that derive and
// store them.

#include "ink/tree/segment.h"
#include "ink/userparams.h"
#include "jni/proxyregistry.h"
#include "sketch/parameters/geometryuserparams.h"

namespace jni {

/// What the proxies of all kinds of user-parameters listener share: the Java listener, and the
/// call that derives an object.
class UserParamsProxy {
public:
    UserParamsProxy(const UserParamsProxy&) = delete;
    UserParamsProxy& operator=(const UserParamsProxy&) = delete;

    /// Every callback fails from now on.
    void release();

protected:
    /// The names in the log, which differ from kind to kind.
    struct Names {
        const char* proxy;
        const char* linePrefix;
        const char* listenerObject;
        const char* userParams;
    };

    UserParamsProxy(jobject listener, const Names& names);
    ~UserParamsProxy();

    /// What Java's `createUserParamsFrom` gives, in the frame of the call; null on any failure.
    jobject derivedObject(JavaCall& call, const kx::InkItem& source, const kx::InkItem& derived,
                          int firstPoint, const nivu::Transform& transform) const;

    JavaPeers peers;

private:
    const Names names;
};

}  // namespace jni

namespace kx {

/// Stands on ink items for a Java listener of user parameters, on whichever thread derives them.
/// A callback that fails is logged, and gives no user parameters or no bytes.
class ProxyInkItemUserParamsListener final : public InkItemUserParamsListener,
                                             public jni::UserParamsProxy {
public:
    explicit ProxyInkItemUserParamsListener(jobject listener);

    nivu::SharedPtr<InkItemUserParams> createUserParamsFrom(
        const InkItem& source, const InkItem& derived, int firstPoint,
        const nivu::Transform& transform) override;
    /// No bytes for user parameters that Java does not hold.
    std::vector<char> fromUserParamsToBytes(const InkItem& item,
                                            nivu::SharedPtr<InkItemUserParams> params) override;
    nivu::SharedPtr<InkItemUserParams> fromBytesToUserParams(
        const InkItem& item, const std::vector<char>& bytes) override;
};

class ProxyInkItemUserParamsListenerTable
    : public jni::ProxyRegistry<ProxyInkItemUserParamsListener, InkItemUserParamsListener> {
public:
    static ProxyInkItemUserParamsListener* getProxyForInkItemUserParamsListener(
        const InkItemUserParamsListener* listener) {
        return find(listener);
    }
};

/// The same on the items of a geometry component. Java is asked only to derive its object; the
/// rest is the geometry listener's.
class ProxyGeometryUserParamsListener final : public geometry::GeometryUserParamsListener,
                                              public jni::UserParamsProxy {
public:
    explicit ProxyGeometryUserParamsListener(jobject listener);

    /// Whether the calling thread is inside a callback of any of them.
    static bool isInCallback();

    UserParams createUserParamsFrom(const InkItem& source, const InkItem& derived, int firstPoint,
                                    const nivu::Transform& transform) override;
};

}  // namespace kx

namespace geometry {

/// Its key is the listener as one of ink items, so that one delete native serves both kinds.
class ProxyGeometryUserParamsListenerTable
    : public jni::ProxyRegistry<kx::ProxyGeometryUserParamsListener,
                                kx::InkItemUserParamsListener> {
public:
    static kx::ProxyGeometryUserParamsListener* getProxyForGeometryUserParamsListener(
        const GeometryUserParamsListener* listener) {
        return find(listener);
    }
};

}  // namespace geometry

namespace jni {

/// What to install for a listener that Java hands in: its one proxy. Null stays null, and a proxy,
/// which Java gets from an item, stands for itself.
kx::InkItemUserParamsListener* proxyOf(kx::InkItemUserParamsListener* listener,
                                       jobject javaListener);
/// The same for a geometry component, where the listener has a proxy of the other kind.
kx::InkItemUserParamsListener* geometryProxyOf(geometry::GeometryUserParamsListener* listener,
                                               jobject javaListener);
/// Of any kind; takes null.
void deleteUserParamsListener(kx::InkItemUserParamsListener* listener);

/// Takes over the id, under which Java has registered an object.
nivu::SharedPtr<kx::InkItemUserParams> userParamsOfId(int id);
/// 0 unless Java holds the item's user parameters.
int userParamsId(const kx::InkItem& item);
/// That of the box of one character of a word. Throws when there is no such box.
int userParamsId(const kx::Segment& word, int characterIndex);
/// The same tree over items that have this listener.
kx::Segment withUserParamsListener(const kx::Segment& segment,
                                   kx::InkItemUserParamsListener* listener);

}  // namespace jni
