#pragma once

#include <map>
#include <mutex>
#include <vector>

#include "engine.h"

namespace kelantor {

/// The most arrays and objects that may lie inside each other.
constexpr int maxJsonDepth = 64;

/// A JSON value with all that is in it.
struct JsonValue {
    static JsonValue ofKind(int32_t kind) {
        JsonValue value;
        value.kind = kind;
        return value;
    }

    /// 0 for what is no array or object.
    int depth() const;
    /// Null when there is none.
    const JsonValue* member(const std::string& key) const;
    void put(std::string key, JsonValue value);

    int32_t kind = engineapi::json::null;
    double number = 0;
    int64_t integer = 0;  ///< a boolean, or a time stamp
    std::string text;
    std::vector<JsonValue> children;  ///< elements or members
    std::vector<std::string> keys;    ///< of the members
    std::map<std::string, size_t> indexOfKey;
};

/// A JSON value as callers hold it. Where the value lies is up to the derived class.
class Json : public Object {
public:
    Json() : Object(type::jsonValue) {}

    JsonValue copy() const { return read().value; }

    int32_t kind() const { return read().value.kind; }
    void stringValue(Reference charset, _kxString* text) const;
    void numberValue(double* number) const;
    void booleanValue(bool* boolean) const;
    void timestampValue(int64_t* microseconds) const;

    Ref<Object> members() const;
    Ref<Object> member(Reference charset, const _kxString* key) const;
    void put(Reference charset, const _kxString* key, Reference value);

    int32_t length() const;
    Ref<Object> element(int32_t index) const;
    void insert(int32_t index, Reference value);

protected:
    struct Locked {
        std::unique_lock<std::mutex> lock;
        JsonValue& value;
    };

    virtual Locked read() const = 0;
    virtual Locked change() = 0;

private:
    Locked read(int32_t expectedKind) const;
};

/// An object with a value of its own.
Ref<Object> makeJson(JsonValue value);

}  // namespace kelantor
