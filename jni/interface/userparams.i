// The application's data on ink items, and its listener that derives them.

%{
#include "ink/userparams.h"
#include "jni/proxyuserparams.h"

namespace jni {
using UserParamsHandle = nivu::SharedPtr<kx::InkItemUserParams>;
}
%}

%opaque(jni::UserParamsHandle)

namespace jni {
class UserParamsHandle {};
}

// The callbacks, which the application overrides; their natives give null.
%define %userParamsCallbacks
%extend {
    jobject createUserParamsFrom(const kx::InkItem *source, const kx::InkItem *derived,
                                 int firstPoint, const nivu::Transform *transform) {
        return nullptr;
    }
    jbyteArray fromUserParamsToBytes(const kx::InkItem *item, jobject userParams) { return nullptr; }
    jobject fromBytesToUserParams(const kx::InkItem *item, jbyteArray bytes) { return nullptr; }
}
jni::UserParamsHandle createMergedUserParams(const kx::InkItem &first, const kx::InkItem &second);
%enddef

namespace kx {

class InkItemWidthColorUserParams {
public:
    InkItemWidthColorUserParams();
    InkItemWidthColorUserParams(int width, unsigned int color);
    InkItemWidthColorUserParams(const InkItemWidthColorUserParams &other);

    int width;
    unsigned int color;
};

/// Makes the application's objects on ink that is derived from other ink, and turns them into bytes
/// and back. What is not overridden gives null: such ink has no object.
class InkItemUserParamsListener {
public:
    InkItemUserParamsListener();
    %extend { ~InkItemUserParamsListener() { jni::deleteUserParamsListener($self); } }
    %userParamsCallbacks
};

}  // namespace kx
