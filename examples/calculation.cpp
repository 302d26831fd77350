// Somebody writes a calculation with a pen, and gets its result in four notations.

#include <iostream>

#include "im/calc/calcinputmethod.h"
#include "ink/beautification/formatter.h"
#include "support/inkbuilders.h"

int main() {
    kx::InputMethodConfig config;
    config.addResourceDir(ENGINE_RESOURCES);
    config.addResource("math-ak.res");
    config.addResource("math-grm.res");
    config.setFreezeTimeout(250);  // ms: after that the symbols are settled, and it is idle
    kx::CalcInputMethod calculator("example");
    calculator.setConfig(config);
    if (calculator.failed()) {
        std::cerr << calculator.errorString().string() << "\n";
        return 1;
    }

    std::cout << "Written: the root of 9 over 4, and an equals sign\n";
    support::Writer pen({.alphabet = "math-ak"});
    calculator.addStrokes(support::strokes(pen.writeFormula("\\frac{\\sqrt{9}}{4}=")));
    // `field` is read next, so the input method must have finished with the strokes first.
    calculator.waitIdle();

    // The root of 9 is 3, and 3 / 4 = 0.75 fits into two decimals without rounding.
    const int decimals = 2;
    const kx::InkField answer =
        calculator.solve(calculator.field(), kx::CalcInputMethod::Rounded, nullptr, decimals, '.',
                         kx::CalcInputMethod::Degrees);
    nivu::String result;
    // The answer can hold the symbols of the calculation as well; those tagged active are the
    // result, and their labels should join to "0.75".
    for (const kx::Segment& symbol : answer.segments(kx::Candidate::Terminal))
        if (answer.tagRange(kx::InkTag::Active).contains(symbol.inkRange()))
            result += symbol.selectedCandidate().label();

    const auto as = [&](kx::Formatter::CalcOutputFormat notation) {
        return kx::Formatter::formatCalcOutput(answer, notation).string();
    };
    std::cout << "Result: " << result.string() << "\n";
    std::cout << "Text: " << as(kx::Formatter::Text) << "\n";
    // The equals sign is printed here, as a cell needs it to take the text for a formula.
    std::cout << "Spreadsheet: =" << as(kx::Formatter::Spreadsheet) << "\n";
    std::cout << "LaTeX: " << as(kx::Formatter::LaTeX) << "\n";
    std::cout << "MathML:\n" << as(kx::Formatter::MathML);
    // Exits with 0 only for the expected result, so a script can tell whether the example worked.
    return result == "0.75" ? 0 : 1;
}
