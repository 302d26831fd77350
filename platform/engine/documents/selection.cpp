/*
 * Keeps a choice of items on a page, as ascending places and not as pointers, so that it outlives
 * erasing and undoing. Shapes, tags, items and layers are each turned into places, which `choose`
 * filters by the restriction in force and then replaces or adds. `entries` looks the places up on
 * demand, and `deletion` makes edits of them. The view's lock is taken by the public operations;
 * the helpers below expect it to be held.
 */
#include "documents/selection.h"

#include "documents/arguments.h"
#include "documents/layout.h"
#include "documents/page.h"
#include "module.h"

namespace kelantor {

namespace selecting = engineapi::selecting;

namespace {

// Needs ascending places, as the binary search does.
bool contains(const Places& places, Place place) {
    return std::binary_search(places.begin(), places.end(), place);
}

Places placesOf(const Tag& tag) {
    return {tag.items.begin(), tag.items.end()};
}

Places inkOf(const Layer& layer, const PageContent& content) {
    Places places;
    for (const auto& [place, item] : layer.items) {
        if (item->isOfInk()) {
            const auto& items = content.tag(item->tagId)->items;
            places.insert(places.end(), items.begin(), items.end());
        }
    }
    // An item can carry several tags of the layer. Tags with items 1, 4 and 2, 4 give 1, 4, 2, 4,
    // which becomes 1, 2, 4.
    std::sort(places.begin(), places.end());
    places.erase(std::unique(places.begin(), places.end()), places.end());
    return places;
}

}  // namespace

int32_t Selection::count() const {
    const auto lock = view.lockToRead();
    return static_cast<int32_t>(entries().size());
}

Ref<Item> Selection::at(int32_t index) const {
    const auto lock = view.lockToRead();
    return entries()[checkedIndex(index, entries().size())]->item;
}

void Selection::selectRectangle(const _kxRectangle* rectangle, int32_t how) {
    select(HitRectangle(required(rectangle)), how);
}

void Selection::selectPolygon(const float* corners, int32_t cornerCount, int32_t how) {
    // Null corners are accepted with a count of zero. The array holds x and y in turn, so three
    // corners take six floats.
    if (cornerCount < 0 || (cornerCount > 0 && !corners))
        throw Failure{error::invalidArgument};
    Stroke points(cornerCount);
    for (size_t i = 0; i < points.size(); ++i)
        points[i] = {corners[2 * i], corners[2 * i + 1]};
    select(HitPolygon(std::move(points)), how);
}

void Selection::selectCircle(const _kxCircle* circle, int32_t how) {
    select(HitCircle(required(circle)), how);
}

void Selection::selectAll() {
    const auto lock = view.lockToRead();
    // The restriction is moved out before `chooseAllOf` resets the state, so everything within it
    // is chosen and it stays in force.
    chooseAllOf(std::move(state->allowed));
}

void Selection::clear() {
    const auto lock = view.lockToRead();
    choose({}, selecting::replace);
}

void Selection::combine(Reference other, int32_t) {
    const Selection& partner = objectOf<Selection>(other);
    // Comes before the lock because the partner's state is read under this view's lock too.
    view.expectSame(partner.view);
    const auto lock = view.lockToRead();
    Places both;
    // Two narrowed selections are intersected: 1, 2, 5 and 2, 5, 7 leave 2, 5. If only the partner
    // is narrowed, its choice is taken over. Either way `choose` applies this selection's own
    // restriction.
    if (state->isNarrowed)
        std::set_intersection(partner.state->chosen.begin(), partner.state->chosen.end(),
                              state->chosen.begin(), state->chosen.end(), std::back_inserter(both));
    else if (partner.state->isNarrowed)
        both = partner.state->chosen;
    choose(std::move(both), selecting::replace);
}

void Selection::selectTag(int64_t id, int32_t how) {
    const auto lock = view.lockToRead();
    choose(placesOf(*view.content().tag(id)), how);
}

void Selection::selectItem(Reference item, int32_t how) {
    const auto lock = view.lockToRead();
    choose({view.content().entryOf(objectOf<Item>(item)).place}, how);
}

void Selection::restrictToLayer(Reference layerIterator, int32_t) {
    const LayerIterator& layer = objectOf<LayerIterator>(layerIterator);
    view.expectSame(layer.view);
    const auto lock = view.lockToRead();
    // An iterator at its end gives an empty restriction, under which nothing can be chosen. That
    // differs from no restriction, which allows the whole page.
    chooseAllOf(layer.isAtEnd() ? Places()
                                : inkOf(view.content().layers()[layer.current()], view.content()));
}

void Selection::selectLayoutItem(Reference itemIterator, int32_t how) {
    const LayoutItemIterator& iterator = objectOf<LayoutItemIterator>(itemIterator);
    view.expectSame(iterator.view);
    const PlacedLayoutItem& placed = iterator.current();
    const auto lock = view.lockToRead();
    // A layout item of ink stands for all the ink of its tag.
    if (placed.item->isOfInk())
        return choose(placesOf(*view.content().tag(placed.item->tagId)), how);
    // Has to come before the push, since replacing clears the background. It also rejects a bad
    // option before anything is added.
    choose({}, how);
    state->background.push_back(placed);
}

Ref<Object> Selection::inkQuery() const {
    auto query = make<Selection>(type::inkQuery, view);
    // Both objects share one state, so what is chosen through one shows in the other.
    query->state = state;
    return query;
}

const std::vector<EntryPointer>& Selection::entries() const {
    // Valid until the page's revision moves on or `choose` resets it.
    if (state->entriesRevision == view.content().revision())
        return state->entries;
    state->entries.clear();
    // A place whose item has left is skipped but stays chosen. If place 4 is erased and the
    // erasure undone, its item is selected again.
    for (const Place place : state->chosen)
        if (EntryPointer entry = view.content().entryAt(place))
            state->entries.push_back(std::move(entry));
    state->entriesRevision = view.content().revision();
    return state->entries;
}

std::vector<Edit> Selection::deletion() const {
    std::vector<Edit> edits;
    edits.reserve(entries().size());
    // The last one first, so that undoing it appends.
    for (auto entry = entries().rbegin(); entry != entries().rend(); ++entry)
        edits.push_back(InkEdit{*entry, false});
    // Background items are deleted only through a selection, not through an ink query that shares
    // its state. Those already gone from their layer are passed over, so none is removed twice.
    for (const PlacedLayoutItem& placed : state->background)
        if (type() == type::selection &&
            view.content().layers()[placed.layer].items.contains(placed.place))
            edits.push_back(LayoutEdit{placed, nullptr, false});
    return edits;
}

// Starts afresh, with the background dropped too. Without a restriction it takes the places on the
// page now; items drawn later are not included.
void Selection::chooseAllOf(std::optional<Places> allowed) {
    *state = {};
    if (allowed)
        state->chosen = *allowed;
    else
        for (const Entry* entry : view.content().entries())
            state->chosen.push_back(entry->place);
    state->allowed = std::move(allowed);
}

// Expects `places` in ascending order, which the union and later searches rely on. An unknown
// option throws before the state is touched.
void Selection::choose(Places places, int32_t how) {
    if (how != selecting::replace && how != selecting::add)
        throw Failure{error::invalidOption};
    if (state->allowed)
        std::erase_if(places, [&](Place place) { return !contains(*state->allowed, place); });
    if (how == selecting::replace)
        state->background.clear();
    // Adding to 1, 4 the places 2, 4 gives 1, 2, 4. Until the selection has been narrowed there is
    // no choice to add to, so the new places stand alone.
    if (how == selecting::add && state->isNarrowed) {
        if (places.empty())
            return;
        Places both;
        std::set_union(places.begin(), places.end(), state->chosen.begin(), state->chosen.end(),
                       std::back_inserter(both));
        places = std::move(both);
    }
    state->chosen = std::move(places);
    // Set even when nothing was hit: an empty choice is still a choice, and later additions build
    // on it.
    state->isNarrowed = true;
    state->entriesRevision.reset();
}

void Selection::select(const HitShape& shape, int32_t how) {
    const auto lock = view.lockToRead();
    const auto& onPage = view.content().entries();
    // Items already chosen stay so in the union, so the exact test against their strokes can be
    // spared.
    const bool keepsChosen = how == selecting::add && state->isNarrowed;
    Places hits;
    // The tree compares bounds only, and `hits` then decides exactly. Its indexes are those of
    // `entries`, which is why both are read under the same lock.
    view.content().boxes().anyOverlapping(shape.bounds(), [&](size_t index) {
        const Entry& entry = *onPage[index];
        if (!(keepsChosen && contains(state->chosen, entry.place)) && shape.hits(*entry.item))
            hits.push_back(entry.place);
        // Keeps the search going, as every hit is wanted and not just the first.
        return false;
    });
    choose(std::move(hits), how);
}

namespace {

// The initializer's object has to be an `Owner`. Only its view is taken over, so both types come
// down to the same class on a page.
template <int32_t type, class Owner>
Ref<Object> createOver(const void* initializer, size_t size) {
    return make<Selection>(
        type, objectOf<Owner>(valueOf<_kxObjectInitializer>(initializer, size).object).view);
}

constexpr TypeEntry types[] = {
    {.number = type::inkQuery, .createFrom = createOver<type::inkQuery, Ink>},
    {.number = type::selection, .createFrom = createOver<type::selection, Page>},
};

constexpr engineapi::SelectionInterface selectionInterface = {
    .selectRectangle = operation<&Selection::selectRectangle>,
    .selectPolygon = operation<&Selection::selectPolygon>,
    .selectCircle = operation<&Selection::selectCircle>,
    .selectAll = operation<&Selection::selectAll>,
    .clear = operation<&Selection::clear>,
    .combine = operation<&Selection::combine>,
};

constexpr engineapi::InkQueryInterface inkQueryInterface = {
    .selectTag = operation<&Selection::selectTag>,
    .selectItem = operation<&Selection::selectItem>,
    .restrictToCircle = operation<&Selection::selectCircle>,
};

constexpr engineapi::PageSelectionInterface pageSelectionInterface = {
    .restrictToLayer = operation<&Selection::restrictToLayer>,
    .selectLayoutItem = operation<&Selection::selectLayoutItem>,
    .inkQuery = operation<&Selection::inkQuery>,
};

// All three tables are bound to the one class, whichever type number an object was made with.
constexpr InterfaceEntry interfaces[] = {interfaceOf<Selection>(selectionInterface),
                                         interfaceOf<Selection>(inkQueryInterface),
                                         interfaceOf<Selection>(pageSelectionInterface)};

}  // namespace

extern const Module selectionModule;
const Module selectionModule = {types, interfaces};

}  // namespace kelantor
