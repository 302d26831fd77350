#pragma once

#include "ink/field/inkfield.h"

// Whole fields typeset, or written out in another notation.

namespace geometry {
class GeometryParameters;
}

namespace kx {

/// Context of `Formatter::fontifyRangeFunc`, which advances `next`.
struct FontifyRangeData {
    InkRange range;  ///< characters whose ink lies inside are typeset
    // By typeset character, in the order of the walk.
    nivu::List<nivu::Rect> rects;
    nivu::List<float> baselines;
    nivu::List<float> midlines;
    int next = 0;
};

/// Typesets recognised fields: returns new fields whose ink is boxes in place of strokes.
class Formatter {
public:
    /// The notations of a calculation.
    enum CalcOutputFormat : int {
        Text = 0,         ///< square brackets group: 2^[1+2]=8
        Spreadsheet = 1,  ///< up to the equals sign, and without one in front: 2^(1+2)
        MathML = 2,
        LaTeX = 3  ///< without the marks around a formula
    };

    static InkField fontifyRange(const InkField& field, const InkRange& range,
                                 const nivu::List<nivu::Rect>& rects,
                                 const nivu::List<float>& baselines,
                                 const nivu::List<float>& midlines);
    static InkField fontifyRangeOnOneLine(const InkField& field, const InkRange& range,
                                          const nivu::List<nivu::Rect>& rects, float baseline,
                                          float midline);
    static Segment fontifyRangeFunc(int position, const Segment& segment, void* context);

    /// Gives the tags of one field to the matching segments of another.
    static InkField transferTags(const InkField& from, const InkField& to, Candidate::Type type);
    static InkField transferTag(InkTag::Name name, const InkField& from, const InkField& to,
                                Candidate::Type type);

    static nivu::Transform getCalculationFitTransform(const InkField& field,
                                                      nivu::List<nivu::Rect> rects,
                                                      const nivu::Rect& frame);
    /// Takes a rectangle for each Terminal segment, in their order, as seen from the symbol's
    /// origin on the baseline: what stands above that has a negative y. The unit is half the height
    /// of a written digit. The frame is a place in the field, and the answer is fitted into it.
    static InkField fontifyCalculationField(const InkField& field,
                                            const nivu::List<nivu::Rect>& rects,
                                            const nivu::Rect& frame);
    /// A solved calculation as text. Empty for any other number than that of a notation, and for
    /// scripts that a spreadsheet has no form for. Defined beside `CalcOutput`.
    static nivu::String formatCalcOutput(const InkField& field, CalcOutputFormat format = Text);

    /// See `SketchFormatter`, beside which this one is defined.
    static InkField fontifyShapesField(const InkField& field,
                                       const geometry::GeometryParameters& params);
};

}  // namespace kx
