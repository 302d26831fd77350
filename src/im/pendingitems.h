#pragma once

#include "ink/field/inkfield.h"

namespace kx {

// The pending items of a field are strokes, and flow markers that travel with them.

nivu::List<InkItem> flowMarkers(const nivu::List<InkItem>& items);
int countWithoutFlowMarkers(const nivu::List<InkItem>& items);
/// The items without the others; an item that stands twice in the first list and once in the
/// second stays once.
nivu::List<InkItem> itemsWithout(const nivu::List<InkItem>& items,
                                 const nivu::List<InkItem>& others);
/// What waits in a field and is lacking in the one that takes its place. That one may be moved: a
/// stroke of the same time and number of points is the same stroke.
nivu::List<InkItem> pendingItemsLackingIn(const InkField& next, const InkField& before);

}  // namespace kx
