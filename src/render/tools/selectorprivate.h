#pragma once

#include "render/tools/selector.h"
#include "render/tools/toolprivate.h"

namespace nivu {

/// What selector and eraser share: at pen up, the stroke becomes a selection of the page's ink.
class SelectorPrivate : public ToolPrivate {
public:
    SelectorPrivate(Page* page, ISelectorListener* listener);

    NIVUTool type() const override { return NIVUTool::Selector; }
    void setPage(Page* newPage) override;
    void penUp(const pt3& point) override;

    bool selectNone();
    bool selectAll();
    void selectTag(long tagID);
    std::vector<long> selectedTags(const String& tagName) const;
    void eraseSelection(bool notify);

    NIVU_SELECTION_TOOL gesture = NIVU_SELECTION_TOOL::None;
    NIVU_SELECTION_MODE mode = NIVU_SELECTION_MODE::Default;
    String layer;  ///< of which gestures select; empty for all

protected:
    /// Ends the stroke, and makes the selection without telling the listener.
    void selectByStroke(const pt3& lastPoint);
    engineapi::Object inkQueryOf(const engineapi::Object& someSelection) const;
    /// Null shows none.
    void show(_kxReference* shown) const;

    engineapi::Object selection;  ///< null until the first, and without a page

private:
    bool beginSelection();
    engineapi::Object candidateItems();
    bool applyGesture(const GraphicPath& trail, _kxReference* candidates);
    void combineWith(_kxReference* query);

    ISelectorListener* const selectorListener;
};

}  // namespace nivu
