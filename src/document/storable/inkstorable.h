#pragma once

#include "core/path.h"
#include "core/sharedptr.h"
#include "core/string.h"
#include "hwr/engineapi.h"

namespace nivu {

/// The values of a storable, and the way from them to an item of the engine.
class IInkStorablePrivate {
public:
    explicit IInkStorablePrivate(long itemID) : id(itemID) {}
    /// With the id that the item has in the ink.
    IInkStorablePrivate(_kxReference* engine, _kxReference* ink, _kxReference* item)
        : id(inkItemID(engine, ink, item)) {}
    virtual ~IInkStorablePrivate() = default;

    virtual String type() const = 0;
    /// A new item, which the caller releases; null when the engine refuses.
    virtual _kxReference* createEngineInkStroke(_kxReference* engine) const = 0;

    /// -1 unless the storable was read with its id.
    long itemID() const { return id; }
    /// The id of the item's "ItemID" tag, or -1.
    static long inkItemID(_kxReference* engine, _kxReference* ink, _kxReference* item);

protected:
    /// What every record for the engine names as its unit, whatever the coordinates are.
    static constexpr _kxString unit = {const_cast<char*>("mm"), -1};

private:
    long id;
};

/// A piece of ink that can be written on a page and read from it. It never changes, and does not
/// learn what becomes of it on a page.
class IInkStorable {
public:
    /// Takes the private part over.
    explicit IInkStorable(IInkStorablePrivate* part) : d(part) {}
    IInkStorable(const IInkStorable&) = default;
    IInkStorable& operator=(const IInkStorable&) = default;
    virtual ~IInkStorable() = default;

    /// Its shape as a polyline; lines and arcs take a number of samples.
    virtual Path path(int samples = -1) const = 0;
    /// The name of its class.
    String type() const { return d->type(); }

protected:
    template <class Private>
    const Private& part() const {
        return static_cast<const Private&>(*d);
    }

private:
    friend class IInkStorablePrivateAccessor;

    SharedPtr<IInkStorablePrivate> d;
};

/// Base of the classes that work on the private part of a storable.
class IInkStorablePrivateAccessor {
protected:
    static const SharedPtr<IInkStorablePrivate>& storablePrivate(const IInkStorable& storable) {
        return storable.d;
    }
};

}  // namespace nivu
