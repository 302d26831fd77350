#pragma once

// The solver's values as text for a debugger. While they run, the solver is traced and the log
// has no timings.

#include "ink/inkdump.h"
#include "sketch/constraints/constraint.h"

namespace kx {

template <>
const char* dbT(const Constraint& constraint);
template <>
const char* dbT(const ItemPtr& item);
template <>
const char* dbT(const BridgePtr& bridge);

const char* db(const Constraint& constraint);
const char* db(const ItemPtr& item);
const char* db(const BridgePtr& bridge);

}  // namespace kx
