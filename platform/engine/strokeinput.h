#pragma once

#include "engine.h"
#include "strokes.h"

namespace kelantor {

/// Strokes and what was made of them. Callers count them in the order of sending.
class StrokeInput : public Object {
public:
    using Object::Object;

    const std::vector<Stroke>& strokes() const { return allStrokes; }

    void clear() {
        allStrokes.clear();
        forgetResult();
    }
    void addStroke(const float* x, int32_t strideX, const float* y, int32_t strideY,
                   int32_t pointCount) {
        Stroke stroke = strokeOf(x, strideX, y, strideY, pointCount);
        if (stroke.empty())
            throw Failure{error::invalidArgument};
        allStrokes.push_back(std::move(stroke));
    }

protected:
    virtual void forgetResult() = 0;

private:
    std::vector<Stroke> allStrokes;
};

}  // namespace kelantor
