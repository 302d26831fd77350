#pragma once

#include <string>
#include <string_view>

#include "im/calc/calcinputmethod.h"

namespace support {

/// A symbol in a character box of its own.
kx::Segment mathSymbol(const nivu::String& label);
kx::Segment mathNode(kx::Candidate::Type type, const nivu::List<kx::Segment>& parts);
/// The tree that a perfect recogniser makes of a formula in the notation of `formula.h`.
kx::Segment mathTree(std::string_view formula);
kx::InkField calculation(std::string_view formula);

struct SolveSettings {
    kx::CalcInputMethod::RoundingMode rounding = kx::CalcInputMethod::Cut;
    int precision = 2;
    nivu::Char separator = '.';
    kx::CalcInputMethod::AngleUnit unit = kx::CalcInputMethod::Degrees;
    bool* usesAngleUnit = nullptr;
};
kx::InkField solved(const kx::InkField& field, const SolveSettings& settings = {});

/// The calculation as bracket text.
std::string textOf(const kx::InkField& field);
/// The labels of the symbols that have ink under the tag, with blanks between them.
std::string symbolsUnder(kx::InkTag::Name tag, const kx::InkField& field);

/// The calculation in character boxes of the shapes that the pen's glyphs have.
kx::InkField typeset(const kx::InkField& field);

}  // namespace support
