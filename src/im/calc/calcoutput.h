#pragma once

#include "ink/beautification/formatter.h"
#include "ink/beautification/markupdata.h"

namespace kx {

/// Writes a solved calculation as text. Each notation has a writer and a file of its own.
class CalcOutput {
public:
    using BeautifyData = kx::BeautifyData;

    CalcOutput() = delete;

    /// See `Formatter::formatCalcOutput`.
    static nivu::String format(const InkField& field, Formatter::CalcOutputFormat format);

    // The writers append to the `BeautifyData` that is their context, and return the segment as it
    // is. What is no part of a calculation writes nothing.
    static Segment interpretedStringFuncText(int depth, const Segment& segment, void* context);
    static Segment interpretedStringFuncSpreadsheet(int depth, const Segment& segment,
                                                    void* context);
    static Segment interpretedStringFuncHtml(int depth, const Segment& segment, void* context);
    static Segment interpretedStringFuncLatex(int depth, const Segment& segment, void* context);

private:
    static void writeMathMLDocument(const Segment& calculation, BeautifyData& data);
};

}  // namespace kx
