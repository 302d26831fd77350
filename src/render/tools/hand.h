#pragma once

// The tool that drags, and its modes.

#include <cstdint>

#include "render/tools/tool.h"

enum class NIVU_HAND_MODE : std::int32_t { MoveView = 0, MoveSelection = 1 };

namespace nivu {

/// The tool that drags: tells its handle how far the pen is from where it went down.
class Hand : public ToolHandle {
public:
    explicit Hand(Page* page);

    /// Only kept.
    void setHandMode(NIVU_HAND_MODE mode);
    NIVU_HAND_MODE handMode() const;
    /// Not owned. Without one the hand does nothing.
    void setHandle(IMovable* handle);
};

}  // namespace nivu
