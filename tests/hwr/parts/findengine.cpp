#include <cstdio>
#include <iostream>
#include <stdexcept>

#include "hwr/factory.h"
#include "hwr/stringutils.h"

namespace {

/// Says whether there is a library and an engine, and how a text of two letters is split.
void tryAll() {
    std::cout << nivu::TRVEngine().loadLibrary() << ' ';
    std::cout << (kx::StaticEngineFactory::createEngine() != nullptr) << ' ';
    try {
        std::cout << kx::StringUtils::graphemes("ab").size() << '\n';
    } catch (const std::runtime_error& error) {
        std::cout << error.what() << '\n';
    }
}

}  // namespace

/// With two paths it tries again after it has moved a file from the first to the second.
int main(int argc, char** argv) {
    tryAll();
    if (argc == 3 && std::rename(argv[1], argv[2]) == 0)
        tryAll();
}
