#pragma once

#include <utility>
#include <vector>

#include "ink/inkrange.h"

namespace kx {

/// Says on which of some lines ink lies.
class LineFinder {
public:
    explicit LineFinder(const nivu::List<InkRange>& lines);
    LineFinder(const LineFinder&) = delete;

    /// The first line that holds all of it, -1 when none does. Quickest in the order of writing.
    int lineOf(const ItemRange& ink);
    /// By height. Typed text lies nowhere: its lines are near only when there are no others.
    int lineNearTo(const nivu::Rect& box) const;

private:
    using Part = std::pair<const ItemRange*, int>;  ///< a piece of ink and its line

    /// To the first part that is not before the item.
    void moveTo(const InkItem& item);

    const nivu::List<InkRange> lines;
    std::vector<Part> parts;           ///< in the order of their items
    std::vector<Part>::iterator next;  ///< the part behind those of the item last asked for
};

}  // namespace kx
