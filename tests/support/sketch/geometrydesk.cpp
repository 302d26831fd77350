/*
 * Plays pen events into a geometry component and reads back the outcome from its listener, its
 * saved state and its rendered picture. The recorder guards its notes with one mutex, because
 * callbacks and the test may run on different threads; draw() uses its update count to wait for
 * the page. Queries such as lineAt() and summary() each take a new picture, so they describe the
 * page at the time of the call.
 */
#include "support/sketch/geometrydesk.h"

#include <gtest/gtest.h>

#include <map>
#include <thread>

#include "component/geometry/geometrycomponentprivate.h"
#include "component/geometry/savedstate.h"
#include "sketch/items/planegeometry.h"
#include "support/sketch/livesketch.h"

namespace support {

using geometry::GeometryComponent;
using nivu::Point;
using std::to_string;

namespace {

/// No pen that rests for less makes a dot: the longest time-out that a component takes.
constexpr int longestTapMs = 500;

kx::Archive readerOf(const Bytes& bytes) {
    return {bytes.data(), static_cast<int>(bytes.size()), kx::Archive::currentVersion};
}

}  // namespace

void ComponentRecorder::configured(kx::Component*, kx::InputMethod::Error error) {
    note("configured " + to_string(static_cast<int>(error)));
}

void ComponentRecorder::update(kx::Component*) {
    // The hook runs before the count rises, so whoever waits for this update wakes after the hook
    // is done. It also runs without the mutex, which lets it call the recorder's own methods.
    if (onCall)
        onCall("update");
    const std::lock_guard lock(callsMutex);
    ++updateCount;
    called.notify_all();
}

void ComponentRecorder::selected(GeometryComponent*, Point itemMiddle, long id, ItemType type) {
    {
        // The middle is stored before the call is noted, so a hook that hears of the selection
        // already finds it in lastMiddle(). The inner block frees the mutex, which note() locks
        // again; holding it would block forever.
        const std::lock_guard lock(callsMutex);
        middle = itemMiddle;
    }
    note("selected " + to_string(id) + " " + to_string(type));
}

void ComponentRecorder::deselected(GeometryComponent*, long id, ItemType type) {
    note("deselected " + to_string(id) + " " + to_string(type));
}

std::vector<std::string> ComponentRecorder::takeCalls() {
    const std::lock_guard lock(callsMutex);
    // Leaves an empty list behind, so each call is handed out once.
    return std::exchange(calls, {});
}

Point ComponentRecorder::lastMiddle() const {
    const std::lock_guard lock(callsMutex);
    return middle;
}

int ComponentRecorder::updates() const {
    const std::lock_guard lock(callsMutex);
    return updateCount;
}

bool ComponentRecorder::waitForUpdates(int count) const {
    std::unique_lock lock(callsMutex);
    // The count is the total since construction, not the number of new updates. If it is reached
    // already, this returns at once.
    return called.wait_for(lock, std::chrono::seconds(30), [&] { return updateCount >= count; });
}

void ComponentRecorder::note(const std::string& call) {
    {
        const std::lock_guard lock(callsMutex);
        calls.push_back(call);
    }
    // Runs after the mutex is released, and after the call was stored, so a hook may use
    // takeCalls() and finds this call in it.
    if (onCall)
        onCall(call);
}

GeometryDesk::GeometryDesk(int freezeTimeout, SvgDelegate* otherView)
    : view(otherView ? *otherView : ownView) {
    component.setPage(&page);
    component.setFrame(0, 0, 1024, 1024);
    component.setFloatValue(GeometryComponent::SingleTapMaxDuration, longestTapMs);
    component.setRendererDelegate(&view);
    component.initialize();
    // With `unconfigured` the component stays without a configuration until the test calls
    // configure() itself.
    if (freezeTimeout != unconfigured)
        configure(freezeTimeout);
    // Set last, so what the component tells before this line does not reach the recorder.
    component.setComponentListener(&listener);
}

void GeometryDesk::configure(int freezeTimeout) {
    kx::InputMethodConfig config = sketchConfig();
    config.setFreezeTimeout(freezeTimeout);
    component.setConfig(config);
}

void GeometryDesk::trace(const PenStroke& drawn, int restMs) {
    const PenStroke stroke = told(drawn, device);
    component.penDown(stroke.front().x, stroke.front().y);
    // The first point goes to penDown and the last to penUp, so only those between are moves; a
    // stroke of two points has none. The stroke must not be empty. Its times are not passed on:
    // only restMs takes real time.
    for (std::size_t i = 1; i + 1 < stroke.size(); ++i)
        component.penMove(stroke[i].x, stroke[i].y);
    std::this_thread::sleep_for(std::chrono::milliseconds(restMs));
    component.penUp(stroke.back().x, stroke.back().y);
}

void GeometryDesk::draw(const PenStroke& stroke, int restMs) {
    // Read before the pen touches the page, so that an update which arrives during the trace
    // counts too. Read afterwards, it could miss that one and wait in vain for half a minute.
    const int updates = listener.updates();
    trace(stroke, restMs);
    EXPECT_TRUE(listener.waitForUpdates(updates + 1));
}

void GeometryDesk::drawDot(Point place) {
    // Rests for the full longest tap duration set in the constructor, so that the component does
    // not take it for a tap.
    draw(pen.dot(place), longestTapMs);
}

void GeometryDesk::tap(Point place) {
    constexpr int64_t tapMs = 120;
    trace({{place.x(), place.y(), 0}, {place.x(), place.y(), tapMs}});
}

void GeometryDesk::settle() {
    component.currentState();
}

Bytes GeometryDesk::state() {
    kx::Archive archive = component.currentState();
    const unsigned char* bytes = archive.getBytes();
    return Bytes(bytes, bytes + archive.getByteCount());
}

void GeometryDesk::restore(const Bytes& bytes, kx::InkItemUserParamsListener* dataListener) {
    component.setState(readerOf(bytes), dataListener);
    settle();
}

kx::InkField GeometryDesk::field() {
    kx::Archive archive = readerOf(state());
    return geometry::readState(archive).value().current();
}

Picture GeometryDesk::picture() {
    return view.catchUp(*component.getPriv()->renderer());
}

std::vector<DrawnItem> GeometryDesk::items(DrawnItem::Kind kind) {
    std::vector<DrawnItem> found = picture().items();
    std::erase_if(found, [&](const DrawnItem& item) { return item.kind != kind; });
    return found;
}

std::vector<DrawnItem> GeometryDesk::marks(geometry::GeometryKeys::ConstraintName name) {
    std::vector<DrawnItem> found = picture().items();
    std::erase_if(found, [&](const DrawnItem& item) {
        // Items without a constraint are dropped first, as the second test reads through it.
        return !item.constraint || item.constraint->mType != name;
    });
    return found;
}

DrawnItem GeometryDesk::lineAt(Point place) {
    const std::vector<DrawnItem> lines = items(DrawnItem::Line);
    const auto nearest = std::ranges::min_element(lines, {}, [&](const DrawnItem& line) {
        return nivu::pointDistance(place,
                                   nivu::nearestPointOfSegment(place, firstOf(line), lastOf(line)));
    });
    // On a page without lines the offset is 0 and at() throws, instead of the end iterator being
    // read.
    return lines.at(static_cast<std::size_t>(nearest - lines.begin()));
}

Point GeometryDesk::endAt(Point place) {
    // Stays the result when the page has no lines.
    Point nearest = kx::nowhere;
    for (const DrawnItem& line : items(DrawnItem::Line)) {
        for (const Point end : {firstOf(line), lastOf(line)}) {
            if (nivu::pointDistance(end, place) < nivu::pointDistance(nearest, place))
                nearest = end;
        }
    }
    return nearest;
}

std::string GeometryDesk::summary() {
    // Indexed by the item's kind, so the order must match that enumeration. The map sorts by the
    // same kind, which fixes the order in the text.
    constexpr const char* names[] = {"strokes", "lines", "arcs", "dots"};
    std::map<DrawnItem::Kind, int> counts;
    for (const DrawnItem& item : picture().items()) {
        if (!item.constraint)
            ++counts[item.kind];
    }
    std::string text;
    for (const auto& [kind, count] : counts)
        text += (text.empty() ? "" : ", ") + to_string(count) + " " + names[kind];
    return text;
}

Point firstOf(const DrawnItem& item) {
    return {item.points.front().x, item.points.front().y};
}

Point lastOf(const DrawnItem& item) {
    return {item.points.back().x, item.points.back().y};
}

Point middleOf(const DrawnItem& item) {
    return Point::middle(firstOf(item), lastOf(item));
}

float lengthOf(const DrawnItem& line) {
    return nivu::pointDistance(firstOf(line), lastOf(line));
}

}  // namespace support
