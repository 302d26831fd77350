// The tree of what was recognised: segments of ink, and their readings.

%{
#include "ink/tree/segment.h"
#include "jni/proxyuserparams.h"
%}

namespace kx {

/// One reading of a segment: a label, or smaller segments.
class Candidate {
public:
    %enumeration(kx::Candidate, Type,
        Sentence = 0, Word = 1, Char = 2, HorizontalPair = 4, Terminal = 5, Fence = 7, Fraction = 8,
        BarUnderscript = 9, BarOverscript = 10, Sqrt = 11, Superscript = 12, Subscript = 13,
        SubSuperscript = 14, Underscript = 15, Overscript = 16, UnderOverscript = 17,
        Presuperscript = 18, Shape = 21, Dot = 22, Line = 23, Arc = 24, Constraint = 25,
        Undefined = 26)
    %enumeration(kx::Candidate, Flags, NoFlags = 0, NoSeamlessGraft = 0x1)

    Candidate();
    Candidate(const Candidate &other);

    Type type() const;
    void setType(Type type);
    float resemblanceScore() const;
    void setResemblanceScore(float score);
    float normalizedRecognitionScore() const;
    void setNormalizedRecognitionScore(float score);
    int flags() const;
    void setFlags(int flags);
    nivu::String label() const;
    void setLabel(const nivu::String &label);
    const nivu::List<kx::Segment> &segments() const;
    void setSegments(const nivu::List<kx::Segment> &segments);
    void append(const kx::Segment &segment);

    bool isEmpty() const;
    bool isSpace() const;
    bool isLineBreak() const;
    bool isTab() const;
    bool isWhitespace() const;
    bool isBidiMarker() const;
    bool seamlesslyGraftsTo(const Candidate &next) const;

    void split(const kx::InkRange &by, Candidate &inside, Candidate &outside, bool leafInside) const;
    Candidate mirrored() const;
    Candidate timeShifted(long long milliseconds) const;
    Candidate grafted(const Candidate &next, int depth) const;
    Candidate mapped(const nivu::Transform &transform, nivu::List<kx::InkItem> &cache) const;
    Candidate simplified(nivu::List<kx::InkItem> &items, nivu::List<int> &offsets) const;
    Candidate normalized(const kx::InkRange &range, const nivu::List<int> &owners,
                         bool assignDiacritics = preset) const;

    int hashCode() const;
    %equality(kx::Candidate)
};

%valuesSpelledKx
%nullText(const nivu::List<nivu::Rect> &rects, "nivu::List< kx::Rect > & reference is null")

/// A piece of ink, such as a word, with its alternative readings.
///
/// To choose another reading of a word, copy the field's segments to a new list, and select it in
/// the copy. Then give that list to InkField.fromWordSegmentList, the result's topLevelSegment to the
/// field's setTopLevelSegment, and the field to the input method's setField. With the tag Alien on
/// its ink, a word keeps the reading when somebody writes beside it.
class Segment {
public:
    static const float baselineUndefined, baselineSkewUndefined, midlineShiftUndefined;

    Segment();
    Segment(const Segment &other);
    static Segment fromCandidate(const Candidate &candidate);
    static Segment fromLabel(const nivu::String &label, kx::Candidate::Type type = preset,
                             kx::Candidate::Flags flags = preset);

    void append(const kx::ItemRange &range);
    void append(const kx::InkRange &range);
    void append(const Candidate &candidate);
    void appendAt(int position, const Candidate &candidate);
    void replaceAt(int position, const Candidate &candidate);
    bool select(int position);
    bool selectLastCandidate();
    void keepOnlySelectedCandidate();
    void setInkRange(const kx::InkRange &range);
    void setBaseline(float baseline);
    void setBaselineSkew(float skew);
    void setMidlineShift(float shift);

    const nivu::List<kx::Candidate> &candidates() const;
    int selectedIndex() const;
    Candidate selectedCandidate() const;
    float baseline() const;
    float baselineSkew() const;
    float midlineShift() const;
    int strokeCount() const;
    kx::InkRange inkRange() const;
    nivu::List<kx::InkItem> items() const;
    kx::InkLocation begin() const;
    kx::InkLocation end() const;
    nivu::TimeStamp timeStamp() const;
    int duration() const;
    bool contains(const kx::InkLocation &location) const;
    bool isEmpty() const;
    bool is(kx::InkItem::Type type) const;
    bool isMirrored() const;
    nivu::List<kx::Segment> segmentsOfType(kx::Candidate::Type type) const;
    nivu::List<kx::Segment> segmentsOfType(kx::Candidate::Type type, kx::Candidate::Type type2) const;
    nivu::List<kx::Segment> segmentsOfType(kx::Candidate::Type type, kx::Candidate::Type type2,
                                           kx::Candidate::Type type3) const;
    %extend {
        float leftBound() const { return $self->inkRange().boundingRect().getLeft(); }
        float topBound() const { return $self->inkRange().boundingRect().getTop(); }
        float rightBound() const { return $self->inkRange().boundingRect().getRight(); }
        float bottomBound() const { return $self->inkRange().boundingRect().getBottom(); }
    }

    void split(const kx::InkRange &by, Segment &inside, Segment &outside) const;
    Segment promoted() const;
    Segment mirrored() const;
    Segment timeShifted(long long milliseconds) const;
    Segment beautified(const kx::InkRange &ink) const;
    Segment rebased(const nivu::List<kx::InkItem> &newItems) const;
    Segment grafted(const Segment &other, int depth) const;
    Segment normalized(const kx::InkRange &ink = preset, bool assignDiacritics = preset) const;
    Segment fontified(const nivu::List<nivu::Rect> &rects, float baseline, float midlineShift) const;
    Segment mapped(const nivu::Transform &transform, nivu::List<kx::InkItem> &cache) const;
    Segment simplified(nivu::List<kx::InkItem> &items, nivu::List<int> &offsets) const;
    %extend {
        kx::Segment reorder(kx::InkLayout::Order order) const {
            return kx::Segment(*$self).reorder(order);
        }
        int getUserParams(int characterIndex) const {
            return jni::userParamsId(*$self, characterIndex);
        }
        kx::Segment updateUserParametersListener(kx::InkItemUserParamsListener *listener,
                                                 jobject javaListener) const {
            if (!listener)
                throw jni::JavaError{jni::NullPointerException,
                                     "kx::InkItemUserParamsListener const & reference is null"};
            return jni::withUserParamsListener(*$self, jni::proxyOf(listener, javaListener));
        }
    }

    static bool rightToLeftBarycenterOrder(const Segment &a, const Segment &b);
    static bool leftToRightBarycenterOrder(const Segment &a, const Segment &b);
    static bool timeStampOrder(const Segment &a, const Segment &b);
    int hashCode() const;
    %equality(kx::Segment)
    %comparison(kx::Segment, isLower, <)
};

}  // namespace kx

%usualNullText(const nivu::List<nivu::Rect> &rects)
%valuesSpelledNivu
