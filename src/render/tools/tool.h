#pragma once

// What pen, selector, eraser and hand have in common, and whom they tell.

#include <cstdint>

#include "brush/parameterizedbrush.h"
#include "core/point.h"
#include "core/sharedptr.h"

struct _kxReference;

namespace nivu {

class Page;
class Stroke;
class ToolPrivate;

enum class NIVUTool : std::int32_t {
    Pen = 0,
    OtherPen = 1,  ///< taken for `Pen`
    Selector = 2,
    Eraser = 3,
    Hand = 4
};

/// Turns pen events, in page units, into an effect on one page.
///
/// A tool takes no lock and is used by one thread at a time. While a renderer may draw the page,
/// its caller holds the `PageMutex` around a write, an erasure, a selection, and the pen up that
/// makes one. Pen downs and moves need no lock.
///
/// Points that are not finite are left out; their `w` is never used.
class Tool {
public:
    virtual ~Tool() = default;

    virtual NIVUTool type() const = 0;
    /// The tool keeps a copy of the handle. A null pointer and an empty handle are no page.
    virtual void setPage(Page* page) = 0;
    /// Puts the brush to use and tells the listener, as every pen down does. An open stroke is
    /// lost.
    virtual void configureRenderer() = 0;

    virtual void penDown(const pt3& point) = 0;
    virtual void penMove(const pt3& point) = 0;
    virtual void penUp(const pt3& point) = 0;
    /// The points stay until the next pen down.
    virtual void penAbort() = 0;

    // These show from the next pen down on.
    virtual void setParameterizedBrush(const ParameterizedBrush& brush) = 0;
    virtual void setWidth(float width) = 0;
    virtual void setColor(const Color& color) = 0;
    virtual void setSmoothingType(ParameterizedBrush::Smoothing smoothing) = 0;
};

/// Is called from within the tool's operations, and outlives their use.
class IToolListener {
public:
    virtual ~IToolListener() = default;

    /// The whole stroke so far, after each pen down and move.
    virtual void notifyTempRendering(SharedPtr<Stroke> stroke) = 0;
    virtual void notifyBrushChanged(const ParameterizedBrush& brush) = 0;
};

class ISelectorListener : public IToolListener {
public:
    /// The engine's selection, good for the call; null when nothing is to be shown.
    virtual void notifySelectionDraw(_kxReference* const& selection,
                                     const ParameterizedBrush& brush) = 0;
};

/// What the hand drags.
class IMovable {
public:
    virtual ~IMovable() = default;

    /// The whole way from where the drag began.
    virtual void offsetMove(float dx, float dy) = 0;
    virtual void validateMove() = 0;
};

/// What the public tools are: handles that pass all on to a private part, which copies share.
class ToolHandle : public Tool {
public:
    NIVUTool type() const override;
    void setPage(Page* page) override;
    void configureRenderer() override;
    void penDown(const pt3& point) override;
    void penMove(const pt3& point) override;
    void penUp(const pt3& point) override;
    void penAbort() override;
    void setParameterizedBrush(const ParameterizedBrush& brush) override;
    void setWidth(float width) override;
    void setColor(const Color& color) override;
    void setSmoothingType(ParameterizedBrush::Smoothing smoothing) override;

protected:
    explicit ToolHandle(SharedPtr<ToolPrivate> privatePart) : d(std::move(privatePart)) {}

    template <class Private>
    Private& as() const {
        return static_cast<Private&>(*d);
    }

private:
    SharedPtr<ToolPrivate> d;
};

}  // namespace nivu
