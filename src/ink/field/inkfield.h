#pragma once

#include <utility>

#include "core/unicodedatabase.h"
#include "ink/field/inklayout.h"
#include "ink/field/inktag.h"
#include "ink/tree/segment.h"

// The field: the value in which recognised ink travels through the system.

namespace kx {

struct InkFieldData {
    Segment topLevelSegment;
    nivu::List<InkItem> pendingStrokes;  ///< received and not yet recognised
    nivu::Transform transform;
    nivu::List<InkTag> tags;  ///< one per name, none empty, all inside the tree's ink
    InkLayout inkLayout;
};

/// The context of `InkField::replaceGuideBoxesFunc`.
struct ReplaceGuideBoxesContext {
    nivu::List<InkItem> replacementItems;  ///< in the order in which guide boxes are met
    int nextItem = 0;
};

/// A directional mark to be put beside a word.
struct MarkPos {
    int index = 0;         ///< of the word, before any insertion
    bool atStart = false;  ///< before the word, where it opens a run
    nivu::Char mark;
};
bool markPosBefore(const MarkPos& a, const MarkPos& b);

/// What is written in one place: the recognition tree over its ink, strokes that still wait, tags
/// and layout. Exchanged as a value between input methods, recognisers, formats and Java.
class InkField : public nivu::CopyOnWriteData<InkFieldData> {
public:
    enum FormattingOption {
        CJKNormalize = 0x1,
        EmptySpacingForm = 0x2,
        StringHolderWhitespaceForm = 0x4,
        AddTrailingSpace = 0x8,
        TrimTrailingWhitespaces = 0x10,
        TrimLeadingWhitespaces = 0x20,
        RemoveDuplicateWhitespaces = 0x40,
        EraseLineBreaks = 0x80,
        CJKStretchableHalfSizePunctuation = 0x100,
        MirrorSymbols = 0x200,
        SpaceBeforeHighPunctuation = 0x400,
        RemoveReplacementChar = 0x800,
        RemoveLeadingSpace = 0x1000,
        RemoveTrailingSpace = 0x2000,
        RemoveLeadingLineBreak = 0x4000,
        RemoveDuplicatedLabels = 0x8000,
        SnapPunctuationToGuidelines = 0x10000,
        BidiNormalize = 0x20000
    };

    InkField() = default;
    using CopyOnWriteData::CopyOnWriteData;

    // Builders
    static InkField fromSegment(const Segment& segment);
    static InkField fromCandidate(const Candidate& candidate);
    static InkField fromWordSegmentList(nivu::List<Segment> words);
    static InkField fromLabel(const nivu::String& label, Candidate::Type type = Candidate::Char,
                              Candidate::Flags flags = Candidate::NoFlags);
    /// `positions` says at which character of the label the label of each group of items begins.
    static InkField fromItemList(const nivu::List<InkItem>& items,
                                 const nivu::String& label = nivu::String(),
                                 float baseline = Segment::baselineUndefined,
                                 Candidate::Type type = Candidate::Char,
                                 Candidate::Flags flags = Candidate::NoFlags,
                                 float baselineSkew = 0,
                                 float midlineShift = Segment::midlineShiftUndefined,
                                 const nivu::List<int>& positions = nivu::List<int>());
    static InkField fromItemList(const nivu::List<InkItem>& items, const nivu::String& label,
                                 const nivu::String& locale,
                                 float baseline = Segment::baselineUndefined,
                                 float baselineSkew = 0,
                                 float midlineShift = Segment::midlineShiftUndefined,
                                 const nivu::List<int>& positions = nivu::List<int>());
    static InkField fromItem(const InkItem& item, const nivu::String& label = nivu::String(),
                             float baseline = Segment::baselineUndefined,
                             Candidate::Type type = Candidate::Char,
                             Candidate::Flags flags = Candidate::NoFlags, float baselineSkew = 0,
                             float midlineShift = Segment::midlineShiftUndefined);
    static InkField fromParts(const nivu::List<InkField>& parts,
                              const nivu::List<InkItem>& guideBoxReplacements);
    static InkField grafted(const nivu::List<InkField>& fields, Candidate::Type level);

    // Reading
    Segment topLevelSegment() const;
    nivu::List<InkItem> pendingStrokes() const;
    nivu::Transform transform() const;
    nivu::List<InkTag> tags() const;
    InkRange tagRange(InkTag::Name name) const;
    InkLayout inkLayout() const;
    /// Along the selected branch of the tree.
    nivu::List<Segment> segments(Candidate::Type type = Candidate::Word) const;
    /// Neither recognised ink nor pending strokes.
    bool isEmpty() const;
    nivu::String selectedLabel() const;
    /// Of the tree, then the pending strokes.
    nivu::List<InkItem> items() const;
    nivu::List<InkItem> getGuideBoxes() const;
    InkRange getCircledCharactersRange() const;
    nivu::List<Segment> extractCharacters(Segment word) const;

    // Changing
    void setTopLevelSegment(const Segment& segment);
    void setPendingStrokes(const nivu::List<InkItem>& strokes);
    void setTransform(const nivu::Transform& transform);
    void setInkLayout(const InkLayout& layout);
    /// The tag keeps what lies inside the recognised ink; an empty one is removed.
    void setTag(InkTag tag);
    /// With `unite`, added to what the name already covers.
    InkField taggedWith(const InkTag& tag, bool unite = true) const;
    /// Drops the pending strokes as well.
    void remove(const InkRange& range);
    /// This field with these words in place of its tree. Readings above the words are not kept.
    InkField withWords(const nivu::List<Segment>& words) const;

    // Whole-field operations
    void split(const InkRange& range, InkField& inside, InkField& outside) const;
    InkField mapped(const nivu::Transform& transform) const;
    InkField grafted(const InkField& other, Candidate::Type level = Candidate::Sentence) const;
    /// The same in place: joining many one after the other copies none of them again.
    void graft(const InkField& other, Candidate::Type level);
    InkField simplified() const;
    InkField normalized(bool assignDiacritics = false) const;
    InkField timeShifted(long long milliseconds) const;
    /// Replaces guide boxes in the order in which the walk meets them.
    static Segment replaceGuideBoxesFunc(int position, const Segment& segment, void* context);

    // Lines
    static Segment createLineBreak();
    int lineBreaksCount() const;  ///< number of lines with ink
    nivu::List<InkRange> lineRangesFromLineBreaks() const;
    /// On which of these lines each word stands. A line without ink has no number of its own, and
    /// a break belongs to the line that it ends.
    static nivu::List<int> lineNumbers(const nivu::List<Segment>& words);
    InkField lineBreaksNormalized() const;

    // Cutting. The pieces of `cutAround` alternate, beginning outside; there may be only one.
    nivu::List<InkField> cutAround(const InkRange& range) const;
    /// Exactly two: before and after.
    nivu::List<InkField> cutAt(const InkLocation& location) const;
    /// `counts` says how many space words are wanted at each location.
    InkField formattedExplicitSpaces(const nivu::List<InkLocation>& locations,
                                     const nivu::List<int>& counts) const;
    InkField formatted(nivu::Flags<FormattingOption> options) const;

    // Writing direction
    InkField reordered(InkLayout::Order order) const;
    bool isBidi() const;
    int direction() const;

    // Not for applications: the steps of `reordered`, public for other folders. Words are word
    // segments, run types those of the Unicode database.
    using RunType = bidi::UnicodeDatabase::runType;
    using WordRun = std::pair<int, int>;  ///< first and last word
    static nivu::List<Segment> reorderNonSpacingWords(const nivu::List<Segment>& words,
                                                      InkLayout::Order order);
    static nivu::List<bidi::BidiClass> bidiClasses(const nivu::List<Segment>& words);
    static RunType getFieldDirection(const nivu::List<Segment>& writingList,
                                     const nivu::List<Segment>& positionList,
                                     const nivu::List<bidi::BidiClass>& classes);
    static nivu::List<RunType> assignWordRunDirections(const nivu::List<bidi::BidiClass>& classes,
                                                       const nivu::List<Segment>& positionList,
                                                       const nivu::List<Segment>& writingList,
                                                       bool hasLeftToRight, bool hasRightToLeft);
    static void resolveWeak(nivu::List<RunType>& runTypes, const nivu::List<Segment>& writingList,
                            const nivu::List<Segment>& positionList, RunType fieldDirection);
    static void extractParagraphsLevels(int* levels, const nivu::List<int>& paragraphLengths,
                                        int paragraphCount, bidi::BidiClass* classes);
    static bool timeStampBasedOrder(const std::pair<int, Segment>& a,
                                    const std::pair<int, Segment>& b);
    static bool leftToRightBarycenterOrder(const std::pair<int, Segment>& a,
                                           const std::pair<int, Segment>& b);
    static void sortToBidiRunOrder(nivu::List<Segment>& words, nivu::List<bidi::BidiClass>& classes,
                                   const nivu::List<RunType>& runTypes, RunType fieldDirection);
    static void flipMirroredSymbols(nivu::List<Segment>& words,
                                    const nivu::List<RunType>& runTypes);
    static void searchEmbeddedRuns(int first, int last, RunType surroundings,
                                   const nivu::List<Segment>& words,
                                   const nivu::List<bidi::BidiClass>& classes,
                                   nivu::List<WordRun>& embeddedRuns,
                                   nivu::List<RunType>& embeddedRunTypes);
    static void insertDirectionalMarks(const nivu::List<RunType>& runTypes,
                                       const nivu::List<WordRun>& runs,
                                       const nivu::List<WordRun>& embeddedRuns,
                                       const nivu::List<RunType>& embeddedRunTypes,
                                       RunType fieldDirection, nivu::List<bidi::BidiClass>& classes,
                                       nivu::List<Segment>& words);
    /// Wraps numbers in explicit overrides. The two arrays come from malloc and are replaced.
    static void addExplicitMarkers(nivu::List<Segment>& words, bidi::BidiClass*& classes,
                                   int*& values, int* count);
    static void splitBracketsWords(nivu::List<Segment>& words);

private:
    /// Puts another tree in place; the tags keep what lies inside its ink.
    void replaceTree(const Segment& root);
};

}  // namespace kx
