/*
 * Lets callers read and change the strokes and tags of a page, and tells listeners about it. A
 * change takes the page's lock, goes through the history and releases that lock before the
 * listeners are called, so the calls named for before and after both come once the change is made.
 * Lists and iterators keep references gathered under the lock, and so don't follow later
 * additions. The tables at the end tie the methods to the interfaces.
 */
#include "documents/ink.h"

#include "documents/arguments.h"
#include "documents/selection.h"
#include "module.h"

namespace kelantor {

namespace {

using Table = InkListeners::Table;

// As the id in a tag query, it matches whatever id a tag has.
constexpr int64_t anyTag = -1;

// A fixed list that holds a reference to each of its items. They stay usable after they have left
// the page, which announce() needs in order to show listeners what was deleted.
class ItemSnapshot : public StrokeList {
public:
    explicit ItemSnapshot(std::vector<Ref<Item>> items)
        : StrokeList(type::strokeList), items(std::move(items)) {}

    int32_t count() const override { return static_cast<int32_t>(items.size()); }
    Ref<Item> at(int32_t index) const override { return items[checkedIndex(index, items.size())]; }

private:
    const std::vector<Ref<Item>> items;
};

// Walks over the tags that were chosen when it was made. The tags themselves are shared with the
// page, so their items and metadata are read under the lock and are those of the moment of the
// call.
class TagIterator : public SnapshotIterator<TagPointer> {
public:
    TagIterator(PageView view, std::vector<TagPointer> tags)
        : SnapshotIterator(type::inkTagIterator, std::move(tags)), view(std::move(view)) {}

    int64_t id() const { return current()->id; }

    Ref<Object> items() const {
        const auto lock = view.lockToRead();
        std::vector<Ref<Item>> items;
        items.reserve(current()->items.size());
        // A tag knows its items by their places, which mean something only together with the
        // content. Both have to be read under the same lock.
        for (const Place place : current()->items)
            items.push_back(view.content().entryAt(place)->item);
        return make<ItemSnapshot>(std::move(items));
    }

    Ref<Object> metadata() const {
        const auto lock = view.lockToRead();
        return current()->metadata ? makeJson(*current()->metadata) : nullptr;
    }

private:
    const PageView view;
};

TagMetadata tagMetadataOf(Reference value) {
    // The tag gets a copy of the value, so it doesn't share the caller's object. No value gives
    // null, which stands for a tag without metadata.
    return value ? std::make_shared<const JsonValue>(objectOf<Json>(value).copy()) : nullptr;
}

/// The tags of the items that pass the test, by ascending id.
template <class Test>
std::vector<TagPointer> tagsOf(const std::vector<EntryPointer>& entries, Test test) {
    std::vector<TagPointer> tags;
    for (const EntryPointer& entry : entries)
        std::copy_if(entry->tags.begin(), entry->tags.end(), std::back_inserter(tags), test);
    // Items that share a tag bring it in several times. Items tagged 3, 5 and 5 give 3, 5, 5, and
    // then 3, 5. The sorting must come first, as unique() only drops equal neighbours.
    std::sort(tags.begin(), tags.end(), [](const auto& a, const auto& b) { return a->id < b->id; });
    tags.erase(std::unique(tags.begin(), tags.end()), tags.end());
    return tags;
}

// Points into the text and copies nothing, so the text must outlive the result. The cast is there
// because the struct takes a pointer to plain char.
_kxString argumentOf(const std::string& text) {
    return {const_cast<char*>(text.c_str()), static_cast<int64_t>(text.size())};
}

}  // namespace

int32_t Ink::count() const {
    const auto lock = view.lockToRead();
    return static_cast<int32_t>(view.content().itemCount());
}

Ref<Item> Ink::at(int32_t index) const {
    const auto lock = view.lockToRead();
    const auto& entries = view.content().entries();
    // The reference is taken before the lock goes, so the item stays alive even if another thread
    // deletes it from the page right afterwards.
    return entries[checkedIndex(index, entries.size())]->item;
}

void Ink::addListener(Reference listener) {
    view.page->listeners.add(objectOf<UserObject>(listener), this);
}

void Ink::removeListener(Reference listener) {
    view.page->listeners.remove(objectOf<UserObject>(listener), this);
}

void Ink::addItem(Reference item, const int64_t* tagIds, int32_t tagCount) {
    // A null list of tags is accepted only with a count of 0.
    if (tagCount < 0 || (tagCount > 0 && !tagIds))
        throw Failure{error::invalidArgument};
    auto lock = view.lockToChange();
    // Listeners get this as the index of the new item: with 3 items on the page it is 3. It has to
    // be read under the same lock as the change, or another thread's addition could come between.
    const auto index = static_cast<int32_t>(view.content().itemCount());
    view.history().perform({view.content().addition(Ref(&objectOf<Item>(item)),
                                                    {tagIds, static_cast<size_t>(tagCount)})});
    lock.unlock();
    // Items without tags are announced with their index, and items with tags through the other
    // pair of calls, with the ids instead. A listener hears of one addition through one pair only.
    if (tagCount == 0) {
        tell(&Table::onPreAddStroke, item);
        return tell(&Table::onPostAddStroke, true, 0, index);
    }
    tell(&Table::onPreAddStrokeEx, item, tagIds, tagCount);
    tell(&Table::onPostAddStrokeEx, true, item, tagIds, tagCount);
}

void Ink::erase(Reference query) {
    const Selection& selection = objectOf<Selection>(query);
    // The selection must belong to this page, as its deletion is performed on this page's history.
    view.expectSame(selection.view);
    auto lock = view.lockToChange();
    // The deletion is worked out and performed under one lock, so the page can't change between
    // the two.
    Effects effects = view.history().perform(selection.deletion());
    lock.unlock();
    announce(std::move(effects));
}

int64_t Ink::addTag(Reference charset, const _kxString* name, const void* zero,
                    Reference metadata) {
    if (zero)
        throw Failure{error::invalidArgument};
    // Made before the lock is taken, so that if it throws, the page is neither changed nor locked.
    TagMetadata copy = tagMetadataOf(metadata);
    auto lock = view.lockToChange();
    // A tag made inside a change set goes again at the end of the set if it has no items by then,
    // so the id returned here may not last.
    const int64_t id = view.history().addTag(storedText(charset, name), std::move(copy));
    lock.unlock();
    tell(&Table::onPreAddTag, name, nullptr);
    tell(&Table::onPostAddTag, true, id, false, false);
    return id;
}

void Ink::updateTag(int64_t id, Reference query, Reference metadata) {
    if (query)
        view.expectSame(objectOf<Selection>(query).view);
    TagMetadata copy = tagMetadataOf(metadata);
    {
        // The block ends the lock before the listeners are called. The reference to the tag comes
        // from the content and is used only inside.
        const auto lock = view.lockToChange();
        const TagPointer& tag = view.content().tag(id);
        // The edit carries the old metadata beside the new, so that it can be reverted. Outside a
        // change set it makes no step of its own, as the history then records only edits that
        // include ink.
        view.history().perform({MetadataEdit{tag, tag->metadata, std::move(copy)}});
    }
    tell(&Table::onPreUpdateTag, id, query, 0);
    tell(&Table::onPostUpdateTag, true, id, query, false);
}

int32_t Ink::hasTag(const int64_t* id) const {
    const auto lock = view.lockToRead();
    return view.content().tags().contains(required(id));
}

Ref<Object> Ink::tags(const _kxTagQuery* query) const {
    const int64_t id = required(query).id;
    const std::string_view name = textOf(query->charset, &query->name);
    // Both conditions must hold, and each can be left open: by the id -1, and by an empty name.
    const auto matches = [&](const TagPointer& tag) {
        return (id == anyTag || tag->id == id) && (name.empty() || tag->name == name);
    };

    const auto lock = view.lockToRead();
    // With a selection, only tags on its items are considered, so a tag without items is never
    // found this way.
    if (query->items) {
        const Selection& selection = objectOf<Selection>(query->items);
        view.expectSame(selection.view);
        return make<TagIterator>(view, tagsOf(selection.entries(), matches));
    }
    const auto& all = view.content().tags();
    // A given id narrows the search to its own entry, or to nothing if the page has no such tag.
    // The name is still compared below.
    const auto [first, end] =
        id == anyTag ? std::pair(all.begin(), all.end()) : all.equal_range(id);
    std::vector<TagPointer> found;
    for (auto tag = first; tag != end; ++tag)
        if (matches(tag->second))
            found.push_back(tag->second);
    return make<TagIterator>(view, std::move(found));
}

void Ink::announce(Effects effects) {
    const Ref<Ink> self(this);  // a listener may give back the caller's reference
    // Deleted strokes come first, then the tags that went with them, then restored strokes. What
    // is empty causes no call.
    if (!effects.deleted.empty()) {
        const auto strokes = make<ItemSnapshot>(std::move(effects.deleted));
        tell(&Table::onPreDeleteStrokes, strokes.get());
        tell(&Table::onPostDeleteStrokes, true, strokes.get());
    }
    for (const TagPointer& tag : effects.deletedTags) {
        // The name is still there although the tag has left the page, because the effects hold the
        // tag until this method returns.
        const _kxString name = argumentOf(tag->name);
        tell(&Table::onPreDeleteTag, tag->id);
        tell(&Table::onPostDeleteTag, true, &name, nullptr);
    }
    if (!effects.restored.empty()) {
        const auto strokes = make<ItemSnapshot>(std::move(effects.restored));
        tell(&Table::onPreUnerase, strokes.get());
        tell(&Table::onPostUnerase, true, strokes.get());
    }
}

namespace {

constexpr engineapi::InkInterface inkInterface = {
    .addListener = operation<&Ink::addListener>,
    .removeListener = operation<&Ink::removeListener>,
    .addItem = operation<&Ink::addItem>,
    .erase = operation<&Ink::erase>,
    .addTag = operation<&Ink::addTag, -1>,
    .updateTag = operation<&Ink::updateTag>,
    .hasTag = operation<&Ink::hasTag>,
    .tags = operation<&Ink::tags>,
};

constexpr engineapi::StrokeListInterface strokeListInterface = {
    .count = operation<&StrokeList::count, -1>,
    .at = operation<&StrokeList::at>,
};

constexpr engineapi::InkTagIteratorInterface tagIteratorInterface = {
    .isAtEnd = operation<&TagIterator::isAtEnd, true>,
    .next = operation<&TagIterator::next>,
    .id = operation<&TagIterator::id, -1>,
    .items = operation<&TagIterator::items>,
    .metadata = operation<&TagIterator::metadata>,
};

constexpr InterfaceEntry interfaces[] = {interfaceOf<Ink>(inkInterface),
                                         interfaceOf<StrokeList>(strokeListInterface),
                                         interfaceOf<TagIterator>(tagIteratorInterface)};

}  // namespace

extern const Module inkModule;
// The list of types is empty, so this module adds interfaces only and offers no type for creation
// by number.
const Module inkModule = {{}, interfaces};

}  // namespace kelantor
