#pragma once

#include "ink/field/inkfield.h"
#include "utils/itfwriterlines.h"

namespace kx {

/// The lines that lay a field out: its typed text, its guides, and the active boxes by which a
/// reader finds its strokes again. The strokes themselves come after all fields.
void writeInkField(ItfOutput& output, const InkField& field);

}  // namespace kx
