#pragma once

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "hwr/engineapi.h"
#include "support/pen.h"

/// The engine library as tests call it: entry points by name, interfaces by their table.
struct EngineLibrary {
#define MEMBER(name) name##_t* name = nullptr;
    KX_ENTRY_POINTS(MEMBER)
#undef MEMBER

    EngineLibrary() {
        void* library = dlopen(ENGINE_LIBRARY, RTLD_NOW);
        EXPECT_TRUE(library) << dlerror();
#define RESOLVE(name) name = reinterpret_cast<name##_t*>(dlsym(library, #name));
        KX_ENTRY_POINTS(RESOLVE)
#undef RESOLVE
    }
};

inline const EngineLibrary& engineLibrary() {
    static const EngineLibrary library;
    return library;
}

/// An argument for as long as the text lives.
inline _kxString kxText(std::string_view text) {
    return {const_cast<char*>(text.data()), static_cast<int64_t>(text.size())};
}

/// An engine for one test, which fails when the test leaves an object behind.
class EngineTest : public testing::Test {
protected:
    using Reference = _kxReference*;

    ~EngineTest() override {
        EXPECT_EQ(objectCount(), 0) << "objects that nobody released";
        kx.kxDestroyEngine(engine);
    }

    template <class Interface>
    const Interface& table() const {
        return *static_cast<const Interface*>(kx.kxGetInterface(engine, Interface::number));
    }

    int32_t objectCount() const {
        int32_t count = -1;
        kx.kxGetTypeProperty(engine, engineapi::type::userObjects,
                             engineapi::property::userObjectCount, &count, sizeof count);
        return count;
    }

    int32_t error() const { return kx.kxGetError(engine); }
    Reference create(int32_t type) const { return kx.kxCreateObject(engine, type); }
    void release(Reference object) const { kx.kxReleaseObject(engine, object); }

    /// A resource by its file name without ".res".
    Reference loadResource(const std::string& name) const {
        const std::string path = std::string(ENGINE_RESOURCES) + "/" + name + ".res";
        const _kxString text = kxText(path);
        Reference resource = kx.kxLoadObjectFromFile(engine, nullptr, &text, nullptr);
        EXPECT_TRUE(resource) << path << " gives error " << std::hex << error();
        return resource;
    }

    /// Adds what a pen wrote to an input of any kind:
    /// `addInk(&MathInputInterface::addStroke, input, ink)`.
    template <class Interface, class Operation>
    void addInk(Operation Interface::*addStroke, Reference input,
                const support::PenInk& ink) const {
        const auto& operations = table<Interface>();
        for (const support::PenStroke& stroke : ink) {
            constexpr int32_t stride = sizeof stroke[0];
            EXPECT_TRUE((operations.*addStroke)(engine, input, &stroke.data()->x, stride,
                                                &stroke.data()->y, stride,
                                                static_cast<int32_t>(stroke.size())));
        }
    }

    /// What `read` writes into a text: `text([&](_kxString* s) { return t.label(engine, i, 0, s);
    /// })`
    template <class Read>
    static std::string text(Read read) {
        _kxString target = {};
        EXPECT_TRUE(read(&target));
        std::string result(target.byteCount, '\0');
        target.bytes = result.data();
        EXPECT_TRUE(read(&target));
        return result;
    }

    const EngineLibrary& kx = engineLibrary();
    const Reference engine = kx.kxCreateEngine(engineapi::interfaceVersion, nullptr);
};
