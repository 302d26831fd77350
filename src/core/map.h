#pragma once

#include <vector>

#include "core/copyonwrite.h"

namespace nivu {

/// Parallel arrays: entry i is (keys[i], values[i]), in the order of insertion.
template <class K, class V>
struct MapData {
    std::vector<K> keys;
    std::vector<V> values;
};

/// A small shared association with linear lookup; copies share their entries until one changes.
template <class K, class V>
class Map {
public:
    Map() : data(emptyPayload<MapData<K, V>>()) {}

    int size() const { return static_cast<int>(data->keys.size()); }
    bool isEmpty() const { return data->keys.empty(); }
    bool contains(const K& key) const { return indexOf(key) >= 0; }
    /// The value of the first entry with the key, or a default V.
    V value(const K& key) const {
        const int index = indexOf(key);
        return index < 0 ? V() : data->values[static_cast<size_t>(index)];
    }
    const std::vector<K>& keys() const { return data->keys; }
    const std::vector<V>& values() const { return data->values; }

    void detach() { detachPayload(data); }
    /// Appends an entry without looking for the key: a key inserted twice has two entries.
    void insert(const K& key, const V& value) {
        detach();
        data->keys.push_back(key);
        data->values.push_back(value);
    }
    /// Removes the first entry with the key.
    void remove(const K& key) {
        const int index = indexOf(key);
        if (index < 0)
            return;
        detach();
        data->keys.erase(data->keys.begin() + index);
        data->values.erase(data->values.begin() + index);
    }
    void clear() { data = emptyPayload<MapData<K, V>>(); }

private:
    int indexOf(const K& key) const {
        for (size_t i = 0; i < data->keys.size(); ++i)
            if (data->keys[i] == key)
                return static_cast<int>(i);
        return -1;
    }

    SharedPtr<MapData<K, V>> data;
};

}  // namespace nivu
