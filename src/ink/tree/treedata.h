#pragma once

#include "ink/tree/segment.h"

// The blocks behind Candidate and Segment, which list each other. Only what implements the two
// classes, or stores them whole, includes this.

namespace kx {

struct CandidateData {
    float resemblanceScore = 1;
    float normalizedRecognitionScore = 1;
    int flags = 0;
    nivu::List<Segment> segments;
    nivu::String label;  ///< set explicitly; empty otherwise
    nivu::Cache<nivu::String> joinedLabel;
    nivu::Cache<bool> hasOneCharacterPerPart;
    nivu::Cache<InkRange> joinedInk;
    Candidate::Type type = Candidate::Undefined;  ///< set explicitly
    nivu::Cache<Candidate::Type> resolvedType;
    nivu::SharedPtr<nivu::Data> typeParams;
};

struct SegmentData {
    InkRange inkRange;
    nivu::List<Candidate> candidates;
    int selectedIndex = -1;
    float baseline = Segment::baselineUndefined;
    float baselineSkew = Segment::baselineSkewUndefined;
    float midlineShift = Segment::midlineShiftUndefined;
    enum class Spacing : std::uint8_t { None, Blank, LineBreak };
    nivu::Cache<Spacing> spacing;  ///< what the selected reading is
    /// Filled once normalising, with diacritics, has found nothing to change.
    nivu::Cache<bool> isNormalized;
};

}  // namespace kx
