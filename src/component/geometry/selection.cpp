// The one selected item, and which item a tap means.

#include <unordered_set>

#include "component/geometry/fieldparts.h"
#include "component/geometry/geometrycomponentlistener.h"
#include "component/geometry/geometrycomponentprivate.h"
#include "component/geometry/geometrylog.h"
#include "render/pagerenderer.h"
#include "sketch/items/planegeometry.h"

namespace geometry {

namespace {

constexpr long noItemID = GeometryUserParams::noItemID;
// A MinStrokeSize of 7 gives a reach of 5 around the tap.
constexpr float tapRadiusPerStrokeSize = 5.0f / 7;

std::unordered_set<int> constraintIDsOf(const kx::InkField& field) {
    std::unordered_set<int> ids;
    for (const kx::Segment& segment : field.segments(kx::Candidate::Constraint)) {
        if (const auto record = recordOf<kx::ConstraintData>(segment))
            ids.insert(record->id);
    }
    return ids;
}

/// Of the dots, and of the marks whose constraints the field still has.
long nearestDotOrMark(const std::vector<PageItem>& items, const nivu::Point& tap,
                      const kx::InkField& field) {
    const std::unordered_set<int> constraints = constraintIDsOf(field);
    long nearest = noItemID;
    float least = kx::farAway;
    for (const PageItem& item : items) {
        const bool isMark = item.shape == GeometryComponent::StrokeItem && item.constraintID;
        driverAssertion(!isMark || *item.constraintID != -1, 3);
        // A mark counts only while its constraint is in the field, which may be ahead of the page.
        // Lines, arcs and other strokes are passed over here and left to itemUnderTap.
        if (isMark ? !constraints.contains(*item.constraintID)
                   : item.shape != GeometryComponent::PointItem)
            continue;
        // Distance is measured to the item's middle. At equal distance the earlier item stays.
        if (const float distance = nivu::pointDistance(tap, item.middle); distance < least) {
            least = distance;
            nearest = item.id;
        }
    }
    return nearest;
}

}  // namespace

// Works in two turns under the page's lock, with the old selection given up in between. Listeners
// are told after the lock is released, so they can call back into the component.
bool GeometryComponentPrivate::select(long itemID) {
    {
        const LockedPage page(*this);
        const std::optional<PageItem> item = PageItems(page.handle).find(itemID);
        if (!item)
            return false;
        // The item is selected already: the selector is set to it again, and no listener hears of
        // it.
        if (mSelected == Selected{itemID, item->type()}) {
            selector()->selectTag(itemID);
            return true;
        }
    }
    deselect();

    // The page was free while the listener heard of that.
    std::optional<PageItem> item;
    std::optional<Selected> selectedMeanwhile;
    {
        const LockedPage page(*this);
        // The item is looked up again, as it may have gone or changed while the page was free.
        item = PageItems(page.handle).find(itemID);
        if (!item)
            return false;
        selector()->selectTag(itemID);
        // Another selection may have been made in that gap. The exchange hands it back, so that
        // its listener call is not lost.
        selectedMeanwhile = std::exchange(mSelected, Selected{itemID, item->type()});
    }
    tellDeselected(selectedMeanwhile);
    if (auto* const listener = dynamic_cast<GeometryComponentListener*>(getComponentListener()))
        listener->selected(mGeometryComponent, item->middle, itemID, item->type());
    return true;
}

bool GeometryComponentPrivate::select(const nivu::pt3& tap) {
    return select(itemUnderTap(tap));
}

void GeometryComponentPrivate::deselect() {
    std::optional<Selected> item;
    {
        const LockedPage page(*this);
        if (!page || !mSelected)
            return;
        // Taking the item out under the lock means that of two callers only one reports it.
        item = std::exchange(mSelected, std::nullopt);
        selector()->selectNone();
        renderer()->notifySelectionDraw(nullptr, {});
    }
    tellDeselected(item);
}

// This asks the selector and not mSelected, so it also holds for items that selectAll has picked.
bool GeometryComponentPrivate::isSelected(long itemID) {
    const LockedPage page(*this);
    return page && selector()->isSelected(itemID, itemTag);
}

bool GeometryComponentPrivate::selectAll() {
    const LockedPage page(*this);
    return page && selector()->selectAll();
}

long GeometryComponentPrivate::itemUnderTap(const nivu::pt3& tap) {
    const LockedPage page(*this);
    const nivu::Point place(tap.x, tap.y);
    const float radius = parameters().value(GeometryKeys::MinStrokeSize) * tapRadiusPerStrokeSize;
    const std::vector<PageItem> touched = PageItems(page.handle).contentAround(place, radius);
    if (touched.empty())
        return noItemID;
    const long nearest = nearestDotOrMark(touched, place, mSketch.field());
    // The selector is asked only if a single item was touched and it is no dot or live mark, such
    // as one line. Two crossing lines without a dot nearby give noItemID.
    return nearest == noItemID && touched.size() == 1 ? itemOfSelectorTap(tap) : nearest;
}

/// The selector's own tap has a smaller reach. Under the page's lock.
long GeometryComponentPrivate::itemOfSelectorTap(const nivu::pt3& tap) {
    // The selector's tap changes what is selected, so it is noted beforehand whether the current
    // item was shown. If the tap hits nothing, that item is selected again below. If it hits,
    // select() settles the selection from the returned id.
    const bool wasShown = mSelected && selector()->isSelected(mSelected->itemID, itemTag);
    const StateLock state(mStateMutex);
    selector()->setCurrentSelectionMode(NIVU_SELECTION_MODE::Default);
    selector()->setCurrentSelectionTool(NIVU_SELECTION_TOOL::Tap);
    selector()->penDown(tap);
    selector()->penUp(tap);
    const std::vector<long> ids = selector()->selectedTags(itemTag);
    if (ids.empty() && wasShown)
        selector()->selectTag(mSelected->itemID);
    return ids.empty() ? noItemID : ids.front();
}

// Callers may pass an empty item, as select() does when nothing was selected meanwhile. They must
// have released the page's lock.
void GeometryComponentPrivate::tellDeselected(const std::optional<Selected>& item) {
    auto* const listener = dynamic_cast<GeometryComponentListener*>(getComponentListener());
    if (item && listener)
        listener->deselected(mGeometryComponent, item->itemID, item->type);
}

}  // namespace geometry
