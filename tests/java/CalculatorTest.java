import static org.junit.Assert.*;

import com.quentacore.*;
import com.quentacore.CalcInputMethod.*;
import com.quentacore.Formatter;
import java.util.concurrent.atomic.AtomicBoolean;
import org.junit.After;
import org.junit.Test;

/** Somebody writes a calculation, and Java gets its result. */
public class CalculatorTest {
    private final CalcInputMethod calculator = new CalcInputMethod("calculator");

    @After
    public void delete() {
        calculator.delete();
    }

    private InkField solved(String formula, AtomicBoolean usesAngleUnit) {
        InputMethodConfig config = Pen.config("math-ak");
        config.addResource("math-grm.res");
        calculator.setConfig(config);
        assertFalse(calculator.errorString(), calculator.failed());
        Pen.write("math-ak", "formula " + formula).get(0).drawAndWait(calculator);
        return calculator.solve(calculator.field(), RoundingMode.Rounded, usesAngleUnit, 2,
                new Char(','), AngleUnit.Degrees);
    }

    @Test
    public void aSumIsGivenInAllNotations() {
        AtomicBoolean usesAngleUnit = new AtomicBoolean(true);
        InkField sum = solved("2^{3}+\\frac{1}{4}=", usesAngleUnit);
        assertFalse(usesAngleUnit.get());
        assertEquals("2^[3]+[1/4]=8,25", Formatter.formatCalcOutput(sum));
        assertEquals("2^3+1/4", Formatter.formatCalcOutput(sum, Formatter.CalcOutputFormat.Spreadsheet));
        String mathML = Formatter.formatCalcOutput(sum, Formatter.CalcOutputFormat.MathML);
        assertTrue(mathML, mathML.matches("(?s)<math.*<msup>.*<mfrac>.* 8 .* 25 .*</math>\\s*"));
        assertEquals("2^{3}+\\dfrac{1}{4}=8,25",
                Formatter.formatCalcOutput(sum, Formatter.CalcOutputFormat.LaTeX).replace(" ", ""));
        assertEquals("", Formatter.formatCalcOutput(sum, 4));
    }

    @Test
    public void anAngleIsReported() {
        AtomicBoolean usesAngleUnit = new AtomicBoolean(false);
        assertEquals("sin30=0,5", Formatter.formatCalcOutput(solved("sin30=", usesAngleUnit)));
        assertTrue(usesAngleUnit.get());
    }
}
