// What is written in one place.

%{
#include "ink/field/inkfield.h"
%}

%valuesSpelledKx

namespace kx {

/// What is written in one place: the readings of its ink, and strokes that still wait.
class InkField {
public:
    %enumeration(kx::InkField, FormattingOption,
        CJKNormalize = 0x1, EmptySpacingForm = 0x2, StringHolderWhitespaceForm = 0x4,
        AddTrailingSpace = 0x8, TrimTrailingWhitespaces = 0x10, TrimLeadingWhitespaces = 0x20,
        RemoveDuplicateWhitespaces = 0x40, EraseLineBreaks = 0x80,
        CJKStretchableHalfSizePunctuation = 0x100, MirrorSymbols = 0x200,
        SpaceBeforeHighPunctuation = 0x400, RemoveReplacementChar = 0x800,
        RemoveLeadingSpace = 0x1000, RemoveTrailingSpace = 0x2000, RemoveLeadingLineBreak = 0x4000,
        RemoveDuplicatedLabels = 0x8000, SnapPunctuationToGuidelines = 0x10000,
        BidiNormalize = 0x20000)

    InkField();
    InkField(const InkField &other);
    static InkField fromSegment(const kx::Segment &segment);
    static InkField fromCandidate(const kx::Candidate &candidate);
    static InkField fromWordSegmentList(const nivu::List<kx::Segment> &words);
    static InkField fromParts(const nivu::List<kx::InkField> &parts,
                              const nivu::List<kx::InkItem> &guideBoxReplacements);
    static InkField fromLabel(const nivu::String &label, kx::Candidate::Type type = preset,
                              kx::Candidate::Flags flags = preset);
    static InkField fromItem(const kx::InkItem &item, const nivu::String &label = preset,
                             float baseline = preset, kx::Candidate::Type type = preset,
                             kx::Candidate::Flags flags = preset, float baselineSkew = preset,
                             float midlineShift = preset);
    static InkField fromItemList(const nivu::List<kx::InkItem> &items,
                                 const nivu::String &label = preset, float baseline = preset,
                                 kx::Candidate::Type type = preset,
                                 kx::Candidate::Flags flags = preset, float baselineSkew = preset,
                                 float midlineShift = preset,
                                 const nivu::List<int> &positions = preset);
    static InkField fromItemList(const nivu::List<kx::InkItem> &items, const nivu::String &label,
                                 const nivu::String &locale, float baseline = preset,
                                 float baselineSkew = preset, float midlineShift = preset,
                                 const nivu::List<int> &positions = preset);

    void setTopLevelSegment(const kx::Segment &segment);
    void setPendingStrokes(const nivu::List<kx::InkItem> &strokes);
    void setTransform(const nivu::Transform &transform);
    void setInkLayout(const kx::InkLayout &layout);
    void setTag(kx::InkTag tag);
    void remove(const kx::InkRange &range);

    kx::Segment topLevelSegment() const;
    nivu::List<kx::InkItem> pendingStrokes() const;
    nivu::Transform transform() const;
    kx::InkLayout inkLayout() const;
    nivu::List<kx::InkTag> tags() const;
    kx::InkRange tagRange(kx::InkTag::Name name) const;
    nivu::List<kx::Segment> segments(kx::Candidate::Type type = preset) const;
    nivu::List<kx::InkItem> items() const;
    nivu::List<kx::InkItem> getGuideBoxes() const;
    nivu::List<kx::InkRange> lineRangesFromLineBreaks() const;
    kx::InkRange getCircledCharactersRange() const;
    int lineBreaksCount() const;
    int direction() const;
    bool isEmpty() const;
    nivu::String selectedLabel() const;

    void split(const kx::InkRange &by, InkField &inside, InkField &outside) const;
    InkField taggedWith(kx::InkTag tag, bool unite = preset) const;
    InkField mapped(const nivu::Transform &transform) const;
    InkField grafted(const InkField &other, kx::Candidate::Type level = preset) const;
    static InkField grafted(const nivu::List<kx::InkField> &fields, kx::Candidate::Type level);
    InkField simplified() const;
    InkField normalized(bool assignDiacritics = preset) const;
    InkField lineBreaksNormalized() const;
    InkField timeShifted(long long milliseconds) const;
    /// Any of FormattingOption, added up.
    InkField formatted(int options) const;
    InkField formattedExplicitSpaces(const nivu::List<kx::InkLocation> &locations,
                                     const nivu::List<int> &counts) const;
    nivu::List<kx::InkField> cutAround(const kx::InkRange &range) const;
    nivu::List<kx::InkField> cutAt(const kx::InkLocation &location) const;
};

}  // namespace kx

%valuesSpelledNivu
