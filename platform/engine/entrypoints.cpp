#include <string>

#include "documents/document.h"
#include "documents/documentfile.h"
#include "module.h"
#include "stream.h"

#define DECLARE_ENTRY_POINT(name) extern "C" name##_t name;
KX_ENTRY_POINTS(DECLARE_ENTRY_POINT)
#undef DECLARE_ENTRY_POINT

using namespace kelantor;

namespace {

size_t readFile(void* buffer, size_t size, void* file) {
    return static_cast<InputFile*>(file)->read(static_cast<char*>(buffer), size);
}

size_t appendTo(const void* data, size_t size, void* bytes) {
    static_cast<std::string*>(bytes)->append(static_cast<const char*>(data), size);
    return size;
}

/// For a type that cannot be made in the way that was asked for.
Failure noConstructor(const TypeEntry& entry) {
    const bool isAbstract = !entry.create && !entry.createFrom && !entry.load;
    return {isAbstract ? error::typeNotConcrete : error::noSuchConstructor};
}

}  // namespace

// Engines

Reference kxCreateEngine(uint32_t version, const void*) {
    constexpr uint32_t majorVersion = 0xFF000000;
    if ((version & majorVersion) != (engineapi::interfaceVersion & majorVersion))
        return nullptr;
    return new (std::nothrow) Engine;
}

void kxDestroyEngine(Reference engine) {
    if (auto* known = castOf<Engine>(engine))
        known->destroy();
}

int32_t kxGetError(Reference engine) {
    const auto* known = castOf<Engine>(engine);
    return known ? known->error() : int32_t{error::noSuchEngine};
}

void kxSetError(Reference engine, int32_t code) {
    if (auto* known = castOf<Engine>(engine))
        known->setError(code);
}

const void* kxGetInterface(Reference engine, int32_t number) {
    auto* known = castOf<Engine>(engine);
    if (!known)
        return nullptr;
    const InterfaceEntry* entry = interfaceEntry(number);
    if (!entry)
        known->setError(error::noSuchInterface);
    return entry ? entry->table : nullptr;
}

bool kxImplements(Reference engine, Reference object, int32_t interfaceNumber) {
    return call(engine, false, [&] {
        const InterfaceEntry* entry = interfaceEntry(interfaceNumber);
        if (!entry)
            throw Failure{error::noSuchInterface};
        return entry->isOf(objectOf<Object>(object));
    });
}

int32_t kxIsCompatible(Reference engine, int32_t module, int32_t version) {
    return call(engine, 0, [&] {
        return int32_t{module == engineapi::geometryModule &&
                       version == engineapi::geometryModuleVersion};
    });
}

bool kxGetTypeProperty(Reference engine, int32_t type, int32_t property, void* out, size_t size) {
    return call(engine, false, [&] {
        typeEntry(type);
        if (type == type::userObjects && property == property::userObjectLimit)
            giveValue(out, size, INT32_MAX);
        else if (type == type::userObjects && property == property::userObjectCount)
            giveValue(out, size, Engine::current().objectCount());
        else
            throw Failure{error::noSuchProperty};
        return true;
    });
}

bool kxSetTypeProperty(Reference engine, int32_t type, int32_t, const void*, size_t) {
    return call(engine, false, [&]() -> bool {
        typeEntry(type);
        throw Failure{type == type::userObjects ? error::readOnlyProperty : error::noSuchProperty};
    });
}

// Objects

Reference kxCreateObject(Reference engine, int32_t type) {
    return call(engine, Reference{}, [&]() -> Reference {
        const TypeEntry& entry = typeEntry(type);
        if (!entry.create)
            throw noConstructor(entry);
        return entry.create().give();
    });
}

Reference kxCreateObjectEx(Reference engine, int32_t type, const void* initializer, size_t size) {
    return call(engine, Reference{}, [&]() -> Reference {
        const TypeEntry& entry = typeEntry(type);
        if (!entry.createFrom)
            throw noConstructor(entry);
        return entry.createFrom(initializer, size).give();
    });
}

Reference kxLoadObject(Reference engine, kxReadCallback* read, void* user) {
    return call(engine, Reference{}, [&]() -> Reference { return loadObject(read, user).give(); });
}

bool kxStoreObject(Reference engine, Reference object, kxWriteCallback* write, void* user) {
    return call(engine, false, [&] {
        storeObject(objectOf<Object>(object), write, user);
        return true;
    });
}

Reference kxAcquireObject(Reference engine, Reference object) {
    return call(engine, Reference{}, [&]() -> Reference {
        objectOf<Object>(object).acquire();
        return object;
    });
}

Reference kxCloneObject(Reference engine, Reference object) {
    return call(engine, Reference{}, [&]() -> Reference {
        objectOf<Object>(object);
        throw Failure{error::invalidOperation};
    });
}

void kxReleaseObject(Reference engine, Reference object) {
    auto* known = castOf<Engine>(engine);
    if (!known || !object)
        return;
    // Works on a destroyed engine too: its memory goes with the last object.
    const Engine::Call scope(*known);
    try {
        objectOf<Object>(object).release();
        known->setError(error::none);
    } catch (const Failure& failure) {
        known->setError(failure.code);
    }
}

bool kxIsSame(Reference engine, Reference a, Reference b) {
    return call(engine, false, [&] { return &objectOf<Object>(a) == &objectOf<Object>(b); });
}

int32_t kxGetType(Reference engine, Reference object) {
    return call(engine, 0, [&] { return objectOf<Object>(object).type(); });
}

bool kxGetProperty(Reference engine, Reference object, int32_t property, void* out, size_t size) {
    return call(engine, false, [&] {
        objectOf<Object>(object).getProperty(property, out, size);
        return true;
    });
}

bool kxSetProperty(Reference engine, Reference object, int32_t property, const void* value,
                   size_t size) {
    return call(engine, false, [&] {
        objectOf<Object>(object).setProperty(property, value, size);
        return true;
    });
}

// Files

Reference kxLoadObjectFromFile(Reference engine, Reference charset, const _kxString* path,
                               const void*) {
    return call(engine, Reference{}, [&]() -> Reference {
        Engine::current().commands().waitForAll();
        const std::string name = pathOf(charset, path);
        InputFile file(name);
        if (isDocumentFile(file))
            return loadDocument(file, name).give();
        return loadObject(readFile, &file).give();
    });
}

bool kxStoreObjectToFile(Reference engine, Reference object, Reference charset,
                         const _kxString* path) {
    return call(engine, false, [&] {
        std::string bytes;
        storeObject(objectOf<Object>(object), appendTo, &bytes);
        replaceFile(pathOf(charset, path), bytes, NewFile::usual);
        return true;
    });
}
