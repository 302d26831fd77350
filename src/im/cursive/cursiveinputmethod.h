#pragma once

#include "im/inputmethod.h"

namespace kx {

/// Free handwriting on guide lines: words and lines of cursive or printed text, read while they
/// are written and edited with gestures.
class CursiveInputMethod : public InputMethod {
public:
    /// The name stands in log lines.
    explicit CursiveInputMethod(const nivu::String& name = nivu::String());
    CursiveInputMethod(const CursiveInputMethod&) = default;
    ~CursiveInputMethod() override;
};

}  // namespace kx
