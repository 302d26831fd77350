#pragma once

#include "text/letter.h"
#include "text/textknowledge.h"
#include "text/textlines.h"

/// Reading the characters of one line.
namespace kelantor {

struct UnitToRead {
    const TextUnit& unit;
    size_t index;
    /// The label of the last component when it is a gesture; else empty.
    std::string gesture = {};
};

/// The characters of a line in the order of reading, with the blanks between them. In a unit for
/// one character all strokes are that one.
std::vector<Letter> readLine(const UnitToRead& unit, const LineComponents& line,
                             const TextKnowledge& knowledge, Steps& steps);

}  // namespace kelantor
