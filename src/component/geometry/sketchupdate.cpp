// How the page and the history follow the field of the sketch.

#include "component/componentlistener.h"
#include "component/geometry/geometrycomponentprivate.h"
#include "component/geometry/geometrylog.h"
#include "ink/beautification/formatter.h"
#include "render/pagerenderer.h"

namespace geometry {

namespace {

/// The component whose listener this thread is telling of an update.
thread_local const GeometryComponentPrivate* toldByThisThread = nullptr;

bool hasTree(const kx::InkField& field, const kx::Segment& tree) {
    const kx::Segment own = field.topLevelSegment();
    return own.sharesDataWith(tree) || (own.isEmpty() && tree.isEmpty());
}

bool isFrozen(const kx::InkField& field) {
    return field.tagRange(kx::InkTag::Frozen) == field.topLevelSegment().inkRange();
}

}  // namespace

void GeometryComponentPrivate::update(kx::InputMethod*) {
    onSketchUpdate(Cause::FieldChanged);
}

void GeometryComponentPrivate::onSketchUpdate(Cause cause) {
    const Progress progress = showField(cause);
    if (progress == Progress::MustBeautify)
        return beautifyField();
    if (progress == Progress::Written)
        tellUpdate();
}

void GeometryComponentPrivate::tellUpdate() {
    kx::ComponentListener* const listener = getComponentListener();
    if (!listener)
        return;
    const auto* const toldBefore = std::exchange(toldByThisThread, this);
    listener->update(mComponent);
    toldByThisThread = toldBefore;
}

auto GeometryComponentPrivate::showField(Cause cause) -> Progress {
    const LockedPage page(*this);
    const kx::InkField field = mSketch.field();
    std::unique_lock state(mStateMutex);
    if (const Progress next = nextStepFor(field, cause); next != Progress::Written)
        return next;
    mWrittenTree = field.topLevelSegment();
    mRewriteIsDue = false;
    recordStep(field);
    const GeometryParameters parameters = mParameters;
    const nivu::ParameterizedBrush brush = pen()->currentBrush();
    state.unlock();

    if (!page)
        return Progress::Nothing;
    mWriter.writeToPage(field, parameters, brush);
    renderer()->notifyPageModified();
    return Progress::Written;
}

auto GeometryComponentPrivate::nextStepFor(const kx::InkField& field, Cause cause) const
    -> Progress {
    if (!field.pendingStrokes().isEmpty())
        return Progress::Nothing;
    // A stroke that comes while a gesture is carried out is not pending as yet. The rewrite that
    // is due will show the new settings.
    if (cause == Cause::DisplayChanged && (mRewriteIsDue || field.isEmpty()))
        return Progress::Nothing;
    if (cause == Cause::FieldChanged && !mRewriteIsDue && hasTree(field, mWrittenTree))
        return Progress::Nothing;
    // A step has settled before, whatever the clock says of its ink now.
    if (!field.isEmpty() && !isFrozen(field) && mSketch.runs() &&
        !hasTree(field, mUndoStack.current().topLevelSegment()))
        return Progress::Nothing;
    const bool hasStrokes = field.topLevelSegment().inkRange().has(kx::InkItem::Stroke);
    return hasStrokes && !hasTree(field, mBeautifiedTree) ? Progress::MustBeautify
                                                          : Progress::Written;
}

void GeometryComponentPrivate::recordStep(const kx::InkField& field) {
    const bool isCurrentStep = hasTree(field, mUndoStack.current().topLevelSegment());
    if (mSkipUndoStep) {
        driverLog("onSketchUpdate : tryAddUndoRedoStep : ignored");
        if (!isCurrentStep)
            mUndoStack.replaceCurrent(field);
    } else if (!isCurrentStep) {
        mUndoStack.add(field);
    }
}

void GeometryComponentPrivate::beautifyField() {
    editField([this](const kx::InkField& field) -> std::optional<kx::InkField> {
        std::unique_lock state(mStateMutex);
        if (nextStepFor(field, Cause::FieldChanged) != Progress::MustBeautify)
            return std::nullopt;
        const GeometryParameters parameters = mParameters;
        state.unlock();
        const kx::InkField beautified = kx::Formatter::fontifyShapesField(field, parameters);
        state.lock();
        mBeautifiedTree = beautified.topLevelSegment();
        return beautified;
    });
}

/// What a listener makes of a step that it is shown belongs to that step: as one of its own it
/// would let no undo get past.
bool GeometryComponentPrivate::editDrawing(const Edit& edit) {
    return editField([&](const kx::InkField& field) {
        std::optional<kx::InkField> edited = edit(field);
        if (edited && toldByThisThread != this) {
            const StateLock state(mStateMutex);
            mSkipUndoStep = false;
        }
        return edited;
    });
}

bool GeometryComponentPrivate::editField(const Edit& edit) {
    std::optional<kx::InkField> edited;
    kx::Segment source;
    mSketch.editField([&](const kx::InkField& field) {
        // New strokes alone are no reason to do the work again.
        if (!edited || !hasTree(field, source)) {
            source = field.topLevelSegment();
            edited = edit(field);
        }
        if (!edited)
            return field;
        edited->setPendingStrokes(field.pendingStrokes());
        return *edited;
    });
    if (!edited)
        return false;
    recordEdit(*edited);
    followFieldUnlessRunning();
    return true;
}

/// Left to the worker, it would be one step with whatever the application does next. With a stroke
/// that has not settled, it is.
void GeometryComponentPrivate::recordEdit(const kx::InkField& edited) {
    const LockedPage page(*this);
    const bool isLatest = hasTree(mSketch.field(), edited.topLevelSegment());
    const StateLock state(mStateMutex);
    if (!isLatest || mRewriteIsDue || !edited.pendingStrokes().isEmpty())
        return;
    if (toldByThisThread == this)
        mUndoStack.replaceCurrent(edited);
    else
        recordStep(edited);
}

void GeometryComponentPrivate::followFieldUnlessRunning() {
    if (!mSketch.runs())
        onSketchUpdate(Cause::FieldChanged);
}

}  // namespace geometry
