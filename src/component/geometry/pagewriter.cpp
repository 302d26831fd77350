/*
 * Replaces the content of a geometry page with the items of a field. `writeToPage` selects what is
 * there, lets a `Rewrite` put down the constraints and then the primitives, erases the selection,
 * and keeps the field and the new ids for later. Ids survive a write through the items' user data:
 * `mItemIDs` lists the ids each had, and `Rewrite::write` takes them up again in the same order.
 * `moveOntoPage` drops that memory once the engine's page is a different one.
 */
#include "component/geometry/pagewriter.h"

#include <string_view>

#include "component/geometry/fieldparts.h"
#include "component/geometry/geometrylog.h"
#include "document/json.h"
#include "document/storable/glyph.h"
#include "document/storable/primitives.h"
#include "document/storable/stroke.h"

namespace geometry {

namespace {

using kx::ConstraintData;
using kx::InkItem;
using nivu::ParameterizedBrush;

constexpr long noItemID = GeometryUserParams::noItemID;

/// Null for an item that can't be drawn, or whose segment has no record of its kind.
std::unique_ptr<nivu::IInkStorable> getInkStorableForItem(const InkItem& item,
                                                          const kx::Segment& segment) {
    // Needs no record: the text is the label of the selected candidate, and the size is that of
    // the path's bounding box.
    if (item.is(InkItem::CharBox))
        return std::make_unique<nivu::Glyph>(segment.selectedCandidate().label(),
                                             item.path().boundingRect());
    if (item.is(InkItem::Stroke))
        return std::make_unique<nivu::Stroke>(item.path());
    // From here on the numbers come from the segment's record and not from the item's path, so
    // both the record and the kind of item have to fit.
    if (const auto dot = recordOf<kx::DotData>(segment); dot && item.is(InkItem::Dot))
        return std::make_unique<nivu::PointPrimitive>(dot->position().x(), dot->position().y());
    if (const auto line = recordOf<kx::LineData>(segment); line && item.is(InkItem::Line))
        return std::make_unique<nivu::LinePrimitive>(line->p1().x(), line->p1().y(),
                                                     line->p1HasArrowHead(), line->p2().x(),
                                                     line->p2().y(), line->p2HasArrowHead());
    if (const auto arc = recordOf<kx::ArcData>(segment); arc && item.is(InkItem::Arc))
        return std::make_unique<nivu::ArcPrimitive>(
            arc->center().x(), arc->center().y(), arc->maxRadius(), arc->minRadius(),
            arc->orientation(), arc->startAngle(), arc->sweepAngle());
    return nullptr;
}

bool isExplicit(const ConstraintData& constraint) {
    return constraint.category == ConstraintData::Explicit;
}

// The order of the tests matters: a partial constraint is shown before any display setting is
// asked.
bool isShown(const ConstraintData& constraint, const GeometryParameters& parameters) {
    if (constraint.partial)
        return true;
    // Explicit constraints get no exemption here, so one whose display is off gets no mark.
    if (!parameters.isDisplayEnabled(constraint.tangibleType, isExplicit(constraint),
                                     constraint.value))
        return false;
    // One that is not explicit must have been applied, and must also be new unless all applied
    // ones are to be shown. An applied one with `isNew` false thus disappears at the next write
    // when that setting is off.
    return isExplicit(constraint) ||
           (constraint.applicationState == ConstraintData::Applied &&
            (constraint.isNew || parameters.value(GeometryKeys::ShowAllAppliedConstraints)));
}

/// Marks that can be given a value lie where a tap finds them.
const char* layerOf(const ConstraintData& constraint) {
    const bool isAngle = constraint.tangibleType == ConstraintData::AngleEquality ||
                         constraint.tangibleType == ConstraintData::AngleValue;
    // An explicit `AngleValue` goes to the content layer, where `contentAround` looks. An explicit
    // `LengthValue` goes to the constraints layer, since a length is set through its line.
    return isAngle && isExplicit(constraint) ? contentLayer : constraintsLayer;
}

/// Null when the engine refuses a member.
engineapi::Object metadataOf(const ConstraintData& constraint) {
    using nivu::Json;
    _kxReference* const engine = nivu::EngineFactory::instance()->handle();
    engineapi::Object json(engine,
                           engineapi::call<&engineapi::JsonInterface::createObject>(engine));
    const auto number = [&](const char* key, double value) {
        return Json::appendNumber(engine, json.get(), key, value);
    };
    const auto flag = [&](const char* key, bool value) {
        return Json::appendBoolean(engine, json.get(), key, value);
    };
    // The chain stops at the first member that is refused, and the caller then gets null and not a
    // partial description. The key "id" is read back by `PageItems::constraintOver`, so the two
    // must agree.
    const bool isWhole =
        number("atomic-type", static_cast<unsigned int>(constraint.atomicType)) &&
        number("tangible-type", constraint.tangibleType) && number("score", constraint.score) &&
        number("tolerance", constraint.tolerance) && number("value", constraint.value) &&
        flag("new", constraint.isNew) && flag("explicit", isExplicit(constraint)) &&
        flag("partial", constraint.partial) && number("id", constraint.id) &&
        Json::appendTimestamp(engine, json.get(), "timestamp", constraint.timeStamp) &&
        number("applied", constraint.applicationState);
    // A local inside a conditional expression is not moved by itself, hence the explicit move.
    return isWhole ? std::move(json) : engineapi::Object();
}

}  // namespace

/// The new items of one write.
class PageWriter::Rewrite {
public:
    // Holds references to the writer and the parameters, so it must not outlive the call that
    // makes it. `items` is bound to the page that the writer has at this moment.
    Rewrite(PageWriter& writer, const GeometryParameters& parameters)
        : writer(writer), parameters(parameters), items(writer.mPage) {}

    void writeConstraintToPage(const kx::Segment& segment);
    void writePrimitive(const InkItem& item, const kx::Segment& segment, ParameterizedBrush brush);

    // Per user data, the ids in the order of writing. It becomes `mItemIDs` at the end, where that
    // order is what the next write relies on.
    ItemIDs newIDs;

private:
    void usePen(const ParameterizedBrush& brush, std::string_view layer);
    /// Gives the id; `noItemID` when the engine refuses.
    long write(const nivu::IInkStorable& storable, const InkItem& item,
               GeometryUserParams::ItemType type, std::vector<long> tags);
    long formerID(const nivu::SharedPtr<GeometryUserParams>& data);
    void updateInfo(long itemID, const kx::Segment& segment) const;

    PageWriter& writer;
    const GeometryParameters& parameters;
    const PageItems items;
    // Only a view, which is enough for the layer constants that are passed. It starts empty, so
    // the first item sets the pen's brush in any case.
    std::string_view penLayer;
};

void PageWriter::Rewrite::writeConstraintToPage(const kx::Segment& segment) {
    const auto constraint = recordOf<ConstraintData>(segment);
    if (!constraint || !isShown(*constraint, parameters))
        return;
    // Metadata, tag and marks each need the one before. If the metadata or the tag is refused,
    // this constraint gets no marks, and the rest of the write goes on.
    const engineapi::Object metadata = metadataOf(*constraint);
    if (!metadata)
        return driverLog.failure("Failed to serialize constraint item!");
    const ParameterizedBrush brush = writer.mColors.computeConstraintBrush(
        parameters, constraint->tangibleType, isExplicit(*constraint), constraint->partial,
        constraint->measuredValue);
    const long tag = items.addConstraintTag(metadata.get());
    if (tag == -1)
        return driverLog.failure("Failed to add empty tag for new StrokeId");

    usePen(brush, layerOf(*constraint));
    for (const InkItem& mark : itemsOf(segment, InkItem::Constraint)) {
        // Done before `write`, so that the listener told there sees the new brush.
        if (const auto data = userDataOf(mark))
            data->setBrush(brush);
        // All marks get the same tag, so either arc of an equality leads to the same constraint.
        write(nivu::Stroke(mark.path()), mark, GeometryUserParams::ConstraintItem, {tag});
    }
    nivu::Log(nivu::Log::Constraints)
        << "Serialized constraint of type" << static_cast<int>(constraint->atomicType);
}

void PageWriter::Rewrite::writePrimitive(const InkItem& item, const kx::Segment& segment,
                                         ParameterizedBrush brush) {
    // The item's own brush wins over the plain one, which serves only items without user data.
    const auto data = userDataOf(item);
    if (data)
        brush = data->getBrush();
    if (item.is(InkItem::Dot)) {
        brush.setWidth(parameters.value(GeometryKeys::DotWidth));
        if (data)
            data->setBrush(brush);
    }
    const auto storable = getInkStorableForItem(item, segment);
    if (!storable)
        return;
    // Changes only the local copy: the user data got its brush before this, so its smoothing stays
    // as it was.
    brush.setSmoothingType(ParameterizedBrush::Smoothing::None);
    usePen(brush, contentLayer);
    // The write has to come first, since the information is stored under the id that it gives.
    updateInfo(write(*storable, item, GeometryUserParams::ContentItem, {}), segment);
}

/// The pen looks at the layer only after its brush was set, and then begins a new run of ink.
void PageWriter::Rewrite::usePen(const ParameterizedBrush& brush, std::string_view layer) {
    // Without the test of the layer, an item whose brush equals the last one's would land in that
    // one's layer.
    if (layer != penLayer || brush != writer.mPen.currentBrush())
        writer.mPen.setParameterizedBrush(brush);
    penLayer = layer;
}

// An item without user data is written too, but its id is not recorded, so the next write has no
// former id for it.
long PageWriter::Rewrite::write(const nivu::IInkStorable& storable, const InkItem& item,
                                GeometryUserParams::ItemType type, std::vector<long> tags) {
    const bool isMark = type == GeometryUserParams::ConstraintItem;
    const auto data = userDataOf(item);
    long itemID = formerID(data);
    nivu::logFmt(nivu::Log::Pens, "Write to doc model: %s: itemID = #%04ld, %d pts",
                 isMark ? "constraint" : "primitive", itemID, item.length());
    if (!writer.mPen.write(storable, itemID, std::move(tags), std::string(penLayer))) {
        driverLog.failure(
            isMark ? "Failed to serialize constraint item: " : "Failed to serialize item: ",
            storable.type());
        itemID = noItemID;
    }
    if (!data)
        return itemID;

    // An empty list means the first item of this data in this write. Only then may old
    // associations be cleared, as later on that would drop those just made.
    std::vector<long>& ids = newIDs[data];
    // An id that stays is never taken away in between: an edit may be looking for it.
    if (ids.empty() && (data->getItemID() != itemID || data->associatedCount() > 0))
        data->clearAssociated();
    // A failed write takes its place here as well, because `formerID` counts the entries to find
    // the id of the next item with this data.
    ids.push_back(itemID);
    data->setType(type);
    associate(*data, itemID, item.userParamsListener());
    return itemID;
}

/// The pen puts the new item beside the old one under that id, and the old one is erased later.
long PageWriter::Rewrite::formerID(const nivu::SharedPtr<GeometryUserParams>& data) {
    const auto former = writer.mItemIDs.find(data);
    if (former == writer.mItemIDs.end())
        return noItemID;
    // The number of items already written for this data is the index into its former ids. With
    // former ids 7 and 8, the first arc finds size 0 and takes 7, the second finds size 1 and
    // takes 8, and a third gets `noItemID`.
    const std::size_t use = newIDs[data].size();
    return use < former->second.size() ? former->second[use] : noItemID;
}

void PageWriter::Rewrite::updateInfo(long itemID, const kx::Segment& segment) const {
    const auto record = recordOf<nivu::PrimitiveData>(segment);
    // Without a valid record the wanted information is empty, which clears a label still stored
    // under the id.
    const ItemInfo wanted =
        record && record->valid ? ItemInfo(record->label, record->displayValue) : ItemInfo();
    const ItemInfo stored = items.infoOf(itemID);
    if (stored.valid() && (stored.getLabel() != wanted.getLabel() ||
                           stored.getDisplayValue() != wanted.getDisplayValue()))
        items.setInfo(itemID, wanted);
}

// Leaves the remembered ids and field alone. They are dropped by `moveOntoPage` at the next write
// or noted stroke, and only if the engine's page has really changed.
void PageWriter::setPage(nivu::Page* page) {
    mPage = nivu::HeldPage(page);
    mPen.setPage(page);
}

void PageWriter::writeToPage(const kx::InkField& field, const GeometryParameters& parameters,
                             const ParameterizedBrush& plainBrush) {
    // Must precede the rewrite, which would otherwise look up ids that belong to another page.
    moveOntoPage();
    mColors.beginWrite();
    // Selected before anything is written, so that the erasure after the loops takes the old items
    // and spares the new ones.
    mSelector->selectAll();
    mPen.startCommit();

    Rewrite rewrite(*this, parameters);
    for (const kx::Segment& constraint : field.segments(kx::Candidate::Constraint))
        rewrite.writeConstraintToPage(constraint);
    for (const kx::Segment& primitive : primitivesOf(field)) {
        for (const InkItem& item : primitive.items())
            rewrite.writePrimitive(item, primitive, plainBrush);
    }

    mSelector->eraseSelection(true);
    mPen.endCommit();
    // Replaces the map and does not merge it: user data that was not written this time loses its
    // ids.
    mItemIDs = std::move(rewrite.newIDs);
    mShownField = field;
}

// Lets the next write find this stroke's id as a former one. The move comes first, since it may
// clear the map and would take the new entry with it.
void PageWriter::noteStroke(const nivu::SharedPtr<GeometryUserParams>& data, long itemID) {
    moveOntoPage();
    mItemIDs[data].push_back(itemID);
}

void PageWriter::associate(GeometryUserParams& data, long itemID,
                           kx::InkItemUserParamsListener* listener) {
    // Copied before the change, so that the listener gets both states. A null listener, or one of
    // another type, makes the cast null and is passed over.
    const GeometryUserParams before(data);
    data.associateToItemID(itemID);
    if (auto* const told = dynamic_cast<GeometryUserParamsListener*>(listener))
        told->modified(before, data);
}

bool PageWriter::isOnPage() const {
    return mPage.enginePage().get() == mWrittenPage.get();
}

// The shown field and the ids describe one page only, so they are reset together with the handle
// they belong to.
void PageWriter::moveOntoPage() {
    if (isOnPage())
        return;
    mWrittenPage = mPage.enginePage();
    mShownField = {};
    mItemIDs.clear();
}

}  // namespace geometry
