#include "component/geometry/undostack.h"

#include "component/geometry/geometrylog.h"

namespace geometry {

void UndoStack::add(const kx::InkField& field) {
    driverLog("tryAddUndoRedoStep : ");
    mSteps.erase(mSteps.begin() + (mIndex + 1), mSteps.end());
    if (mSteps.empty())
        mSteps.emplace_back();
    mSteps.push_back(field);
    if (size() > maxSize)
        mSteps.erase(mSteps.begin(), mSteps.end() - maxSize);
    mIndex = size() - 1;
    logPosition();
}

void UndoStack::replaceCurrent(const kx::InkField& field) {
    if (mIndex < 0)
        return add(field);
    mSteps[static_cast<std::size_t>(mIndex)] = field;
}

bool UndoStack::undo() {
    if (!canUndo())
        return false;
    --mIndex;
    return true;
}

bool UndoStack::redo() {
    if (!canRedo())
        return false;
    ++mIndex;
    return true;
}

kx::InkField UndoStack::current() const {
    return mIndex < 0 ? kx::InkField() : mSteps[static_cast<std::size_t>(mIndex)];
}

void UndoStack::logPosition() const {
    driverLog("mDirtyUndoRedoStack.size() = ", size());
    driverLog("mDirtyUndoRedoIndex = ", mIndex);
}

}  // namespace geometry
