/*
 * Sets up a page with its input dispatcher and renderer, and turns trails of points into pen,
 * selector and eraser gestures on it. A gesture picks the tool, sends pen-down and moves through
 * `begin`, and ends with a pen-up at the last point while the page is locked. Storables skip the
 * gesture and go straight to the pen.
 */
#include "support/page/drawingdesk.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <cmath>
#include <cstdio>

namespace support {

namespace {

// The process id keeps test processes apart, and the atomic counter keeps desks within one process
// apart.
nivu::String freshPath() {
    static std::atomic<int> count = 0;
    return testing::TempDir() + "/desk-" + std::to_string(getpid()) + "-" + std::to_string(++count);
}

}  // namespace

Trail straightTrail(nivu::Point from, nivu::Point to, int count) {
    Trail trail;
    for (int i = 0; i < count; ++i) {
        // Both ends are included: ten points lie 1/9 of the way apart. `count` must be at least 2,
        // or this divides by zero.
        const float t = static_cast<float>(i) / static_cast<float>(count - 1);
        trail.emplace_back(from.x() + t * (to.x() - from.x()), from.y() + t * (to.y() - from.y()));
    }
    return trail;
}

Trail roundTrail(nivu::Point centre, float radius, int count) {
    Trail trail;
    // Stops one step short of the start: 40 points lie 9 degrees apart, the last at 351.
    for (int i = 0; i < count; ++i)
        trail.push_back(centre + nivu::Point(radius, 0).rotated(nivu::geom::twoPI * i / count));
    return trail;
}

SquarePage::SquarePage() : document(freshPath()) {
    document.addPage();
    page = document.page(0);
    page.setWidth(page.height());
}

SquarePage::~SquarePage() {
    document.closeDocument();
    std::remove(document.filePath().c_str());
}

DrawingDesk::DrawingDesk(nivu::IRendererDelegate* delegate) {
    input = std::make_unique<nivu::PageInputDispatcher>(&page, new nivu::PageRenderer(&page));
    zoom().setFrame(0, 0, 1024, 1024);
    renderer().setRendererDelegate(delegate);
    renderer().notifyCanInitalize();
}

// The trail must not be empty. Its last point is left for the caller's pen-up.
void DrawingDesk::begin(const Trail& trail) {
    input->penDown(trail[0].x(), trail[0].y());
    for (std::size_t i = 1; i + 1 < trail.size(); ++i)
        input->penMove(trail[i].x(), trail[i].y());
}

long DrawingDesk::write(const Trail& trail, const nivu::String& layer) {
    input->setCurrentTool(nivu::NIVUTool::Pen);
    begin(trail);
    long itemID = -1;
    const nivu::PageMutex lock(page);
    // Asks the pen itself, to name a layer and get the item id, so the point has to be normalized
    // here.
    pen().penUp(zoom().normalizeInput({trail.back().x(), trail.back().y(), 1}), itemID, true, {},
                layer);
    return itemID;
}

long DrawingDesk::write(const nivu::IInkStorable& storable, const nivu::String& layer, long itemID,
                        std::vector<long> tags) {
    const nivu::PageMutex lock(page);
    return pen().write(storable, itemID, std::move(tags), layer) ? itemID : -1;
}

std::vector<long> DrawingDesk::select(NIVU_SELECTION_TOOL kind, const Trail& trail) {
    selector().setCurrentSelectionTool(kind);
    gesture(nivu::NIVUTool::Selector, trail);
    const nivu::PageMutex lock(page);
    return selector().selectedTags("ItemID");
}

void DrawingDesk::erase(const Trail& trail) {
    gesture(nivu::NIVUTool::Eraser, trail);
}

void DrawingDesk::gesture(nivu::NIVUTool tool, const Trail& trail) {
    input->setCurrentTool(tool);
    begin(trail);
    const nivu::PageMutex lock(page);
    input->penUp(trail.back().x(), trail.back().y());
}

}  // namespace support
