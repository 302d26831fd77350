#include "document/inkqueries.h"

namespace nivu {

using namespace engineapi;

namespace {

Object createOver(Reference engine, int32_t objectType, Reference object) {
    const _kxObjectInitializer initializer = {object};
    return {engine, kxCreateObjectEx(engine, objectType, &initializer, sizeof initializer)};
}

TagCursor findTags(Reference engine, Reference ink, const _kxTagQuery& query) {
    return {engine, call<&InkInterface::tags>(engine, ink, &query)};
}

}  // namespace

Object newInkQuery(Reference engine, Reference ink) {
    return createOver(engine, type::inkQuery, ink);
}

Object newSelection(Reference engine, Reference page) {
    return createOver(engine, type::selection, page);
}

TagCursor tagWithId(Reference engine, Reference ink, long id, const char* name) {
    if (id < 0)
        return {engine, nullptr};
    if (!*name)
        return findTags(engine, ink, {id, nullptr, {}, nullptr, _kxTagQuery::byId});
    return findTags(engine, ink,
                    {id, nullptr, terminatedText(name), nullptr, _kxTagQuery::byIdAndName});
}

TagCursor tagsOver(Reference engine, Reference ink, Reference query, const char* name) {
    if (!query)
        return {engine, nullptr};
    return findTags(engine, ink,
                    {-1, nullptr, terminatedText(name), query, _kxTagQuery::overItems});
}

}  // namespace nivu
