#pragma once

#include "im/inputmethodprivate.h"

namespace kx {

/// The driver of the calculator: its parts, and the two gestures that change a calculation.
class CalcPrivate : public InputMethodPrivate {
public:
    CalcPrivate(const nivu::String& name, InputMethod* inputMethod);
    ~CalcPrivate() override;

    void setConfig(const InputMethodConfig& newConfig) override;

    /// Removes every symbol that the range touches, and the result. What is left stands in one row
    /// until it has been read again.
    InkField defaultEraseGesture(const InkField& field, const InkRange& range, bool) override;
    InkField defaultOverwriteGesture(const InkField& field, const InkRange& range) override;

    bool validate(const InkField&) override { return true; }
};

}  // namespace kx
