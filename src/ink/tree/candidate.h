#pragma once

#include <cstdint>

#include "core/string.h"
#include "ink/inkrange.h"
#include "ink/tree/treewalk.h"

namespace kx {

struct CandidateData;

/// One interpretation of a segment: a label, or sub-segments that make one up.
///
/// A candidate without a label of its own reads as its sub-segments' selected labels joined. Its
/// type, where never set, is resolved at the first reading and stays: set the type, or append the
/// parts, before anyone reads it.
class Candidate : public nivu::CopyOnWriteData<CandidateData> {
public:
    enum Type : int {
        Sentence = 0,
        Word = 1,
        Char = 2,
        HorizontalPair = 4,
        Terminal = 5,
        Fence = 7,
        Fraction = 8,
        BarUnderscript = 9,
        BarOverscript = 10,
        Sqrt = 11,
        Superscript = 12,
        Subscript = 13,
        SubSuperscript = 14,
        Underscript = 15,
        Overscript = 16,
        UnderOverscript = 17,
        Presuperscript = 18,
        Shape = 21,
        Dot = 22,
        Line = 23,
        Arc = 24,
        Constraint = 25,
        Undefined = 26
    };
    enum Flags : int {
        NoFlags = 0,
        NoSeamlessGraft = 0x1  ///< never grafts seamlessly onto a neighbour
    };

    Candidate();
    using CopyOnWriteData::CopyOnWriteData;

    float resemblanceScore() const;
    float normalizedRecognitionScore() const;
    int flags() const;
    const nivu::List<Segment>& segments() const;
    const nivu::SharedPtr<nivu::Data>& typeParams() const;
    /// The reference holds until this candidate changes; a temporary one gives a value.
    const nivu::String& label() const&;
    nivu::String label() const&& { return label(); }
    Type type() const;
    /// Of its sub-segments; what a leaf reads is known to its segment alone.
    InkRange inkRange() const;

    void setResemblanceScore(float score);
    void setNormalizedRecognitionScore(float score);
    void setFlags(int flags);
    void setType(Type type);
    void setLabel(const nivu::String& label);
    void setTypeParams(const nivu::SharedPtr<nivu::Data>& typeParams);
    /// These two drop a label of the candidate's own.
    void setSegments(nivu::List<Segment> segments);
    void append(const Segment& segment);

    bool isEmpty() const;
    bool isLineBreak() const;
    bool isTab() const;
    bool isSpace() const;
    bool isWhitespace() const;
    bool isBidiMarker() const;
    /// Whether this text and the next read as one word without a space between them.
    bool seamlesslyGraftsTo(const Candidate& next) const;

    void split(const InkRange& by, Candidate& inside, Candidate& outside, bool leafInside) const;
    Candidate grafted(const Candidate& next, int depth) const;
    /// The same in place: joining many one after the other copies none of them again.
    void graft(const Candidate& next, int depth);
    Candidate mapped(const nivu::Transform& transform, nivu::List<InkItem>& created) const;
    Candidate simplified(nivu::List<InkItem>& items, nivu::List<int>& offsets) const;
    /// `owners` names for each item range the sub-segment that takes it in.
    Candidate normalized(const InkRange& range, const nivu::List<int>& owners,
                         bool assignDiacritics = false) const;
    Candidate beautified(BeautifyFunc callback, void* context) const;
    Candidate beautified(const InkRange& ink) const;
    Candidate timeShifted(long long milliseconds) const;
    Candidate mirrored() const;

    std::uint64_t hashCode() const;
    friend bool operator==(const Candidate& a, const Candidate& b);

private:
    /// The list, detached and with nothing read from it.
    nivu::List<Segment>& changingSegments();
};

template <class T>
struct CandidateHash {
    std::uint64_t operator()(const T& candidate) const { return candidate.hashCode(); }
};

}  // namespace kx
