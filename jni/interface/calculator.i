// Handwritten calculations, and the typesetting of fields.

%{
#include "im/calc/calcinputmethod.h"
#include "ink/beautification/formatter.h"
%}

%apply bool *atomicResult { bool *usesAngleUnit };
%nullText(const nivu::List<nivu::Rect> &, "nivu::List< kx::Rect > const & reference is null")

namespace kx {

/// Reads handwritten calculations. It needs the resources of the symbols and of their grammar.
///
/// When it is idle, solve its field, and take the answer's text from the Formatter, or show it
/// typeset.
class CalcInputMethod : public InputMethod {
public:
    %enumeration(kx::CalcInputMethod, RoundingMode, Cut = 0, Rounded = 1)
    %enumeration(kx::CalcInputMethod, AngleUnit, Degrees = 0, Radians = 1)

    %inputMethodLife(CalcInputMethod)

    /// The calculation with its result: computed, solved for "?", or corrected.
    ///
    /// In the answer, what nobody wrote is tagged Transient, the last value Active, and what fails
    /// Error. The precision is the number of decimals. usesAngleUnit gets to know whether the unit
    /// matters.
    ///
    /// The answer may be put back by setField: in the listener's update, or on the thread that adds
    /// the strokes. Those that still wait are handed on. Do so only when its text has changed, since
    /// each setField brings an update. Typeset it once all ink is tagged Frozen: until then a symbol
    /// may be half written.
    InkField solve(const InkField &field, RoundingMode rounding, bool *usesAngleUnit, int precision,
                   const nivu::Char &decimalSeparator, AngleUnit angleUnit) const;
};

/// Typesets fields, and gives a solved calculation as text.
class Formatter {
public:
    %enumeration(kx::Formatter, CalcOutputFormat, Text = 0, Spreadsheet = 1, MathML = 2, LaTeX = 3)

    Formatter();
    Formatter(const Formatter &other);

    /// In a Text, square brackets group. A Spreadsheet formula comes without its equals sign.
    static nivu::String formatCalcOutput(const InkField &field, CalcOutputFormat format = preset);
    /// Takes a rectangle for each Terminal segment, in their order, as seen from the symbol's
    /// origin on the baseline: what stands above that has a negative y. The unit is half the height
    /// of a written digit. The frame is a place in the field, and the answer is fitted into it.
    static InkField fontifyCalculationField(const InkField &field,
                                            const nivu::List<nivu::Rect> &rects,
                                            const nivu::Rect &frame);
    static InkField fontifyRangeOnOneLine(const InkField &field, const InkRange &range,
                                          const nivu::List<nivu::Rect> &rects, float baseline,
                                          float midline);
    static InkField fontifyRange(const InkField &field, const InkRange &range,
                                 const nivu::List<nivu::Rect> &rects,
                                 const nivu::List<float> &baselines,
                                 const nivu::List<float> &midlines);
};

}  // namespace kx

%usualNullText(const nivu::List<nivu::Rect> &)
