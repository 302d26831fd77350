// Undo, redo, clearing and saved states: each gives the sketch another field.

#include "component/geometry/geometrycomponentprivate.h"
#include "component/geometry/geometrylog.h"
#include "component/geometry/savedstate.h"
#include "render/pagerenderer.h"

namespace geometry {

bool GeometryComponentPrivate::canUndo() const {
    const StateLock state(mStateMutex);
    return mUndoStack.canUndo();
}

bool GeometryComponentPrivate::canRedo() const {
    const StateLock state(mStateMutex);
    return mUndoStack.canRedo();
}

bool GeometryComponentPrivate::undo() {
    driverLog("undo :");
    return goToStep(&GeometryComponentPrivate::stepBack);
}

bool GeometryComponentPrivate::redo() {
    driverLog("redo :");
    return goToStep(&GeometryComponentPrivate::stepForward);
}

void GeometryComponentPrivate::clearUndoRedo() {
    UndoStack dropped;  // outlives the lock
    const StateLock state(mStateMutex);
    std::swap(mUndoStack, dropped);
    // Only the drawing at the current position stays, as the single step at index 0. An empty
    // drawing leaves an empty stack.
    if (const kx::InkField drawing = dropped.current(); !drawing.isEmpty())
        mUndoStack = UndoStack({drawing}, 0);
    mSkipUndoStep = false;
}

void GeometryComponentPrivate::clearPage(bool notify) {
    // Has to come before the page's lock, since the worker needs that lock to write what has
    // settled.
    mSketch.settle();
    {
        const LockedPage page(*this);
        if (!page)
            return;
        PageInputDispatcher::clearPage(notify);
        mWriter.forgetColors();
        {
            const StateLock state(mStateMutex);
            mStrokes.clear();
            // The cleared field does not come from the stack, so it may be recorded as a step of
            // its own.
            mSkipUndoStep = false;
        }
        putField({}, false);
    }
    renderer()->notifyPageModified();
    followFieldUnlessRunning();
    mSketch.settle();
}

kx::Archive GeometryComponentPrivate::currentState() {
    driverLog("currentState :");
    mSketch.settle();
    std::unique_lock state(mStateMutex);
    // The stack is copied so that writing the archive needs no lock. Without a page the archive
    // gets no stack.
    const UndoStack stack = mUndoStack;
    const bool hasPage = static_cast<bool>(mPage);
    state.unlock();

    stack.logPosition();
    kx::Archive archive(kx::Archive::currentVersion);
    if (hasPage)
        writeState(archive, stack);
    return archive;
}

void GeometryComponentPrivate::setState(kx::Archive& archive,
                                        kx::InkItemUserParamsListener* listener) {
    driverLog("setState :");
    if (!heldPage())
        return driverLog.failure("Failed to restore a state: there is no page!");
    archive.userParamsListener = listener ? listener : ownUserParamsListener();
    // Read before anything is touched, so an archive that cannot be read leaves stack, field and
    // page as they were.
    const std::optional<UndoStack> restored = readState(archive);
    if (!restored)
        return;
    restored->logPosition();

    mSketch.settle();
    {
        // After the swap this holds the old stack. Declared before the page's lock, it is
        // destroyed after both locks are free.
        UndoStack dropped = *restored;
        const LockedPage page(*this);
        {
            const StateLock state(mStateMutex);
            std::swap(mUndoStack, dropped);
            mSkipUndoStep = true;
        }
        const bool hasNoDrawing = restored->size() == 0;
        // A position of 0 or more puts that step's field. A stack without steps still replaces a
        // drawing that the page shows, but where none is shown the page's content is left alone.
        if (restored->index() >= 0 || (hasNoDrawing && !mWriter.shownField().isEmpty()))
            putField(restored->current(), false);
        else if (hasNoDrawing)
            forgetField();
    }
    followFieldUnlessRunning();
}

bool GeometryComponentPrivate::goToStep(bool (GeometryComponentPrivate::*step)()) {
    mSketch.settle();
    {
        const LockedPage page(*this);
        // Only where nobody could wait for them. What becomes of them is a step of its own.
        const bool strokesWait = !mSketch.field().pendingStrokes().isEmpty();
        std::unique_lock state(mStateMutex);
        if (!page || !(this->*step)())
            return false;
        // Strokes that still wait will change the field once they are recognised, so in that case
        // the next step must not be skipped.
        mSkipUndoStep = !strokesWait;
        mUndoStack.logPosition();
        const kx::InkField field = mUndoStack.current();
        state.unlock();
        putField(field, true);
    }
    followFieldUnlessRunning();
    mSketch.settle();
    return true;
}

/// One recorded stroke goes, and the last that stays ends now.
bool GeometryComponentPrivate::stepBack() {
    if (!mUndoStack.undo())
        return false;
    if (!mStrokes.empty())
        mStrokes.pop_back();
    // The strokes move by the same time, which keeps the gaps: with strokes at 0 and 4 seconds and
    // the clock at 10, the age is 6 and they move to 6 and 10.
    const std::int64_t age = mStrokes.empty() ? 0 : mStrokes.back().timeStamp().elapsed();
    for (kx::InkItem& stroke : mStrokes)
        stroke.setTimeStamp(stroke.timeStamp().shifted(age));
    return true;
}

/// What the page shows is no drawing of the sketch, and stays.
void GeometryComponentPrivate::forgetField() {
    {
        const StateLock state(mStateMutex);
        // With no tree written and no rewrite due, the empty field gives no reason to rewrite the
        // page.
        mWrittenTree = {};
        mRewriteIsDue = false;
    }
    mSketch.editField([](const kx::InkField&) { return kx::InkField(); });
}

void GeometryComponentPrivate::putField(const kx::InkField& field, bool keepPendingStrokes) {
    {
        const StateLock state(mStateMutex);
        mRewriteIsDue = true;
    }
    // May run more than once, so the waiting strokes are taken from the field it is given each
    // time; one added in between is not lost.
    mSketch.editField([&](const kx::InkField& before) {
        kx::InkField after = field;
        after.setPendingStrokes(keepPendingStrokes ? before.pendingStrokes()
                                                   : nivu::List<kx::InkItem>());
        return after;
    });
}

}  // namespace geometry
