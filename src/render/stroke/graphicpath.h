#pragma once

#include <vector>

#include "document/storable/pipelineelement.h"

/// The end of a pipeline: a plain list of points with widths, for its owner to read.
class GraphicPath : public IPipelineElement {
public:
    void reserve(unsigned int pointCount) override;
    /// Does nothing when there are fewer points.
    void cancel(unsigned int pointCount) override;
    void clear() override;
    /// Appends like `lineTo`: only `clear` empties the path.
    void moveTo(float x, float y, float width) override { lineTo(x, y, width); }
    void lineTo(float x, float y, float width) override;
    /// Gives its points to the next element, without a `send` there.
    void send() override;

    std::vector<float> xy;  ///< x and y of one point after the other
    std::vector<float> widths;
};
