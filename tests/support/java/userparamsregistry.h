#pragma once

#include <map>

#include "support/java/fakejava.h"

namespace support {

/// The Java class that keeps the user parameters of ink items, inside a FakeJava.
class UserParamsRegistry {
public:
    explicit UserParamsRegistry(FakeJava& java);

    std::map<int, jobject> objects;  ///< by id, as `FakeJava::newObject` gave them

private:
    int nextId = 1;
};

}  // namespace support
