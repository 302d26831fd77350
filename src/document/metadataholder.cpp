/*
 * Converts `Metadata` trees into JSON values of the engine and back. `Writer` and `Reader` walk
 * the tree recursively, and hold nothing but the engine; the level travels as an argument and ends
 * the walk. The methods of `MetadataHolder` start them on the object that is passed in or, failing
 * that, on the owner's, which they acquire for the length of the call. Engine objects made or
 * acquired on the way sit in an `Object`, so that early returns release them too.
 */
#include "document/metadataholder.h"

#include <string_view>
#include <unordered_set>

#include "hwr/documentengine.h"

namespace nivu {

using namespace engineapi;

namespace {

constexpr const char* logPrefix = "MetadataHolder :";
// Both walks recurse once per level, so this bounds the stack, and it also ends a `Metadata` tree
// that contains itself. Level 64 is still handled: `Writer` fails at level 65, where `Reader`
// stops and keeps what it has.
constexpr int maxLevels = 64;

/// Makes engine values. The outermost value is on level 1.
class Writer {
public:
    explicit Writer(Reference engine) : engine(engine) {}

    // An empty `Object` means failure and travels upwards: one nested value that cannot be made
    // fails each dictionary and array around it, so no partly filled tree is handed out. A value
    // of `NullType` is no failure, only a null pointer is.
    Object create(const Metadata* value, int level) const {
        if (!value || level > maxLevels)
            return {};
        switch (value->getType()) {
            case Metadata::NullType:
                return {engine, call<&JsonInterface::createNull>(engine)};
            case Metadata::StringType:
                return createString(value->getStringValue());
            case Metadata::NumberType:
                return {engine,
                        call<&JsonInterface::createNumber>(engine, value->getNumberValue())};
            case Metadata::BooleanType:
                return {engine,
                        call<&JsonInterface::createBoolean>(engine, value->getBooleanValue())};
            case Metadata::DictionaryType:
                return createObject(value->getDictionaryValue(), level);
            case Metadata::ArrayType:
                return createArray(value->getArrayValue(), level);
        }
        // Reached when the type is none of the enumerators, which a cast can bring about.
        return {};
    }

    // `level` is that of `value`, not of `object`. When the value cannot be made, `object` is not
    // touched.
    bool put(Reference object, const String& key, const Metadata* value, int level) const {
        const Object member = create(value, level);
        const _kxString name = argument(key);
        return member && call<&JsonInterface::put>(engine, object, nullptr, &name, member.get());
    }

private:
    Object createString(const String& string) const {
        const _kxString text = argument(string);
        return {engine, call<&JsonInterface::createString>(engine, nullptr, &text)};
    }

    /// Of equal keys the first holds.
    Object createObject(const Map<String, Metadata*>& dictionary, int level) const {
        Object object(engine, call<&JsonInterface::createObject>(engine));
        // Holds views, not copies, so the keys must stay where they are until the loop ends.
        std::unordered_set<std::string_view> written;
        for (int i = 0; i < dictionary.size(); ++i) {
            const String& key = dictionary.keys()[i];
            // The insertion is tested first, so a repeated key is passed over before its value is
            // looked at: with keys a, b, a, the third entry cannot fail the object even if its
            // value is null.
            if (written.insert(key.string()).second &&
                !put(object.get(), key, dictionary.values()[i], level + 1))
                return {};
        }
        return object;
    }

    Object createArray(const List<Metadata*>& values, int level) const {
        Object array(engine, call<&JsonInterface::createArray>(engine));
        for (const Metadata* value : values) {
            const Object element = create(value, level + 1);
            // A failing element fails the array. Leaving it out would shift the indexes of those
            // behind it.
            if (!element || !call<&JsonInterface::insert>(engine, array.get(), -1, element.get()))
                return {};
        }
        return array;
    }

    const Reference engine;
};

/// Reads engine values; what lies too deep is left out.
class Reader {
public:
    explicit Reader(Reference engine) : engine(engine) {}

    /// False, with `out` as it was, for a kind that `Metadata` has no value for.
    bool read(Metadata& out, Reference value, int level) const {
        // The type is set apart from the value because the setters leave it alone. Members and
        // elements are one level deeper than `value`, so an object on level 64 becomes a
        // dictionary to which nothing is added. Entries that `out` already has are not cleared.
        switch (call<&JsonInterface::kind>(engine, value)) {
            case json::string:
                out.setType(Metadata::StringType);
                out.setStringValue(readText([&](_kxString* text) {
                    return call<&JsonInterface::stringValue>(engine, value, nullptr, text);
                }));
                return true;
            case json::number:
                out.setType(Metadata::NumberType);
                out.setNumberValue(plainValue<&JsonInterface::numberValue, double>(value));
                return true;
            case json::boolean:
                out.setType(Metadata::BooleanType);
                out.setBooleanValue(plainValue<&JsonInterface::booleanValue, bool>(value));
                return true;
            case json::object:
                out.setType(Metadata::DictionaryType);
                readMembers(out.getDictionaryValue(), value, level + 1);
                return true;
            case json::array:
                out.setType(Metadata::ArrayType);
                readElements(out.getArrayValue(), value, level + 1);
                return true;
        }
        return false;
    }

    void readMembers(Map<String, Metadata*>& out, Reference object, int level) const {
        if (level > maxLevels)
            return;
        using Members = JsonMemberIteratorInterface;
        for (Cursor<Members> member(engine, call<&JsonInterface::members>(engine, object));
             member.isValid(); member.advance()) {
            const String key = readText([&](_kxString* text) {
                return call<&Members::key>(engine, member.get(), nullptr, text);
            });
            const Object value(engine, call<&Members::value>(engine, member.get()));
            auto filled = std::make_unique<Metadata>();
            // The map gets the raw pointer only once the read succeeded; otherwise `filled`
            // deletes the value and the key is left out.
            if (read(*filled, value.get(), level))
                out.insert(key, filled.release());
        }
    }

private:
    template <auto Read, class Value>
    Value plainValue(Reference value) const {
        // Starts as 0 or false, so the result is defined even if the engine writes nothing.
        Value result{};
        call<Read>(engine, value, &result);
        return result;
    }

    void readElements(List<Metadata*>& out, Reference array, int level) const {
        if (level > maxLevels)
            return;
        const int32_t length = call<&JsonInterface::length>(engine, array);
        for (int32_t i = 0; i < length; ++i) {
            const Object element(engine, call<&JsonInterface::element>(engine, array, i));
            auto filled = std::make_unique<Metadata>();
            // The result is ignored on purpose, unlike for members: an element without a
            // counterpart stays in the list as `NullType`, so indexes keep their meaning. From [1,
            // null, 2] come three values, while {"a": null} gives no entry.
            read(*filled, element.get(), level);
            out.append(filled.release());
        }
    }

    const Reference engine;
};

}  // namespace

MetadataHolder::MetadataHolder() : engine(EngineFactory::instance()->handle()) {
    Log(Log::Setup) << logPrefix << "constructor :" << this;
    logEngineObjects(logPrefix);
}

MetadataHolder::~MetadataHolder() {
    Log(Log::Setup) << logPrefix << "destructor : released" << this;
    logEngineObjects(logPrefix);
}

Reference MetadataHolder::createMetada(const Metadata& value) const {
    const Object made = Writer(engine).create(&value, 1);
    // `made` gives up its reference on return, so the caller needs one of its own.
    return made ? kxAcquireObject(engine, made.get()) : nullptr;
}

bool MetadataHolder::setMetadataValueForKey(const Metadata& value, const String& key,
                                            Reference object) {
    // Only an object acquired here goes into `own`. One that was passed in remains the caller's
    // and must not be released.
    const Object own(engine, object ? nullptr : acquireEngineMetadata());
    return Writer(engine).put(object ? object : own.get(), key, &value, 1);
}

bool MetadataHolder::getMetadataForKey(Metadata& out, const String& key) const {
    const Object own(engine, acquireEngineMetadata());
    const _kxString name = argument(key);
    const Object member(engine, call<&JsonInterface::member>(engine, own.get(), nullptr, &name));
    return member && getMetadataFromJSonObject(out, member.get());
}

void MetadataHolder::getAllMetadata(Map<String, Metadata*>& out, Reference object) const {
    const Object own(engine, object ? nullptr : acquireEngineMetadata());
    // The members themselves count as level 1, just as `setMetadataValueForKey` counts the value
    // it puts, so what was written at full depth can be read again.
    Reader(engine).readMembers(out, object ? object : own.get(), 1);
}

bool MetadataHolder::getMetadataFromJSonObject(Metadata& out, Reference value) const {
    // The kind does not affect the result: for a JSON null `out` is unchanged and the answer is
    // still true. `getMetadataForKey` therefore tells only whether the key is there.
    Reader(engine).read(out, value, 1);
    return true;
}

double MetadataHolder::numberForKey(const String& key, double absent) const {
    // Not through `Metadata`, whose nested values would be lost if the key held a dictionary.
    const Object own(engine, acquireEngineMetadata());
    const _kxString name = argument(key);
    const Object member(engine, call<&JsonInterface::member>(engine, own.get(), nullptr, &name));
    double number = 0;
    // The success of the call decides, not the number, so a stored 0 comes back as 0 and not as
    // `absent`.
    return call<&JsonInterface::numberValue>(engine, member.get(), &number) ? number : absent;
}

void logEngineObjects(const char* prefix) {
    // Tested first so that the engine is not asked for its counts when nothing would be logged.
    if (Log::isActive(Log::Setup))
        Log(Log::Setup) << prefix << "engine objects : (" << EngineFactory::getUserObjCount() << "/"
                        << EngineFactory::getUserObjLimit() << ")";
}

}  // namespace nivu
