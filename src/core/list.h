#pragma once

#include <algorithm>
#include <initializer_list>
#include <utility>
#include <vector>

namespace nivu {

/// A value list on a contiguous array, copied element by element. Sizes and positions are int.
template <class T>
class List {
public:
    using value_type = T;
    using iterator = typename std::vector<T>::iterator;
    using const_iterator = typename std::vector<T>::const_iterator;
    using reference = typename std::vector<T>::reference;
    using const_reference = typename std::vector<T>::const_reference;

    List() = default;
    List(std::initializer_list<T> elements) : items(elements) {}
    List(std::vector<T> elements) : items(std::move(elements)) {}

    int size() const { return static_cast<int>(items.size()); }
    bool isEmpty() const { return items.empty(); }

    /// The position must lie within the list, as with `operator[]`, `first` and `last`.
    const_reference at(int position) const { return items[static_cast<size_t>(position)]; }
    const_reference operator[](int position) const { return at(position); }
    reference operator[](int position) { return items[static_cast<size_t>(position)]; }
    const_reference first() const { return items.front(); }
    reference first() { return items.front(); }
    const_reference last() const { return items.back(); }
    reference last() { return items.back(); }
    const_iterator begin() const { return items.begin(); }
    const_iterator end() const { return items.end(); }
    iterator begin() { return items.begin(); }
    iterator end() { return items.end(); }
    const std::vector<T>& vector() const { return items; }

    void append(const T& element) { items.push_back(element); }
    void append(T&& element) { items.push_back(std::move(element)); }
    /// Inserts before the position, which is taken into 0 .. size.
    void insert(int position, T element) {
        items.insert(items.begin() + std::clamp(position, 0, size()), std::move(element));
    }
    /// Ignores a position outside the list.
    void remove(int position) {
        if (position >= 0 && position < size())
            items.erase(items.begin() + position);
    }
    void clear() { items.clear(); }
    void reserve(int capacity) { items.reserve(static_cast<size_t>(std::max(capacity, 0))); }

    /// The `count` elements from `position` on, or all from there with -1.
    List mid(int position, int count = -1) const {
        position = std::max(position, 0);
        const int available = size() - position;
        if (count == -1 || count > available)
            count = available;
        if (count < 1)
            return List();
        return List(std::vector<T>(begin() + position, begin() + position + count));
    }

    void extend(const List& other) {
        if (&other == this)
            return extend(List(other));
        items.insert(items.end(), other.begin(), other.end());
    }

    /// A sorted copy that keeps equal elements in their order. An insertion sort on purpose:
    /// some callers' comparisons are no strict order and rely on what it makes of them.
    template <class LessThan>
    List sort(LessThan lessThan) const {
        List sorted;
        sorted.items.reserve(items.size());
        for (const_reference element : items) {
            auto place = sorted.items.end();
            while (place != sorted.items.begin() && lessThan(element, *(place - 1)))
                --place;
            sorted.items.insert(place, element);
        }
        return sorted;
    }

    friend bool operator==(const List& a, const List& b) {
        return a.size() == b.size() &&
               std::equal(a.begin(), a.end(), b.begin(),
                          [](const_reference x, const_reference y) { return !(x != y); });
    }

private:
    std::vector<T> items;
};

}  // namespace nivu
