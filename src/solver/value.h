// The solver's numbers: their arithmetic, their errors and their text.
#pragma once

#include <string>

#include "core/string.h"

namespace kx::solver {

/// Why a value is no number. Where the codes of several values meet, the highest wins.
enum EComputationError : int {
    NoError = 0,
    Unsolved = 1,
    IncompleteInput = 2,
    DivisionByZero = 3,
    Overflow = 4,   ///< also: no operand gives the result that is asked for
    Underflow = 5,  ///< also: an absolute value is asked to be negative
    InvalidInput = 6
};

/// How numbers and calculations are written.
enum WriteMode : int {
    WriteModeText = 0,     ///< an inexact decimal is cut and ends in an ellipsis
    WriteModeRounded = 1,  ///< an inexact decimal is rounded
    WriteModeSymbols = 2,  ///< π, φ and e by name; no brackets
    WriteModeMarked = 3,   ///< "@1{…}" around what nobody wrote, "@2{…}" around unknowns
    WriteModeLatex = 4
};

/// The solver's number: a fraction of two doubles, so that decimals add up exactly.
///
/// All operations work in place and none throws: one that has no valid result stores an error
/// code, which no later operation clears. An operand passes on its `rounded` flag, not its error.
class Value {
public:
    enum AngleUnit : int { Degrees = 0, Radians = 1 };

    /// 1/1, unsolved. Constructors check nothing; the unit is that of the current calculation.
    Value() : Value(1, 1, Unsolved) {}
    Value(double value, EComputationError error) : Value(value, 1, error) {}
    Value(double numerator, double denominator, EComputationError error);
    Value(double numerator, double denominator, AngleUnit unit, EComputationError error)
        : numerator(numerator), denominator(denominator), error(error), angleUnit(unit) {}

    double toDouble() const { return numerator / denominator; }
    bool isSolved() const { return error == NoError; }
    bool isNegligible() const;
    /// Less than half a unit of the calculation's last decimal.
    bool isNegligibleRegardingPrecision() const;
    /// No fraction of whole numbers that doubles count exactly: it comes from a root, a function, a
    /// constant or a large power, and its last bits are noise.
    bool isInexact() const;

    /// Whether x is a number within range; if not, the error says why.
    bool checkValueError(double x);
    void setValue(double newNumerator, double newDenominator);
    /// Takes all of the other value, its error too.
    void setValue(const Value& other);
    /// Takes the code if it is higher than the one held.
    void raiseError(EComputationError code);
    /// Makes a zero of the noise that is left of one.
    void fixSmallValue();
    /// Makes a whole number of an inexact value that only noise keeps from it, as √2×√2 from 2.
    void fixNearlyWholeValue();
    /// Takes off the noise that inexact terms of up to the given size left where they cancelled.
    void fixCancelledValue(double largestTerm);

    void add(const Value& term);
    void subtract(const Value& term);
    void multiply(const Value& factor);
    /// Zero divided by zero is zero; anything else divided by zero overflows.
    void divide(const Value& divisor);
    void opposite() { numerator = -numerator; }
    void abs();
    void reciprocal();
    /// May be negative.
    static long GCD(long a, long b);
    /// Cancels parts that are nearly whole numbers of 32 bits.
    void reduce();

    void power(const Value& exponent);
    void root(const Value& index);
    void factorial();
    /// The n of which this is the factorial, up to 12.
    void inverseFactorial();

    void exp();
    void ln();
    void log();
    void log(const Value& base);
    void cosh();
    void sinh();
    void tanh();
    void acosh();
    void asinh();
    void atanh();

    void degreeToRadian();
    void radianToDegree();
    /// These four read the angle in the value's own unit.
    void cos();
    void sin();
    void tan();
    void cot();
    /// These four answer in the unit of the current calculation.
    void acos();
    void asin();
    void atan();
    void acot();

    /// Applies the function of that name, in lower case, or the square root for its sign.
    void function(const nivu::String& name);
    /// A root with its index, or "log" with its base.
    void function(const nivu::String& name, const Value& indexOrBase);

    /// A value that is written with an exponent keeps at most six digits.
    void round(int decimals);
    /// The power of ten of the last digit that the value has once it is rounded: -2 for hundredths.
    int lastPlaceShown(int decimals) const;
    /// Appends the digits, at most 15, or the name of the error. With `decimal` a whole number
    /// ends in ".0".
    void writeTextRepr(nivu::String& out, int precision, bool decimal, WriteMode mode) const;
    void writeTextRepr(nivu::String& out, bool decimal, WriteMode mode) const;

    double numerator;
    double denominator;
    EComputationError error;
    AngleUnit angleUnit;
    bool rounded = false;  ///< rounding has changed this value or one that it was made from
};

inline constexpr double goldenRatio = 1.618033988749895;

/// A whole number below 2^53, with which doubles count exactly.
bool isExactInteger(double x);
/// A number of decimals, taken into 0 .. 30.
int usablePrecision(int decimals);
/// x under printf's conversion; at most 255 characters.
std::string toNumber(double x, char conversion, unsigned int precision);
/// Halves go away from zero, also those that a double holds a little short.
double roundToDecimals(double x, int decimals);

}  // namespace kx::solver
