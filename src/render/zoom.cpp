/*
 * Turns page size, frame and zoom into matrices, and inverts them to find the page point under a
 * pixel. Calls that alter the view pass their steps to `ZoomPrivate::change`, which runs them on a
 * copy of the view in a `ViewChange`; the steps rebuild the matrices and queue news for the
 * listener. The copy replaces the view only if pixels can still be mapped, and then the listener
 * is told in the order of the steps. The getters read the view last accepted.
 */
#include "render/zoom.h"

#include <cmath>
#include <functional>
#include <glm/gtc/matrix_transform.hpp>
#include <vector>

#include "render/heldpage.h"
#include "render/renderlog.h"

namespace nivu {

namespace {

constexpr PartLog log{Log::Setup, "ZoomPrivate :"};

glm::mat4 identity() {
    return glm::mat4(1);
}

glm::mat4 translation(float x, float y) {
    return glm::translate(identity(), glm::vec3(x, y, 0));
}

glm::mat4 scaling(float x, float y) {
    return glm::scale(identity(), glm::vec3(x, y, 1));
}

bool isFinite(const glm::mat4& matrix) {
    for (int column = 0; column < 4; ++column)
        for (int row = 0; row < 4; ++row)
            if (!std::isfinite(matrix[column][row]))
                return false;
    return true;
}

/// All that a change of the view changes, as one value. The matrices act with y upwards and, but
/// for the inverse ones, around the frame's centre.
struct View {
    // Until a frame comes, the frame counts as a square of side `factor`, which makes `fitScale`
    // 1.
    explicit View(float factor) : factor(factor), frameWidth(factor), frameHeight(factor) {}

    bool hasPageSize() const {
        return std::isfinite(pageWidth) && std::isfinite(pageHeight) && pageWidth > 0 &&
               pageHeight > 0;
    }
    /// The page's sides as far as their ratio goes.
    glm::vec2 sides() const {
        return hasPageSize() ? glm::vec2(pageWidth, pageHeight) : glm::vec2(1, 1);
    }
    bool isUpright() const { return sides().x <= sides().y; }
    /// The side of the frame that the page's longer one is fitted to.
    float referenceExtent() const { return isUpright() ? frameHeight : frameWidth; }
    /// Pixels at zoom 1 for a page unit.
    float fitScale() const { return referenceExtent() / factor; }
    /// Half of what the page leaves free of its square, in page units.
    glm::vec2 centring() const {
        // A page of 100 by 200 with factor 100 is 50 units wide in a square of 100, so it moves
        // right by 25.
        return isUpright() ? glm::vec2(factor * (1 - sides().x / sides().y) / 2, 0)
                           : glm::vec2(0, factor * (1 - sides().y / sides().x) / 2);
    }
    // One element is enough because `zoom` holds only a uniform scale and a shift.
    float zoomScale() const { return zoom[0][0]; }
    glm::vec4 underPixel(float x, float y, float w = 0) const {
        return inverseTransform * glm::vec4(x, y, w, 1);
    }
    // A zoom of 0 has no finite inverse, and a huge one can drive the inverse's scale to 0; such a
    // view is refused.
    bool canMapPixels() const {
        return isFinite(viewFit) && isFinite(zoom) && isFinite(inverseTransform) &&
               inverseTransform[0][0] != 0 && inverseTransform[1][1] != 0;
    }

    float factor;
    float pageWidth = 0, pageHeight = 0;
    float frameWidth, frameHeight;
    bool frameSet = false;
    bool fitsHeight = false;
    glm::mat4 viewFit = identity();
    glm::mat4 zoom = identity();
    glm::mat4 inverseViewport = identity();
    glm::mat4 inverseProjection = identity();
    glm::mat4 inverseTransform = identity();
};

/// Works on a copy of the view and collects what the listener is to hear, so that a change of
/// several steps can be dropped whole.
class ViewChange {
public:
    ViewChange(const View& view, HeldPage& page) : view(view), page(page) {}

    void updateInfos() {
        view.pageWidth = page ? page->width() : 0;
        view.pageHeight = page ? page->height() : 0;
        updateViewFit();
    }

    void updateViewFit() {
        view.viewFit = scaling(view.fitScale(), view.fitScale()) *
                       translation(view.centring().x, view.centring().y);
        news.push_back([fit = view.viewFit, width = view.pageWidth,
                        height = view.pageHeight](IZoomListener& listener) {
            listener.notifyFitChanged(fit, width, height);
        });
        updateInverseTransform();
    }

    void setFrame(float x, float y, float width, float height) {
        view.frameWidth = width;
        view.frameHeight = height;
        news.push_back(
            [=](IZoomListener& listener) { listener.notifyFrameChanged(x, y, width, height); });
        const float halfWidth = width / 2, halfHeight = height / 2;
        // Takes pixels to the range -1 to 1; `inverseProjection` takes that back to pixels, now
        // around the frame's centre, and negates z.
        view.inverseViewport =
            glm::inverse(translation(halfWidth, halfHeight) * scaling(halfWidth, halfHeight));
        view.inverseProjection =
            glm::inverse(glm::ortho(-halfWidth, halfWidth, -halfHeight, halfHeight, -1.0f, 1.0f));
        updateInfos();
        setZoom(1);
        // Set before `setFit`, which would otherwise only store the choice and return.
        view.frameSet = true;
        setFit(view.fitsHeight);
    }

    void setFit(bool toHeight) {
        log(toHeight ? "setFitToHeight" : "setFitToWidth");
        view.fitsHeight = toHeight;
        // `change` still accepts the stored choice, so the first `setFrame` finds it.
        if (!view.frameSet)
            return log("delaying setFit until setFrame");
        // The fit matrix alone fills the frame with the longer side, and centres the page.
        if (toHeight == view.isUpright())
            return setZoomMatrix(identity());

        // With an upright page of 100 by 200 and a frame of 400 by 600, the fit matrix alone makes
        // the page 300 pixels wide. To fit the width, tallness is 80000 and wideness 60000, so the
        // zoom is 4/3 and the page 400 wide.
        const float tallness = view.sides().y * view.frameWidth;
        const float wideness = view.sides().x * view.frameHeight;
        applyFit(toHeight ? wideness / tallness : tallness / wideness);
    }

    // Each step queues a zoom notice, so the listener hears three. The last matrix is built from
    // the scale alone, so no earlier shift survives.
    void applyFit(float zoom) {
        setZoom(zoom);
        setZoomMatrix(scaling(view.zoomScale(), view.zoomScale()));
        setContentOffset(0, 0);
    }

    void zoomAt(float x, float y, float factor) {
        log("zoomAt : (", x, ", ", y, ", ", factor, ").");
        // The zoom matrix counts from the frame's centre with y upwards: in a frame of 400 by 600,
        // pixel (300, 100) becomes (100, 200).
        const float fixedX = x - view.frameWidth / 2, fixedY = view.frameHeight / 2 - y;
        setZoomMatrix(translation(fixedX, fixedY) * scaling(factor, factor) *
                      translation(-fixedX, -fixedY) * view.zoom);
    }

    void setZoom(float zoom) {
        log("setZoom : ", zoom);
        // The shift grows with the scale: from zoom 2 to 4, (30, -10) becomes (60, -20). The
        // frame's centre is the origin, so the page point there stays.
        const glm::vec4 shift = view.zoom[3] / view.zoomScale() * zoom;
        setZoomMatrix(translation(shift.x, shift.y) * scaling(zoom, zoom));
    }

    void setContentOffset(float x, float y) {
        log("setContentOffset : (", x, ", ", y, ").");
        const float zoom = view.zoomScale();
        // The fitted page in pixels at zoom 1, say 300 by 600 in a frame of 400 by 600. At zoom
        // 4/3 and offset 0, x shifts by 200 - 200 = 0 and y by 300 - 400 = -100, which brings the
        // page's top from 400 down to 300, the frame's upper edge.
        const glm::vec2 pageSize = view.fitScale() * (view.factor - 2.0f * view.centring());
        setZoomMatrix(translation(zoom * (pageSize.x / 2 - x) - view.frameWidth / 2,
                                  view.frameHeight / 2 - zoom * (pageSize.y / 2 - y)) *
                      scaling(zoom, zoom));
    }

    View view;
    // Each entry holds copies of its values, so it tells the state at its own step even if a later
    // step changed the view again.
    std::vector<std::function<void(IZoomListener&)>> news;

private:
    void setZoomMatrix(const glm::mat4& zoom) {
        view.zoom = zoom;
        news.push_back([zoom](IZoomListener& listener) { listener.notifyZoomChanged(zoom); });
        updateInverseTransform();
    }

    void updateInverseTransform() {
        const float halfFactor = view.factor / 2;
        const glm::mat4 upwards = translation(halfFactor, halfFactor) * glm::inverse(view.viewFit) *
                                  glm::inverse(view.zoom) * view.inverseProjection *
                                  view.inverseViewport;
        // Turning y over, in pixels around the frame's centre and on the page around its middle,
        // comes to a mere shift.
        const glm::vec4 centre =
            upwards * glm::vec4(view.frameWidth / 2, view.frameHeight / 2, 0, 1);
        view.inverseTransform = translation(0, 2 * (halfFactor - centre.y)) * upwards;
    }

    HeldPage& page;
};

float logged(const char* getter, float value) {
    log(getter, " : (", value, ").");
    return value;
}

}  // namespace

class ZoomPrivate {
public:
    ZoomPrivate(float factor, IZoomListener* listener) : view(factor), listener(listener) {}

    // The view is replaced before the listener is called, so a listener that asks the getters gets
    // the new values.
    template <class Steps>
    void change(Steps steps) {
        ViewChange changed(view, page);
        steps(changed);
        if (!changed.view.canMapPixels())
            return;
        view = changed.view;
        if (listener)
            for (const auto& tell : changed.news)
                tell(*listener);
    }

    HeldPage page;
    View view;
    IZoomListener* const listener;
    float mmToPoint = 1;
};

Zoom::Zoom(Page* page, float factor, IZoomListener* listener)
    : d(std::make_shared<ZoomPrivate>(factor, listener)) {
    // Without a page the listener hears nothing here; with one it is told of the fit from within
    // this constructor.
    if (HeldPage(page))
        setPage(page);
}

void Zoom::setPage(Page* page) {
    d->page = HeldPage(page);
    d->change([](ViewChange& change) { change.updateInfos(); });
}

void Zoom::setFrame(float x, float y, float width, float height) {
    log("setFrame : (", x, ", ", y, ", ", width, ", ", height, ").");
    if (width == 0 || height == 0)
        return log("setFrame : ignoring null frame");
    d->change([&](ViewChange& change) { change.setFrame(x, y, width, height); });
}

pt3 Zoom::normalizeInput(const pt3& point) const {
    // `w` travels in the place of z, which fit and zoom leave alone and the projection negates.
    const glm::vec4 mapped = d->view.underPixel(point.x, point.y, point.w);
    return {mapped.x, mapped.y, mapped.z};
}

void Zoom::setFitToWidth() {
    d->change([](ViewChange& change) { change.setFit(false); });
}

void Zoom::setFitToHeight() {
    d->change([](ViewChange& change) { change.setFit(true); });
}

void Zoom::setBestFit() {
    d->change([](ViewChange& change) { change.setFit(change.view.isUpright()); });
}

void Zoom::zoomAt(float x, float y, float factor) {
    d->change([&](ViewChange& change) { change.zoomAt(x, y, factor); });
}

void Zoom::setZoom(float zoom) {
    d->change([&](ViewChange& change) { change.setZoom(zoom); });
}

float Zoom::getZoom() const {
    return d->view.zoomScale();
}

void Zoom::setContentOffset(float x, float y) {
    d->change([&](ViewChange& change) { change.setContentOffset(x, y); });
}

// A page 200 wide and a `width` of 50 give zoom 4. The zoom comes first because the offset is
// scaled by it. With a `width` of 0, or no page, `change` refuses the result and nothing moves.
void Zoom::zoomToRect(float x, float y, float width, float) {
    log("zoomToRect");
    d->change([&](ViewChange& change) {
        change.setZoom(change.view.pageWidth / width);
        change.setContentOffset(x, y);
    });
}

float Zoom::getVisibleRectX() const {
    return logged("getVisibleRectX", d->view.underPixel(0, 0).x * d->view.fitScale());
}

float Zoom::getVisibleRectY() const {
    return logged("getVisibleRectY", d->view.underPixel(0, 0).y * d->view.fitScale());
}

float Zoom::getVisibleRectWidth() const {
    // The matrix element is page units per pixel, so the result is the frame's width divided by
    // the zoom: 400 pixels at zoom 2 show 200.
    const View& view = d->view;
    return logged("getVisibleRectWidth",
                  view.inverseTransform[0][0] * view.frameWidth * view.fitScale());
}

float Zoom::getVisibleRectHeight() const {
    const View& view = d->view;
    return logged("getVisibleRectHeight",
                  view.inverseTransform[1][1] * view.frameHeight * view.fitScale());
}

void Zoom::setMMToPointValue(float value) {
    d->mmToPoint = value;
}

float Zoom::getMMToPointValue() const {
    return d->mmToPoint;
}

}  // namespace nivu
