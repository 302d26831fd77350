// What a field has beside its ink: the layout of the writing area, and tags.

%{
#include "ink/field/inklayout.h"
#include "ink/field/inktag.h"
%}

namespace kx {

/// The writing area of a field: guide lines, direction, and the kind of writing.
class InkLayout {
public:
    %enumeration(kx::InkLayout, Direction, NoDirection = 0, LtoR = 1, RtoL = 2)
    %enumeration(kx::InkLayout, Modifier,
        Iso = 0x1, Calc = 0x2, Sketch = 0x4, NoTLE = 0x10, NoAddChar = 0x20, ForceReco = 0x40,
        NoSnap = 0x80, NoOversize = 0x100, EDTL = 0x200)
    %enumeration(kx::InkLayout, Order, NoOrder = 0, LeftToRight = 1, RightToLeft = 2, ByTime = 3)

    InkLayout();
    InkLayout(const InkLayout &other);

    void setGuidelines(float pos, float gap = preset, int count = preset);
    void clearGuidelines();
    void setMidlineShift(float shift);
    void setAscenderShift(float shift);
    void setDescenderShift(float shift);
    void setDefaultDirection(Direction direction);
    /// Any of Modifier, added up.
    void setModifiers(int modifiers);

    int guidelineCount() const;
    float guidelinePos() const;
    float guidelineGap() const;
    float midlineShift() const;
    float ascenderShift() const;
    float descenderShift() const;
    Direction defaultDirection() const;
    %extend { int modifiers() const { return $self->modifiers().word(); } }

    float getNearestGuideline(float y) const;
    static Direction getDirectionFromLocale(const nivu::String &locale);
};

/// A name for a part of a field's ink. What is tagged Alien keeps its reading; User is for the
/// application.
class InkTag {
public:
    %enumeration(kx::InkTag, Name,
        User = 0, Frozen = 1, Freezing = 2, Active = 3, Alien = 4, Transient = 5, OutOfContext = 6,
        Error = 7)

    InkTag();
    InkTag(Name name, const kx::InkRange &range);
    InkTag(const InkTag &other);

    Name name() const;
    void setName(Name name);
    kx::InkRange range() const;
    void setRange(const kx::InkRange &range);

    InkTag timeShifted(long long milliseconds) const;
    InkTag mapped(const nivu::Transform &transform, nivu::List<kx::InkItem> &cache) const;
    InkTag simplified(nivu::List<kx::InkItem> &items, nivu::List<int> &offsets) const;

    %equals(kx::InkTag)
    %javaHashCode(31 * range().hashCode() + name())
};

}  // namespace kx
