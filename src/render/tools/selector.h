#pragma once

#include <cstdint>
#include <vector>

#include "render/tools/tool.h"

/// The gesture that a selector takes a stroke for.
enum class NIVU_SELECTION_TOOL : std::int32_t {
    None = 0,
    Tap = 1,        ///< what lies within 15 units of the first point
    Lasso = 2,      ///< what lies in the stroke, closed
    Circles = 3,    ///< what the stroke touches
    Rectangle = 4,  ///< what lies between the first and the last point
};

/// Passed on to the engine as it is.
enum class NIVU_SELECTION_MODE : std::int32_t { Default = 0, Erasing = 1 };

namespace nivu {

/// The tool that selects. Every gesture and every `select...` begins a new selection; the listener
/// is told to draw that of a gesture and that of `selectTag`.
class Selector : public ToolHandle, public IMovable {
public:
    Selector(Page* page, ISelectorListener* listener);

    void setCurrentSelectionTool(NIVU_SELECTION_TOOL tool);
    NIVU_SELECTION_TOOL getCurrentSelectionTool() const;
    void setCurrentSelectionMode(NIVU_SELECTION_MODE mode);
    NIVU_SELECTION_MODE getCurrentSelectionMode() const;
    /// For gestures only. The empty name lifts the restriction; a missing layer has nothing in it.
    void restrictToLayer(String layer);

    bool selectNone();
    bool selectAll();
    /// Changes nothing.
    bool selectInverse() { return false; }
    /// What carries the tag, whatever its name.
    void selectTag(long tagID);

    /// The ids of the tags on what is selected. The empty name is any name.
    std::vector<long> selectedTags(const String& tagName) const;
    bool isSelected(long tagID, const String& tagName) const;

    /// Deletes what is selected from the page; with `notify` the listener is told to show no
    /// selection.
    void eraseSelection(bool notify);

    // The hand does not move the selection.
    void offsetMove(float, float) override {}
    void validateMove() override {}
};

}  // namespace nivu
