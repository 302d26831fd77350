// Handwritten calculations, and the typesetting of fields.

%{
#include "im/calc/calcinputmethod.h"
#include "ink/beautification/formatter.h"
%}

%nullText(const nivu::List<nivu::Rect> &, "nivu::List< kx::Rect > const & reference is null")

namespace kx {

class CalcInputMethod : public InputMethod {
public:
    %enumeration(kx::CalcInputMethod, RoundingMode, Cut = 0, Rounded = 1)
    %enumeration(kx::CalcInputMethod, AngleUnit, Degrees = 0, Radians = 1)

    %inputMethodLife(CalcInputMethod)

    InkField solve(const InkField &field, RoundingMode rounding, bool *atomicResult, int precision,
                   const nivu::Char &decimalSeparator, AngleUnit angleUnit) const;
};

class Formatter {
public:
    %enumeration(kx::Formatter, CalcOutputFormat, Text = 0, Spreadsheet = 1, MathML = 2, LaTeX = 3)

    Formatter();
    Formatter(const Formatter &other);

    static nivu::String formatCalcOutput(const InkField &field, CalcOutputFormat format = preset);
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
