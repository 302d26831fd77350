#pragma once

#include "ink/field/inkfield.h"

namespace kx {

/// What keeps an input method from taking a character: it may hold one guide box, and either
/// strokes or one character box. Null when nothing does.
const char* characterFault(const Segment& character);

/// The same for a field's words: text without characters would be lost with the first new stroke.
/// Null when all have them.
const char* wordFault(const InkField& field);

}  // namespace kx
