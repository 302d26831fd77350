#pragma once

#include "ink/tree/candidate.h"

namespace kx {

/// Whether the characters of a reading's label are the selected labels of its parts, one each. The
/// label then tells what otherwise takes a walk over the parts; found out once.
bool isSpelledByItsParts(const Candidate& reading);

}  // namespace kx
