// The natives of the test class Handles: objects that natives take, and that no native makes.

#include <jni.h>

#include <sstream>

#include "component/geometry/iteminfo.h"
#include "document/documentlistener.h"
#include "hwr/documentengine.h"
#include "render/tools/pen.h"

namespace {

// Implements the callbacks with empty bodies, so a native can be given a listener that does not
// react.
class DeafListener : public nivu::DocumentListener {
    void documentSavedToTempWithSuccess(bool) override {}
    void documentSavedWithSuccess(bool) override {}
    void documentSavedAsWithSuccess(const nivu::String&, bool) override {}
    void documentPageNumberChanged(int, bool) override {}
    void documentPathChanged(const nivu::String&, bool) override {}
};

// The pointer is converted to Base before it becomes a number. A native that casts the handle back
// to Base needs this exact address, which can differ from that of the derived object.
template <class Base>
jlong handleOf(Base* object) {
    return reinterpret_cast<jlong>(object);
}

}  // namespace

extern "C" {

JNIEXPORT jlong JNICALL Java_Handles_newPen(JNIEnv*, jclass) {
    return handleOf<nivu::Tool>(new nivu::Pen(nullptr, nullptr));
}

JNIEXPORT jlong JNICALL Java_Handles_newDocumentListener(JNIEnv*, jclass) {
    return handleOf<nivu::DocumentListener>(new DeafListener);
}

JNIEXPORT jlong JNICALL Java_Handles_stream(JNIEnv*, jclass) {
    // Being static, the stream outlives the call, so the handle stays valid; repeated calls return
    // the same stream.
    static std::istringstream empty;
    return handleOf(&empty);
}

JNIEXPORT jlong JNICALL Java_Handles_floats(JNIEnv*, jclass) {
    // Static storage starts at zero, and values written through the handle remain for the next
    // caller.
    static float cells[4];
    return handleOf(cells);
}

JNIEXPORT jlong JNICALL Java_Handles_metadata(JNIEnv*, jclass) {
    return handleOf(engineapi::call<&engineapi::JsonInterface::createObject>(
        nivu::EngineFactory::instance()->handle()));
}

JNIEXPORT jlong JNICALL Java_Handles_itemInfoContext(JNIEnv*, jclass) {
    // One context serves all calls and is not the caller's to delete.
    static kx::ItemInfoContext context{.label = "a"};
    return handleOf(&context);
}
}
