/*
 * Each dump function ends in one template that streams the value into a debug channel, stores the
 * resulting text in a static buffer and then puts the log's settings back.
 */
#include "sketch/constraints/constraintdump.h"

#include "sketch/items/itembridge.h"

namespace kx {
namespace {

using nivu::Log;

template <class T>
const char* rendered(const T& value) {
    const bool hadTimings = Log::isTimingsEnabled();
    const bool wasTraced = Log::getFilter().has(Log::Constraints);
    Log::enableTimings(false);
    Log::enable(Log::Constraints);

    InkDebug debug(Log::Constraints);
    debug << value;
    // Each value type has its own static buffer, so the returned pointer outlives the call, but
    // the next dump of the same type overwrites its text.
    static DebuggerText text;
    setDebuggerText(text, debug.pullDebugString());

    if (!wasTraced)
        Log::disable(Log::Constraints);
    Log::enableTimings(hadTimings);
    return text;
}

}  // namespace

template <>
const char* dbT(const Constraint& constraint) {
    return rendered(constraint);
}

template <>
const char* dbT(const ItemPtr& item) {
    return rendered(item);
}

template <>
const char* dbT(const BridgePtr& bridge) {
    return rendered(bridge);
}

const char* db(const Constraint& constraint) {
    return dbT(constraint);
}

const char* db(const ItemPtr& item) {
    return dbT(item);
}

const char* db(const BridgePtr& bridge) {
    return dbT(bridge);
}

}  // namespace kx
