#pragma once

#include <jni.h>

#include "ink/userparams.h"

namespace kx {

/// User parameters kept as a Java object in a registry on the Java side; owns its entry there.
///
/// Never attaches a thread: without a Java environment nothing is registered or removed.
class JniInkItemUserParams : public InkItemUserParams {
public:
    JniInkItemUserParams() = default;
    explicit JniInkItemUserParams(int id);
    explicit JniInkItemUserParams(jobject object);
    ~JniInkItemUserParams() override;
    JniInkItemUserParams(const JniInkItemUserParams&) = delete;
    JniInkItemUserParams& operator=(const JniInkItemUserParams&) = delete;

    /// Finds the registry now, for the threads of the library, which can't find it by name.
    static void findRegistry();

    /// A new global reference, which the caller deletes, or null.
    jobject getObject() const;
    /// -1 for none.
    int getUserParamsId() const { return userParamsId; }

private:
    int userParamsId = -1;
};

}  // namespace kx
