#pragma once

// A geometry component as an application holds it, and what it has put on its page.

#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "component/geometry/geometrycomponentlistener.h"
#include "support/device.h"
#include "support/page/drawingdesk.h"
#include "support/page/svgdelegate.h"
#include "support/sketch/sketchpen.h"

namespace support {

using Bytes = std::vector<unsigned char>;

/// Notes what a geometry component tells, for any thread to look at.
class ComponentRecorder : public geometry::GeometryComponentListener {
public:
    using ItemType = geometry::GeometryComponent::GeometryItemType;

    void configured(kx::Component* component, kx::InputMethod::Error error) override;
    void update(kx::Component* component) override;
    void selected(geometry::GeometryComponent*, nivu::Point middle, long id, ItemType) override;
    void deselected(geometry::GeometryComponent*, long id, ItemType type) override;

    /// Since the last call, all but updates: "configured 0", "selected 7 0", "deselected 7 0".
    std::vector<std::string> takeCalls();
    nivu::Point lastMiddle() const;
    int updates() const;
    /// False when they do not come within half a minute.
    bool waitForUpdates(int count) const;

    /// Runs inside every callback. Set it while none can come.
    std::function<void(const std::string& call)> onCall;

private:
    void note(const std::string& call);

    mutable std::mutex callsMutex;
    mutable std::condition_variable called;
    std::vector<std::string> calls;
    nivu::Point middle;
    int updateCount = 0;
};

/// A geometry component on a square page whose units are the frame's pixels, with a view, a
/// listener and somebody who draws.
class GeometryDesk : public SquarePage {
public:
    static constexpr int shortestTimeout = 250, longestTimeout = 10000;
    static constexpr int unconfigured = 0;

    /// The view is the desk's own unless another is given, which must outlive the desk.
    explicit GeometryDesk(int freezeTimeout = shortestTimeout, SvgDelegate* otherView = nullptr);

    void configure(int freezeTimeout = shortestTimeout);

    /// Pen events, without waiting but for the time that the pen rests before it is lifted.
    void trace(const PenStroke& drawn, int restMs = 0);
    /// The same, and waits until the page was written anew. A mark may follow.
    void draw(const PenStroke& stroke, int restMs = 0);
    /// With a pen that is held: else it would be a tap.
    void drawDot(nivu::Point place);
    void tap(nivu::Point place);
    /// Without waiting for the time-out.
    void settle();

    Bytes state();
    /// Returns when the page shows it.
    void restore(const Bytes& bytes, kx::InkItemUserParamsListener* dataListener = nullptr);
    /// The current step.
    kx::InkField field();

    /// After all draws that the component has asked for; it asks for none itself.
    Picture picture();
    std::vector<DrawnItem> items(DrawnItem::Kind kind);
    std::vector<DrawnItem> marks(geometry::GeometryKeys::ConstraintName name);
    /// The line that passes nearest.
    DrawnItem lineAt(nivu::Point place);
    /// The end of a line that is nearest.
    nivu::Point endAt(nivu::Point place);
    /// All but the marks, as "1 strokes, 4 lines, 1 arcs, 2 dots"; what there is none of is left
    /// out.
    std::string summary();

    SketchPen pen;
    Device device = Device::Ideal;
    SvgDelegate ownView;
    SvgDelegate& view;
    ComponentRecorder listener;
    geometry::GeometryComponent component;
};

nivu::Point firstOf(const DrawnItem& item);
nivu::Point lastOf(const DrawnItem& item);
/// Between its ends.
nivu::Point middleOf(const DrawnItem& item);
float lengthOf(const DrawnItem& line);

}  // namespace support
