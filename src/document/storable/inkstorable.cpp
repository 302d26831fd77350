/*
 * Finds the id of one item by making it the whole selection of a new ink query and reading the
 * "ItemID" tag over that selection.
 */
#include "document/storable/inkstorable.h"

#include "document/inkqueries.h"

namespace nivu {

using namespace engineapi;

long IInkStorablePrivate::inkItemID(Reference engine, Reference ink, Reference item) {
    const Object query = newInkQuery(engine, ink);
    call<&InkQueryInterface::selectItem>(engine, query.get(), item, selecting::replace);
    const TagCursor tag = tagsOver(engine, ink, query.get(), "ItemID");
    return tag.isValid() ? call<&InkTagIteratorInterface::id>(engine, tag.get()) : -1;
}

}  // namespace nivu
