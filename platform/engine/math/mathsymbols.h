#pragma once

#include "recognizer.h"
#include "templates.h"
#include "text/textinput.h"

/// Reading the symbols of a formula, wherever they stand.
namespace kelantor {

/// A stroke, or a character that is known.
struct MathItem {
    Stroke points = {};
    std::vector<ScoredLabel> known = {};
    Box box = {};
};

/// How a symbol stands on its line; y grows downwards.
struct SymbolPlace {
    Box box;
    float xHeight;  ///< of the writing that it belongs to
    float middle;   ///< a y coordinate
    float rise;     ///< of the middle over the baseline, in x-heights

    float baseline() const { return middle + rise * xHeight; }
};

struct MathSymbol {
    std::vector<int32_t> items;       ///< in the order in which they came
    std::vector<ScoredLabel> labels;  ///< at least one, the best first
    SymbolPlace place;
    bool isTypeset = false;  ///< came as a box
};

/// Each item is part of one symbol. Fails with canceled.
std::vector<MathSymbol> readSymbols(std::span<const MathItem> items, const Alphabet& alphabet,
                                    Progress& progress);

}  // namespace kelantor
