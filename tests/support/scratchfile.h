#pragma once

// Files for one test, which no other test and no other run can meet.

#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

namespace support {

/// Empty for a file that is not there.
inline std::string contentOf(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

/// A file that need not exist yet, in a directory of its own that goes with it.
class ScratchFile {
public:
    ScratchFile() { std::filesystem::create_directories(directory); }
    explicit ScratchFile(const std::string& content) : ScratchFile() { write(content); }
    ScratchFile(const ScratchFile&) = delete;
    ~ScratchFile() { std::filesystem::remove_all(directory); }

    void write(const std::string& content) const {
        std::filesystem::remove(path);  // emptying a file in place waits for the disk
        std::ofstream(path, std::ios::binary) << content;
    }
    std::string content() const { return contentOf(path); }

    const std::string directory =
        testing::TempDir() + "scratch-" + std::to_string(getpid()) + "-" + std::to_string(++count);
    const std::string path = directory + "/file";

private:
    static inline std::atomic<int> count = 0;
};

}  // namespace support
