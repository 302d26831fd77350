/*
 * Turns a solved calculation into text by walking its segment tree with the writer for the
 * requested notation, which gathers its output in one local BeautifyData.
 */
#include "im/calc/calcoutput.h"

#include "ink/inkdebug.h"

namespace kx {

nivu::String Formatter::formatCalcOutput(const InkField& field, CalcOutputFormat format) {
    return CalcOutput::format(field, format);
}

nivu::String CalcOutput::format(const InkField& field, Formatter::CalcOutputFormat format) {
    const Segment calculation = field.topLevelSegment();
    BeautifyData data;
    switch (format) {
        case Formatter::Text:
            calculation.beautified(0, interpretedStringFuncText, &data);
            break;
        case Formatter::Spreadsheet:
            calculation.beautified(0, interpretedStringFuncSpreadsheet, &data);
            // Here a calculation that is marked incomplete gives an empty string, while the text
            // and LaTeX cases return whatever their writers have gathered.
            if (data.isIncomplete)
                data.text.clear();
            break;
        case Formatter::MathML:
            writeMathMLDocument(calculation, data);
            break;
        case Formatter::LaTeX:
            calculation.beautified(0, interpretedStringFuncLatex, &data);
            break;
    }
    InkDebug(nivu::Log::Setup) << "CalcOutput : formated string is " << data.text.c_str();
    return data.text;
}

}  // namespace kx
