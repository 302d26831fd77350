/*
 * Keeps the fields of a drawing as a row of steps with an index for the current one: adding cuts
 * off the steps after the index, while undo and redo only move it.
 */
#include "component/geometry/undostack.h"

#include "component/geometry/geometrylog.h"

namespace geometry {

void UndoStack::add(const kx::InkField& field) {
    driverLog("tryAddUndoRedoStep : ");
    // With four steps and index 1, the steps at 2 and 3 go. At index -1 all go.
    mDirtyUndoRedoStack.erase(mDirtyUndoRedoStack.begin() + (mDirtyUndoRedoIndex + 1),
                              mDirtyUndoRedoStack.end());
    // An empty field goes below the first step, so that undo can lead back to an empty drawing.
    if (mDirtyUndoRedoStack.empty())
        mDirtyUndoRedoStack.emplace_back();
    mDirtyUndoRedoStack.push_back(field);
    // Over the limit, the oldest steps are dropped.
    if (size() > mDirtyUndoRedoStackMaxSize)
        mDirtyUndoRedoStack.erase(mDirtyUndoRedoStack.begin(),
                                  mDirtyUndoRedoStack.end() - mDirtyUndoRedoStackMaxSize);
    mDirtyUndoRedoIndex = size() - 1;
    logPosition();
}

void UndoStack::replaceCurrent(const kx::InkField& field) {
    if (mDirtyUndoRedoIndex < 0)
        return add(field);
    mDirtyUndoRedoStack[static_cast<std::size_t>(mDirtyUndoRedoIndex)] = field;
}

bool UndoStack::undo() {
    if (!canUndo())
        return false;
    --mDirtyUndoRedoIndex;
    return true;
}

bool UndoStack::redo() {
    if (!canRedo())
        return false;
    ++mDirtyUndoRedoIndex;
    return true;
}

kx::InkField UndoStack::current() const {
    return mDirtyUndoRedoIndex < 0
               ? kx::InkField()
               : mDirtyUndoRedoStack[static_cast<std::size_t>(mDirtyUndoRedoIndex)];
}

void UndoStack::logPosition() const {
    driverLog("mDirtyUndoRedoStack.size() = ", size());
    driverLog("mDirtyUndoRedoIndex = ", mDirtyUndoRedoIndex);
}

}  // namespace geometry
