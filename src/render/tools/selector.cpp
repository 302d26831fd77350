/*
 * Forwards the selector's calls to the `SelectorPrivate` that copies of the handle share. Gesture,
 * mode and layer are plain values there, read when a later pen up makes its selection; `selectTag`
 * reads the mode too. The selecting, tag and erasing calls act at once.
 */
#include "render/tools/selector.h"

#include <algorithm>

#include "render/tools/selectorprivate.h"

namespace nivu {

Selector::Selector(Page* page, ISelectorListener* listener)
    : ToolHandle(std::make_shared<SelectorPrivate>(page, listener)) {}

void Selector::setCurrentSelectionTool(NIVU_SELECTION_TOOL tool) {
    as<SelectorPrivate>().gesture = tool;
}

NIVU_SELECTION_TOOL Selector::getCurrentSelectionTool() const {
    return as<SelectorPrivate>().gesture;
}

void Selector::setCurrentSelectionMode(NIVU_SELECTION_MODE mode) {
    as<SelectorPrivate>().mode = mode;
}

NIVU_SELECTION_MODE Selector::getCurrentSelectionMode() const {
    return as<SelectorPrivate>().mode;
}

void Selector::restrictToLayer(String layer) {
    as<SelectorPrivate>().layer = layer;
}

bool Selector::selectNone() {
    return as<SelectorPrivate>().selectNone();
}

bool Selector::selectAll() {
    return as<SelectorPrivate>().selectAll();
}

void Selector::selectTag(long tagID) {
    as<SelectorPrivate>().selectTag(tagID);
}

std::vector<long> Selector::selectedTags(const String& tagName) const {
    return as<SelectorPrivate>().selectedTags(tagName);
}

// Builds the whole list on each call, so to test many tags, fetch `selectedTags` once. Without a
// selection the answer is false.
bool Selector::isSelected(long tagID, const String& tagName) const {
    const std::vector<long> ids = selectedTags(tagName);
    return std::find(ids.begin(), ids.end(), tagID) != ids.end();
}

void Selector::eraseSelection(bool notify) {
    as<SelectorPrivate>().eraseSelection(notify);
}

}  // namespace nivu
