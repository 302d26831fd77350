/*
 * Calculates with fractions of two doubles, so that results such as 1/3 stay exact as long as
 * their parts do. Sums, products and quotients cancel common divisors, and where a part would
 * leave the range of doubles, they go on with the plain quotient over 1. Most results pass through
 * `setValue`, which keeps the denominator from being negative and records errors; `reciprocal` and
 * `reduce` write the parts directly, without that check. Angle unit and precision come from the
 * static settings of `Parser`.
 */
#include "solver/value.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <optional>
#include <utility>

#include "solver/noise.h"
#include "solver/parser.h"

namespace kx::solver {

namespace {

// Zero, infinities and NaN are all out of range, as are the two limits themselves, so callers that
// accept zero have to test for it first.
bool isInRange(double x) {
    return std::abs(x) > DBL_MIN && std::abs(x) < DBL_MAX;
}

bool productIsInRange(double a, double b) {
    return a == 0 || b == 0 || isInRange(a * b);
}

/// The greatest common divisor; 1 where doubles can't tell it.
double commonDivisor(double a, double b) {
    // The result is never 0, so callers may divide by it. A zero numerator gives the denominator's
    // size, which turns 0/5 into 0/1.
    if (a == 1 || b == 1 || b == 0)
        return 1;
    if (isExactInteger(a) && isExactInteger(b))
        return static_cast<double>(
            std::gcd(static_cast<std::int64_t>(a), static_cast<std::int64_t>(b)));
    a = std::abs(a);
    b = std::abs(b);
    if (a > largestExactPower || b > largestExactPower || a != std::trunc(a) || b != std::trunc(b))
        return 1;
    // Euclid's algorithm works here beyond 2^53 because `fmod` has no rounding error.
    while (b != 0)
        a = std::exchange(b, std::fmod(a, b));
    return a;
}

/// A whole number below 2^53, or one that a double holds although it is larger, as 10²².
bool isExactlyCounted(double x) {
    if (std::abs(x) < 0x1p53 || std::abs(x) > largestExactPower)
        return isExactInteger(x);
    // Up to 15 digits followed by zeros count as exact. 10²² has its last other digit at index 0,
    // but 9007199254740992 has it at index 15 and is taken for inexact.
    const std::string digits = toNumber(std::abs(x), 'f', 0);
    return digits.find_last_not_of('0') < DBL_DIG;
}

void setCancelled(Value& value, double numerator, double denominator) {
    const double divisor = commonDivisor(numerator, denominator);
    value.setValue(numerator / divisor, denominator / divisor);
}

/// Multiplies by a fraction. What cancels does so first, so that the parts stay exact the longest.
void multiplyParts(Value& value, double top, double bottom) {
    // For 4/9 · 3/8 the divisors are 4 and 3, which leaves 1/3 · 1/2 = 1/6 without ever forming
    // 12/72.
    const double above = commonDivisor(value.numerator, bottom);
    const double below = commonDivisor(top, value.denominator);
    setCancelled(value, value.numerator / above * (top / below),
                 value.denominator / below * (bottom / above));
}

/// For a result whose parts left the range, and which is known not to be zero.
void setQuotient(Value& value, double quotient) {
    value.setValue(quotient, 1);
    // `setValue` takes a zero for a valid result, so the loss has to be recorded here.
    if (quotient == 0)
        value.error = Underflow;
}

/// The 32-bit number that x is close to, judged in single precision.
std::optional<long> nearWholeNumber(double x) {
    // Written as a negation so that NaN is turned away too, before the conversion.
    if (!(x > INT32_MIN - 1.0 && x < INT32_MAX + 1.0))
        return std::nullopt;
    // Above 2^24 only numbers that a float holds pass: 16777218 does, 16777217 does not. The clamp
    // brings 2147483647 back, which a float rounds up to 2147483648.
    const double whole =
        std::clamp<double>(std::round(static_cast<float>(x)), INT32_MIN, INT32_MAX);
    if (std::abs(x - whole) >= wholeNumberTolerance)
        return std::nullopt;
    return static_cast<long>(whole);
}

/// (numerator / denominator)^exponent. Near 1 the quotient has lost digits that a large exponent
/// would bring to light, so the distance from 1 is used there.
double powerOfQuotient(double numerator, double denominator, double exponent) {
    const double size = std::abs(numerator / denominator);
    if (!(size > 0.5 && size < 2))
        return std::pow(numerator / denominator, exponent);
    // For 10000001/10000000 the difference is exactly 1 and the excess 10⁻⁷, with no digits lost
    // to a quotient close to 1.
    const double excess = (std::abs(numerator) - std::abs(denominator)) / std::abs(denominator);
    // With a negative quotient, an exponent that is not whole gives NaN here, which
    // `checkValueError` later reports as invalid input.
    const double sign = numerator / denominator < 0 ? std::pow(-1.0, exponent) : 1;
    return sign * std::exp(exponent * std::log1p(excess));
}

/// A root with a whole index; exact where it is a whole number.
double rootOfPart(double radicand, double index) {
    if (index == 2)
        return std::sqrt(radicand);
    // 1/3 is no exact double, so the cube root of 27 may miss 3 slightly. As 3³ gives back 27, the
    // whole number is returned instead.
    const double root = std::pow(radicand, 1 / index);
    const double whole = std::round(root);
    return std::pow(whole, index) == radicand ? whole : root;
}

}  // namespace

// Any unit other than degrees is stored as radians.
Value::Value(double numerator, double denominator, EComputationError error)
    : Value(numerator, denominator, Parser::currentUnit == Degrees ? Degrees : Radians, error) {}

bool Value::isNegligible() const {
    return std::abs(toDouble()) <= negligible;
}

bool Value::isNegligibleRegardingPrecision() const {
    const int decimals = usablePrecision(Parser::precisionValue);
    // Half a unit of the last decimal: with 2 decimals the limit is 0.005, below which a value is
    // rounded to 0.
    return std::abs(toDouble()) < 5 * std::pow(10.0f, static_cast<float>(-(decimals + 1)));
}

bool Value::isInexact() const {
    return !isExactlyCounted(numerator) || !isExactlyCounted(denominator);
}

// A valid number leaves an earlier error in place, while an invalid one replaces it, whatever its
// rank.
bool Value::checkValueError(double x) {
    if (x == 0 || isInRange(x))
        return true;
    error = std::isnan(x) ? InvalidInput : std::abs(x) > 1 ? Overflow : Underflow;
    return false;
}

void Value::setValue(double newNumerator, double newDenominator) {
    numerator = newNumerator;
    denominator = newDenominator;
    // Zero has a single form, 0/1, whatever denominator was passed.
    if (numerator == 0) {
        denominator = 1;
    } else if (denominator < 0) {
        numerator = -numerator;
        denominator = -denominator;
    }
    const bool numeratorIsValid = checkValueError(numerator);
    const bool denominatorIsValid = checkValueError(denominator);
    // Two valid parts may still have a quotient out of range, as 10²⁰⁰ over 10⁻²⁰⁰. The opposite
    // case comes out as 0, which passes as valid and is caught below.
    checkValueError(toDouble());
    if (numeratorIsValid && denominatorIsValid && numerator != 0 && toDouble() == 0)
        error = Underflow;
}

void Value::setValue(const Value& other) {
    *this = other;
    // An unsolved value must stay unsolved, and the check could replace that mark by another
    // error.
    if (error != Unsolved)
        checkValueError(toDouble());
}

void Value::raiseError(EComputationError code) {
    // The numeric order of the errors is their rank: a greater one is never replaced by a smaller
    // one here.
    error = std::max(error, code);
}

void Value::fixSmallValue() {
    if (isSolved() && isNegligible())
        setValue(0, 1);
}

void Value::fixNearlyWholeValue() {
    if (!isSolved() || !isInexact())
        return;
    const double whole = std::round(toDouble());
    // The limit is relative, about 10⁻¹⁴ for 3. For 0 it is 0, so tiny values are left to
    // `fixSmallValue`.
    if (std::abs(whole) < largestCleanedValue &&
        std::abs(toDouble() - whole) < noiseOfInexactValues * std::abs(whole))
        setValue(whole, 1);
}

void Value::add(const Value& term) {
    rounded |= term.rounded;
    // Over the least common denominator the parts stay exact the longest.
    const double shared = commonDivisor(denominator, term.denominator);
    // For 1/6 + 1/4 the shared divisor is 2 and the factors are 2 and 3, which gives (2 + 3)/12 =
    // 5/12.
    const double ownFactor = term.denominator / shared;
    const double termFactor = denominator / shared;
    const double sum = numerator * ownFactor + term.numerator * termFactor;
    if (productIsInRange(numerator, ownFactor) && productIsInRange(term.numerator, termFactor) &&
        productIsInRange(denominator, ownFactor) && (sum == 0 || isInRange(sum)))
        setCancelled(*this, sum, denominator * ownFactor);
    else
        setValue(toDouble() + term.toDouble(), 1);
}

void Value::subtract(const Value& term) {
    Value negated = term;
    negated.opposite();
    add(negated);
}

void Value::multiply(const Value& factor) {
    rounded |= factor.rounded;
    // A zero takes the exact way, because `setQuotient` would report it as underflow.
    if (numerator == 0 || factor.numerator == 0 ||
        (productIsInRange(numerator, factor.numerator) &&
         productIsInRange(denominator, factor.denominator)))
        multiplyParts(*this, factor.numerator, factor.denominator);
    else
        setQuotient(*this, toDouble() * factor.toDouble());
}

void Value::divide(const Value& divisor) {
    rounded |= divisor.rounded;
    // A zero dividend ends as 0/1, since `setValue` drops the denominator given here; any other
    // dividend is stored over 0.
    if (numerator == 0 || divisor.numerator == 0)
        setValue(numerator, 0);
    else if (productIsInRange(numerator, divisor.denominator) &&
             productIsInRange(denominator, divisor.numerator))
        multiplyParts(*this, divisor.denominator, divisor.numerator);
    else
        setQuotient(*this, toDouble() / divisor.toDouble());
}

void Value::abs() {
    if (toDouble() < 0)
        opposite();
}

// Zero becomes 1/0 without an error. `power` relies on this and tests for the zero denominator
// itself.
void Value::reciprocal() {
    std::swap(numerator, denominator);
    if (denominator < 0) {
        numerator = -numerator;
        denominator = -denominator;
    }
}

// The result can be negative, as -2 for 4 and -2, and is 0 for two zeros; `reduce` handles both.
long Value::GCD(long a, long b) {
    while (b != 0) {
        const long rest = b == -1 ? 0 : a % b;  // the lowest long can't be divided by -1
        a = b;
        b = rest;
    }
    return a;
}

void Value::reduce() {
    const auto top = nearWholeNumber(numerator);
    const auto bottom = nearWholeNumber(denominator);
    if (!top || !bottom)
        return;
    // The divisor takes the sign of the denominator, which thereby becomes positive: 6/-4 is
    // divided by -2 and gives -3/2.
    const double divisor = std::copysign(GCD(*top, *bottom), *bottom);
    if (divisor == 0)
        return;
    numerator = *top / divisor;
    denominator = *bottom / divisor;
}

void Value::power(const Value& exponent) {
    rounded |= exponent.rounded;
    // The calculation goes on and stores 1, but `setValue` doesn't clear the error.
    if (numerator == 0 && exponent.numerator == 0)
        error = InvalidInput;
    double x = exponent.error == Unsolved ? 0 : exponent.toDouble();
    // A negative exponent turns the fraction over: (2/3)⁻² is calculated as (3/2)² = 9/4.
    if (x < 0) {
        x = -x;
        reciprocal();
    }
    const double divisor = commonDivisor(numerator, denominator);
    const double top = std::pow(numerator / divisor, x);
    const double bottom = std::pow(denominator / divisor, x);
    // Numerator and denominator can both overflow although the result is small, as in
    // (1000001/1000000)^1000, which is about 1.001.
    if (numerator == 0 || denominator == 0 || (isInRange(top) && isInRange(bottom)))
        setValue(top, bottom);
    else
        setQuotient(*this, powerOfQuotient(numerator, denominator, x));
}

void Value::root(const Value& index) {
    const double k = index.error == Unsolved ? 0 : index.toDouble();
    // An odd root of a negative number is taken from its opposite and negated at the end, so the
    // cube root of -27 is -3.
    const bool negated = std::fmod(k, 2) == 1 && toDouble() < 0;
    if (negated)
        opposite();
    if (k >= 1 && isExactInteger(k) && numerator > 0 && denominator > 0) {
        rounded |= index.rounded;
        // Cancelling first brings out exact roots: 8/18 becomes 4/9, and its square root 2/3.
        const double divisor = commonDivisor(numerator, denominator);
        setValue(rootOfPart(numerator / divisor, k), rootOfPart(denominator / divisor, k));
    } else {
        Value exponent = index;
        exponent.reciprocal();
        power(exponent);
    }
    if (negated)
        opposite();
}

void Value::factorial() {
    const auto n = nearWholeNumber(toDouble());
    if (toDouble() < 0 || !n) {
        error = InvalidInput;
        return;
    }
    double product = 1;
    // The test for infinity ends the loop soon even for huge numbers, as 171! is already too
    // large; `setValue` then records the overflow.
    for (long factor = 2; factor <= *n && std::isfinite(product); ++factor)
        product *= static_cast<double>(factor);
    setValue(product, 1);
}

void Value::inverseFactorial() {
    double rest = toDouble();
    // 24 is divided by 1, 2, 3 and 4, giving 24, 12, 4 and 1, so the answer is 4. With 25 the
    // second step gives 12.5, which ends the search. 13! no longer fits into 32 bits, so 12 is the
    // largest answer.
    for (int divisor = 1; nearWholeNumber(rest).value_or(0) > 0; ++divisor) {
        rest /= divisor;
        if (std::abs(rest - 1) < noiseOfWriting)
            return setValue(divisor, 1);
    }
    error = Overflow;
}

bool isExactInteger(double x) {
    // The size is tested first, since converting a double that is too large for the integer type
    // is undefined.
    return std::abs(x) < 0x1p53 && static_cast<double>(static_cast<std::int64_t>(x)) == x;
}

}  // namespace kx::solver
