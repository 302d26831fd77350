#include "document/json.h"

#include <limits>

#include "hwr/enginecalls.h"

namespace nivu {

using namespace engineapi;

namespace {

constexpr int64_t microsecondsPerMillisecond = 1000;

/// Takes the value over.
bool append(Reference engine, Reference object, const String& key, Reference newValue) {
    const Object value(engine, newValue);
    const _kxString name = argument(key);
    return call<&JsonInterface::put>(engine, object, nullptr, &name, value.get());
}

Object memberOf(Reference engine, Reference object, const String& key) {
    const _kxString name = argument(key);
    return {engine, call<&JsonInterface::member>(engine, object, nullptr, &name)};
}

template <auto Read, class Value>
Value get(Reference engine, Reference object, const String& key) {
    Value value{};
    call<Read>(engine, memberOf(engine, object, key).get(), &value);
    return value;
}

}  // namespace

bool Json::appendNumber(Reference engine, Reference object, const String& key, double value) {
    return append(engine, object, key, call<&JsonInterface::createNumber>(engine, value));
}

bool Json::appendBoolean(Reference engine, Reference object, const String& key, bool value) {
    return append(engine, object, key, call<&JsonInterface::createBoolean>(engine, value));
}

bool Json::appendString(Reference engine, Reference object, const String& key,
                        const String& value) {
    const _kxString text = argument(value);
    return append(engine, object, key, call<&JsonInterface::createString>(engine, nullptr, &text));
}

bool Json::appendTimestamp(Reference engine, Reference object, const String& key, TimeStamp value) {
    constexpr int64_t limit = std::numeric_limits<int64_t>::max() / microsecondsPerMillisecond;
    if (value.milliseconds() > limit || value.milliseconds() < -limit)
        return false;
    const int64_t microseconds = value.milliseconds() * microsecondsPerMillisecond;
    return append(engine, object, key, call<&JsonInterface::createTimestamp>(engine, microseconds));
}

double Json::getNumber(Reference engine, Reference object, const String& key) {
    return get<&JsonInterface::numberValue, double>(engine, object, key);
}

bool Json::getBoolean(Reference engine, Reference object, const String& key) {
    return get<&JsonInterface::booleanValue, bool>(engine, object, key);
}

String Json::getString(Reference engine, Reference object, const String& key) {
    const Object member = memberOf(engine, object, key);
    return readText([&](_kxString* text) {
        return call<&JsonInterface::stringValue>(engine, member.get(), nullptr, text);
    });
}

TimeStamp Json::getTimestamp(Reference engine, Reference object, const String& key) {
    return TimeStamp(get<&JsonInterface::timestampValue, int64_t>(engine, object, key) /
                     microsecondsPerMillisecond);
}

}  // namespace nivu
