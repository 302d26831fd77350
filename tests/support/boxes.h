#pragma once

#include "ink/field/inkfield.h"

namespace support {

/// A row of guide boxes, 80 wide and high and 100 apart, the first one at x = 0.
struct BoxRow {
    int count;
    bool rightToLeft = false;  ///< the first box listed stands on the right

    nivu::Rect box(int index) const;
    /// A stroke across the middle of the box.
    kx::InkItem stroke(int index, long long time) const;
    /// One character for each box: "_" for one never written in, " " for a box with a space, else
    /// a character with one stroke, written 100 ms after the one before.
    kx::InkField field(const nivu::String& characters) const;
};

/// What stands in the boxes of a field, in the form above.
nivu::String boxedText(const kx::InkField& field);

/// Whether the characters of a field stand in the boxes of the row, each with its ink inside.
bool isInBoxes(const kx::InkField& field, const BoxRow& row);

}  // namespace support
