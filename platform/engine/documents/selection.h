#pragma once

#include "documents/ink.h"

namespace kelantor {

/// A selection or an ink query: some of the items of a page. Making one costs nothing, however
/// full the page is.
class Selection : public StrokeList {
public:
    Selection(int32_t type, PageView view) : StrokeList(type), view(std::move(view)) {}

    int32_t count() const override;
    Ref<Item> at(int32_t index) const override;

    void selectRectangle(const _kxRectangle* rectangle, int32_t how);
    void selectPolygon(const float* corners, int32_t cornerCount, int32_t how);
    void selectCircle(const _kxCircle* circle, int32_t how);
    void selectAll();
    void clear();
    /// The mode makes no difference.
    void combine(Reference other, int32_t mode);

    void selectTag(int64_t id, int32_t how);
    void selectItem(Reference item, int32_t how);

    void restrictToLayer(Reference layerIterator, int32_t how);
    void selectLayoutItem(Reference itemIterator, int32_t how);
    Ref<Object> inkQuery() const;

    // Under the document's lock.

    /// Of the selected items that are on the page.
    const std::vector<EntryPointer>& entries() const;
    /// The edits that delete what is selected.
    std::vector<Edit> deletion() const;

    const PageView view;

private:
    /// Guarded by the document's mutex.
    struct State {
        std::optional<Places> allowed;  ///< what can be chosen; none: everything
        Places chosen;
        bool isNarrowed = false;  ///< by more than taking all that is allowed
        std::vector<PlacedLayoutItem> background;
        std::vector<EntryPointer> entries;
        std::optional<uint64_t> entriesRevision;  ///< of the page's content
    };

    void chooseAllOf(std::optional<Places> allowed);
    void choose(Places places, int32_t how);
    void select(const HitShape& shape, int32_t how);

    std::shared_ptr<State> state = std::make_shared<State>();
};

}  // namespace kelantor
