/*
 * Keeps the field of a drawing available whether or not the input method runs. setConfig() moves
 * the field into mHeldField and resume() hands it back; strokes, edits and reads go to whichever
 * of the two has it.
 */
#include "component/geometry/heldsketch.h"

namespace geometry {

HeldSketch::HeldSketch(kx::InputMethodListener* listener)
    : mOwner(std::make_unique<kx::SketchInputMethod>("sketch")), mSketch(*mOwner) {
    mSketch.setListener(listener);
}

void HeldSketch::setConfig(const kx::SketchConfig& config) {
    settle();
    {
        const std::lock_guard lock(mFieldMutex);
        // A field held since an earlier configuration is the drawing, so the sketch's own must not
        // replace it.
        if (!mHeldField)
            mHeldField = mSketch.field();
    }
    // The field mutex is free by now, because resume() takes it when the listener hears of
    // success.
    mSketch.setConfig(config);
    mSketch.waitIdle();
}

void HeldSketch::resume() {
    const std::lock_guard lock(mFieldMutex);
    if (mHeldField && !mHeldField->isEmpty())
        mSketch.setField(*mHeldField);
    mHeldField.reset();
}

bool HeldSketch::runs() const {
    return !heldField();
}

kx::InkField HeldSketch::field() const {
    const std::lock_guard lock(mFieldMutex);
    return mHeldField ? *mHeldField : mSketch.field();
}

void HeldSketch::addStroke(const kx::InkItem& stroke) {
    const std::lock_guard lock(mFieldMutex);
    if (!mHeldField)
        return mSketch.addStroke(stroke);
    nivu::List<kx::InkItem> pending = mHeldField->pendingStrokes();
    pending.append(stroke);
    mHeldField->setPendingStrokes(pending);
}

void HeldSketch::editField(const Change& change) {
    // The change runs without the mutex, so its result counts only if the held field is still the
    // one it started from. Otherwise it runs again on the newer field, or on the sketch's once
    // that runs.
    while (const std::optional<kx::InkField> held = heldField()) {
        if (replaceHeld(*held, change(*held)))
            return;
    }
    mSketch.editField(change);
}

void HeldSketch::settle() {
    if (runs())
        mSketch.settle();
}

bool HeldSketch::replaceHeld(const kx::InkField& before, const kx::InkField& after) {
    const std::lock_guard lock(mFieldMutex);
    if (!mHeldField || !mHeldField->sharesDataWith(before))
        return false;
    mHeldField = after;
    return true;
}

std::optional<kx::InkField> HeldSketch::heldField() const {
    const std::lock_guard lock(mFieldMutex);
    return mHeldField;
}

}  // namespace geometry
