#pragma once

#include <initializer_list>

#include "core/log.h"
#include "ink/field/inkfield.h"
#include "support/pen.h"

namespace support {

/// Writes text as ink at known places, and gives what a perfect recogniser would make of it.
///
/// Every character is one stroke of 5 points, from (x, baseline) up to (x + 8, baseline - 10).
/// The next one stands 10 to the right and begins 100 ms later; a space only moves the pen, a
/// line break takes it back to x = 0, 50 further down.
struct Pen {
    float x = 0;
    float baseline = 100;
    long long time = 1000;  ///< when the next stroke begins, in ms; it takes 40

    kx::InkItem stroke();
    kx::Segment character(const nivu::String& label);
    /// A word of characters; " " and "\n" give words without ink.
    kx::Segment word(const nivu::String& label);
    /// A sentence of words, spaces and line breaks.
    kx::Segment sentence(const nivu::String& text);
};

/// A stroke through the points, its last one written at `time`.
kx::InkItem stroke(std::initializer_list<nivu::Point> points, long long time = 1000);

/// A stroke with a point at every 10 on the x axis, its last one written at `time`.
kx::InkItem straightStroke(int pointCount, long long time = 1000);

/// A stroke along the corners with a point every 2 units, as a pen gives them.
kx::InkItem drawn(std::initializer_list<nivu::Point> corners, long long time = 1000);

/// What a writer wrote, as pen strokes; its times count from the epoch.
nivu::List<kx::InkItem> strokes(const PenInk& ink);

/// A field of one sentence, as a new pen writes it.
kx::InkField field(const nivu::String& text);

/// A word in boxes that are 20 wide and high, one for each character, from left to right.
kx::Segment boxedWord(const nivu::String& label, float x, float y);

/// The segment with readings of other labels behind those that it has; the selection stays.
kx::Segment withReadings(kx::Segment segment, std::initializer_list<const char*> labels);

/// The labels of all of the segment's candidates.
nivu::List<nivu::String> readings(const kx::Segment& segment);

/// The labels of a candidate's sub-segments, for example "ab| |c".
nivu::String partLabels(const kx::Candidate& candidate);

}  // namespace support
