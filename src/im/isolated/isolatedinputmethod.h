#pragma once

#include "im/inputmethod.h"

namespace kx {

/// Handwriting in a row of guide boxes, one character in each, read while it is written and edited
/// with gestures. The boxes are those of the field that the application sets.
class IsolatedInputMethod : public InputMethod {
public:
    /// The name stands in log lines.
    explicit IsolatedInputMethod(const nivu::String& name = nivu::String());
    IsolatedInputMethod(const IsolatedInputMethod&) = default;
    ~IsolatedInputMethod() override;
};

}  // namespace kx
