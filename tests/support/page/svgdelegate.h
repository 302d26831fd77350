#pragma once

#include <condition_variable>
#include <glm/mat4x4.hpp>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "brush/parameterizedbrush.h"
#include "component/geometry/geometryrendererdelegate.h"
#include "core/point.h"

namespace nivu {
class PageRenderer;
}

namespace support {

/// What one draw call has drawn, in page units.
struct DrawnItem {
    enum Kind { Stroke, Line, Arc, Point };

    Kind kind;
    long id;
    std::optional<nivu::ConstraintInfo> constraint;  ///< of a mark
    nivu::ParameterizedBrush brush;
    std::vector<nivu::pt3> points;  ///< `w` is the width to draw with
    std::vector<nivu::Point> foci;
    bool firstArrow = false, lastArrow = false;
};

struct DrawnLayer {
    std::string name;
    std::optional<nivu::Color> background;
    std::vector<DrawnItem> items;
};

/// What a renderer's view shows.
struct Picture {
    std::vector<DrawnLayer> layers;  ///< of the last full draw
    /// The stroke under the pen, until the next full draw; or the selection.
    std::vector<DrawnItem> overlay;
    float frameWidth = 1024, frameHeight = 1024;
    float pageWidth = 0, pageHeight = 0;
    glm::mat4 fit{1}, zoom{1};

    /// Of all layers.
    std::vector<DrawnItem> items() const;
    /// Where a point of the page lies in the frame.
    nivu::Point pixelOf(float x, float y) const;
    std::string svg() const;
};

/// A renderer delegate that keeps what it is told as a picture, for any thread to look at.
class SvgDelegate : public nivu::GeometryRendererDelegate {
public:
    Picture picture() const;
    /// The picture after all that the renderer has been asked for so far. The renderer must have
    /// been started, and the caller must not hold the page's lock; so below.
    Picture catchUp(nivu::PageRenderer& renderer);
    /// The same after one more full draw.
    Picture redraw(nivu::PageRenderer& renderer);
    /// How many full draws have ended.
    int draws() const;
    Picture waitForDraws(int count) const;

    void setBrush(const nivu::ParameterizedBrush& newBrush) override;
    void setBackgroundColor(const nivu::Color& color) override;
    void setPageDimensions(float width, float height) override;
    void setFrame(float x, float y, float width, float height) override;
    void setViewFit(glm::mat4 fit) override;
    void setZoom(glm::mat4 zoom) override;
    void beginModelDrawUpdate() override;
    void endModelDrawUpdate() override;
    void beginTemporaryDraw() override;
    void endTemporaryDraw() override;
    void beginLayerDraw(const nivu::String& name) override;
    void drawPendingStroke(const nivu::Stroke& stroke, long id) override;
    void drawLine(const nivu::LinePrimitive& line, long id) override;
    void drawArc(const nivu::ArcPrimitive& arc, long id) override;
    void drawPoint(const nivu::PointPrimitive& point, long id) override;
    void drawCenter(const nivu::PointPrimitive& focus, long id) override;
    void beginItemID(long id, void* metadata) override;
    void beginConstraintDraw(nivu::ConstraintInfo info) override { constraint = info; }
    void endConstraintDraw() override { constraint.reset(); }

private:
    DrawnItem& add(DrawnItem::Kind kind, long id, const std::vector<nivu::Point>& points);

    // The render thread's own
    nivu::ParameterizedBrush brush;
    std::vector<DrawnLayer> drawing;  ///< a temporary draw is one layer
    std::optional<nivu::ConstraintInfo> constraint;
    bool sawItemBracket = false;  ///< in the last temporary draw, which thus was a selection

    mutable std::mutex pictureMutex;
    mutable std::condition_variable changed;
    Picture shown;
    bool showsSelection = false;
    int endedDraws = 0;
    int marksSent = 0, marksSeen = 0;
};

}  // namespace support
