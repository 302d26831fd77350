/*
 * Solves formulas given as plain text and compares the written text, the value, the error or the
 * node tree with what is expected. answer gives the formula back as text with its result, solved
 * gives the root node for a closer look, and repeated builds long input. A Settings object is not
 * handed to either of them: it works through state they share, so it has to be constructed before
 * the calls it is meant for and stay in scope during them. By default angles are in radians and
 * long results are cut, with … where digits are left out.
 */
#include <cmath>
#include <numbers>

#include "solver/calculations.h"

namespace kx::solver {
namespace {

// Powers group from the right, so 2^3^2 is 2^9 = 512, and a leading minus is applied after the
// power, so -2^2 is -4. 8÷2(2+2) runs from left to right to 16. A factorial behind a bracketed
// exponent takes the whole power: 2^[3]! is 8! = 40320.
TEST(Solving, ComputesResults) {
    // In 200-10%-10% each percentage is taken of the running result: 200-20 = 180, then 180-18 =
    // 162. Some rows would fail with plain doubles: 1+10^-15 is stored as about 1+1.11×10^-15,
    // whose 10^15th power is near 3.03 instead of e, and tanπ comes out near -1.2×10^-16, which
    // the factor 10^13 would bring to light. 0×-1 is a negative zero there, and atan(1÷x) would
    // turn it into minus half of π.
    const char* cases[][2] = {{"2+3×4", "14"},
                              {"-2^2", "-4"},
                              {"(-2)^3", "-8"},
                              {"8÷2(2+2)", "16"},
                              {"2^3^2", "512"},
                              {"||-3|-5|", "2"},
                              {"√_[3][-8]", "-2"},
                              {"2^-2", "0.25"},
                              {"200-10%-10%", "162"},
                              {"200+10%+5", "225"},
                              {"50×10%", "5"},
                              {"100-50+10%", "45"},
                              {"2^[3]!", "40320"},
                              {"√_[3][27]!", "6"},
                              {"√_[3][8]^[2]!", "24"},
                              {"√_[3][10^15]", "100000"},
                              {"1.05^[200]", "17292.58081516"},
                              {"(1+1÷10^[15])^[10^[15]]", "2.7182818284…"},
                              {"asinh(-100000)", "-12.2060726455…"},
                              {"acot(0×-1)", "1.5707963267…"},
                              {"1234567890123.45+0.01-1234567890123.46", "0"},
                              {"sin(10^[-13])×10^[13]", "1"},
                              {"tanπ×10^[13]", "0"},
                              {"sinπ", "0"},
                              {"1.6×10^[-19]×2", "3.2E-19"},
                              {"12÷(6.02×10^[23])", "1.9933554817…E-23"},
                              {"2×10^[-6]×5×10^[-6]", "1E-11"},
                              {"7.9×10^[-24]-8.5×10^[-24]", "-6E-25"},
                              {"(1.6×10^[-19])^0", "1"},
                              {"√[5249]", "72.4499827467…"},
                              {"10^[16]+2-10^[16]", "2"}};
    for (const auto& c : cases) {
        // Without an equals sign find gives npos, and npos + 1 wraps to 0, so the whole text is
        // compared and shown in the failure.
        const std::string text = answer(c[0]);
        EXPECT_EQ(text.substr(text.find('=') + 1), c[1]) << c[0];
    }
    // A lone number is its own result and gets no "=7" behind it.
    EXPECT_EQ(answer("7"), "7");
    // The value is above two million, so the quotient is compared with 1 to make the tolerance a
    // relative one.
    EXPECT_NEAR(solved("1.05^[300]")->toDouble() / std::pow(1.05, 300), 1, 1e-12);
}

// Sums of decimal prices must be exact and not just near. Ten times 19.99 less 199.9 has to leave
// a numerator of 0, where adding up doubles could leave a tiny rest.
TEST(Solving, PricesAddUpExactly) {
    EXPECT_EQ(solved("0" + repeated("+19.99", 10) + "-199.9")->numerator, 0);
    // The same sum is kept twice, as text for the solver and as whole cents in an int, which adds
    // without rounding. 1000 prices below 100000 cents stay below 10^8, so the int cannot
    // overflow.
    std::string sum = "0";
    int cents = 0;
    for (int i = 1; i <= 1000; ++i) {
        // 7919 shares no factor with 100000, so the 1000 prices all differ. For i = 1 the price is
        // 7919, written +79.19; for i = 13 it is 102947 % 100000 = 2947, written +29.47.
        const int price = i * 7919 % 100000;
        // The two-digit format keeps the leading zero of small cents: 5 cents must become .05 and
        // not .5.
        sum += nivu::String::sprintf("+%d.%02d", price / 100, price % 100);
        cents += price;
    }
    // Compared without a tolerance: the solver has to reach the very double that one division of
    // the whole cents gives.
    EXPECT_EQ(solved(sum)->toDouble(), cents / 100.0);
}

// Each name is tried forwards against the standard library and then backwards, by solving an
// equation for its argument. Names in one row are synonyms and share the expected value.
TEST(Solving, EveryFunctionNameComputesAndInvertsItsFunction) {
    // Tells where the angle unit matters: Taken means that the argument is an angle, Given that
    // the result is one, None that the unit plays no part.
    enum Angle { None, Taken, Given };
    const struct {
        std::vector<std::string> names;
        double (*function)(double);
        Angle angle;
        // 0.5 lies in the domain of each function here except acosh, which starts at 1 and
        // therefore gets 1.5 in its row.
        double argument = 0.5;
    } cases[] = {{{"√"}, std::sqrt, None},
                 {{"ln"}, std::log, None},
                 {{"log"}, std::log10, None},
                 {{"cos"}, std::cos, Taken},
                 {{"sin"}, std::sin, Taken},
                 {{"tan"}, std::tan, Taken},
                 {{"cot"}, [](double x) { return 1 / std::tan(x); }, Taken},
                 {{"acos", "arccos"}, std::acos, Given},
                 {{"asin", "arcsin"}, std::asin, Given},
                 {{"atan", "arctan"}, std::atan, Given},
                 {{"acot", "arccot"}, [](double x) { return std::atan(1 / x); }, Given},
                 {{"cosh", "ch"}, std::cosh, None},
                 {{"sinh", "sh"}, std::sinh, None},
                 {{"tanh", "th"}, std::tanh, None},
                 {{"acosh", "arcosh", "argcosh", "argch"}, std::acosh, None, 1.5},
                 {{"asinh", "arsinh", "argsinh", "argsh"}, std::asinh, None},
                 {{"atanh", "artanh", "argtanh", "argth"}, std::atanh, None}};
    // Functions without an angle run under both units too, which shows that the unit leaves them
    // alone.
    for (const int unit : {Value::Degrees, Value::Radians}) {
        const Settings settings(6, false, unit);
        const double scale = unit == Value::Degrees ? std::numbers::pi / 180 : 1;
        for (const auto& c : cases) {
            // The standard functions work in radians, so a taken angle is scaled before the call
            // and a given one after it. In degrees acos of 0.5 is 1.0472 ÷ (π÷180) = 60.
            const double expected = c.function(c.argument * (c.angle == Taken ? scale : 1)) /
                                    (c.angle == Given ? scale : 1);
            for (const std::string& name : c.names) {
                // to_string writes six decimals, so the text reads like sin0.500000, with no
                // brackets around the argument.
                const std::string call = name + std::to_string(c.argument);
                const NodePtr root = solved(call);
                EXPECT_NEAR(root->toDouble(), expected, 1e-12) << call;
                EXPECT_EQ(root->usesAngleUnit(), c.angle != None) << call;
                // For sin the equation is sin?=sin0.500000. The first child of the root is its
                // left side, and the first child of that is the unknown, which must have become
                // 0.5. The tolerance is wider than above because going back through a flat
                // stretch, such as cos near 0 degrees, magnifies rounding.
                EXPECT_NEAR(solved(name + "?=" + call)->child(0).child(0).toDouble(), c.argument,
                            1e-9)
                    << call;
            }
        }
    }
}

// Large angles must be brought back by whole turns without loss. 360000000 degrees are a million
// turns, so the sine has to be a clean 0.
TEST(Solving, WholeTurnsChangeNothing) {
    const Settings settings(10, false, Value::Degrees);
    EXPECT_EQ(answer("sin360000000"), "sin360000000=0");
    // 450 is 90 after one turn, where the tangent has no value, and 360 falls on 0, where the
    // cotangent has none. Both must be errors and not huge numbers.
    EXPECT_EQ(solved("tan450")->error, InvalidInput);
    EXPECT_EQ(solved("cot360")->error, InvalidInput);
}

// Rounding leaves remainders near zero where the exact result is zero, and these must count as
// zero in later steps as well. √2×√2-2 gives about 4.4×10^-16 in doubles. In 1÷(sin30-0.5) such a
// remainder would turn a division by zero into a huge result, and 3÷(√3×√3) could slip past 1,
// where acos is undefined. The last rows guard the other side: small differences that are real
// must survive.
TEST(Solving, TakesTheNoiseOfRootsAndFunctionsForNoNumber) {
    const struct {
        // A null result means that the formula must stay unsolved.
        const char *text, *result;
        int unit = Value::Degrees;
    } cases[] = {{"√2×√2-2", "0"},
                 {"ln6-ln2-ln3", "0"},
                 {"√[sin30-0.5]", "0"},
                 {"√[1-sin^[2]40-cos^[2]40]", "0"},
                 {"(10+√99)^[2]-20(10+√99)+1", "0"},
                 {"1000+√2-1000-√2", "0"},
                 {"asin(10×sin30÷5)", "90"},
                 {"acos(3÷(√3×√3))", "0"},
                 {"(-2)^[√2×√2]", "4"},
                 {"sin(100000π)", "0", Value::Radians},
                 {"sin177+sin(177-180)", "0"},
                 {"cos89-sin1", "0"},
                 {"0.1+0.2-0.3", "0"},
                 {"2.0×10^[-34]+3.7×10^[-34]-5.7×10^[-34]", "0"},
                 {"5.97×10^[24]+7.35×10^[22]-6.0435×10^[24]", "0"},
                 {"1.8×10^[-26]-9.2×10^[-27]", "8.8E-27"},
                 {"1÷(sin30-0.5)", nullptr},
                 {"1÷cot90", nullptr},
                 {"ln(√2×√2-2)", nullptr},
                 {"tan(2asin(√2÷2))", nullptr},
                 {"tan(2asin(√2÷2))", nullptr, Value::Radians},
                 // What is small in earnest stays.
                 {"(1+10^[-15]-1)×10^[15]", "1"},
                 {"π×10^[6]-π×10^[6]+10^[-9]", "0.000000001"},
                 {"(√2-1.4142135623)×1000", "0.0000000730…"},
                 {"sin(10^[17])", "-0.4645301048…", Value::Radians}};
    for (const auto& c : cases) {
        const Settings settings(10, false, c.unit);
        EXPECT_EQ(solved(c.text)->isSolved(), c.result != nullptr) << c.text;
        // An unsolved formula has no result to compare, and a null pointer must not reach the
        // comparison below.
        if (!c.result)
            continue;
        std::string text = answer(c.text);
        // Drops the formula and its equals sign; with no equals sign npos + 1 is 0 and nothing is
        // erased.
        text.erase(0, text.find('=') + 1);
        EXPECT_EQ(text, c.result) << c.text;
    }
}

// An equation comes back true: a question mark is replaced by its solution, and where none can be
// solved for or none suffices, a correction is added. 3+4=8 gets -1 at the end, and √[-1]=5 gets
// +26 under the root, as √25 is 5. In 3×?^[0.5]=-6 no root is negative, so ? becomes 4 and a
// correction of -4 follows: 3×(2-4) = -6.
TEST(Solving, WritesBackATrueEquation) {
    // Where many values would do, one is fixed: 0÷?=0 takes 1, and ?×?=-9 takes -3 and 3, the same
    // size with the sign on the first. A negative solution after an operator gets square brackets,
    // as in 5-[-2]. 10%=5 lacks the number that the percentage is of, so 50* is put in front.
    const char* cases[][2] = {{"2(?+1)-3=11", "2*(6+1)-3=11"},
                              {"5-?=7", "5-[-2]=7"},
                              {"?-1-2=7", "10-1-2=7"},
                              {"?+?=4", "2+2=4"},
                              {"?×?=-9", "-3*3=-9"},
                              {"?÷4=3", "12/4=3"},
                              {"12÷?÷2=3", "12/2/2=3"},
                              {"0÷?=0", "0/1=0"},
                              {"1÷|?|=2", "1/|0.5|=2"},
                              {"3^[?+1]=81", "3^[3+1]=81"},
                              {"3^[?+5]=243", "3^[0+5]=243"},
                              {"2^3^?=512", "2^3^2=512"},
                              {"2^?^2=512", "2^3^2=512"},
                              {"?^3^2=512", "2^3^2=512"},
                              {"(-2)^?=1", "(-2)^0=1"},
                              {"log_[?]8=3", "log_[2]8=3"},
                              {"log_[2]?=3", "log_[2]8=3"},
                              {"√_[?][8]=2", "√_[3][8]=2"},
                              {"√_[3]?=-2", "√_[3]-8=-2"},
                              {"?!=720", "6!=720"},
                              {"√[?!]=√720", "√[6!]=√720"},
                              {"50+?%=55", "50+10%=55"},
                              {"50-?%=45", "50-10%=45"},
                              {"50×?%=5", "50*10%=5"},
                              {"?+10%=55", "50+10%=55"},
                              {"10%=5", "50*10%=5"},
                              {"|-?|=3", "|-3|=3"},
                              {"|+?|=3", "|+3|=3"},
                              {"||-?|+1|=3", "||-2|+1|=3"},
                              {"|√[-?]|=2", "|√[-[-4]]|=2"},
                              {"asin(sin?)=0.5", "asin(sin0.5)=0.5"},
                              {"1=?=1+", "1=1=1+0"},
                              // Corrections and marks.
                              {"3+4=8", "3+4=8-1"},
                              {"2×10^[-19]=3×10^[-19]", "2*10^[-19]=3*10^[-19]-1E-19"},
                              {"3×?^[0.5]=-6", "3*[4^[0.5]-4]=-6"},
                              {"√[-1]=5", "√[-1+26]=5"},
                              {"171!=6", "[171-168]!=6"},
                              {"10^[15]=10^[15]+1", "10^[15]=10^[15]+1-1"},
                              {"e^[?]=1000000", "e^[13.8155105579…]=1000000"}};
    for (const auto& c : cases) {
        EXPECT_EQ(answer(c[0]), c[1]);
        // A wrong equation that could be corrected is no error.
        EXPECT_EQ(solved(c[0])->error, NoError) << c[0];
    }
    // True equations come back untouched, and so do chains with < or ≠, even false ones such as
    // 5≠5, which get no correction.
    for (const char* text : {"0.1+0.2=0.3", "√[2000000]^[2]=2000000", "3=3<4", "3<4=5", "5≠5"})
        EXPECT_EQ(answer(text), text);
}

// A solution far below the shown decimals must still be written, in E notation, while a remainder
// of rounding must be written as 0. The two halves of the test check one side each.
TEST(Solving, WritesATinySolutionButNoNoise) {
    // Four decimals would show 1.6×10^-19 as 0, which would make the written equation false.
    const Settings settings(4, true, Value::Degrees);
    const char* cases[][2] = {{"?×2=3.2×10^[-19]", "1.6E-19*2=3.2*10^[-19]"},
                              {"?×10^[20]=1", "1E-20*10^[20]=1"},
                              {"10^[22]×|?|%=1", "10^[22]*|1E-20|%=1"},
                              {"log?=-50", "log1E-50=-50"},
                              {"log0=-50", "log[0+1E-50]=-50"},
                              {"1÷(0-?)=10^[20]", "1/(0-[-1E-20])=10^[20]"},
                              {"5-?=5+10^[-13]", "5-[-1E-13]=5+10^[-13]"},
                              {"?^[0.1]=0.01", "1E-20^[0.1]=0.01"},
                              {"0.00000000000000000002×?=2", "2E-20*1E+20=2"}};
    for (const auto& c : cases)
        EXPECT_EQ(answer(c[0], WriteModeRounded), c[1]);

    // Constructed while the first settings are still in scope; the checks below are meant to run
    // under these, with ten decimals and no rounding.
    const Settings cut(10, false, Value::Degrees);
    // The exact solution is 0 in each of these, but sin30, √[4.6]×√[4.6] or cot90 may be off in
    // the last bits. The expected text is therefore the input with 0 for the question mark.
    for (const std::string text : {"sin30+?=0.5", "0.5+?=sin30", "4.6+?=√[4.6]×√[4.6]",
                                   "100×(sin30+?)-50=0", "2^[?]=tan45", "cot90=?"})
        EXPECT_EQ(answer(text), nivu::String(text).replace("?", "0").replace("×", "*").string());
}

// Whether a written result is right has to be judged relative to its size, for 10^-25 as for
// 10^23. 10^[-3]×10^[-22] is 10^-25, so a written 10^[-24] needs -9E-25, however small that is.
TEST(Solving, JudgesWrittenResultsOfAnySize) {
    const struct {
        // The correction is expected under the default settings, the rounded one with rounding
        // switched on. 1.3×10^[-13] for 4×10^[-13]÷3 is a fair rounding and gets none there, but
        // 1.6 for 1.666… is not and does.
        const char *written, *correction, *rounded;
    } cases[] = {{"1.6×10^[-19]×2=3.2×10^[-19]", "", ""},
                 {"1.6×10^[-19]×2=0", "+3.2E-19", "+3.2E-19"},
                 {"10^[-3]×10^[-22]=10^[-24]", "-9E-25", "-9E-25"},
                 {"1.2×8.1×10^[-11]=9.76×10^[-11]", "-4E-13", "-4E-13"},
                 {"6×5.0587×10^[22]=3.03521×10^[23]", "+1E+18", "+1E+18"},
                 {"6.8×10^[15]+9.717548×10^[11]=6.8009717548×10^[15]", "", ""},
                 {"1.14×10^[-4]+3.233044×10^[-7]=1.143233043×10^[-4]", "+1E-13", "+1E-13"},
                 {"4×10^[-13]÷3=1.33333×10^[-13]", "+3.3333333333…E-19", ""},
                 {"4×10^[-13]÷3=1.3×10^[-13]", "+3.3333333333…E-15", ""},
                 {"5×10^[-13]÷3=1.6×10^[-13]", "+6.6666666666…E-15", "+6.66667E-15"}};
    for (const auto& c : cases) {
        // Written back, the formula differs from the input in its operator signs, so the expected
        // text is built from the input.
        const std::string text =
            nivu::String(c.written).replace("×", "*").replace("÷", "/").string();
        EXPECT_EQ(answer(c.written), text + c.correction);
        // Stands after the first check on purpose, as that one needs the default settings, and
        // needs them again in the next round after this object has ended.
        const Settings settings(10, true);
        // Whether the sign is = or ≃ is of no interest here, so both are made equal before
        // comparing.
        const std::string rounded =
            nivu::String(answer(c.written, WriteModeRounded)).replace("≃", "=").string();
        EXPECT_EQ(rounded, text + c.rounded);
    }
}

// Checks which error ends up at the root and, for some rows, where its mark is written: at the
// operand to be changed, as in √[-1+InvalidInput], or at both operands for 0^0. The limits of a
// double show in several rows: 10^[308]=-10^[308] would need a correction of 2×10^308, above the
// largest double of about 1.8×10^308.
TEST(Solving, EndsWithAnErrorWhereThereIsNoAnswer) {
    const struct {
        std::string text;
        EComputationError error;
        // Null where the error alone is checked and the written form is left open.
        const char* written = nullptr;
    } cases[] = {{"5÷0", DivisionByZero, "5/[0+DivisionByZeroImpossible]"},
                 {"√[-1]", InvalidInput, "√[-1+InvalidInput]"},
                 {"0^0", InvalidInput, "[0+InvalidInput]^[0+InvalidInput]"},
                 {"171!", InvalidInput, "[171+InvalidInput]!"},
                 {"log_[1]8", InvalidInput, "log_[1+InvalidInput]8"},
                 {"1.2.3+1", InvalidInput, "InvalidInput+1"},
                 {"2+", IncompleteInput, "2+IncompleteInput"},
                 {"2x", InvalidInput, "2x"},
                 {"2_1", InvalidInput},
                 {"10%", IncompleteInput},
                 {"?<4", IncompleteInput},
                 {"?=?", IncompleteInput},
                 {"2^[?=?]=8", IncompleteInput},
                 {"tan(5π/2)", InvalidInput},
                 {"(-8)^[1÷3]", InvalidInput},
                 {"0.5^[2000]", InvalidInput},
                 {"10^[200]×10^[200]=5", Overflow},
                 {"10^[-200]×10^[-200]", Underflow},
                 {"1÷10^[200]÷10^[200]", Overflow},
                 {"10^[308]=-10^[308]", Overflow},
                 {repeated("9", 400), Overflow},
                 {"0." + repeated("0", 400) + "1", Underflow},
                 {"5÷0=1", Overflow},
                 {"0÷?=2", Overflow},
                 {"0×?=2", Overflow},
                 {"1^?=2", Overflow},
                 {"?!=5", Overflow},
                 {"?!=0.0000001", Overflow},
                 {"acos?=4", Overflow},
                 {"|?|=-3", Underflow},
                 {"|?+1|=-3", Underflow},
                 {"2^3^?=-4", InvalidInput},
                 {"(-2)^3^?=4", InvalidInput},
                 {"√_[?][8]=1", InvalidInput},
                 {"10^[200]÷10^[-200]", Overflow},
                 {"3000000000!", InvalidInput},
                 {"sin_[2]1", InvalidInput},
                 {"√?=-3", InvalidInput},
                 {"?^2=-4", InvalidInput},
                 {"sin?=2", InvalidInput},
                 {"x+?=5", IncompleteInput},
                 {"1.2.3=5", InvalidInput},
                 {"log_[?]1=5", InvalidInput},
                 {"√_[?][1]=7", InvalidInput},
                 {"1+ln?=-800", InvalidInput},
                 {"1+(-2)^[?]=5", InvalidInput}};
    for (const auto& c : cases) {
        EXPECT_EQ(solved(c.text)->error, c.error) << c.text;
        // EXPECT_EQ must not get a null pointer as text, so rows without a written form stop at
        // the error.
        if (c.written) {
            EXPECT_EQ(answer(c.text), c.written);
        }
    }
    // 400 digits behind the point are no overflow, unlike the 400 nines above. Reading them as one
    // whole number over 10^400 would exceed a double.
    EXPECT_NEAR(solved("0." + repeated("3", 400))->toDouble(), 1.0 / 3, 1e-16);
}

// ≃ replaces = when the shown digits are not the exact value, so 1÷4 keeps its = with two decimals
// and 2÷3 does not. 2.675 must round up to 2.68, although the nearest double lies slightly below
// it. Trailing zeros stay after rounding, as in 1.00 for 0.999, and 0.001÷3 turns to E notation
// because two decimals would leave 0.00.
TEST(Solving, RoundsResultsAndSaysSo) {
    const struct {
        int decimals;
        const char *text, *written;
    } cases[] = {{0, "5÷2", "5/2≃3"},
                 {2, "2÷3", "2/3≃0.67"},
                 {2, "1÷4", "1/4=0.25"},
                 {2, "2.675+0", "2.675+0≃2.68"},
                 {2, "20000.015+0", "20000.015+0≃20000.02"},
                 {2, "0.999+0", "0.999+0≃1.00"},
                 {2, "3×?=1", "3*0.33≃1"},
                 {2, "2÷3=0.67", "2/3≃0.67"},
                 {2, "2÷3=0.7", "2/3≃0.7-0.03"},
                 {2, "0.001÷3", "0.001/3≃3.33E-04"},
                 {14, "1÷1760", "1/1760≃0.00056818181818"},
                 {10, "32÷322.3", "32/322.3≃0.0992863791"},
                 {2, "?^[0.5]=-1.111", "1.23^[0.5]-2.22≃-1.111"},
                 {10, "20!", "20!≃2.43290E+18"},
                 {10, "√[2000000]^[2]=2000000", "√[2000000]^[2]=2000000"},
                 {10, "2845583.06÷9.969", "2845583.06/9.969≃285443.179857558"},
                 {12, "5-5", "5-5=0"},
                 {15, "1÷8", "1/8=0.125"}};
    for (const auto& c : cases) {
        // One per row, since the number of decimals changes with each.
        const Settings settings(c.decimals, true);
        EXPECT_EQ(answer(c.text, WriteModeRounded), c.written);
    }
}

// A result counts as right if it is a fair rounding for the number of decimals set. With two
// decimals 2÷3 may be 0.67 or, with more digits, 0.667 or the cut 0.6666, but not 0.7 or 0.66. An
// exact half may go either way: 0.125 passes as 0.13 and as 0.12. Extra zeros claim accuracy, so
// 0.130 fails.
TEST(Solving, JudgesRoundedResultsByWhatIsShown) {
    const struct {
        int decimals;
        std::string calculation;
        std::vector<const char*> right, wrong;
    } cases[] = {
        {2, "0.15×0.1", {"0.02", "0.01", "0.015"}, {"0.03", "0.011", "0.016"}},
        {2, "1÷8", {"0.13", "0.12", "0.125", "0.1250"}, {"0.14", "0.126", "0.130", "0.120"}},
        {2, "2÷3", {"0.67", "0.667", "0.6666", "(0.67)"}, {"0.7", "0.66", "0.665", "0.668"}},
        {2, "0-2÷3", {"-0.67", "-0.666"}, {"-0.66", "-0.668", "0.67"}},
        {2, "0.999+0", {"1", "1.00"}, {"0.99", "1.000"}},
        {2, "19.99-15%", {"16.99", "16.992", "16.991"}, {"17", "16.993"}},
        {0, "5÷2", {"3", "2", "2.5"}, {"4", "2.6"}},
        {2,
         "299792458×3600",
         {"1.08×10^[12]", "1.0792×10^[12]", "1080000000000", "1079252848800"},
         {"1.1×10^[12]", "1.07×10^[12]", "1.080×10^[12]", "1079252848801"}},
        {2,
         "0.01÷3000",
         {"3.33×10^[-6]", "3×10^[-6]", "0.00000333"},
         {"3.34×10^[-6]", "3.332×10^[-6]", "10^[-6]", "0"}},
        {2, "0.018÷3", {"0.006", "0.01"}, {"0.007", "0.0061", "0"}},
        {2, "1÷3=0.33", {"0.333"}, {"0.334"}},
        {2, "0.33=1÷3", {"0.333"}, {"0.334"}},
        {2, "22÷7", {"π", "3.1428×1"}, {"π+0.01"}}};
    for (const auto& c : cases) {
        const Settings settings(c.decimals, true);
        // A wrong result shows in the tree: the last side of the equation becomes a plus or minus
        // that the solver put in, which has no strokes. Without the test for strokes the written
        // plus in π+0.01 would pass for a correction.
        const auto isCorrected = [&](const std::string& result) {
            const NodePtr equality = solved(c.calculation + "=" + result);
            const Node& side = equality->lastChild();
            return (side.type == Node::Plus || side.type == Node::Minus) && side.strokes.isEmpty();
        };
        for (const char* result : c.right)
            EXPECT_FALSE(isCorrected(result)) << c.calculation << " is " << result;
        for (const char* result : c.wrong)
            EXPECT_TRUE(isCorrected(result)) << c.calculation << " is " << result;
    }
    // The correction goes to the last side even if the written result stands on the left: 1÷8 is
    // 0.125, and 0.001 more makes it 0.126.
    const Settings settings(2, true);
    EXPECT_EQ(answer("0.126=1÷8", WriteModeRounded), "0.126=1/8+1E-03");
}

// If a node solved its child twice, the work would double with each level, and 60 nested levels
// would mean 2^60 steps, so this test would not end. The brackets and bars of the second text are
// never closed, which the solver has to accept.
TEST(Solving, WorkDoesNotDoubleWithEachLevel) {
    for (const std::string& text : {"?" + repeated("+1-1", 200), repeated("|(-?×", 60) + "2"}) {
        // With no equation the unknown has nothing to be found from; with =5 behind it the same
        // text can be solved.
        EXPECT_EQ(solved(text)->error, IncompleteInput);
        EXPECT_EQ(solved(text + "=5")->error, NoError);
    }
}

// Calls the parser directly instead of going through solved. The tree is solved in place, and ?
// becomes 7÷2-1 = 2.5. Unlike the text from answer, × stays as it is and the round brackets come
// out square.
TEST(Solving, TakesTextThatNobodyWrote) {
    const NodePtr root = Parser::parseExpression("2×(?+1)=7", calculatorOptions);
    root->solveExpression();
    EXPECT_EQ(textOf(*root), "2×[2.5+1]=7");
}

}  // namespace
}  // namespace kx::solver
