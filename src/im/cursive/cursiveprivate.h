#pragma once

#include "im/inputmethodprivate.h"

namespace kx {

/// The driver of free handwriting: its parts, the fields that it accepts, and what each gesture
/// does to a text.
class CursivePrivate : public InputMethodPrivate {
public:
    CursivePrivate(const nivu::String& name, InputMethod* inputMethod);
    ~CursivePrivate() override;

    void setConfig(const InputMethodConfig& newConfig) override;

    /// These two append the character and freeze the whole text; what a backspace character
    /// removes is for the reader of the field to say.
    InkField defaultSpaceGesture(const InkField& field) override;
    InkField defaultBackspaceGesture(const InkField& field) override;
    InkField defaultReturnGesture(const InkField& field, const InkLocation& location) override;
    /// Makes room for one space; with `addSpace` puts the character there as well.
    InkField defaultInsertGesture(const InkField& field, const InkLocation& location,
                                  bool addSpace) override;
    /// Closes the gap. `margin` stays between the gesture and the text when there is no other text
    /// on that side.
    InkField defaultJoinGesture(const InkField& field, const InkLocation& location,
                                float margin) override;
    /// With `addSpace` a space parts what stood on both sides.
    InkField defaultEraseGesture(const InkField& field, const InkRange& range,
                                 bool addSpace) override;
    InkField defaultOverwriteGesture(const InkField& field, const InkRange& range) override;

    /// Every word must have its characters, and each be one that an input method takes.
    bool validate(const InkField& field) override;

    /// The field with the label's character at its end, frozen.
    InkField defaultGesture(const InkField& field, const nivu::String& label) const;
    /// The mean midline shift of the words, 0 when none has one.
    float spaceWidthFromWords(const nivu::List<Segment>& words) const;
};

}  // namespace kx
