#pragma once

#include <vector>

#include "ink/field/inkfield.h"

namespace geometry {

/// The history of a drawing: whole fields, oldest first, and which of them is the current one.
class UndoStack {
public:
    static constexpr int mDirtyUndoRedoStackMaxSize = 30;

    UndoStack() = default;
    /// The index must be -1 or that of a step.
    UndoStack(std::vector<kx::InkField> steps, int index)
        : mDirtyUndoRedoStack(std::move(steps)), mDirtyUndoRedoIndex(index) {}

    /// In place of the steps after the current one. Before the first comes an empty field, and the
    /// oldest go when there are too many.
    void add(const kx::InkField& field);
    /// Adds the field when no step is current.
    void replaceCurrent(const kx::InkField& field);

    bool canUndo() const { return mDirtyUndoRedoIndex > 0; }
    bool canRedo() const { return mDirtyUndoRedoIndex + 1 < size(); }
    /// False when there is no such step.
    bool undo();
    bool redo();

    /// An empty field when no step is current.
    kx::InkField current() const;
    const std::vector<kx::InkField>& steps() const { return mDirtyUndoRedoStack; }
    int size() const { return static_cast<int>(mDirtyUndoRedoStack.size()); }
    int index() const { return mDirtyUndoRedoIndex; }

    void logPosition() const;

private:
    std::vector<kx::InkField> mDirtyUndoRedoStack;
    int mDirtyUndoRedoIndex = -1;
};

}  // namespace geometry
