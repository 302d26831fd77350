#include "im/inputmethodlistener.h"

namespace kx {

void InputMethodListener::configured(InputMethod*, InputMethod::Error) {}

void InputMethodListener::spaceGesture(InputMethod* inputMethod) {
    inputMethod->setField(inputMethod->defaultSpaceGesture(inputMethod->field()));
}

void InputMethodListener::backspaceGesture(InputMethod* inputMethod) {
    inputMethod->setField(inputMethod->defaultBackspaceGesture(inputMethod->field()));
}

void InputMethodListener::returnGesture(InputMethod* inputMethod, const InkLocation& location) {
    inputMethod->setField(inputMethod->defaultReturnGesture(inputMethod->field(), location));
}

void InputMethodListener::singleTapGesture(InputMethod* inputMethod, const InkLocation& location) {
    inputMethod->setField(inputMethod->defaultSingleTapGesture(inputMethod->field(), location));
}

void InputMethodListener::insertGesture(InputMethod* inputMethod, const InkLocation& location) {
    inputMethod->setField(inputMethod->defaultInsertGesture(inputMethod->field(), location, true));
}

void InputMethodListener::joinGesture(InputMethod* inputMethod, const InkLocation& location) {
    inputMethod->setField(inputMethod->defaultJoinGesture(inputMethod->field(), location, 0));
}

void InputMethodListener::eraseGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->setField(inputMethod->defaultEraseGesture(inputMethod->field(), range, true));
}

void InputMethodListener::overwriteGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->setField(inputMethod->defaultOverwriteGesture(inputMethod->field(), range));
}

void InputMethodListener::selectionGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->setField(inputMethod->defaultSelectionGesture(inputMethod->field(), range));
}

void InputMethodListener::underlineGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->setField(inputMethod->defaultUnderlineGesture(inputMethod->field(), range));
}

void InputMethodListener::junctionGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->setField(inputMethod->defaultJunctionGesture(inputMethod->field(), range));
}

void InputMethodListener::perpendicularGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->setField(inputMethod->defaultPerpendicularGesture(inputMethod->field(), range));
}

void InputMethodListener::angleGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->setField(inputMethod->defaultAngleGesture(inputMethod->field(), range));
}

void InputMethodListener::parallelGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->setField(inputMethod->defaultParallelGesture(inputMethod->field(), range));
}

void InputMethodListener::lengthGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->setField(inputMethod->defaultLengthEqualityGesture(inputMethod->field(), range));
}

void InputMethodListener::progress(InputMethod*, int, int) {}

void InputMethodListener::update(InputMethod*) {}

void InputMethodListener::flowSync(InputMethod*, int) {}

}  // namespace kx
