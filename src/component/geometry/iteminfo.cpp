// The labels of items, and where to show them.

#include <array>
#include <cmath>

#include "component/geometry/fieldparts.h"
#include "component/geometry/geometrycomponentprivate.h"

namespace kx {

Segment setItemInfoFunc(int, const Segment& segment, void* context) {
    Candidate candidate = segment.selectedCandidate();
    const Candidate::Type type = candidate.type();
    if (!context || type == Candidate::Constraint)
        return segment;
    // Dots, lines and arcs end the descent, as they are what can carry a label; other kinds are
    // searched for them.
    if (type != Candidate::Dot && type != Candidate::Line && type != Candidate::Arc)
        return recurseOnTree(segment, setItemInfoFunc, context);

    const ItemInfoContext& info = *static_cast<const ItemInfoContext*>(context);
    const auto record = geometry::recordOf<nivu::PrimitiveData>(segment);
    // An item without a record, or with another id, stays as it is.
    if (!record || !geometry::itemWithID(segment, info.itemID))
        return segment;
    const auto labelled = std::static_pointer_cast<nivu::PrimitiveData>(record->shared());
    labelled->label = info.label;
    labelled->displayValue = info.displayValue;
    labelled->valid = true;
    candidate.setTypeParams(labelled);

    Segment result = segment;
    // The labelled candidate goes last, is selected and then kept alone, so the unlabelled one
    // does not stay behind as an alternative.
    result.append(candidate);
    result.selectLastCandidate();
    result.keepOnlySelectedCandidate();
    return result;
}

}  // namespace kx

namespace geometry {

namespace {

constexpr std::size_t spotCount = 8;
constexpr std::size_t spotBelow = 5;
using Spots = std::array<nivu::Rect, spotCount>;

/// Clockwise from the top left.
Spots spotsAround(const nivu::Point& middle, float width, float height) {
    constexpr float widestGap = 50;
    // A label of 100 by 40 gets 140 / 20 + 5 = 12; the limit of 50 is reached when width and
    // height add up to 900.
    const float gap = std::min((width + height) / 20 + 5, widestGap);
    // Used in both directions for a corner spot, so that its nearest corner lies at the gap's
    // distance from the middle: for a gap of 12 about 8.5 each way.
    const float slanted = std::sqrt(gap * gap * 0.5f);
    const auto spot = [&](float dx, float dy) {
        return nivu::Rect(middle.x() + dx, middle.y() + dy, width, height);
    };
    return {spot(-slanted - width, -slanted - height),
            spot(-width / 2, -gap - height),
            spot(slanted, -slanted - height),
            spot(gap, -height / 2),
            spot(slanted, slanted),
            spot(-width / 2, gap),
            spot(-slanted - width, slanted),
            spot(-gap - width, -height / 2)};
}

/// The free spot that is farthest from the taken ones; the one below when there is no choice.
std::size_t bestSpot(const std::array<bool, spotCount>& isTaken) {
    // Indexed by the steps round the circle to a taken spot: a neighbour counts 1, the opposite
    // one 7. If only spot 5 is taken, spot 1 lies four steps away and wins with 7.
    constexpr int weightBySteps[spotCount] = {0, 1, 4, 6, 7, 6, 4, 1};
    std::size_t best = spotBelow;
    int bestScore = 0;
    for (std::size_t spot = 0; spot < spotCount; ++spot) {
        int score = 0;
        for (std::size_t steps = 1; steps < spotCount; ++steps)
            score += isTaken[(spot + steps) % spotCount] ? weightBySteps[steps] : 0;
        // Strictly greater, so the first of equals wins. With no spot taken the scores are all 0
        // and the start value stays, as it does when every spot is taken.
        if (!isTaken[spot] && score > bestScore) {
            best = spot;
            bestScore = score;
        }
    }
    return best;
}

}  // namespace

bool GeometryComponentPrivate::setItemInfo(long itemID, const nivu::String& label,
                                           bool displayValue) {
    // Only primitives carry information, and the first that a stroke becomes takes over its id.
    const auto isStroke = [&](nivu::Page& page) {
        const std::optional<PageItem> item = PageItems(nivu::HeldPage(&page)).find(itemID);
        return item && item->type() == GeometryComponent::StrokeItem;
    };
    // withPage() has let go of the page's lock by now, which waiting for the worker requires. The
    // stroke may have become a primitive afterwards.
    if (withPage(isStroke))
        mSketch.settle();
    if (!itemToEdit(itemID))
        return false;
    kx::ItemInfoContext context = {label, itemID, displayValue};
    return editDrawing([&](kx::InkField field) -> std::optional<kx::InkField> {
        const auto isMeant = [&](const kx::Segment& primitive) {
            return itemWithID(primitive, itemID).has_value();
        };
        // The page may show an item that this field lacks. Returning nothing then makes the edit
        // fail instead of recording a step without effect.
        if (std::ranges::none_of(primitivesOf(field), isMeant))
            return std::nullopt;
        field.setTopLevelSegment(
            kx::recurseOnTree(field.topLevelSegment(), kx::setItemInfoFunc, &context));
        return field;
    });
}

ItemInfo GeometryComponentPrivate::getItemInfo(long itemID) {
    const LockedPage page(*this);
    return PageItems(page.handle).infoOf(itemID);
}

nivu::Rect GeometryComponentPrivate::getRectForInfoDisplay(long itemID, float width, float height) {
    const LockedPage page(*this);
    const PageItems items(page.handle);
    const std::optional<PageItem> item = items.find(itemID);
    // Without such an item there is no middle to place spots around, so the wanted size is
    // returned at 0, 0.
    if (!item)
        return {0, 0, width, height};
    const Spots spots = spotsAround(item->middle, width, height);
    std::array<bool, spotCount> isTaken;
    std::ranges::transform(spots, isTaken.begin(),
                           [&](const nivu::Rect& spot) { return items.hasInkIn(spot); });
    return spots[bestSpot(isTaken)];
}

std::optional<PageItem> GeometryComponentPrivate::itemToEdit(long itemID) {
    const LockedPage page(*this);
    // While the shown field is empty, what lies on the page is no drawing of the sketch, so there
    // is nothing that an edit could reach.
    if (!page || mWriter.shownField().isEmpty())
        return std::nullopt;
    return PageItems(page.handle).find(itemID);
}

}  // namespace geometry
