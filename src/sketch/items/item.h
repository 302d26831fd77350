#pragma once

// The unknowns that the sketch solver works on.

#include <atomic>
#include <cstdint>
#include <optional>

#include "core/list.h"
#include "core/point.h"
#include "core/sharedptr.h"
#include "core/string.h"
#include "ink/inkdebug.h"

namespace kx {

class HalfPlane;
class Intersection;
class Item;
class ItemBridge;
class SketchPoint;

using ItemPtr = nivu::SharedPtr<Item>;
using ItemList = nivu::List<ItemPtr>;
using BridgePtr = nivu::SharedPtr<ItemBridge>;
using BridgeList = nivu::List<BridgePtr>;

/// The part of an item that `Item::backup` keeps, whatever its kind.
struct ItemState {
    bool outputSet = false;
    bool singleValued = false;  ///< it may take no other value than the drawn one
    bool bounded = false;
    float addedWeight = 0;      ///< what `weight` is built on
    float temporaryWeight = 0;  ///< the part of that which `resetTemporaryWeight` takes away
};

/// One unknown of a sketch: a point, a slope or a length, with the value that was drawn (its
/// input) and, once solved, its output.
///
/// Constraints propose values through the `trySet` operations, whose `reason` only names the
/// proposer in the trace. A refusal leaves the item as it was. Asking an item for what its kind
/// does not have is reported as a bug, and gives 0, (0, 0) or false. Used by one thread at a time.
class Item : public ItemState {
public:
    /// Directions that differ by less are the same: a quarter of a degree.
    static constexpr float SlopePrecision = nivu::geom::PI * (1.0f / 720);
    /// Lengths and coordinates that differ by less are the same; each solving run sets it.
    static inline constinit std::atomic<float> LengthPrecision{0.02f};
    static constexpr float PriorityWeight = 0.1f;  ///< for an item that a constraint prefers
    static constexpr float JunctionWeight = 0.01f;
    static constexpr float ConnectionWeight = 0.005f;
    static constexpr float OutputWeight = 1;

    /// Takes the next id. The bridge may be empty, and is not kept alive.
    explicit Item(const BridgePtr& bridge);
    virtual ~Item() = default;
    Item(const Item&) = delete;
    Item& operator=(const Item&) = delete;

    /// Empty when there is none, or none any more.
    BridgePtr itemBridge() const { return bridge.lock(); }
    void setItemBridge(const BridgePtr& owner) { bridge = owner; }
    /// Null for the other kinds.
    virtual SketchPoint* asPoint() { return nullptr; }
    virtual const SketchPoint* asPoint() const { return nullptr; }

    virtual float floatIn() const;
    virtual nivu::Point pointIn() const;
    virtual bool hasOutput() const { return outputSet; }
    virtual float floatOut() const;
    virtual nivu::Point pointOut() const;

    /// True when the value was taken, or is the output already.
    virtual bool trySetFloat(float value, const nivu::String& reason);
    /// True when the locus was taken or is known; that does not mean that there is an output.
    virtual bool trySetIntersection(const Intersection& locus, const nivu::String& reason);
    virtual bool trySetIntersection(const Intersection& locus, const HalfPlane& side,
                                    const nivu::String& reason);
    /// Proposes what was drawn; false when there is an output. A point gains one locus a call.
    virtual bool trySetFromInput(const nivu::String& reason) = 0;
    /// Narrows the bounds, which are strict; false when nothing, or not the output, would fit.
    virtual bool setBounds(float min, float max);
    virtual bool fitsInBounds(float value) const;

    /// Whatever loci and bounds say.
    virtual void setOutFromIn() {}
    virtual void setInFromOut() {}
    virtual void backup();
    /// Without effect before the first `backup`.
    virtual void restore();

    virtual float weight() const = 0;
    void addWeight(float amount) { addedWeight += amount; }
    void addTemporaryWeight(float amount);
    void resetTemporaryWeight();
    /// Single-valued items go first, then those without output, then the heavier ones.
    static bool hasPriority(const ItemPtr& a, const ItemPtr& b);

    /// Of one kind and on one bridge; the kinds also compare what was drawn.
    virtual bool matches(const Item& other) const;
    bool matches(const ItemPtr& other) const { return other && other->matches(*this); }

    // Names for traces; padded ones line up.
    virtual nivu::String name(bool padded) const;
    virtual nivu::String drawId(bool padded) const;
    /// The label, else the number of the bridge, else "??".
    nivu::String shortDrawId() const;
    nivu::String longName(bool padded) const;

    std::int32_t id;
    const char* label = nullptr;  ///< a literal, for items that stand for nothing drawn

protected:
    static nivu::String paddedName(const char* name, bool padded);

private:
    nivu::WeakPtr<ItemBridge> bridge;
    std::optional<ItemState> saved;
};

/// Whether the solver's traces are written; no text is built for them otherwise.
inline bool isSketchTraced() {
    return nivu::Log::isActive(nivu::Log::Constraints);
}

/// Whether both coordinates differ by less than the length precision.
inline bool isSamePoint(const nivu::Point& a, const nivu::Point& b) {
    return a.almostEquals(b, Item::LengthPrecision);
}

InkDebug operator<<(InkDebug debug, const ItemPtr& item);

}  // namespace kx
