#pragma once

#include "core/string.h"
#include "core/timestamp.h"
#include "hwr/engineapi.h"

namespace nivu {

/// Typed members of an engine JSON object. Appending replaces what the key had; a member that is
/// absent, or of another kind, reads as 0, false or empty.
class Json {
public:
    Json() = delete;

    static bool appendNumber(_kxReference* engine, _kxReference* object, const String& key,
                             double value);
    static bool appendBoolean(_kxReference* engine, _kxReference* object, const String& key,
                              bool value);
    static bool appendString(_kxReference* engine, _kxReference* object, const String& key,
                             const String& value);
    /// False for a time that has too many microseconds for 64 bits.
    static bool appendTimestamp(_kxReference* engine, _kxReference* object, const String& key,
                                TimeStamp value);

    static double getNumber(_kxReference* engine, _kxReference* object, const String& key);
    static bool getBoolean(_kxReference* engine, _kxReference* object, const String& key);
    static String getString(_kxReference* engine, _kxReference* object, const String& key);
    static TimeStamp getTimestamp(_kxReference* engine, _kxReference* object, const String& key);
};

}  // namespace nivu
