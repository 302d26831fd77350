#pragma once

#include "im/inputmethod.h"

namespace kx {

/// Handwritten calculations, read while they are written and corrected by striking out and
/// overwriting.
///
///   1. Configure it with the alphabet and the grammar of mathematics, and write.
///   2. When it is idle, `solve` its field.
///   3. Show the answer, typeset by `Formatter::fontifyCalculationField`, or take its text from
///      `Formatter::formatCalcOutput`. The answer may be put back to go on writing or to correct
///      it: what was written as "?" is asked again.
///
/// The space, backspace, insert and join gestures are off at first: their strokes are a minus, a
/// fraction bar or a bracket here.
class CalcInputMethod : public InputMethod {
public:
    /// Any other number cuts too.
    enum RoundingMode : int {
        Cut = 0,     ///< 2÷3 = 0.66…
        Rounded = 1  ///< 2÷3 ≃ 0.67
    };
    /// Any other number means radians too.
    enum AngleUnit : int { Degrees = 0, Radians = 1 };

    /// The name stands in log lines.
    explicit CalcInputMethod(const nivu::String& name = nivu::String());
    CalcInputMethod(const CalcInputMethod&) = default;
    ~CalcInputMethod() override;

    /// The calculation with its result: computed, solved for "?", or corrected.
    ///
    /// What nobody wrote is tagged `Transient`, the last value `Active`, what fails `Error`. A
    /// calculation that is nested too deeply comes back as it is. Strokes that still wait are
    /// handed on, so that the answer may be put back in `update`. `usesAngleUnit`, unless null, is
    /// set when the unit matters, and never cleared. `precision` counts decimals. Needs no
    /// configuration; callers on several threads take turns.
    InkField solve(const InkField& field, RoundingMode rounding, bool* usesAngleUnit, int precision,
                   const nivu::Char& decimalSeparator, AngleUnit angleUnit) const;
};

}  // namespace kx
