#pragma once

#include <vector>

#include "engine.h"

/// What the objects of the document store check of their arguments, and how they iterate.
namespace kelantor {

/// The longest text that callers read back, and so the longest that is taken in.
constexpr size_t maxTextSize = 1 << 24;

inline std::string storedText(std::string_view text) {
    if (text.size() > maxTextSize)
        throw Failure{error::limitExceeded};
    return std::string(text);
}

inline std::string storedText(Reference charset, const _kxString* text) {
    return storedText(textOf(charset, text));
}

/// What a pointer that must not be null points to.
template <class T>
T& required(T* pointer) {
    if (!pointer)
        throw Failure{error::invalidArgument};
    return *pointer;
}

inline std::string storedText(const char* text) {
    return storedText(std::string_view(&required(text)));
}

inline size_t checkedIndex(int64_t index, size_t count) {
    if (index < 0 || static_cast<size_t>(index) >= count)
        throw Failure{error::indexOutOfBounds};
    return index;
}

/// An iterator over the elements that there were when it was made.
template <class Element>
class SnapshotIterator : public Object {
public:
    SnapshotIterator(int32_t type, std::vector<Element> elements)
        : Object(type), elements(std::move(elements)) {}

    bool isAtEnd() const { return position == elements.size(); }
    void next() { position = checkedIndex(position, elements.size()) + 1; }
    const Element& current() const { return elements[checkedIndex(position, elements.size())]; }

private:
    const std::vector<Element> elements;
    size_t position = 0;
};

}  // namespace kelantor
