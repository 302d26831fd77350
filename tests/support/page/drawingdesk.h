#pragma once

// A page with its tools and its renderer, and trails of the pen to draw on it.

#include <memory>
#include <vector>

#include "document/document.h"
#include "document/page/pagemutex.h"
#include "render/pagerenderer.h"
#include "render/tools/pageinputdispatcher.h"

namespace support {

using Trail = std::vector<nivu::Point>;

/// `count` points, evenly spaced.
Trail straightTrail(nivu::Point from, nivu::Point to, int count = 10);
/// `count` points once around.
Trail roundTrail(nivu::Point centre, float radius, int count = 40);

/// A new document with one square page. It has a path of its own, and no file until it is saved.
class SquarePage {
public:
    SquarePage();
    ~SquarePage();
    SquarePage(const SquarePage&) = delete;
    SquarePage& operator=(const SquarePage&) = delete;

    nivu::Document document;
    nivu::Page page;
};

/// A page with a dispatcher and a started renderer, driven as an application would. The page is
/// new and square, and its frame is such that pixels are page units.
class DrawingDesk : public SquarePage {
public:
    explicit DrawingDesk(nivu::IRendererDelegate* delegate);

    /// Pen down and moves, up to the last point but one.
    void begin(const Trail& trail);
    /// Stores a stroke, and gives its item id.
    long write(const Trail& trail, const nivu::String& layer = "Default");
    long write(const nivu::IInkStorable& storable, const nivu::String& layer = "Default",
               long itemID = -1, std::vector<long> tags = {});
    /// The ids of the items that are selected afterwards.
    std::vector<long> select(NIVU_SELECTION_TOOL gesture, const Trail& trail);
    void erase(const Trail& trail);

    nivu::Pen& pen() { return *input->pen(); }
    nivu::Selector& selector() { return *input->selector(); }
    nivu::Zoom& zoom() { return *input->zoom(); }
    nivu::PageRenderer& renderer() { return *input->renderer(); }

    std::unique_ptr<nivu::PageInputDispatcher> input;

private:
    void gesture(nivu::NIVUTool tool, const Trail& trail);
};

}  // namespace support
