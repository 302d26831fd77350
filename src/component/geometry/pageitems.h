#pragma once

// The layers and tags of a geometry page, and how its items are found in the engine.

#include <optional>
#include <vector>

#include "component/geometry/geometrycomponent.h"
#include "document/inkqueries.h"
#include "render/heldpage.h"

namespace geometry {

inline constexpr const char* contentLayer = "Content";
inline constexpr const char* constraintsLayer = "Constraints";
/// The tag whose id is the item's id, and whose metadata is the item's information.
inline constexpr const char* itemTag = "ItemID";
/// The tag over all marks of a constraint, whose metadata describes it.
inline constexpr const char* constraintTag = "Constraint";

/// One item of a page, as it was read.
struct PageItem {
    long id = -1;
    /// As the engine stores it: a mark is a `StrokeItem`.
    GeometryComponent::GeometryItemType shape = GeometryComponent::NoItem;
    nivu::Path path;  ///< empty for a glyph, and for what is unknown
    nivu::Point middle;
    std::optional<int> constraintID;  ///< of a mark

    GeometryComponent::GeometryItemType type() const {
        return constraintID ? GeometryComponent::ConstraintItem : shape;
    }
};

/// Looks up the items of a page, and their information, in the engine. It is used under the page's
/// lock. Without a page there are no items.
class PageItems {
public:
    explicit PageItems(const nivu::HeldPage& page);

    /// Only the id of an "ItemID" tag names an item.
    std::optional<PageItem> find(long itemID) const;
    /// Those of the layer "Content" that the circle touches.
    std::vector<PageItem> contentAround(const nivu::Point& center, float radius) const;
    bool hasInkIn(const nivu::Rect& box) const;

    /// Not valid without such an item; empty for one that has no information.
    ItemInfo infoOf(long itemID) const;
    void setInfo(long itemID, const ItemInfo& info) const;
    /// A tag without items as yet; -1 when the engine refuses.
    long addConstraintTag(_kxReference* metadata) const;

private:
    PageItem read(_kxReference* item, long itemID) const;
    void readShape(_kxReference* item, PageItem& into) const;
    std::optional<int> constraintOver(_kxReference* item) const;

    const nivu::HeldPage page;
    _kxReference* const engine;
    const engineapi::Object ink;
};

}  // namespace geometry
