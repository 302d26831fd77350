#pragma once

#include "ink/inkrange.h"

namespace kx {

/// A named region of a field's ink.
class InkTag {
public:
    enum Name : int { User = 0, Frozen, Freezing, Active, Alien, Transient, OutOfContext, Error };

    InkTag() = default;
    InkTag(Name name, const InkRange& range) : tagName(name), inkRange(range) {}

    Name name() const { return tagName; }
    void setName(Name name) { tagName = name; }
    InkRange range() const { return inkRange; }
    void setRange(const InkRange& range) { inkRange = range; }

    InkTag mapped(const nivu::Transform& transform, nivu::List<InkItem>& cache) const {
        return InkTag(tagName, inkRange.mapped(transform, cache));
    }
    InkTag simplified(nivu::List<InkItem>& items, nivu::List<int>& offsets) const {
        return InkTag(tagName, inkRange.simplified(items, offsets));
    }
    InkTag timeShifted(long long milliseconds) const {
        return InkTag(tagName, inkRange.timeShifted(milliseconds));
    }

    friend bool operator==(const InkTag& a, const InkTag& b) {
        return a.tagName == b.tagName && a.inkRange == b.inkRange;
    }

private:
    Name tagName = User;
    InkRange inkRange;
};

}  // namespace kx
