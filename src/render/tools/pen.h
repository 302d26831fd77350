#pragma once

#include <vector>

#include "render/tools/tool.h"

namespace nivu {

class IInkStorable;
class Path;

/// The tool that writes: shows the stroke while it grows, and stores it, or any other ink, when
/// asked to. It begins as a fountain pen. Nobody is told of what it stores: ask for a draw.
///
/// What it stores carries three kinds of tags: a "pen" tag, which all ink shares until the brush or
/// the page is set again and which the layout ties to a layer and a style; an "ItemID" tag, which
/// holds two things at most; and the caller's own.
class Pen : public ToolHandle {
public:
    Pen(Page* page, IToolListener* listener);

    const Brushes& brushes() const;
    void addBrush(const Brush& brush);
    const ParameterizedBrush& currentBrush() const;
    /// An index outside the list changes nothing. Colour, width and smoothing stay.
    void setCurrentBrush(int index);
    void setCurrentBrush(const Brush& brush);

    /// What changes on the page between these two is one step of its history. A commit goes with
    /// the pen to another page, and ends on the one that it leaves.
    void startCommit();
    void endCommit();

    /// Makes these points the open stroke, as a pen down and moves would, but shows nothing.
    void takeStroke(const Path& points);
    /// Ends the stroke and does not store it.
    void penUp(const pt3& point) override;
    /// With `store`, writes the stroke as `write` does; the id is -1 when that failed.
    virtual void penUp(const pt3& point, long& itemID, bool store, std::vector<long> tags,
                       String layer);
    /// Stores the ink in the current brush. `itemID` names the item to join, or is -1 for a new
    /// one, and gets the id that was used. The layer is made when missing, and counts only for the
    /// first write after the brush or the page was set. Ink with a number that is not finite is
    /// refused.
    bool write(const IInkStorable& storable, long& itemID, std::vector<long> tags, String layer);
};

}  // namespace nivu
