/*
 * Gives each gesture callback a default body: it passes the facade's matching default edit to
 * editField, which reads the field and puts the result. The edit works on the field that editField
 * hands it, and runs again on a newer one if the field changed meanwhile, so it should only
 * compute. The lambdas capture by reference because editField is done with them when it returns.
 * The other callbacks do nothing unless overridden.
 */
#include "im/inputmethodlistener.h"

namespace kx {

// The outcome is stored before this is called, so errorCode tells it even to an application that
// ignores the callback.
void InputMethodListener::configured(InputMethod*, InputMethod::Error) {}

void InputMethodListener::spaceGesture(InputMethod* inputMethod) {
    // The default edits are virtual, so a facade class that overrides one changes what this
    // callback does.
    inputMethod->editField(
        [&](const InkField& field) { return inputMethod->defaultSpaceGesture(field); });
}

void InputMethodListener::backspaceGesture(InputMethod* inputMethod) {
    inputMethod->editField(
        [&](const InkField& field) { return inputMethod->defaultBackspaceGesture(field); });
}

void InputMethodListener::returnGesture(InputMethod* inputMethod, const InkLocation& location) {
    inputMethod->editField(
        [&](const InkField& field) { return inputMethod->defaultReturnGesture(field, location); });
}

void InputMethodListener::singleTapGesture(InputMethod* inputMethod, const InkLocation& location) {
    inputMethod->editField([&](const InkField& field) {
        return inputMethod->defaultSingleTapGesture(field, location);
    });
}

void InputMethodListener::insertGesture(InputMethod* inputMethod, const InkLocation& location) {
    // True is also what InputMethodPrivate passes for its own default insert, so the gesture acts
    // alike with and without a listener.
    inputMethod->editField([&](const InkField& field) {
        return inputMethod->defaultInsertGesture(field, location, true);
    });
}

void InputMethodListener::joinGesture(InputMethod* inputMethod, const InkLocation& location) {
    inputMethod->editField(
        [&](const InkField& field) { return inputMethod->defaultJoinGesture(field, location, 0); });
}

void InputMethodListener::eraseGesture(InputMethod* inputMethod, const InkRange& range) {
    // As with insert, text is moved: the same argument as in the driver's own default erase.
    inputMethod->editField([&](const InkField& field) {
        return inputMethod->defaultEraseGesture(field, range, true);
    });
}

void InputMethodListener::overwriteGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->editField(
        [&](const InkField& field) { return inputMethod->defaultOverwriteGesture(field, range); });
}

void InputMethodListener::selectionGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->editField(
        [&](const InkField& field) { return inputMethod->defaultSelectionGesture(field, range); });
}

void InputMethodListener::underlineGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->editField(
        [&](const InkField& field) { return inputMethod->defaultUnderlineGesture(field, range); });
}

void InputMethodListener::junctionGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->editField(
        [&](const InkField& field) { return inputMethod->defaultJunctionGesture(field, range); });
}

void InputMethodListener::perpendicularGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->editField([&](const InkField& field) {
        return inputMethod->defaultPerpendicularGesture(field, range);
    });
}

void InputMethodListener::angleGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->editField(
        [&](const InkField& field) { return inputMethod->defaultAngleGesture(field, range); });
}

void InputMethodListener::parallelGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->editField(
        [&](const InkField& field) { return inputMethod->defaultParallelGesture(field, range); });
}

void InputMethodListener::lengthGesture(InputMethod* inputMethod, const InkRange& range) {
    inputMethod->editField([&](const InkField& field) {
        return inputMethod->defaultLengthEqualityGesture(field, range);
    });
}

void InputMethodListener::progress(InputMethod*, int, int) {}

void InputMethodListener::update(InputMethod*) {}

// A marker set while nothing is configured arrives here at once, on the thread that set it.
void InputMethodListener::flowSync(InputMethod*, int) {}

}  // namespace kx
