/*
 * Implements JSON values that callers create, read and change through object references. Json does
 * the work on top of two functions of the derived class, read and change, which hand out the value
 * together with its lock; OwnJson is the one that holds the value itself. Values go in and come
 * out as copies, so what a caller gets from an object or array is independent of it. Changes first
 * check the kind, then copy the new child, and only then lock the target to store it.
 */
#include "documents/json.h"

#include "documents/arguments.h"
#include "module.h"

namespace kelantor {

namespace json = engineapi::json;

namespace {

class OwnJson : public Json {
public:
    explicit OwnJson(JsonValue value) : value(std::move(value)) {}

protected:
    // The lock travels with the reference, so the value stays locked for as long as the caller
    // keeps the result. The members are mutable because reading is const but hands out the same
    // reference as changing.
    Locked read() const override { return {std::unique_lock(valueMutex), value}; }
    Locked change() override { return read(); }

private:
    mutable std::mutex valueMutex;
    mutable JsonValue value;
};

// Walks over copies of the members, so later changes to the object do not show here.
class MemberIterator : public SnapshotIterator<std::pair<std::string, JsonValue>> {
public:
    using SnapshotIterator::SnapshotIterator;

    void key(Reference charset, _kxString* key) const { giveText(charset, key, current().first); }
    Ref<Object> value() const { return makeJson(current().second); }
};

/// A copy of a value that is to go into another.
JsonValue childOf(Reference value) {
    JsonValue child = objectOf<Json>(value).copy();
    // The parent adds one level: a child of depth 63 makes it 64 deep, which is the most allowed,
    // and a child of 64 would make it 65.
    if (child.depth() >= maxJsonDepth)
        throw Failure{error::limitExceeded};
    return child;
}

// What the creators have in common. Each fill sets just the field that belongs to the kind, and
// the others keep their defaults.
template <class Fill>
Reference createValue(Reference engine, int32_t kind, Fill fill) {
    return call(engine, Reference{}, [&]() -> Reference {
        JsonValue value = JsonValue::ofKind(kind);
        fill(value);
        return makeJson(std::move(value)).give();
    });
}

template <int32_t kind>
Reference createEmpty(Reference engine) {
    return createValue(engine, kind, [](JsonValue&) {});
}

// Booleans and time stamps share the integer field; true is stored as 1, and booleanValue takes
// anything but 0 for true.
template <int32_t kind, class Integer>
Reference createInteger(Reference engine, Integer integer) {
    return createValue(engine, kind, [&](JsonValue& value) { value.integer = integer; });
}

Reference createNumber(Reference engine, double number) {
    return createValue(engine, json::number, [&](JsonValue& value) { value.number = number; });
}

Reference createString(Reference engine, Reference charset, const _kxString* text) {
    return createValue(engine, json::string,
                       [&](JsonValue& value) { value.text = storedText(charset, text); });
}

}  // namespace

// An empty array has depth 1, and an array that holds an array of numbers has 2: the numbers count
// 0, the inner array 1, the outer one 2.
int JsonValue::depth() const {
    if (kind != json::object && kind != json::array)
        return 0;
    int deepest = 0;
    for (const JsonValue& child : children)
        deepest = std::max(deepest, child.depth());
    return deepest + 1;
}

// The pointer leads into children, so it holds only until the next put or insert; callers keep the
// lock while they use it.
const JsonValue* JsonValue::member(const std::string& key) const {
    const auto found = indexOfKey.find(key);
    return found == indexOfKey.end() ? nullptr : &children[found->second];
}

void JsonValue::put(std::string key, JsonValue value) {
    // An existing key keeps its place and only its value is replaced: a = 1, b = 2 and then a = 3
    // leave the keys a, b with the values 3, 2. A new key is appended to keys and children
    // together, so that equal indexes belong together.
    const auto [entry, isNew] = indexOfKey.emplace(key, children.size());
    if (isNew) {
        keys.push_back(std::move(key));
        children.emplace_back();
    }
    children[entry->second] = std::move(value);
}

// Returns the lock with the value, so that the kind cannot change between this check and the use.
Json::Locked Json::read(int32_t expectedKind) const {
    Locked locked = read();
    if (locked.value.kind != expectedKind)
        throw Failure{error::invalidOperation};
    return locked;
}

void Json::stringValue(Reference charset, _kxString* text) const {
    // The temporary result of read lives until the end of the statement, so the text is still
    // locked while it is handed out.
    giveText(charset, text, read(json::string).value.text);
}

void Json::numberValue(double* number) const {
    required(number) = read(json::number).value.number;
}

void Json::booleanValue(bool* boolean) const {
    required(boolean) = read(json::boolean).value.integer != 0;
}

void Json::timestampValue(int64_t* microseconds) const {
    required(microseconds) = read(json::timestamp).value.integer;
}

Ref<Object> Json::members() const {
    const Locked object = read(json::object);
    std::vector<std::pair<std::string, JsonValue>> members;
    members.reserve(object.value.keys.size());
    for (size_t i = 0; i < object.value.keys.size(); ++i)
        members.emplace_back(object.value.keys[i], object.value.children[i]);
    return make<MemberIterator>(type::jsonMemberIterator, std::move(members));
}

Ref<Object> Json::member(Reference charset, const _kxString* key) const {
    const Locked object = read(json::object);
    const JsonValue* found = object.value.member(storedText(charset, key));
    if (!found)
        throw Failure{error::noSuchElement};
    return makeJson(*found);
}

void Json::put(Reference charset, const _kxString* key, Reference value) {
    // Checks the kind and releases the lock at once. childOf locks the value that goes in, which
    // may be this very object, and a std::mutex must not be locked twice by one thread.
    read(json::object);
    std::string name = storedText(charset, key);
    JsonValue child = childOf(value);
    change().value.put(std::move(name), std::move(child));
}

int32_t Json::length() const {
    return static_cast<int32_t>(read(json::array).value.children.size());
}

Ref<Object> Json::element(int32_t index) const {
    const Locked array = read(json::array);
    return makeJson(array.value.children[checkedIndex(index, array.value.children.size())]);
}

void Json::insert(int32_t index, Reference value) {
    read(json::array);
    JsonValue child = childOf(value);
    const Locked array = change();
    std::vector<JsonValue>& elements = array.value.children;
    // An index of -1 appends. The size plus one is the limit because an element may also go after
    // the last: an array of three takes 0 to 3. The size is read under the final lock, as the
    // array may have changed while the child was copied.
    const size_t position =
        index == -1 ? elements.size() : checkedIndex(index, elements.size() + 1);
    elements.insert(elements.begin() + position, std::move(child));
}

Ref<Object> makeJson(JsonValue value) {
    return make<OwnJson>(std::move(value));
}

namespace {

constexpr engineapi::JsonInterface jsonInterface = {
    .kind = operation<&Json::kind, -1>,
    .createNull = createEmpty<json::null>,
    .createString = createString,
    .createNumber = createNumber,
    .createBoolean = createInteger<json::boolean, bool>,
    .createObject = createEmpty<json::object>,
    .createArray = createEmpty<json::array>,
    .stringValue = operation<&Json::stringValue>,
    .numberValue = operation<&Json::numberValue>,
    .booleanValue = operation<&Json::booleanValue>,
    .members = operation<&Json::members>,
    .member = operation<&Json::member>,
    .put = operation<&Json::put>,
    .length = operation<&Json::length, -1>,
    .element = operation<&Json::element>,
    .insert = operation<&Json::insert>,
    .createTimestamp = createInteger<json::timestamp, int64_t>,
    .timestampValue = operation<&Json::timestampValue>,
};

constexpr engineapi::JsonMemberIteratorInterface memberIteratorInterface = {
    .isAtEnd = operation<&MemberIterator::isAtEnd, true>,
    .next = operation<&MemberIterator::next>,
    .key = operation<&MemberIterator::key>,
    .value = operation<&MemberIterator::value>,
};

constexpr InterfaceEntry interfaces[] = {interfaceOf<Json>(jsonInterface),
                                         interfaceOf<MemberIterator>(memberIteratorInterface)};

}  // namespace

extern const Module jsonModule;
// The list of types is empty, as values are made by the create functions of the interface and not
// by a type number.
const Module jsonModule = {{}, interfaces};

}  // namespace kelantor
