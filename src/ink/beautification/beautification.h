#pragma once

#include "ink/tree/segment.h"

// Callbacks for `Segment::beautified`. Their addresses have a meaning: `beautified` returns the
// result of three of them without repair.

namespace kx {

/// Context of `fontifyFunc`: character i of every word takes rectangle i.
struct FontifyData {
    nivu::List<nivu::Rect> rects;
    float baseline;
    float midlineShift;
};

/// Context of `aileronTypesetFunc`; an empty list means no box of that kind.
struct AileronTypesetData {
    nivu::List<nivu::Rect> charRects;
    nivu::List<nivu::Rect> guideRects;
    nivu::TimeStamp charTimeStamp;
    nivu::TimeStamp guideTimeStamp;
};

/// Context of `rebasedFunc`: parallel lists, with items of one type at one position.
struct RebaseData {
    nivu::List<InkItem> oldItems;
    nivu::List<InkItem> newItems;
};

Segment boxifyFunc(int position, const Segment& segment, void* context);
Segment fontifyFunc(int position, const Segment& segment, void* context);
Segment aileronTypesetFunc(int position, const Segment& segment, void* context);
Segment remapCircledCharactersFunc(int position, const Segment& segment, void* context);
/// Context: the new baseline, one float.
Segment updateBaselineFunc(int position, const Segment& segment, void* context);
/// Context: the new baseline, one float.
Segment updateTypesetWordBaselineFunc(int position, const Segment& segment, void* context);
Segment rebasedFunc(int position, const Segment& segment, void* context);

}  // namespace kx
