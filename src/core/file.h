#pragma once

// Files of the C library that are closed on every way out.

#include <cstdio>
#include <memory>

#include "core/string.h"

namespace nivu {

struct FileCloser {
    void operator()(std::FILE* file) const { std::fclose(file); }
};

/// An open file, closed with its owner.
using File = std::unique_ptr<std::FILE, FileCloser>;

/// Null when it can't be opened.
inline File openFile(const String& path, const char* mode) {
    return File(std::fopen(path.c_str(), mode));
}

/// False when what was still buffered could not be written: a small file fails only here.
inline bool closeFile(File& file) {
    return std::fclose(file.release()) == 0;
}

}  // namespace nivu
