/*
 * Holds what all unknowns of the solver share: an id, a weak link to a bridge, weights and a
 * snapshot of their state. Operations that a kind does not override mostly report a bug and return
 * a neutral value through `misused`. `addTemporaryWeight` is undone by `resetTemporaryWeight` and
 * changes since `backup` by `restore`, while `hasPriority` ranks items by state and weight.
 */
#include "sketch/items/item.h"

#include <typeinfo>

#include "core/portable.h"
#include "ink/sketchstate.h"
#include "sketch/items/itembridge.h"

namespace kx {

using nivu::String;

namespace {

/// Gives the neutral answer.
template <class Answer>
Answer misused(const char* reason, int line) {
    nivu::reportBug(reason, "src/im/sketch/item", line);
    return Answer();
}

}  // namespace

Item::Item(const BridgePtr& bridge) : id(SketchState::globalID++), bridge(bridge) {}

float Item::floatIn() const {
    return misused<float>("no float input", 104);
}

nivu::Point Item::pointIn() const {
    return misused<nivu::Point>("no point input", 110);
}

float Item::floatOut() const {
    return misused<float>("no float output", 118);
}

nivu::Point Item::pointOut() const {
    return misused<nivu::Point>("no point output", 124);
}

bool Item::trySetFloat(float, const String&) {
    return misused<bool>("no float param", 130);
}

bool Item::trySetIntersection(const Intersection&, const String&) {
    return misused<bool>("no intersection param", 136);
}

bool Item::trySetIntersection(const Intersection&, const HalfPlane&, const String&) {
    return misused<bool>("no intersection param", 142);
}

bool Item::setBounds(float, float) {
    bounded = true;
    return true;
}

bool Item::fitsInBounds(float) const {
    return true;
}

void Item::backup() {
    // Copies only the `ItemState` part, so a kind with more state to keep has to override this and
    // `restore`. The copy stays, and can be restored repeatedly.
    saved = static_cast<const ItemState&>(*this);
}

void Item::restore() {
    if (saved)
        static_cast<ItemState&>(*this) = *saved;
}

void Item::addTemporaryWeight(float amount) {
    addedWeight += amount;
    temporaryWeight += amount;
}

void Item::resetTemporaryWeight() {
    // Takes back only the temporary part: 0.1 added for good and 0.5 for a time leave 0.1.
    addedWeight -= temporaryWeight;
    temporaryWeight = 0;
}

bool Item::hasPriority(const ItemPtr& a, const ItemPtr& b) {
    if (a->singleValued != b->singleValued)
        return a->singleValued;
    if (a->hasOutput() != b->hasOutput())
        return b->hasOutput();
    // Equal weights give false both ways, as a sort needs.
    return a->weight() > b->weight();
}

bool Item::matches(const Item& other) const {
    if (typeid(*this) != typeid(other))
        return false;
    // Compares ownership instead of addresses, which also works once a bridge is gone. Items whose
    // bridges are both empty or gone match too, even if those bridges differed.
    const bool sameOwner = !bridge.owner_before(other.bridge) && !other.bridge.owner_before(bridge);
    return sameOwner || (bridge.expired() && other.bridge.expired());
}

String Item::name(bool padded) const {
    return paddedName("Empty item", padded);
}

String Item::drawId(bool padded) const {
    return "i" + shortDrawId() + (padded ? "  " : "");
}

String Item::shortDrawId() const {
    if (label)
        return label;
    const BridgePtr owner = itemBridge();
    return owner ? owner->drawIdStr(false) : "??";
}

String Item::longName(bool padded) const {
    return String::sprintf("%s %s (#%04d)", name(padded).c_str(), drawId(padded).c_str(), id);
}

String Item::paddedName(const char* name, bool padded) {
    return String::sprintf(padded ? "%-12s" : "%s", name);
}

InkDebug operator<<(InkDebug debug, const ItemPtr& item) {
    if (!item)
        return debug << "Empty item";
    if (const SketchPoint* point = item->asPoint())
        debug << *point;
    else if (const auto* number = dynamic_cast<const FloatItem*>(item.get()))
        debug << *number;
    if (item->singleValued)
        debug << "(single valued)";
    return debug;
}

}  // namespace kx
