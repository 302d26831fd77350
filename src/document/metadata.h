#pragma once

#include <cstdint>

#include "core/list.h"
#include "core/map.h"
#include "core/string.h"

namespace nivu {

/// One JSON value in the metadata of a document or page.
///
/// It does not own what its dictionary and array point to: whoever had a value filled deletes the
/// values nested in it. The setters do not change the type.
class Metadata {
public:
    enum Type : std::int32_t {
        NullType,
        StringType,
        NumberType,
        BooleanType,
        DictionaryType,
        ArrayType
    };

    Metadata() = default;
    explicit Metadata(double number) : type(NumberType), number(number) {}
    explicit Metadata(bool boolean) : type(BooleanType), boolean(boolean) {}
    explicit Metadata(const String& string) : type(StringType), string(string) {}
    /// Without it a literal would be taken for a bool.
    explicit Metadata(const char* string) : Metadata(String(string)) {}
    Metadata(const Metadata&) = default;
    Metadata& operator=(const Metadata&) = default;
    virtual ~Metadata() = default;

    void setType(Type value) { type = value; }
    Type getType() const { return type; }

    void setNumberValue(double value) { number = value; }
    double getNumberValue() const { return number; }
    void setBooleanValue(bool value) { boolean = value; }
    bool getBooleanValue() const { return boolean; }
    void setStringValue(const String& value) { string = value; }
    String getStringValue() const { return string; }

    void setDictionaryValue(const Map<String, Metadata*>& value) { dictionary = value; }
    Map<String, Metadata*>& getDictionaryValue() { return dictionary; }
    const Map<String, Metadata*>& getDictionaryValue() const { return dictionary; }
    void setArrayValue(const List<Metadata*>& value) { array = value; }
    List<Metadata*>& getArrayValue() { return array; }
    const List<Metadata*>& getArrayValue() const { return array; }

private:
    Type type = NullType;
    double number = 0;
    String string;
    bool boolean = false;
    Map<String, Metadata*> dictionary;
    List<Metadata*> array;
};

}  // namespace nivu
