#pragma once

#include "math/mathsymbols.h"

namespace kelantor {

class MathGrammar;

/// Puts symbols together as they stand to each other. Null when there are none, or when the grammar
/// lacks a rule that it takes.
Ref<Object> formulaOf(std::vector<MathSymbol> symbols, const MathGrammar& grammar);

}  // namespace kelantor
