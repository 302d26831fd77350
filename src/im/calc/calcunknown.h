#pragma once

#include "ink/field/inkfield.h"

// The "?" that somebody wrote, while a result shows a value in its place.
//
// The value is laid out without the ink of the "?". One symbol of the value keeps the written one
// as a further reading, which goes with it when it is typeset or stored.

namespace kx {

/// The symbol of a value, with the "?" that it stands for.
Segment shownForUnknown(Segment symbol, const Segment& written);

/// The "?" that a symbol, a value or several of them side by side stand for; none for other ink.
nivu::List<Segment> writtenUnknowns(const Segment& shown);

/// The ink of all values that stand for a written "?".
InkRange valuesOfUnknowns(const InkField& field);

/// The calculation as it was asked: the written "?" in the place of their values, and without the
/// marks of those that failed. A value that has ink in `kept` stays.
InkField withUnknownsAskedAgain(const InkField& field, const InkRange& kept = InkRange());

}  // namespace kx
