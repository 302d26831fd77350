#pragma once

#include <span>
#include <string_view>

#include "core/string.h"

namespace kx::solver {

/// The functions that a calculation can name.
enum class Function {
    None,
    Root,
    Ln,
    Log,
    Cos,
    Sin,
    Tan,
    Cot,
    Acos,
    Asin,
    Atan,
    Acot,
    Cosh,
    Sinh,
    Tanh,
    Acosh,
    Asinh,
    Atanh
};

struct FunctionName {
    std::string_view name;
    Function function;
};

/// Every name that is spelled in letters. None is the beginning of an earlier one.
std::span<const FunctionName> functionNames();

/// The function of a name in lower case, or of the root sign.
Function functionNamed(const nivu::String& name);

}  // namespace kx::solver
