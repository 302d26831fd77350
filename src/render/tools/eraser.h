#pragma once

// The tool that deletes ink, and its modes.

#include <cstdint>

#include "render/tools/tool.h"

enum class NIVU_ERASURE_MODE : std::int32_t {
    ConstantWidth = 0,
    WidthBySpeed = 1,  ///< the faster, the wider
};

namespace nivu {

/// The tool that deletes, at pen up, every stroke and primitive that its trail has touched.
class Eraser : public ToolHandle {
public:
    Eraser(Page* page, ISelectorListener* listener);

    /// Another value is kept, and leaves the brush as it is.
    void setEraserMode(NIVU_ERASURE_MODE mode);
    NIVU_ERASURE_MODE eraserMode() const;
};

}  // namespace nivu
