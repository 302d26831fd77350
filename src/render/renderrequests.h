#pragma once

// What the page renderer asks of its thread. A request keeps alive all that it needs but the
// delegate, for its sender can't know when it is handled.

#include <cstdint>
#include <glm/mat4x4.hpp>
#include <utility>

#include "brush/parameterizedbrush.h"
#include "core/sharedptr.h"
#include "hwr/documentengine.h"
#include "render/heldpage.h"

namespace nivu {

class IRendererDelegate;
class Stroke;

struct RenderUpdate {
    enum class Type : std::int32_t {
        WakeUp = 0,  ///< never queued
        End = 1,
        // From here to `SelectionDraw` a request makes an older one of its type obsolete.
        Start = 2,
        PageModified = 3,
        PageChanged = 4,
        TempRendering = 5,
        FitChanged = 6,
        ZoomChanged = 7,
        FrameChanged = 8,
        Draw = 9,
        SelectionDraw = 10,
        BrushChanged = 12
    };

    virtual ~RenderUpdate() = default;

    const Type type;

protected:
    explicit RenderUpdate(Type type) : type(type) {}
};

struct EndReq : RenderUpdate {
    EndReq() : RenderUpdate(Type::End) {}
};

struct StartReq : RenderUpdate {
    StartReq(IRendererDelegate* delegate, HeldPage page)
        : RenderUpdate(Type::Start), delegate(delegate), page(std::move(page)) {}

    IRendererDelegate* delegate;
    HeldPage page;
};

struct PageModifiedReq : RenderUpdate {
    PageModifiedReq() : RenderUpdate(Type::PageModified) {}
};

struct PageChangedReq : RenderUpdate {
    explicit PageChangedReq(HeldPage page)
        : RenderUpdate(Type::PageChanged), page(std::move(page)) {}

    HeldPage page;
};

struct TempRenderingReq : RenderUpdate {
    explicit TempRenderingReq(SharedPtr<Stroke> stroke)
        : RenderUpdate(Type::TempRendering), stroke(std::move(stroke)) {}

    SharedPtr<Stroke> stroke;
};

struct FitChangedReq : RenderUpdate {
    FitChangedReq(const glm::mat4& fit, float pageWidth, float pageHeight)
        : RenderUpdate(Type::FitChanged), fit(fit), pageWidth(pageWidth), pageHeight(pageHeight) {}

    glm::mat4 fit;
    float pageWidth, pageHeight;
};

struct ZoomChangedReq : RenderUpdate {
    explicit ZoomChangedReq(const glm::mat4& zoom) : RenderUpdate(Type::ZoomChanged), zoom(zoom) {}

    glm::mat4 zoom;
};

struct FrameChangedReq : RenderUpdate {
    FrameChangedReq(float x, float y, float width, float height)
        : RenderUpdate(Type::FrameChanged), x(x), y(y), width(width), height(height) {}

    float x, y, width, height;
};

struct DrawReq : RenderUpdate {
    DrawReq() : RenderUpdate(Type::Draw) {}
};

struct SelectionDrawRequest : RenderUpdate {
    /// Takes a reference of its own to the selection, which may be null.
    SelectionDrawRequest(_kxReference* selected, const ParameterizedBrush& brush)
        : RenderUpdate(Type::SelectionDraw), brush(brush) {
        _kxReference* engine = EngineFactory::instance()->handle();
        if (selected)
            selection = {engine, kxAcquireObject(engine, selected)};
    }

    engineapi::Object selection;
    ParameterizedBrush brush;
};

struct BrushChangedReq : RenderUpdate {
    explicit BrushChangedReq(const ParameterizedBrush& brush)
        : RenderUpdate(Type::BrushChanged), brush(brush) {}

    ParameterizedBrush brush;
};

}  // namespace nivu
