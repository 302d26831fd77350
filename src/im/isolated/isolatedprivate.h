#pragma once

#include "im/inputmethodprivate.h"

namespace kx {

/// The driver of writing in boxes: its parts, the fields that it accepts, and what each gesture
/// does to the characters. No edit changes how many boxes there are or where they stand.
class IsolatedPrivate : public InputMethodPrivate {
public:
    IsolatedPrivate(const nivu::String& name, InputMethod* inputMethod);
    ~IsolatedPrivate() override;

    void setConfig(const InputMethodConfig& newConfig) override;

    /// These two put their character into the first free box, else into the last one, and freeze
    /// all; what a backspace character removes is for the reader of the field to say.
    InkField defaultSpaceGesture(const InkField& field) override;
    InkField defaultBackspaceGesture(const InkField& field) override;
    /// The same for a line break, in the empty box at the location.
    InkField defaultReturnGesture(const InkField& field, const InkLocation& location) override;
    /// Makes room for a space; what stood in the last box is lost.
    InkField defaultInsertGesture(const InkField& field, const InkLocation& location,
                                  bool moveText) override;
    /// Removes the spaces beside the location.
    InkField defaultJoinGesture(const InkField& field, const InkLocation& location,
                                float margin) override;
    /// Between characters a space stays; at the end of a word the text moves up. Only the first
    /// stretch of the range is erased.
    InkField defaultEraseGesture(const InkField& field, const InkRange& range,
                                 bool moveText) override;
    InkField defaultOverwriteGesture(const InkField& field, const InkRange& range) override;

    /// Every character but a single one needs a guide box.
    bool validate(const InkField& field) override;

protected:
    InkField defaultGesture(const InkField& field, const nivu::String& label) const;
};

}  // namespace kx
