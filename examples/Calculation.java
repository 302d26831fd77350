// Somebody writes a calculation with a pen, and gets its result in four notations.
//
// `Pen`, in tests/java, stands in for a device's pen, and knows the folder of the build. The exit
// status tells run.sh whether all went as expected: an application needs neither.

import com.quentacore.*;
import com.quentacore.CalcInputMethod.*;
import com.quentacore.Formatter.CalcOutputFormat;
import java.util.concurrent.atomic.AtomicBoolean;

public class Calculation {
    public static void main(String[] arguments) {
        InputMethodConfig config = new InputMethodConfig();
        config.addResourceDir(Pen.BUILD + "/resources");
        config.addResource("math-ak.res"); // the symbols
        config.addResource("math-grm.res"); // how they stand to each other
        config.setFreezeTimeout(250); // ms: after that the symbols are settled, and it is idle
        CalcInputMethod calculator = new CalcInputMethod("example");
        calculator.setConfig(config);
        if (calculator.failed()) {
            throw new IllegalStateException(calculator.errorString());
        }

        System.out.println("Written: the root of 9 over 4, and an equals sign");
        calculator.addStrokes(Pen.write("math-ak", "formula \\frac{\\sqrt{9}}{4}=").get(0).items());
        calculator.waitIdle();

        int decimals = 2;
        AtomicBoolean hasAngles = new AtomicBoolean(); // whether the angle unit mattered
        InkField answer = calculator.solve(calculator.field(), RoundingMode.Rounded, hasAngles, decimals,
                new Char('.'), AngleUnit.Degrees);
        StringBuilder result = new StringBuilder();
        for (Segment symbol : answer.segments(Candidate.Type.Terminal)) {
            if (answer.tagRange(InkTag.Name.Active).contains(symbol.inkRange())) {
                result.append(symbol.selectedCandidate().label());
            }
        }

        System.out.println("Result: " + result);
        System.out.println("Text: " + Formatter.formatCalcOutput(answer));
        System.out.println("Spreadsheet: ="
                + Formatter.formatCalcOutput(answer, CalcOutputFormat.Spreadsheet));
        System.out.println("LaTeX: " + Formatter.formatCalcOutput(answer, CalcOutputFormat.LaTeX));
        System.out.print("MathML:\n" + Formatter.formatCalcOutput(answer, CalcOutputFormat.MathML));
        System.exit(result.toString().equals("0.75") ? 0 : 1);
    }
}
