/*
 * Decides geometric constraints by letting a value found for one lead to values for others.
 * `solveConstraints` puts those that are complete and not yet applied into a `WorkingList`, and
 * `propagate` makes passes over it: weights are refreshed, the list is sorted, single-valued
 * entries come forward, and the constraints are asked in turn. A pass that changes nothing has one
 * value read from the drawing, which the next pass can spread. Entries share numbered items, so a
 * change in one item re-ranks all its holders. At the end each bridge is tidied, whether the solve
 * succeeded or not.
 */
#include "sketch/beautifier/solveloop.h"

#include <cmath>
#include <unordered_map>
#include <utility>

#include "sketch/beautifier/sketchformatter.h"

namespace kx {
namespace {

// Far more than a solve needs in which every step that reports progress has made some.
constexpr long basePasses = 1000;
constexpr long passesPerConstraint = 50;

/// The sort category in which the latest request goes first.
constexpr int byTimeStamp = 1;

/// A constraint of the working list, with what stays as it is during a solve.
struct Entry {
    Constraint constraint;
    bool isNewExplicit;
    int sortCategory;
    // In hundredths, so that nearly equal scores tie: 0.874 and 0.871 become 87.9 and 87.6 before
    // `toInt` and come out alike, which leaves the choice to the id.
    int roundedScore;
    bool hasSingleValuedItem;
    // Indexes into the flags of `promoteSingleValued`; a bridge with several items in the
    // constraint is listed once for each.
    std::vector<size_t> bridgeNumbers;
    std::vector<size_t> itemNumbers = {};
    bool isOutOfOrder = true;  ///< may have lost its place since the last sort
};

/// An item with the weight that those who tie it were last told.
struct WeighedItem {
    ItemPtr item;
    float weight;
    // A constraint that has the item twice is listed twice, which merely computes its weight
    // again.
    std::vector<Entry*> holders = {};
};

/// Only requests of one time tie.
bool precedes(const Entry* first, const Entry* second) {
    const Entry &c = *first, &s = *second;
    if (c.isNewExplicit != s.isNewExplicit)
        return c.isNewExplicit;
    if (c.sortCategory != s.sortCategory)
        return c.sortCategory < s.sortCategory;
    // Returns even when the times are equal, so weight, type, score and id have no say in this
    // category.
    if (c.sortCategory == byTimeStamp)
        return c.constraint->timeStamp > s.constraint->timeStamp;
    // The weight is read live, not copied into the entry. An entry whose weight has changed must
    // therefore be flagged before the next sort, or the merge would work on an unsorted range.
    if (c.constraint->weight != s.constraint->weight)
        return c.constraint->weight > s.constraint->weight;
    if (c.constraint->atomicType != s.constraint->atomicType)
        return c.constraint->atomicType < s.constraint->atomicType;
    if (c.roundedScore != s.roundedScore)
        return c.roundedScore > s.roundedScore;
    return c.constraint->id > s.constraint->id;
}

/// The constraints that are still undecided, in the order of the last pass.
class WorkingList {
public:
    explicit WorkingList(const ConstraintList& constraints);

    bool isEmpty() const { return order.empty(); }
    ConstraintList constraints() const;
    void updateWeights();
    void sort();
    void promoteSingleValued();
    /// Asks each in turn until one hands something on. False when nothing has changed at all.
    bool scan();
    /// False when no constraint has anything left to read.
    bool fixOneFromDrawing();

private:
    void trace(const Constraint& constraint, const char* event) const;

    const bool isTraced = isSketchTraced();
    // `order`, `asked` and the holders point into this vector, so it must not grow after
    // construction. Decided entries leave `order` but stay here.
    std::vector<Entry> entries;
    std::vector<Entry*> order;
    std::vector<WeighedItem> items;
    std::vector<const Entry*> asked;  ///< since then only their items may weigh more
    size_t bridgeCount = 0;
};

WorkingList::WorkingList(const ConstraintList& constraints) {
    std::unordered_map<BridgePtr, size_t> numbers;
    // Without the reserve, a later `emplace_back` could move the entries and leave the pointers in
    // `order` dangling.
    entries.reserve(constraints.vector().size());
    for (const Constraint& c : constraints) {
        Entry entry = {c,
                       isExplicit(c) && c->isNew,
                       c.sortCategory(),
                       nivu::toInt(std::fma(c->score, 100.0f, 0.5f)),
                       c->hasSingleValuedItem(),
                       {}};
        // A bridge met for the first time gets the count so far as its number: bridges A, B, A
        // give 0, 1, 0. Items without a bridge are passed over.
        for (int i = 0; i < c->items().size(); ++i) {
            if (const BridgePtr bridge = bridgeAt(c, i))
                entry.bridgeNumbers.push_back(
                    numbers.try_emplace(bridge, numbers.size()).first->second);
        }
        order.push_back(&entries.emplace_back(std::move(entry)));
    }
    bridgeCount = numbers.size();

    std::unordered_map<const Item*, size_t> itemNumbers;
    for (Entry& entry : entries) {
        entry.constraint.computeWeight();
        for (const ItemPtr& item : entry.constraint->items()) {
            if (!item)
                continue;
            const auto [number, isNew] = itemNumbers.try_emplace(item.get(), items.size());
            if (isNew)
                items.push_back({item, item->weight()});
            items[number->second].holders.push_back(&entry);
            entry.itemNumbers.push_back(number->second);
        }
    }
}

ConstraintList WorkingList::constraints() const {
    ConstraintList list;
    for (const Entry* entry : order)
        list.append(entry->constraint);
    return list;
}

void WorkingList::updateWeights() {
    // Taking the list also empties it for the coming scan. An asked constraint may have been
    // decided and dropped from `order` meanwhile; its items still have to be looked at, because
    // others hold them too.
    for (const Entry* entry : std::exchange(asked, {})) {
        for (const size_t number : entry->itemNumbers) {
            WeighedItem& weighed = items[number];
            const float weight = weighed.item->weight();
            // Stores the new weight and compares the old one in a single step, so an item shared
            // by two asked constraints is followed up once.
            if (std::exchange(weighed.weight, weight) == weight)
                continue;
            for (Entry* holder : weighed.holders) {
                const float before = holder->constraint->weight;
                holder->constraint.computeWeight();
                holder->isOutOfOrder |= holder->constraint->weight != before;
            }
        }
    }
}

/// Few change their place from one pass to the next: they are sorted, and merged with the others.
/// Those that tie come out in reverse order, and so take turns.
void WorkingList::sort() {
    std::vector<Entry*> moving;
    std::erase_if(order, [&](Entry* entry) {
        // Reading the flag clears it. The time-stamp category moves in every pass, because the
        // reversal below works on the moving entries alone.
        const bool moves =
            std::exchange(entry->isOutOfOrder, false) || entry->sortCategory == byTimeStamp;
        if (moves)
            moving.push_back(entry);
        return moves;
    });
    // Two requests A, B of one time become B, A here, and the stable sort leaves them so; the next
    // pass turns them back to A, B.
    std::ranges::reverse(moving);
    std::ranges::stable_sort(moving, precedes);
    const auto middle = order.insert(order.end(), moving.begin(), moving.end());
    // Both parts must be sorted already. The entries that stayed are, since neither their keys nor
    // their relative order has changed.
    std::ranges::inplace_merge(order, middle, precedes);
}

void WorkingList::promoteSingleValued() {
    if (order.empty())
        return;
    const Constraint& head = order.front()->constraint;
    std::vector<bool> isHeadBridge(bridgeCount);
    // The leading group ends at the first entry that differs from the head in type or weight, so
    // this relies on the order the list has now.
    for (const Entry* entry : order) {
        if (entry->constraint->atomicType != head->atomicType ||
            entry->constraint->weight != head->weight)
            break;
        for (const size_t number : entry->bridgeNumbers)
            isHeadBridge[number] = true;
    }
    const auto others = std::ranges::stable_partition(order, [&](const Entry* entry) {
        return entry->hasSingleValuedItem &&
               std::ranges::any_of(entry->bridgeNumbers, [&](size_t n) { return isHeadBridge[n]; });
    });
    // They now stand ahead of their rank, so the next sort has to place them anew.
    std::for_each(order.begin(), others.begin(), [](Entry* entry) { entry->isOutOfOrder = true; });
}

bool WorkingList::scan() {
    bool progressed = false;
    auto kept = order.begin(), next = order.begin();
    for (; next != order.end() && !progressed; ++next) {
        const Constraint& c = (*next)->constraint;
        if (c->applicationState == ConstraintData::NotSolved) {
            // Asked before the call, which may itself fix items. With nothing left to solve the
            // call can only decide the constraint, and that does not stop the scan.
            const bool onlyChecks = c->hasOnlyFixedItems();
            trace(c,
                  onlyChecks ? "considered for solving (items fixed)" : "considered for solving");
            progressed = c->computeItemOut() && !onlyChecks;
            asked.push_back(*next);
        }
        // Closes the gaps on the way. An entry that was decided before its turn is dropped here
        // without having been asked.
        if (c->applicationState == ConstraintData::NotSolved)
            *kept++ = *next;
        else if (isTraced)
            sketchTrace() << c << "removed";
    }
    // Compared before `erase` invalidates the iterators. If the second of five entries is decided
    // and the third hands a value on but stays undecided, `kept` is at 2 and `next` at 3: one slot
    // goes, and the unscanned tail remains.
    const bool removed = kept != next;
    order.erase(kept, next);
    return progressed || removed;
}

bool WorkingList::fixOneFromDrawing() {
    for (const Entry* entry : order) {
        trace(entry->constraint, "considered for reading");
        if (!entry->constraint->mInputExhausted) {
            entry->constraint->fixItemFromInput();
            asked.push_back(entry);
            return true;
        }
    }
    return false;
}

void WorkingList::trace(const Constraint& constraint, const char* event) const {
    if (isTraced)
        sketchTrace() << constraint->longName(true).c_str() << event;
}

/// Whether all constraints were decided.
bool propagate(const ConstraintList& constraints) {
    WorkingList working(constraints);
    // Ten constraints allow 1000 + 50 * 10 = 1500 passes; reaching the limit counts as a failure.
    // An empty list is solved without any pass.
    const long mostPasses = basePasses + passesPerConstraint * constraints.size();
    for (long pass = 0; !working.isEmpty(); ++pass) {
        if (pass == mostPasses)
            return false;
        // The order matters: sorting compares the weights, and promotion starts from the sorted
        // head and would be undone by a sort after it.
        working.updateWeights();
        working.sort();
        working.promoteSingleValued();
        if (pass == 0 && isSketchTraced()) {
            sketchTrace() << "=====> Solving: Constraint list:";
            traceEach(working.constraints());
        }
        sketchTrace() << "=====> Solving: Solving constraints, scanning list from the start:";
        if (working.scan())
            continue;
        sketchTrace() << "=====> Solving: Fixing one parameter from the drawing:";
        if (!working.fixOneFromDrawing())
            return false;
    }
    return true;
}

/// An internal point that was solved beside its line would put a kink into it.
void straighten(const ItemBridge& line) {
    const ItemPtr begin = line.point(SketchPoint::Begin, 0), end = line.point(SketchPoint::End, 0);
    if (!begin || !end)
        return;
    const nivu::Point from = begin->pointOut(), to = end->pointOut();
    for (const ItemPtr& point : line.points(SketchPoint::Internal)) {
        const nivu::Point place = point->pointOut();
        // Tested against the endless line but moved onto the segment: a point on the line beyond
        // an end stays, while one beside the line cannot land outside the ends.
        if (!isSamePoint(place, nearestPointOfLine(place, from, to)))
            point->asPoint()->moveOutput(nearestPointOfSegment(place, from, to));
    }
}

void finish(ItemBridge& bridge) {
    // Points without an output go first, since `straighten` reads the output of those it finds.
    bridge.pointItems =
        selected(bridge.pointItems, [](const ItemPtr& point) { return point->hasOutput(); });
    if (bridge.isLine())
        straighten(bridge);
    bridge.correctExtremities();
}

}  // namespace

void solveConstraints(const ConstraintList& constraints, const BridgeList& bridges) {
    const bool solved = propagate(selected(constraints, [](const Constraint& c) {
        return !c->partial && c->applicationState != ConstraintData::Applied;
    }));
    sketchTrace() << (solved ? "=====> Solving: Done." : "=====> Solving: FAILED.");
    for (const BridgePtr& bridge : bridges) {
        // Has to precede `finish`, which drops every point that has no output by then.
        if (!solved)
            bridge->setOutFromIn();
        finish(*bridge);
    }
}

void resetConstraintsForSolving(const ConstraintList& constraints) {
    for (const Constraint& constraint : constraints) {
        constraint->applicationState = ConstraintData::NotSolved;
        // Depends on which items are fixed at this moment, so freezing must come before. Explicit
        // constraints keep their mark, which tells a new request from an old one.
        if (!isExplicit(constraint))
            constraint->isNew = !constraint->hasOnlyFixedItems();
    }
}

void SketchFormatter::promoteSingleValuedConstraints(ConstraintList& constraints) {
    // Takes the order as given and does not sort, so the caller's first constraints form the
    // leading group. Building the list also recomputes the weight of each constraint.
    WorkingList working(constraints);
    working.promoteSingleValued();
    constraints = working.constraints();
}

}  // namespace kx
