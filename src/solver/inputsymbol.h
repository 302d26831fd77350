#pragma once

#include <utility>

#include "core/list.h"
#include "core/string.h"

namespace kx::solver {

/// One recognised symbol, with the indexes of the ink items that it was written with.
struct InputSymbol {
    InputSymbol(nivu::String text, nivu::List<int> items)
        : text(std::move(text)), items(std::move(items)) {}

    nivu::String text;
    nivu::List<int> items;  ///< empty for a symbol that nobody wrote
};

/// The symbols of one calculation, in reading order.
using InputSequence = nivu::List<InputSymbol>;

}  // namespace kx::solver
