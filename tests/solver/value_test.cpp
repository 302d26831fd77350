/*
 * Checks Value, which holds a number as numerator and denominator together with an error and, for
 * angles, a unit. The first tests cover its arithmetic side: assigning, reducing, changing the
 * unit and looking up functions by name. The ValueText tests pass values through digits and
 * compare the text for different precisions and write modes. Each case builds a fresh Value, so no
 * state passes from one to the next.
 */
#include <cmath>
#include <numbers>

#include "solver/calculations.h"

namespace kx::solver {
namespace {

using std::numbers::pi;

// Puts the flag for decimals last, unlike writeTextRepr, so that most calls can leave it out.
std::string digits(const Value& value, int precision, WriteMode mode, bool decimal = false) {
    nivu::String text;
    value.writeTextRepr(text, precision, decimal, mode);
    return text.string();
}

// Assigning moves the sign to the numerator, so 3/-4 becomes -3/4, and turns 0/0 into 0/1. The
// error depends on the quotient and not on the parts alone: 1e300 and 1e-300 both fit into a
// double, but 1e300/1e-300 does not. The parts stay as given when an error is set.
TEST(Value, AssigningNormalisesAndChecks) {
    const struct {
        double top, bottom, newTop, newBottom;
        EComputationError error;
    } cases[] = {{0, 0, 0, 1, NoError},
                 {3, -4, -3, 4, NoError},
                 {5, 0, 5, 0, Overflow},
                 {1e-310, 1, 1e-310, 1, Underflow},
                 {1e300, 1e-300, 1e300, 1e-300, Overflow},
                 {1e-300, 1e300, 1e-300, 1e300, Underflow}};
    for (const auto& c : cases) {
        Value value(1, NoError);
        value.setValue(c.top, c.bottom);
        // As tuples the three fields make one check, and a failure shows them together.
        EXPECT_EQ(std::tuple(value.numerator, value.denominator, value.error),
                  std::tuple(c.newTop, c.newBottom, c.error));
    }
}

// 2.9999995 counts as 3. 16777219 lies above 2^24, up to which a float holds each whole number,
// and stays unreduced although it is 1549×10831. 0/0 must come through unchanged, with no division
// by a common factor of 0.
TEST(Value, ReducesWhatIsWholeInSinglePrecision) {
    const double cases[][4] = {{6, 4, 3, 2},   {6, -4, -3, 2},
                               {-6, -4, 3, 2}, {2.9999995, 1, 3, 1},
                               {0, 0, 0, 0},   {16777219, 1549, 16777219, 1549}};
    for (const auto& c : cases) {
        Value value(c[0], c[1], NoError);
        value.reduce();
        EXPECT_EQ(std::pair(value.numerator, value.denominator), std::pair(c[2], c[3]));
    }
}

// Each conversion is called twice, and the second call must do nothing because the value is
// already in that unit. 90/2 is 45 degrees, or π/4; converting again would scale it once more.
TEST(Value, ConvertsAnAngleOnlyFromTheOtherUnit) {
    Value angle(90, 2, Value::Degrees, NoError);
    angle.degreeToRadian();
    angle.degreeToRadian();
    EXPECT_DOUBLE_EQ(angle.toDouble(), pi / 4);
    angle.radianToDegree();
    angle.radianToDegree();
    EXPECT_DOUBLE_EQ(angle.toDouble(), 45);
}

// Names must match exactly: a capital letter, a mixture such as arcsinh or an empty name gives
// InvalidInput.
TEST(Value, KnowsNoOtherFunctionNames) {
    for (const char* name : {"Cos", "arcsinh", "lg", ""}) {
        Value value(1, NoError);
        value.function(name);
        EXPECT_EQ(value.error, InvalidInput) << name;
    }
}

// Cut text marks the digits left out with …, rounded text does not. About 15 significant digits
// are the limit whatever precision is asked for, so 1/3 looks the same with 15 and with 1000. With
// precision 0 a plain 2/3 would leave no digit of worth, so it becomes 6…E-01.
TEST(ValueText, ShowsOnlyDigitsThatTheValueHas) {
    const struct {
        double value;
        int precision;
        const char *cut, *rounded;
    } cases[] = {{2.0 / 3, 0, "6…E-01", "7E-01"},
                 {20.0 / 3, 0, "6…", "7"},
                 {2.0 / 3, 2, "0.66…", "0.67"},
                 {-2.0 / 3, 10, "-0.6666666666…", "-0.6666666667"},
                 {1.0 / 3, 15, "0.333333333333333", "0.333333333333333"},
                 {1.0 / 3, 1000, "0.333333333333333", "0.333333333333333"},
                 {2.5, -1, "2…", "2"},
                 {1000, 10, "1000", "1000"},
                 {12345678.9, 10, "12345678.9", "12345678.9"},
                 {1e8 / 3, 10, "33333333.3333333", "33333333.3333333"},
                 {1e-20, 10, "1E-20", "1E-20"},
                 {7.9e-24 - 8.5e-24, 10, "-6E-25", "-6E-25"},
                 {8.0 / 3e31, 14, "2.66666666666666…E-31", "2.66666666666667E-31"},
                 {1e10, 10, "1E+10", "1E+10"},
                 {1.5e-12, 10, "1.5E-12", "1.5E-12"},
                 {1e-11, 10, "1E-11", "1E-11"},
                 {2432902008176640000.0, 10, "2.4329020081…E+18", "2.4329020082E+18"},
                 {1e20 / 3, 30, "3.33333333333333…E+19", "3.33333333333333E+19"},
                 {INFINITY, 10, "FailureToObtainAValidResult", "FailureToObtainAValidResult"}};
    for (const auto& c : cases) {
        EXPECT_EQ(digits(Value(c.value, NoError), c.precision, WriteModeText), c.cut);
        EXPECT_EQ(digits(Value(c.value, NoError), c.precision, WriteModeRounded), c.rounded);
    }
    // With the flag set, a whole number gets a decimal point and a zero.
    EXPECT_EQ(digits(Value(3, NoError), 10, WriteModeText, true), "3.0");
    EXPECT_EQ(digits(Value(), 10, WriteModeText), "Unsolved");
}

// A name appears in the symbol and LaTeX modes if the value agrees with the constant closely
// enough: 3.14159265358 is π there, but digits in text mode. 3 stays 3 at precision 0, though π
// rounds to it. Multiples are reduced, so 4π/6 becomes 2π/3.
TEST(ValueText, NamesConstants) {
    const struct {
        double value;
        int precision;
        WriteMode mode;
        const char* text;
    } cases[] = {{3.14159265358, 10, WriteModeSymbols, "π"},
                 {3.14159265358, 10, WriteModeText, "3.1415926535…"},
                 {3, 0, WriteModeSymbols, "3"},
                 {goldenRatio, 2, WriteModeLatex, "\\varphi"},
                 {4 * pi / 6, 10, WriteModeLatex, "\\dfrac{2\\pi}{3}"},
                 {2 * pi, 10, WriteModeLatex, "{2\\pi}"},
                 {-pi, 2, WriteModeLatex, "-3.14…"}};
    for (const auto& c : cases)
        EXPECT_EQ(digits(Value(c.value, NoError), c.precision, c.mode), c.text);
}

}  // namespace
}  // namespace kx::solver
