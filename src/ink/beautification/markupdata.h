#pragma once

#include <cstdint>

#include "core/string.h"

namespace kx {

/// What the text outputs of a calculation write into; one per output.
struct BeautifyData {
    nivu::String text;  ///< written so far
    // Of the bracket forms.
    bool inFence = false;       ///< brackets already stand around what is written now
    bool groupNeeded = false;   ///< inside a fraction's part that has several members
    bool isIncomplete = false;  ///< something was left out that the notation has no form for
    // Of the markup.
    bool atLineStart = false;  ///< the next character is preceded by the indentation
    std::int32_t depth = 0;    ///< of nested elements
    bool numberOpen = false;   ///< a number element waits for more digits
    bool numberHasPoint = false;
};

}  // namespace kx
