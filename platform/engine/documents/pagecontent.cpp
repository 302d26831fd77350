/*
 * Keeps the items, tags and layers of a page consistent while edits are applied and taken back.
 * `addition` checks input and prepares an edit, `apply` carries it out, and `inverseOf` turns it
 * round for undoing. Every mutation passes through `change`, which moves the revision on and drops
 * the cached image. The sorted list of entries and the box tree are built on demand and dropped
 * when items come or go.
 */
#include "documents/pagecontent.h"

namespace kelantor {

// Applying an edit and then its inverse restores the state: an addition becomes a removal, and
// metadata going from A to B becomes B to A.
Edit inverseOf(Edit edit) {
    if (auto* ink = std::get_if<InkEdit>(&edit))
        ink->adds = !ink->adds;
    else if (auto* layout = std::get_if<LayoutEdit>(&edit))
        layout->adds = !layout->adds;
    else if (auto* metadata = std::get_if<MetadataEdit>(&edit))
        std::swap(metadata->before, metadata->after);
    return edit;
}

// Metadata is stored beside each tag because the tag itself is shared and a later edit replaces
// its metadata. Entries are immutable and only shared, while layers and settings are copied.
std::shared_ptr<const PageImage> PageContent::image() const {
    if (lastImage)
        return lastImage;
    PageImage image = {nextTagId, {}, {}, layerList, layoutSettings};
    image.tags.reserve(tagsById.size());
    for (const auto& [id, tag] : tagsById)
        image.tags.push_back({tag, tag->metadata});
    image.entries.reserve(entriesByPlace.size());
    for (const auto& [place, entry] : entriesByPlace)
        image.entries.push_back(entry);
    return lastImage = std::make_shared<const PageImage>(std::move(image));
}

void PageContent::copyInk(const PageImage& source) {
    for (const auto& [tag, metadata] : source.tags) {
        // Moves the counter so that `addTag` gives the tag its old id. With source ids 2 and 5 and
        // a next id of 9, the counter goes 1, 2, 3, 5, 6, 9. This relies on the tags being in
        // ascending order.
        setNextTagId(tag->id);
        addTag(tag->name, metadata);
    }
    setNextTagId(source.nextTagId);
    for (const EntryPointer& entry : source.entries) {
        std::vector<int64_t> ids;
        for (const TagPointer& tag : entry->tags)
            ids.push_back(tag->id);
        // Items get new places here, in the source's order, and no effects are collected.
        insert(addition(entry->item, ids).entry);
    }
}

// Tags

const TagPointer& PageContent::tag(int64_t id) const {
    const auto found = tagsById.find(id);
    if (found == tagsById.end())
        throw Failure{error::noSuchElement};
    return found->second;
}

const TagPointer& PageContent::addTag(std::string name, TagMetadata metadata) {
    const int64_t id = nextTagId;
    // Done before the tag exists, so reaching the limit leaves the page as it was. The highest id
    // ever given is `tagIdLimit - 2`, and the addition cannot overflow.
    setNextTagId(id + 1);
    auto tag = std::make_shared<Tag>(Tag{id, std::move(name), std::move(metadata)});
    return tagsById.emplace_hint(tagsById.end(), id, std::move(tag))->second;
}

void PageContent::setNextTagId(int64_t id) {
    if (id < nextTagId || id == tagIdLimit)
        throw Failure{error::limitExceeded};
    change();
    nextTagId = id;
}

// The tag keeps its `layoutItems`, from which `insert` fills the layers again if the tag returns.
// The copy in `effects` keeps it alive past the erasure from the map.
void PageContent::removeTag(const TagPointer& tag, Effects& effects) {
    change();
    effects.deletedTags.push_back(tag);
    tag->isOnPage = false;
    for (const PlacedLayoutItem& placed : tag->layoutItems)
        layerList[placed.layer].items.erase(placed.place);
    tagsById.erase(tag->id);
}

// Items

const std::vector<const Entry*>& PageContent::entries() const {
    // The raw pointers stay valid because `entriesByPlace` owns the entries, and `remove` drops
    // this list before it lets one go.
    if (!entryList) {
        std::vector<const Entry*> list;
        list.reserve(entriesByPlace.size());
        for (const auto& [place, entry] : entriesByPlace)
            list.push_back(entry.get());
        entryList = std::move(list);
    }
    return *entryList;
}

const BoxTree& PageContent::boxes() const {
    if (!boxTree) {
        std::vector<Box> bounds;
        for (const Entry* entry : entries())
            bounds.push_back(entry->item->bounds);
        boxTree.emplace(std::move(bounds));
    }
    return *boxTree;
}

EntryPointer PageContent::entryAt(Place place) const {
    const auto found = entriesByPlace.find(place);
    return found == entriesByPlace.end() ? nullptr : found->second;
}

const Entry& PageContent::entryOf(const Item& item) const {
    const auto found = entriesByItem.find(&item);
    if (found == entriesByItem.end())
        throw Failure{error::noSuchElement};
    return *found->second;
}

// The layout

std::optional<size_t> PageContent::layerNamed(const std::string& name) const {
    const auto found = layersByName.find(name);
    return found == layersByName.end() ? std::nullopt : std::optional(found->second);
}

void PageContent::appendLayer(std::string name) {
    // The index is taken before the layer is pushed, so it is the new layer's own. A taken name
    // fails before anything changes.
    if (!layersByName.emplace(name, layerList.size()).second)
        throw Failure{error::invalidOperation};
    change();
    layerList.push_back({std::move(name)});
}

void PageContent::setLayerColor(size_t layer, uint32_t color) {
    change();
    layerList[layer].color = color;
}

// The change is counted before the caller writes. Write through the reference at once: an image
// made in between would be cached without the later values.
LayoutSettings& PageContent::changeSettings() {
    change();
    return layoutSettings;
}

// Edits

InkEdit PageContent::addition(Ref<Item> item, std::span<const int64_t> tagIds) {
    if (entriesByItem.contains(item.get()))
        throw Failure{error::invalidOperation};
    std::vector<int64_t> ids(tagIds.begin(), tagIds.end());
    std::sort(ids.begin(), ids.end());
    // Ids 3, 1, 3 become 1, 3. A tag listed twice would be removed twice when its last item goes.
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    // The place is used up even if a tag is not found below. Gaps do no harm, as only the order
    // counts.
    Entry entry = {++lastPlace, std::move(item), {}};
    entry.tags.reserve(ids.size());
    for (const int64_t id : ids)
        entry.tags.push_back(tag(id));
    return {std::make_shared<const Entry>(std::move(entry)), true};
}

LayoutEdit PageContent::addition(size_t layer, LayoutItem item) {
    TagPointer owner = item.isOfInk() ? tag(item.tagId) : nullptr;
    return {{layer, ++lastPlace, std::make_shared<const LayoutItem>(std::move(item))},
            std::move(owner),
            true};
}

void PageContent::apply(const Edit& edit, Effects& effects) {
    change();
    if (const auto* layout = std::get_if<LayoutEdit>(&edit))
        return apply(*layout);
    if (const auto* metadata = std::get_if<MetadataEdit>(&edit)) {
        metadata->tag->metadata = metadata->after;
        return;
    }
    const InkEdit& ink = std::get<InkEdit>(edit);
    (ink.adds ? effects.restored : effects.deleted).push_back(ink.entry->item);
    if (ink.adds)
        insert(ink.entry);
    else
        remove(*ink.entry, effects);
}

void PageContent::change() {
    ++changes;
    lastImage.reset();
}

void PageContent::insert(const EntryPointer& entry) {
    // Keeps the list when the entry goes at the end, which makes drawing cheap. With places 1, 2
    // and 5, a new 6 is appended, but an undo that restores 3 drops the list.
    const bool isLast = entriesByPlace.empty() || entriesByPlace.rbegin()->first < entry->place;
    if (entryList && isLast)
        entryList->push_back(entry.get());
    else
        entryList.reset();
    boxTree.reset();
    entriesByPlace.emplace_hint(entriesByPlace.end(), entry->place, entry);
    entriesByItem.emplace(entry->item.get(), entry.get());

    for (const TagPointer& tag : entry->tags) {
        tag->items.insert(tag->items.end(), entry->place);
        // Only a tag that had left the page goes on from here, back into the map and with its
        // layout items into their layers.
        if (std::exchange(tag->isOnPage, true))
            continue;
        tagsById.emplace(tag->id, tag);
        for (const PlacedLayoutItem& placed : tag->layoutItems)
            layerList[placed.layer].items.emplace(placed.place, placed.item);
    }
}

void PageContent::remove(const Entry& entry, Effects& effects) {
    entryList.reset();
    boxTree.reset();
    // Each tag loses the place first, so an empty set means that this was its last item and the
    // tag must go too.
    for (const TagPointer& tag : entry.tags) {
        tag->items.erase(entry.place);
        if (tag->items.empty())
            removeTag(tag, effects);
    }
    entriesByItem.erase(entry.item.get());
    entriesByPlace.erase(entry.place);
}

void PageContent::apply(const LayoutEdit& edit) {
    const PlacedLayoutItem& placed = edit.placed;
    auto& layerItems = layerList[placed.layer].items;
    if (edit.adds) {
        if (edit.tag)
            edit.tag->layoutItems.push_back(placed);
        // An item of a tag that is off the page is only noted on the tag; `insert` puts it into
        // its layer when the tag returns.
        if (!edit.tag || edit.tag->isOnPage)
            layerItems.emplace(placed.place, placed.item);
        return;
    }
    if (edit.tag)
        std::erase_if(edit.tag->layoutItems,
                      [&](const PlacedLayoutItem& other) { return other.place == placed.place; });
    layerItems.erase(placed.place);
}

}  // namespace kelantor
