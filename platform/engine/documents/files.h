#pragma once

#include <string>

#include "engine.h"

/// Reading files, and replacing them so that no crash or full disk costs what they held.
namespace kelantor {

/// Fails on a NUL, which would cut the path short.
std::string pathOf(Reference charset, const _kxString* path);

/// An open file descriptor, or -1.
class Descriptor {
public:
    explicit Descriptor(int number) : number(number) {}
    ~Descriptor() { close(); }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    int get() const { return number; }
    bool close();

private:
    int number;
};

/// A regular file. One that is missing or empty fails with noSuchFile, anything else with
/// ioFailure.
class InputFile {
public:
    explicit InputFile(const std::string& path);

    uint64_t size() const { return byteCount; }
    /// Fewer bytes only at the end.
    size_t read(char* buffer, size_t size);
    void rewind() { position = 0; }

private:
    Descriptor file;
    uint64_t byteCount = 0;
    uint64_t position = 0;
};

bool isMissingOrEmpty(const std::string& path);

enum class NewFile { usual, ownerOnly };

/// Afterwards the file holds the bytes or, when it fails, what it held before. It follows symbolic
/// links and keeps the permissions.
void replaceFile(const std::string& path, std::string_view bytes, NewFile kind);

/// Where a document's temporary copy goes.
std::string tempCopyPath(const std::string& directory, const std::string& documentPath);
/// Whether the name is that of a temporary copy, or of what an interrupted save left.
bool isOwnScratchFile(std::string_view name);

}  // namespace kelantor
