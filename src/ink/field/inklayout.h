#pragma once

#include "core/flags.h"
#include "core/string.h"

namespace kx {

/// The writing area of a field: guidelines, shifts from the baseline, default direction, modifiers.
class InkLayout {
public:
    enum Direction : int { NoDirection = 0, LtoR, RtoL };
    enum Modifier {
        Iso = 0x1,
        Calc = 0x2,
        Sketch = 0x4,
        NoTLE = 0x10,
        NoAddChar = 0x20,
        ForceReco = 0x40,
        NoSnap = 0x80,
        NoOversize = 0x100,
        EDTL = 0x200
    };
    /// What a reordering sorts by; any other value leaves the order of the tree.
    enum Order : int { NoOrder = 0, LeftToRight, RightToLeft, ByTime };

    int guidelineCount() const { return count; }
    float guidelinePos() const { return pos; }
    float guidelineGap() const { return gap; }
    float midlineShift() const { return midline; }
    float ascenderShift() const { return ascender; }
    float descenderShift() const { return descender; }
    Direction defaultDirection() const { return direction; }
    nivu::Flags<Modifier> modifiers() const { return modifierBits; }

    void setGuidelines(float pos, float gap = 0, int count = 1);
    /// Also clears the three shifts; direction and modifiers stay.
    void clearGuidelines();
    void setMidlineShift(float shift) { midline = shift; }
    void setAscenderShift(float shift) { ascender = shift; }
    void setDescenderShift(float shift) { descender = shift; }
    void setDefaultDirection(Direction direction) { this->direction = direction; }
    void setModifiers(nivu::Flags<Modifier> modifiers) { modifierBits = modifiers; }

    /// y itself without guidelines, and with `NoSnap`.
    float getNearestGuideline(float y) const;
    static Direction getDirectionFromLocale(const nivu::String& locale);

    friend bool operator==(const InkLayout& a, const InkLayout& b) = default;

private:
    int count = 0;
    float pos = 0;
    float gap = 0;
    float midline = 0;
    float ascender = 0;
    float descender = 0;
    Direction direction = NoDirection;
    nivu::Flags<Modifier> modifierBits;
};

}  // namespace kx
