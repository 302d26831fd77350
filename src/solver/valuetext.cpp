// Rounding a value, and writing its digits.
#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <numbers>
#include <optional>

#include "solver/noise.h"
#include "solver/parser.h"
#include "solver/value.h"

namespace kx::solver {

namespace {

// The cap that usablePrecision puts on a caller's decimals. The constants below it set narrower
// limits for mantissas, constants and fractions of π.
constexpr int mostDecimals = 30;
constexpr int mostMantissaDecimals = 14;  // a double is good for 15 digits
constexpr int roundedMantissaDecimals = 5;
constexpr int leastConstantDecimals = 10;
constexpr int largestPiFractionPart = 6;
constexpr double scientificFrom = 1e10;
constexpr const char* ellipsis = "…";

// Reads back what toNumber wrote. atof and snprintf follow the same locale, so the round trip
// works whether the separator is a point or a comma, and for that reason the text helpers look for
// both.
double parsed(const std::string& text) {
    return std::atof(text.c_str());
}

double lastPlace(int decimals) {
    return std::pow(10.0, -decimals);
}

std::string fixed(double x, int decimals) {
    return toNumber(x, 'f', static_cast<unsigned int>(decimals));
}

// With two decimals 0.006 needs an exponent, because fixed digits would lose it. Zero passes this
// test too, so writing and rounding deal with zero before they ask.
bool needsExponent(double x, int decimals) {
    return std::abs(x) < lastPlace(decimals) || std::abs(x) >= scientificFrom;
}

/// A number as printf writes it with an exponent, in its two pieces.
struct Scientific {
    explicit Scientific(double x) {
        // Sixteen decimals make 17 significant digits, enough to tell any double from its
        // neighbours. Infinity and NaN are written without an E and get exponent 0.
        const std::string text = toNumber(x, 'E', 16);
        const std::size_t mark = text.find('E');
        mantissa = text.substr(0, mark);
        exponent = mark == std::string::npos ? 0 : std::atoi(text.c_str() + mark + 1);
    }

    void roundTo(int decimals) {
        double rounded = roundToDecimals(parsed(mantissa), decimals);
        // Rounding can carry into a new digit: 9.999999 to five decimals becomes 10, which is
        // stored as 1.00000 with the exponent raised by one.
        if (std::abs(rounded) >= 10) {
            rounded /= 10;
            ++exponent;
        }
        mantissa = fixed(rounded, decimals);
    }

    // Drops digits without rounding, and the separator too if no decimals stay. It needs the long
    // mantissa that the constructor leaves; after roundTo the digits are already gone.
    void cutTo(int decimals) {
        const std::size_t point = mantissa.find_first_of(".,");
        if (point != std::string::npos)
            mantissa.resize(decimals == 0 ? point : point + 1 + decimals);
    }

    std::string text() const { return mantissa + nivu::String::sprintf("E%+03d", exponent); }

    std::string mantissa;
    int exponent;
};

/// Whether digits are all of the value. An inexact one, such as 7.9×10⁻²⁴, may be off by a share.
bool isAllOf(const Value& value, const std::string& digits, double share) {
    // The error is measured as a share of x, so x must not be zero. 0.33 for 1/3 is off by a
    // hundredth and fails; 0.25 for 1/4 passes even the strict limit for exact values.
    const double x = value.toDouble();
    return std::abs((parsed(digits) - x) / x) <= (value.isInexact() ? share : DBL_EPSILON);
}

/// That share is a thousandth of the last place, as far as noise allows.
bool equals(const Scientific& form, const Value& value, int decimals) {
    return isAllOf(value, form.text(),
                   std::clamp(lastPlace(decimals + 3), noiseOfFewSteps, noiseOfMantissas));
}

bool hasSeparator(const std::string& digits) {
    return digits.find_first_of(".,") != std::string::npos;
}

void dropTrailingZeros(std::string& digits) {
    // The zeros of a whole number such as 100 hold its places and must stay. Otherwise 2.50
    // becomes 2.5, and 3.00 loses its separator as well.
    if (!hasSeparator(digits))
        return;
    digits.resize(digits.find_last_not_of('0') + 1);
    if (digits.back() == '.' || digits.back() == ',')
        digits.pop_back();
}

const char* errorText(EComputationError error) {
    switch (error) {
        case Unsolved:
            return "Unsolved";
        case IncompleteInput:
            return "IncompleteInput";
        case DivisionByZero:
            return "DivisionByZeroImpossible";
        case Overflow:
        case Underflow:
            return "FailureToObtainAValidResult";
        case InvalidInput:
            return "InvalidInput";
        default:
            return "";
    }
}

std::optional<std::string> fractionOfPi(double x) {
    // Small numerators come first, so a fraction is found in lowest terms: π/2 is met before 2π/4.
    // Negative multiples find no match.
    for (int times = 1; times <= largestPiFractionPart; ++times) {
        for (int over = 1; over <= largestPiFractionPart; ++over) {
            // From 1 upwards neighbouring doubles lie at least DBL_EPSILON apart, so there the
            // match has to be exact.
            if (std::abs(x - times * std::numbers::pi / over) >= DBL_EPSILON)
                continue;
            const std::string top = times == 1 ? "\\pi" : std::to_string(times) + "\\pi";
            if (over > 1)
                return "\\dfrac{" + top + "}{" + std::to_string(over) + "}";
            return times == 1 ? top : "{" + top + "}";
        }
    }
    return std::nullopt;
}

std::optional<std::string> constantName(double x, int precision, WriteMode mode) {
    static constexpr struct {
        double value;
        const char *symbol, *latex;
    } constants[] = {{std::numbers::pi, "π", "\\pi"},
                     {goldenRatio, "ϕ", "\\varphi"},
                     {std::numbers::e, "e", "e"}};
    // Comparing at least ten decimals keeps a low precision from turning 3.14 into π.
    const int decimals = std::max(precision, leastConstantDecimals);
    for (const auto& constant : constants) {
        const bool isNear = std::abs(x - constant.value) < 1e-9;
        if (isNear && fixed(x, decimals) == fixed(constant.value, decimals))
            return mode == WriteModeLatex ? constant.latex : constant.symbol;
    }
    return std::nullopt;
}

/// As many of the decimals as are not noise.
int significantDecimals(double x, int precision) {
    // True while x is below 10^(14 - precision), when all the requested decimals fit into 15
    // digits. Otherwise the exponent decides: 12345.678 at precision 12 gets 14 - 4 = 10 decimals,
    // which with its five whole digits makes 15.
    if (std::abs(x) * lastPlace(mostMantissaDecimals - precision) < 1)
        return precision;
    return std::min(precision, mostMantissaDecimals - Scientific(x).exponent);
}

std::string fixedForm(const Value& value, int precision, bool decimal, WriteMode mode) {
    const double x = value.toDouble();
    if (mode == WriteModeSymbols || mode == WriteModeLatex)
        if (const auto name = constantName(x, precision, mode))
            return *name;

    const int decimals = significantDecimals(x, precision);
    std::string digits = fixed(x, decimals);
    const double shown = parsed(digits);
    const double thousandth = lastPlace(decimals + 3) / std::abs(x);
    if (isAllOf(value, digits, std::clamp(thousandth, noiseOfInexactValues, noiseOfWriting))) {
        // A rounded value keeps its zeros to show how far it was rounded: 2.499 rounded to two
        // decimals is written 2.50, while a plain 5/2 is written 2.5.
        if (value.rounded)
            return digits;
        dropTrailingZeros(digits);
        return decimal && !hasSeparator(digits) ? digits + ".0" : digits;
    }
    if (mode == WriteModeRounded)
        return digits;
    // printf has rounded, but an ellipsis promises cut digits. For 2/3 at two decimals 0.67 is too
    // large, so one unit of the last place is taken off towards zero, giving 0.66….
    if (std::abs(shown) > std::abs(x))
        digits = fixed(shown - std::copysign(lastPlace(decimals), x), decimals);
    return digits + ellipsis;
}

std::string scientificForm(const Value& value, int precision, WriteMode mode) {
    const double x = value.toDouble();
    const int decimals =
        std::min(precision, value.rounded ? roundedMantissaDecimals : mostMantissaDecimals);
    Scientific form(x);
    form.roundTo(decimals);
    const bool isExact = equals(form, value, decimals);
    if (!isExact && mode != WriteModeRounded) {
        // Starts again from x, since the rounded mantissa cannot be cut back: 2×10¹²/3 at two
        // decimals was rounded to 6.67 and has to read 6.66….
        form = Scientific(x);
        form.cutTo(decimals);
        form.mantissa += ellipsis;
    } else if (isExact && !value.rounded) {
        dropTrailingZeros(form.mantissa);
    }
    return form.text();
}

std::string numberText(const Value& value, int precision, bool decimal, WriteMode mode) {
    const double x = value.toDouble();
    if (mode == WriteModeLatex && Parser::currentUnit == Value::Radians)
        if (const auto fraction = fractionOfPi(x))
            return *fraction;
    // Must come before the choice of form: needsExponent would send zero to the scientific form,
    // and both forms divide by x.
    if (x == 0)
        return decimal ? "0.0" : "0";
    if (needsExponent(x, precision))
        return scientificForm(value, precision, mode);
    return fixedForm(value, precision, decimal, mode);
}

}  // namespace

void Value::round(int decimals) {
    if (!isSolved() || !checkValueError(toDouble()))
        return;
    decimals = usablePrecision(decimals);
    const double x = toDouble();
    // The same test that numberText uses, so a value is rounded in the form in which it will be
    // written.
    if (x != 0 && needsExponent(x, decimals)) {
        const int mantissaDecimals = std::min(decimals, roundedMantissaDecimals);
        Scientific form(x);
        form.roundTo(mantissaDecimals);
        // Compares with the value still held, so it has to run before setValue replaces it. Mere
        // noise does not set the flag.
        rounded |= !equals(form, *this, mantissaDecimals);
        setValue(parsed(form.text()), 1);
        return;
    }
    double nearest = x == 0 ? 0 : roundToDecimals(x, decimals);
    // A change this small counts as noise removed, not as rounding. The limit is relative below 1
    // and absolute above.
    if (std::abs(x - nearest) > negligible * std::min(1.0, std::abs(x))) {
        rounded = true;
        // To the decimals that will be shown, or writing would round a second time.
        nearest = roundToDecimals(x, significantDecimals(x, decimals));
    }
    setValue(nearest, 1);
}

int Value::lastPlaceShown(int decimals) const {
    decimals = usablePrecision(decimals);
    const double x = toDouble();
    // With two decimals, 1.08×10¹² ends at place 12 - 2 = 10, and 3.14 at -2.
    return needsExponent(x, decimals)
               ? Scientific(x).exponent - std::min(decimals, roundedMantissaDecimals)
               : -significantDecimals(x, decimals);
}

void Value::fixCancelledValue(double largestTerm) {
    const double x = toDouble();
    if (!isSolved() || x == 0 || std::abs(x) >= largestTerm)
        return;
    // The size of term whose noise would be as large as x. If the largest term exceeds it, nothing
    // but noise is left and the value becomes zero.
    const double noisyFrom = std::abs(x) / noiseOfInexactValues;
    if (noisyFrom < largestTerm && noisyFrom < largestCleanedValue)
        return setValue(0, 1);
    // The largest term is good for 15 digits. If the value is as close to a number that ends two
    // places before them, that one is meant.
    const int decimals =
        mostMantissaDecimals - 2 - Scientific(largestTerm).exponent + Scientific(x).exponent;
    // For a largest term of 1234.5 and a rest near 0.25, decimals is 14 - 2 - 3 - 1 = 8, so the
    // rest is rounded at 10⁻⁹. A negative count means that the rest lies wholly below that place.
    const double nearest =
        decimals < 0 ? 0 : parsed(toNumber(x, 'E', static_cast<unsigned int>(decimals)));
    if (std::abs(x - nearest) <= noiseOfFewSteps * largestTerm)
        setValue(nearest, 1);
}

void Value::writeTextRepr(nivu::String& out, int precision, bool decimal, WriteMode mode) const {
    // Parts can be stored without a check, so the quotient may be infinite or NaN while no error
    // is set. The copy takes the error, as this method may not change the value.
    Value checked = *this;
    if (isSolved() && !std::isfinite(toDouble()))
        checked.checkValueError(toDouble());
    if (checked.isSolved())
        out += numberText(*this, usablePrecision(precision), decimal, mode);
    else
        out += errorText(checked.error);
}

void Value::writeTextRepr(nivu::String& out, bool decimal, WriteMode mode) const {
    writeTextRepr(out, Parser::precisionValue, decimal, mode);
}

int usablePrecision(int decimals) {
    return std::clamp(decimals, 0, mostDecimals);
}

std::string toNumber(double x, char conversion, unsigned int precision) {
    const char format[] = {'%', '.', '*', conversion, '\0'};
    char text[256];
    // The star takes an int. Without the cap a huge unsigned precision would turn negative, which
    // printf treats as none given. Longer text is cut to fit the buffer.
    std::snprintf(text, sizeof text, format, static_cast<int>(std::min(precision, 255u)), x);
    return text;
}

double roundToDecimals(double x, int decimals) {
    // Written as a negation so that NaN is returned here too.
    if (!(std::abs(x) < 0x1p52))
        return x;  // has no decimals
    decimals = usablePrecision(decimals);
    const double lastBit = std::nextafter(std::abs(x), INFINITY) - std::abs(x);
    const double noise = std::min(std::abs(x) * noiseOfInexactValues, negligible);
    // At least one step of the double, so that 1.005, held slightly too small, reaches 1.01 at two
    // decimals; at most a hundredth of the last place, so that a number clearly below a half is
    // not lifted over it.
    const double nudge = std::min(std::max(noise, lastBit), lastPlace(decimals + 2));
    return parsed(fixed(x > 0 ? x + nudge : x - nudge, decimals));
}

}  // namespace kx::solver
