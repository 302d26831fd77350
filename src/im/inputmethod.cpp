/*
 * Forwards the public calls of an input method to the driver behind `d`, and carries the driver's
 * events back to one listener. Calls go in through the pen, stroke, field and gesture methods;
 * results come out through the getters and the `notify...` methods. Both ends may be absent:
 * without a driver, commands do nothing and getters return default values, and without a listener,
 * gestures fall back to the driver's own handling. `releaseDriver` ends the connection, after
 * which the object can still be called but has no effect on ink.
 */
#include "im/inputmethod.h"

#include "im/inputmethodlistener.h"
#include "im/inputmethodprivate.h"
#include "im/inputmethodthread.h"

namespace kx {

// Parts of a derived class are already destroyed when this body runs, so whatever the driver calls
// on the facade from here reaches this class's versions of virtual methods at most.
InputMethod::~InputMethod() {
    releaseDriver();
}

// Without a driver the configuration is dropped, not kept for later: `config` then still returns a
// default-constructed one.
void InputMethod::setConfig(const InputMethodConfig& config) {
    if (d)
        d->setConfig(config);
}

InputMethodConfig InputMethod::config() const {
    return d ? d->currentConfig() : InputMethodConfig();
}

nivu::String InputMethod::name() const {
    return d ? d->id() : nivu::String();
}

// The order of pen calls is not checked here; each goes straight to the driver, and no point or
// stroke is buffered in this class.
void InputMethod::penDown() {
    if (d)
        d->penDown();
}

void InputMethod::penMove(const nivu::Point& point) {
    if (d)
        d->penMove(point);
}

void InputMethod::penAbort() {
    if (d)
        d->penAbort();
}

// Same path as the longer overload, with a null parameter object and a null listener, so the
// driver has to accept both as null.
void InputMethod::penUp() {
    penUp(nullptr, nullptr);
}

void InputMethod::penUp(nivu::SharedPtr<InkItemUserParams> userParams,
                        InkItemUserParamsListener* userParamsListener) {
    if (d)
        d->penUp(userParams, userParamsListener);
}

void InputMethod::addStroke(const InkItem& stroke) {
    if (d)
        d->addStroke(stroke);
}

// Hands the list over in one call and does not loop over `addStroke`, so the driver sees the
// strokes as one batch.
void InputMethod::addStrokes(const nivu::List<InkItem>& strokes) {
    if (d)
        d->addStrokes(strokes);
}

// The marker is an int chosen by the caller; `notifyFlowSync` hands an int marker to the listener
// in the other direction.
void InputMethod::setFlowMarker(int marker) {
    if (d)
        d->setFlowMarker(marker);
}

void InputMethod::setField(const InkField& field) {
    if (d)
        d->setField(field);
}

// A default-constructed field can also mean that there is no driver, so the result alone does not
// tell an empty page from a released one.
InkField InputMethod::field() const {
    return d ? d->field() : InkField();
}

// `change` receives a field and returns the field to use in its place; it must return a complete
// field, not only the part that differs. Without a driver it is never called.
void InputMethod::editField(const std::function<InkField(const InkField&)>& change) {
    if (d)
        d->edit(change, true);
}

void InputMethod::enableGestures(nivu::Flags<Gesture> gestures) {
    if (d)
        d->enableGestures(gestures);
}

void InputMethod::disableGestures(nivu::Flags<Gesture> gestures) {
    if (d)
        d->disableGestures(gestures);
}

// Without a driver no flag is set, whatever was enabled before.
nivu::Flags<InputMethod::Gesture> InputMethod::gestureSet() const {
    return d ? d->gesturesEnabled() : nivu::Flags<Gesture>();
}

// `NotAGesture` is the answer without a driver too, which fits the empty list from
// `gestureStrokes`.
InputMethod::GestureType InputMethod::gestureType() const {
    return d ? d->gestureType() : GestureType::NotAGesture;
}

nivu::List<InkItem> InputMethod::gestureStrokes() const {
    return d ? d->gestureStrokes() : nivu::List<InkItem>();
}

// Returns at once without a driver, as there is nothing to wait for.
void InputMethod::waitIdle() {
    if (d)
        d->waitIdle();
}

void InputMethod::waitReco() {
    if (d)
        d->waitReco();
}

// The point is ignored: this implementation claims no position.
bool InputMethod::contains(const nivu::Point&) const {
    return false;
}

// Derived from `errorCode` alone, so an object without a driver counts as not failed, even though
// its calls do nothing.
bool InputMethod::failed() const {
    return errorCode() != Error::None;
}

InputMethod::Error InputMethod::errorCode() const {
    return d ? d->errorCode() : Error::None;
}

// Joins the fixed text for the code with the driver's message, if there is one. `MalformedInput`
// with the message "bad stroke" gives "Malformed input (bad stroke)"; with an empty message it
// stays "Malformed input", without brackets.
nivu::String InputMethod::errorString() const {
    const nivu::String text = errorCodeToString(errorCode());
    const nivu::String message = d ? d->errorMessage() : nivu::String();
    return message.isEmpty() ? text : text + " (" + message + ")";
}

// The switch has no default label, so that compilers can warn when a new enumerator lacks a text.
nivu::String InputMethod::errorCodeToString(Error error) {
    switch (error) {
        case Error::None:
            return "No error";
        case Error::EngineNotLoaded:
            return "Recognition engine cannot be loaded.";
        case Error::EngineNotInitialized:
            return " Recognition engine cannot be initialized.";
        case Error::NotConfigured:
            return "Configuration has not been set";
        case Error::UnsuitableConfiguration:
            return "Configuration is unsuitable to this input method";
        case Error::ResourceNotLoaded:
            return "Resource file cannot be loaded";
        case Error::MissingAlphabetKnowledge:
            return "Missing alphabet knowledge resource";
        case Error::UnsuitableAlphabetKnowledge:
            return "Alphabet knowledge resource is unsuitable to this input method";
        case Error::MalformedInput:
            return "Malformed input";
        case Error::ThreadNotStarted:
            return "Recognition thread cannot be started";
    }
    // Reached only by a value outside the listed enumerators, such as one cast from an integer.
    return "Unknown error";
}

// Names one gesture, not a combination: flags joined into a value that matches no enumerator get
// the empty string at the end. `All` has a name of its own.
nivu::String InputMethod::gestureName(Gesture gesture) {
    switch (gesture) {
        case Gesture::Space:
            return "Space";
        case Gesture::Backspace:
            return "Backspace";
        case Gesture::Return:
            return "Return";
        case Gesture::SingleTap:
            return "Single Tap";
        case Gesture::Insert:
            return "Insert";
        case Gesture::Join:
            return "Join";
        case Gesture::Erase:
            return "Erase";
        case Gesture::Selection:
            return "Selection";
        case Gesture::Overwrite:
            return "Overwrite";
        case Gesture::Underline:
            return "Underline";
        case Gesture::Junction:
            return "Junction";
        case Gesture::Perpendicular:
            return "Perpendicular";
        case Gesture::Parallel:
            return "Parallel";
        case Gesture::Length:
            return "Length";
        case Gesture::Angle:
            return "Angle";
        case Gesture::All:
            return "All";
        case Gesture::Unnamed:
            break;
    }
    return nivu::String();
}

// Names the shape that was drawn, where `gestureName` names the action. The two lists differ:
// `StrikeThrough` and `ScratchOut` exist only here, `Erase` and `Insert` only there.
nivu::String InputMethod::gestureTypeName(GestureType type) {
    switch (type) {
        case GestureType::NotAGesture:
            return "Not a Gesture";
        case GestureType::StrikeThrough:
            return "Strike Through";
        case GestureType::ScratchOut:
            return "Scratch Out";
        // Both kinds of cut share one name, so the text cannot be turned back into a single type.
        case GestureType::VerticalCut:
        case GestureType::VerticalCut2:
            return "Vertical Cut";
        case GestureType::JoinLink:
            return "Join Link";
        case GestureType::Selection:
            return "Selection";
        case GestureType::Overwrite:
            return "Overwrite";
        case GestureType::PigTail:
            return "Pig Tail";
        case GestureType::Backspace:
            return "Backspace";
        case GestureType::Space:
            return "Space";
        case GestureType::Return:
            return "Return";
        case GestureType::Underline:
            return "Underline";
        case GestureType::Junction:
            return "Junction";
        case GestureType::Perpendicular:
            return "Perpendicular";
        case GestureType::Parallel:
            return "Parallel";
        case GestureType::Length:
            return "Length";
        case GestureType::Angle:
            break;
    }
    return nivu::String();
}

// The public defaults take a field and return a field. Without a driver the result is an empty
// field and not the one passed in, so a caller that stores it unchecked loses its content.
InkField InputMethod::defaultSpaceGesture(const InkField& field) {
    return d ? d->defaultSpaceGesture(field) : InkField();
}

InkField InputMethod::defaultBackspaceGesture(const InkField& field) {
    return d ? d->defaultBackspaceGesture(field) : InkField();
}

InkField InputMethod::defaultReturnGesture(const InkField& field, const InkLocation& location) {
    return d ? d->defaultReturnGesture(field, location) : InkField();
}

InkField InputMethod::defaultSingleTapGesture(const InkField& field, const InkLocation& location) {
    return d ? d->defaultSingleTapGesture(field, location) : InkField();
}

// `moveText` is passed on untouched. The default run by `notifyInsertGesture` passes no such
// choice and leaves it to the driver.
InkField InputMethod::defaultInsertGesture(const InkField& field, const InkLocation& location,
                                           bool moveText) {
    return d ? d->defaultInsertGesture(field, location, moveText) : InkField();
}

InkField InputMethod::defaultJoinGesture(const InkField& field, const InkLocation& location,
                                         float margin) {
    return d ? d->defaultJoinGesture(field, location, margin) : InkField();
}

// Works on a range where insert and join work on a location; `notifyEraseGesture` likewise leaves
// `moveText` to the driver.
InkField InputMethod::defaultEraseGesture(const InkField& field, const InkRange& range,
                                          bool moveText) {
    return d ? d->defaultEraseGesture(field, range, moveText) : InkField();
}

InkField InputMethod::defaultOverwriteGesture(const InkField& field, const InkRange& range) {
    return d ? d->defaultOverwriteGesture(field, range) : InkField();
}

InkField InputMethod::defaultSelectionGesture(const InkField& field, const InkRange& range) {
    return d ? d->defaultSelectionGesture(field, range) : InkField();
}

InkField InputMethod::defaultUnderlineGesture(const InkField& field, const InkRange& range) {
    return d ? d->defaultUnderlineGesture(field, range) : InkField();
}

InkField InputMethod::defaultJunctionGesture(const InkField& field, const InkRange& range) {
    return d ? d->defaultJunctionGesture(field, range) : InkField();
}

InkField InputMethod::defaultPerpendicularGesture(const InkField& field, const InkRange& range) {
    return d ? d->defaultPerpendicularGesture(field, range) : InkField();
}

InkField InputMethod::defaultParallelGesture(const InkField& field, const InkRange& range) {
    return d ? d->defaultParallelGesture(field, range) : InkField();
}

InkField InputMethod::defaultAngleGesture(const InkField& field, const InkRange& range) {
    return d ? d->defaultAngleGesture(field, range) : InkField();
}

// Belongs to `Gesture::Length` and `notifyLengthGesture`, in spite of the longer name.
InkField InputMethod::defaultLengthEqualityGesture(const InkField& field, const InkRange& range) {
    return d ? d->defaultLengthEqualityGesture(field, range) : InkField();
}

// The one query that does not test `d` first: without a driver, `isWorkerOf` receives null and
// must cope with it.
bool InputMethod::isCalledByItsWorker() const {
    return InputMethodThread::isWorkerOf(d.get());
}

// Copies the listener pointer once, so that the test and the call use the same value even if
// `listener` changes between them. The copy does not own the listener, which must live until the
// call returns. The other `notify...` methods follow the same pattern.
void InputMethod::notifyConfigured(Error error) {
    if (InputMethodListener* const told = listener)
        told->configured(this, error);
}

// Has no fallback, like the notices for configuration, update and flow: with no listener it is
// simply lost, as it asks for no change to the ink.
void InputMethod::notifyProgress(int done, int total) {
    if (InputMethodListener* const told = listener)
        told->progress(this, done, total);
}

void InputMethod::notifyUpdate() {
    if (InputMethodListener* const told = listener)
        told->update(this);
}

void InputMethod::notifyFlowSync(int marker) {
    if (InputMethodListener* const told = listener)
        told->flowSync(this, marker);
}

// Either the listener or the driver handles a gesture, never both from here. A listener that
// ignores the call therefore suppresses the driver's default. With neither present, the gesture is
// dropped. The gesture notices below choose in the same way.
void InputMethod::notifySpaceGesture() {
    if (InputMethodListener* const told = listener)
        told->spaceGesture(this);
    else if (d)
        d->defaultSpaceGesture();
}

void InputMethod::notifyBackspaceGesture() {
    if (InputMethodListener* const told = listener)
        told->backspaceGesture(this);
    else if (d)
        d->defaultBackspaceGesture();
}

// The default called here takes only the location. It is a different overload from the one behind
// the public `defaultReturnGesture`, which is given a field and returns one.
void InputMethod::notifyReturnGesture(const InkLocation& location) {
    if (InputMethodListener* const told = listener)
        told->returnGesture(this, location);
    else if (d)
        d->defaultReturnGesture(location);
}

void InputMethod::notifySingleTapGesture(const InkLocation& location) {
    if (InputMethodListener* const told = listener)
        told->singleTapGesture(this, location);
    else if (d)
        d->defaultSingleTapGesture(location);
}

void InputMethod::notifyInsertGesture(const InkLocation& location) {
    if (InputMethodListener* const told = listener)
        told->insertGesture(this, location);
    else if (d)
        d->defaultInsertGesture(location);
}

void InputMethod::notifyJoinGesture(const InkLocation& location) {
    if (InputMethodListener* const told = listener)
        told->joinGesture(this, location);
    else if (d)
        d->defaultJoinGesture(location);
}

// The range goes unchanged to whichever side handles the gesture, so listener and default act on
// the same ink.
void InputMethod::notifyEraseGesture(const InkRange& range) {
    if (InputMethodListener* const told = listener)
        told->eraseGesture(this, range);
    else if (d)
        d->defaultEraseGesture(range);
}

void InputMethod::notifyOverwriteGesture(const InkRange& range) {
    if (InputMethodListener* const told = listener)
        told->overwriteGesture(this, range);
    else if (d)
        d->defaultOverwriteGesture(range);
}

void InputMethod::notifySelectionGesture(const InkRange& range) {
    if (InputMethodListener* const told = listener)
        told->selectionGesture(this, range);
    else if (d)
        d->defaultSelectionGesture(range);
}

void InputMethod::notifyUnderlineGesture(const InkRange& range) {
    if (InputMethodListener* const told = listener)
        told->underlineGesture(this, range);
    else if (d)
        d->defaultUnderlineGesture(range);
}

void InputMethod::notifyJunctionGesture(const InkRange& range) {
    if (InputMethodListener* const told = listener)
        told->junctionGesture(this, range);
    else if (d)
        d->defaultJunctionGesture(range);
}

void InputMethod::notifyPerpendicularGesture(const InkRange& range) {
    if (InputMethodListener* const told = listener)
        told->perpendicularGesture(this, range);
    else if (d)
        d->defaultPerpendicularGesture(range);
}

void InputMethod::notifyAngleGesture(const InkRange& range) {
    if (InputMethodListener* const told = listener)
        told->angleGesture(this, range);
    else if (d)
        d->defaultAngleGesture(range);
}

void InputMethod::notifyParallelGesture(const InkRange& range) {
    if (InputMethodListener* const told = listener)
        told->parallelGesture(this, range);
    else if (d)
        d->defaultParallelGesture(range);
}

// Falls back to the length equality default; a new gesture needs its listener call and its
// fallback paired by hand like this, as no table links them.
void InputMethod::notifyLengthGesture(const InkRange& range) {
    if (InputMethodListener* const told = listener)
        told->lengthGesture(this, range);
    else if (d)
        d->defaultLengthEqualityGesture(range);
}

// May be called more than once: the first call empties `d`, and later ones, such as that from the
// destructor, find nothing to do.
void InputMethod::releaseDriver() {
    if (d)
        d->facadeGone(this);
    // Must come after `facadeGone`, which needs the pointer. The driver hears that this facade is
    // gone before the facade gives up its hold on it.
    d.reset();
}

}  // namespace kx
