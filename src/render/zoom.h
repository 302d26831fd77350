#pragma once

#include <glm/mat4x4.hpp>

#include "core/point.h"
#include "core/sharedptr.h"
#include "render/tools/tool.h"

namespace nivu {

class Page;
class ZoomPrivate;

/// Hears of every change of the view, from within the call that makes it.
class IZoomListener {
public:
    virtual ~IZoomListener() = default;

    virtual void notifyFitChanged(glm::mat4 fit, float pageWidth, float pageHeight) = 0;
    virtual void notifyZoomChanged(glm::mat4 zoom) = 0;
    virtual void notifyFrameChanged(float x, float y, float width, float height) = 0;
};

/// The view on a page: fits the page into the application's frame, holds the zoom and the offset,
/// and tells which point of the page lies under a pixel. Copies share all; it has no lock.
///
/// Pixels count from the frame's top left corner. In page units the page's longer side measures
/// `factor`, and y grows downwards; a landscape page lies at the bottom of that square. Offsets
/// and the visible rectangle are in pixels at zoom 1.
///
/// No page, and a page without a size, is fitted as a square. A call after which pixels could no
/// longer be mapped, such as a zoom of 0, changes nothing and tells nobody.
class Zoom : public IMovable {
public:
    /// The listener may be null, and is not owned.
    Zoom(Page* page, float factor, IZoomListener* listener);

    /// Fits the new page, and keeps the zoom.
    void setPage(Page* page);
    /// Begins anew with the last fit that was asked for, at first the width's. An empty frame is
    /// ignored.
    void setFrame(float x, float y, float width, float height);

    /// From pixels to page units; `w` comes back negated.
    pt3 normalizeInput(const pt3& point) const;

    // Before the first frame these are only remembered.
    void setFitToWidth();
    void setFitToHeight();
    /// Fits the longer side.
    void setBestFit();

    /// Multiplies the zoom; what lies under the pixel stays there.
    void zoomAt(float x, float y, float factor);
    /// What lies under the frame's centre stays there.
    void setZoom(float zoom);
    float getZoom() const;
    /// Puts the frame's top left corner so far from the page's.
    void setContentOffset(float x, float y);
    /// Zooms to the page's width in millimetres divided by `width`, with the offset x, y.
    void zoomToRect(float x, float y, float width, float height);

    float getVisibleRectX() const;
    float getVisibleRectY() const;
    float getVisibleRectWidth() const;
    float getVisibleRectHeight() const;

    /// Only kept for the application.
    void setMMToPointValue(float value);
    float getMMToPointValue() const;

    // The hand does not move the view.
    void offsetMove(float, float) override {}
    void validateMove() override {}

private:
    SharedPtr<ZoomPrivate> d;
};

}  // namespace nivu
