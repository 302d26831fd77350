#include "module.h"

namespace kelantor {

namespace {

class FileSystem : public Object {
public:
    FileSystem() : Object(type::fileSystem) {}
};

constexpr TypeEntry types[] = {{.number = type::fileSystem, .create = create<FileSystem>}};

}  // namespace

extern const Module fileSystemModule;
const Module fileSystemModule = {types, {}};

}  // namespace kelantor
