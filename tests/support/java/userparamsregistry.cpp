/*
 * Backs three static Java methods with a map from ids to objects, so that code calling into the
 * FakeJava can store an object, look it up and take it out again. The installed lambdas capture
 * `this`, so the registry must stay where it is and outlive any call to them.
 */
#include "support/java/userparamsregistry.h"

#include "core/jnienv.h"

namespace support {

UserParamsRegistry::UserParamsRegistry(FakeJava& java) {
    const auto find = [this](const std::vector<jvalue>& arguments) {
        const auto found = objects.find(arguments[0].i);
        return jvalue{.l = found == objects.end() ? nullptr : found->second};
    };
    const char* const registry = kx::utils::userParamsRegistryClass;
    java.addStaticMethod(registry, "addUserParams", "(Ljava/lang/Object;)I",
                         [this](const std::vector<jvalue>& arguments) {
                             // Null is answered with -1 and uses up no id.
                             if (!arguments[0].l)
                                 return jvalue{.i = -1};
                             objects[nextId] = arguments[0].l;
                             return jvalue{.i = nextId++};
                         });
    java.addStaticMethod(registry, "getUserParams", "(I)Ljava/lang/Object;", find);
    java.addStaticMethod(registry, "removeUserParams", "(I)Ljava/lang/Object;",
                         [this, find](const std::vector<jvalue>& arguments) {
                             // Looked up before the erase, which drops the entry; an unknown id
                             // gives null.
                             const jvalue removed = find(arguments);
                             objects.erase(arguments[0].i);
                             return removed;
                         });
}

}  // namespace support
