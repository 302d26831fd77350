#pragma once

#include <functional>

#include "im/edit/editcontext.h"

// Ink on words that are still being written is more writing, and no gesture.

namespace kx {

/// Whether a word is old enough to stand by what it is rated for.
using StandsBy = std::function<bool(const EditFeatures& word, float EditFeatures::*rating)>;

/// Takes back ratings above the threshold for gestures over words that are still being written. A
/// gesture keeps its ratings when one overlapped word stands by it.
void dropGesturesOverActiveWords(const EditContext& context, float threshold,
                                 const StandsBy& standsBy);

/// The same, and a cut, link or pig tail keeps its ratings only when all words beside it were
/// written before the limit.
void dropGesturesOnActiveWords(const EditContext& context, float threshold,
                               const nivu::TimeStamp& limit, const StandsBy& standsBy);

}  // namespace kx
