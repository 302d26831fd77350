#pragma once

#include <streambuf>
#include <string>
#include <vector>

namespace nivu {

/// Hands what is written on a stream on in chunks of at most `size` bytes; 0 means byte by byte.
///
/// The most derived class calls `sync` in its destructor: the chunk goes to its `writeString`.
class buffer_streambuf : public std::streambuf {
public:
    explicit buffer_streambuf(int size);

protected:
    int sync() override;
    int_type overflow(int_type character) override;
    virtual void writeString(const std::string& chunk) = 0;

private:
    std::vector<char> buffer;
};

/// Writes each chunk to the platform log, for hosts that want a `std::ostream` on it.
class trace_streambuf : public buffer_streambuf {
public:
    trace_streambuf();
    ~trace_streambuf() override;

protected:
    void writeString(const std::string& chunk) override;
};

}  // namespace nivu
