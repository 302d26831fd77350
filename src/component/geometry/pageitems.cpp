/*
 * Reads a page's items out of the engine into plain `PageItem` values, and reads and writes the
 * metadata that hangs on their tags. `find` goes from an id through its tag to an item, and
 * `contentAround` goes the other way, from the items in a circle back to their ids. Both end in
 * `read`, which takes the geometry by the engine's type and then looks for a constraint tag over
 * the item. All lookups share the one `ink` handle taken in the constructor.
 */
#include "component/geometry/pageitems.h"

#include "component/geometry/geometrylog.h"
#include "document/json.h"
#include "document/page/pageprivate.h"
#include "document/storable/primitives.h"
#include "document/storable/stroke.h"

namespace geometry {

using namespace engineapi;
using nivu::Json;
using nivu::TagCursor;

namespace {

constexpr const char* labelKey = "label";
constexpr const char* displayValueKey = "displayValue";

/// The second of these samples is a line's middle, and lies at a third of an arc's sweep.
constexpr int samplesForMiddle = 3;

void readPrimitive(const nivu::IInkStorable& primitive, PageItem& into) {
    into.path = primitive.path();
    // The test keeps `elementAt(1)` in range. A primitive that gives fewer than two points leaves
    // `middle` at its default.
    if (const nivu::Path samples = primitive.path(samplesForMiddle); samples.elementCount() > 1)
        into.middle = samples.elementAt(1);
}

Object metadataOf(Reference engine, const TagCursor& tag) {
    return {engine, call<&InkTagIteratorInterface::metadata>(engine, tag.get())};
}

}  // namespace

PageItems::PageItems(const nivu::HeldPage& page)
    : page(page), engine(nivu::EngineFactory::instance()->handle()), ink(page.ink()) {}

std::optional<PageItem> PageItems::find(long itemID) const {
    const TagCursor tag = nivu::tagWithId(engine, ink.get(), itemID, itemTag);
    if (!tag.isValid())
        return std::nullopt;
    const Object items(engine, call<&InkTagIteratorInterface::items>(engine, tag.get()));
    // Only the first item under the tag is read. A tag that has no items gives nullopt, so `read`
    // gets no null from here.
    const Object first(engine, call<&StrokeListInterface::at>(engine, items.get(), 0));
    return first ? std::optional(read(first.get(), itemID)) : std::nullopt;
}

std::vector<PageItem> PageItems::contentAround(const nivu::Point& center, float radius) const {
    // The layer is set before the circle, so that the circle picks from this layer alone. When
    // either call fails, the result is empty, just as when nothing is near.
    const Object selection = nivu::newSelection(engine, page.enginePage().get());
    const Object layer(engine,
                       nivu::PagePrivate::getLayer(engine, page.layout().get(), contentLayer));
    const _kxCircle circle = {center.x(), center.y(), radius};
    if (!call<&PageSelectionInterface::restrictToLayer>(engine, selection.get(), layer.get(),
                                                        selecting::replace) ||
        !call<&SelectionInterface::selectCircle>(engine, selection.get(), &circle, selecting::add))
        return {};

    std::vector<PageItem> found;
    const int32_t count = call<&StrokeListInterface::count>(engine, selection.get());
    for (int32_t i = 0; i < count; ++i) {
        const Object item(engine, call<&StrokeListInterface::at>(engine, selection.get(), i));
        // The selection hands out items without their ids, so each id is looked up in the ink.
        found.push_back(
            read(item.get(), nivu::IInkStorablePrivate::inkItemID(engine, ink.get(), item.get())));
    }
    return found;
}

// Sets no layer, unlike `contentAround`, so a constraint mark in the box counts as well as
// content.
bool PageItems::hasInkIn(const nivu::Rect& box) const {
    const Object query = nivu::newInkQuery(engine, ink.get());
    const _kxRectangle rectangle = {box.getX(), box.getY(), box.getWidth(), box.getHeight()};
    call<&SelectionInterface::selectRectangle>(engine, query.get(), &rectangle, selecting::replace);
    return call<&StrokeListInterface::count>(engine, query.get()) > 0;
}

ItemInfo PageItems::infoOf(long itemID) const {
    const TagCursor tag = nivu::tagWithId(engine, ink.get(), itemID, itemTag);
    if (!tag.isValid())
        return {};
    const Object metadata = metadataOf(engine, tag);
    // Still a valid answer, since the item exists: `Rewrite::updateInfo` writes to such an item,
    // but leaves alone one whose information is not valid.
    if (!metadata)
        return {nivu::String(), false};
    return {Json::getString(engine, metadata.get(), labelKey),
            Json::getBoolean(engine, metadata.get(), displayValueKey)};
}

// The update takes the items along with the metadata, so those the tag already covers are selected
// and handed back. A failure in any step before it leaves the tag as it was.
void PageItems::setInfo(long itemID, const ItemInfo& info) const {
    const Object metadata(engine, call<&JsonInterface::createObject>(engine));
    const Object items = nivu::newInkQuery(engine, ink.get());
    if (Json::appendString(engine, metadata.get(), labelKey, info.getLabel()) &&
        Json::appendBoolean(engine, metadata.get(), displayValueKey, info.getDisplayValue()) &&
        call<&InkQueryInterface::selectTag>(engine, items.get(), itemID, selecting::replace))
        call<&InkInterface::updateTag>(engine, ink.get(), itemID, items.get(), metadata.get());
}

// The marks join later: `writeConstraintToPage` passes the id given here to the pen with each of
// them.
long PageItems::addConstraintTag(Reference metadata) const {
    const _kxString name = nivu::terminatedText(constraintTag);
    return call<&InkInterface::addTag>(engine, ink.get(), nullptr, &name, nullptr, metadata);
}

PageItem PageItems::read(Reference item, long itemID) const {
    PageItem result;
    result.id = itemID;
    readShape(item, result);
    result.constraintID = constraintOver(item);
    return result;
}

// What a case does not set keeps its default from `PageItem`. A glyph gets only its shape, and an
// unknown type is logged and stays `NoItem`, which `getItemLength` tests for.
void PageItems::readShape(Reference item, PageItem& into) const {
    switch (kxGetType(engine, item)) {
        case type::stroke:
            into.shape = GeometryComponent::StrokeItem;
            into.path = nivu::StrokePrivate(engine, item).path();
            // The middle of the bounding box, which need not lie on the stroke itself.
            into.middle = into.path.boundingRect().center();
            break;
        case type::glyph:
            into.shape = GeometryComponent::GlyphItem;
            break;
        case type::arcPrimitive:
            into.shape = GeometryComponent::ArcItem;
            readPrimitive(
                nivu::ArcPrimitive(new nivu::ArcPrimitivePrivate(engine, ink.get(), item)), into);
            break;
        case type::linePrimitive:
            into.shape = GeometryComponent::LineItem;
            readPrimitive(nivu::LinePrimitive(new nivu::LinePrimitivePrivate(engine, item)), into);
            break;
        case type::pointPrimitive:
            into.shape = GeometryComponent::PointItem;
            into.middle = nivu::PointPrimitivePrivate(engine, item).point();
            // The path holds this one point, so that a dot's path is not empty as a glyph's is.
            into.path.startAt(into.middle);
            break;
        default:
            driverLog.failure("Unhandled stroke type");
    }
}

// Gives the "id" member of the tag's metadata, which the page writer fills from
// `ConstraintData::id`, and not the id of the tag. Without such a tag there is no value, and
// `PageItem::type` then reports the plain shape.
std::optional<int> PageItems::constraintOver(Reference item) const {
    const Object query = nivu::newInkQuery(engine, ink.get());
    if (!call<&InkQueryInterface::selectItem>(engine, query.get(), item, selecting::replace))
        return std::nullopt;
    const TagCursor tag = nivu::tagsOver(engine, ink.get(), query.get(), constraintTag);
    if (!tag.isValid())
        return std::nullopt;
    return nivu::toInt(Json::getNumber(engine, metadataOf(engine, tag).get(), "id"));
}

}  // namespace geometry
