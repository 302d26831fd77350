#pragma once

#include <gtest/gtest.h>

#include <thread>

#include "core/jnienv.h"
#include "document/storable/primitives.h"
#include "hwr/searchresult.h"
#include "ink/inkrange.h"
#include "support/collectedlog.h"
#include "support/java/fakejava.h"
#include "support/java/userparamsregistry.h"

/// A fake VM with the classes that proxies make objects of, and the test's thread attached to it.
///
/// The binding keeps what it has found for the process, so all tests share that VM; each gives its
/// listeners a class name of its own.
class BindingTest : public testing::Test {
protected:
    using Arguments = std::vector<jvalue>;

    BindingTest() : env(nivu::attachCurrentThread()) {}
    ~BindingTest() override {
        EXPECT_EQ(java.pendingException(), "");
        nivu::detachCurrentThread();
    }

    template <class Work>
    static std::thread attachedThread(Work work) {
        return std::thread([work] {
            nivu::attachCurrentThread();
            work();
            nivu::detachCurrentThread();
        });
    }

    std::string takeException() {
        const std::string pending = java.pendingException();
        env->ExceptionClear();
        return pending;
    }

    support::FakeJava& java = Shared::instance().java;
    support::UserParamsRegistry& registry = Shared::instance().registry;
    JNIEnv* const env;
    const support::CollectedLog log;

private:
    struct Shared {
        static Shared& instance() {
            static auto* shared = new Shared;
            return *shared;
        }

        Shared() {
            addWrapper<kx::InkLocation>("com/quentacore/InkLocation");
            addWrapper<kx::InkRange>("com/quentacore/InkRange");
            addWrapper<kx::InkItem>("com/quentacore/InkItem");
            addWrapper<nivu::Transform>("com/quentacore/Transform");
            addWrapper<nivu::LinePrimitive>("com/quentacore/LinePrimitive");
            addWrapper<nivu::List<kx::SearchResult>>("a/Results");
            java.addClass("com/quentacore/InputMethod$Error");
            java.addClass("com/quentacore/GeometryComponent");
        }

        /// Its objects are finalised at once.
        template <class T>
        void addWrapper(const char* name) {
            java.addMethod(name, "<init>", "(JZ)V", [](const Arguments& arguments) {
                EXPECT_TRUE(arguments[2].i) << "Java owns the copy";
                delete reinterpret_cast<T*>(arguments[1].j);
                return jvalue();
            });
        }

        support::FakeJava java;
        support::UserParamsRegistry registry{java};
    };
};
