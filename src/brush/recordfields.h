#pragma once

// The fixed-size fields of the brushes' byte records.

#include <bit>
#include <cstring>
#include <istream>
#include <vector>

namespace nivu::brushrecord {

static_assert(std::endian::native == std::endian::little,
              "fields are copied as they lie in memory");

template <class T>
void append(std::vector<char>& record, T field) {
    record.resize(record.size() + sizeof field);
    std::memcpy(record.data() + record.size() - sizeof field, &field, sizeof field);
}

/// Means nothing when the stream has failed afterwards.
template <class T>
T read(std::istream& stream) {
    T field{};
    stream.read(reinterpret_cast<char*>(&field), sizeof field);
    return field;
}

}  // namespace nivu::brushrecord
