// Logarithms, trigonometric and hyperbolic functions of a value, and their names.
#include "solver/valuefunctions.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <numbers>

#include "solver/noise.h"
#include "solver/parser.h"
#include "solver/value.h"

namespace kx::solver {

namespace {

using std::numbers::pi;
using enum Function;

constexpr FunctionName names[] = {
    {"ln", Ln},         {"log", Log},      {"cos", Cos},       {"sin", Sin},
    {"tan", Tan},       {"cot", Cot},      {"acos", Acos},     {"asin", Asin},
    {"atan", Atan},     {"acot", Acot},    {"arccot", Acot},   {"arccos", Acos},
    {"arcsin", Asin},   {"arctan", Atan},  {"cosh", Cosh},     {"sinh", Sinh},
    {"tanh", Tanh},     {"ch", Cosh},      {"sh", Sinh},       {"th", Tanh},
    {"acosh", Acosh},   {"asinh", Asinh},  {"atanh", Atanh},   {"arcosh", Acosh},
    {"arsinh", Asinh},  {"artanh", Atanh}, {"argcosh", Acosh}, {"argsinh", Asinh},
    {"argtanh", Atanh}, {"argch", Acosh},  {"argsh", Asinh},   {"argth", Atanh}};

bool isNearOne(const Value& value) {
    return value.toDouble() > 0.5 && value.toDouble() < 2;
}

/// Near 1 the parts know the distance from 1 better than their quotient does.
double naturalLogarithm(const Value& value) {
    if (isNearOne(value))
        return std::log1p((value.numerator - value.denominator) / value.denominator);
    return std::log(value.toDouble());
}

/// An angle as quarter turns and a rest in radians.
struct Turn {
    /// Quarter turns leave an angle in degrees first, while that is still exact: cos 89° is as
    /// good as sin 1°. An angle in radians is all rest.
    explicit Turn(const Value& angle) : rest(angle.toDouble()) {
        if (angle.angleUnit != Value::Degrees)
            return;
        rest = std::remquo(angle.numerator, 90 * angle.denominator, &quarters);
        rest = rest / angle.denominator / 180 * pi;
    }

    double sine() const {
        const double size = quarters % 2 == 0 ? std::sin(rest) : std::cos(rest);
        return (quarters & 2) == 0 ? size : -size;
    }
    double cosine() const {
        Turn ahead = *this;
        ++ahead.quarters;
        return ahead.sine();
    }
    double tangent() const { return quarters % 2 == 0 ? std::tan(rest) : -1 / std::tan(rest); }

    double rest;
    int quarters = 0;  ///< but for whole turns
};

/// An angle in degrees without its whole turns.
double inRadians(const Value& angle) {
    if (angle.angleUnit != Value::Degrees)
        return angle.toDouble();
    return std::fmod(angle.numerator, 360 * angle.denominator) / angle.denominator / 180 * pi;
}

/// Whether a sine, cosine or tangent is no more than the uncertainty of its angle.
bool vanishesAt(const Value& angle, double result) {
    const double size = std::abs(inRadians(angle));
    if (angle.isInexact() && size < largestCleanedValue &&
        std::abs(result) < noiseOfInexactValues * size)
        return true;
    return std::abs(result) < DBL_EPSILON * std::max(1.0, size);
}

/// Stores a function of the angle, or zero for the noise that is left of one. The sine or tangent
/// of a small angle is small in earnest.
void setFunctionOfAngle(Value& angle, double result) {
    const bool isSmall = std::abs(angle.toDouble()) < 1;
    const bool isNoise =
        !isSmall && std::abs(inRadians(angle)) < largestCleanedValue && vanishesAt(angle, result);
    angle.setValue(isNoise ? 0 : result, 1);
    if (!isSmall)
        angle.fixSmallValue();
}

void setAngle(Value& value, double radians) {
    value.setValue(radians, 1);
    value.angleUnit = Value::Radians;
    if (Parser::currentUnit == Value::Degrees)
        value.radianToDegree();
}

}  // namespace

std::span<const FunctionName> functionNames() {
    return names;
}

Function functionNamed(const nivu::String& name) {
    if (name.isUnicodeChar(nivu::Char::squareRoot_unicode))
        return Root;
    for (const FunctionName& entry : names)
        if (entry.name == name.string())
            return entry.function;
    return None;
}

void Value::exp() {
    setValue(std::exp(toDouble()), 1);
}

void Value::ln() {
    if (toDouble() > 0)
        setValue(naturalLogarithm(*this), 1);
    else
        error = InvalidInput;
}

void Value::log() {
    if (isNearOne(*this))
        setValue(naturalLogarithm(*this) / std::numbers::ln10, 1);
    else if (toDouble() > 0)
        setValue(std::log10(toDouble()), 1);
    else
        error = InvalidInput;
}

void Value::log(const Value& base) {
    rounded |= base.rounded;
    if (!(toDouble() > 0) || !(base.toDouble() > 0) || base.toDouble() == 1) {
        error = InvalidInput;
        return;
    }
    const double exponent = naturalLogarithm(*this) / naturalLogarithm(base);
    // A quotient of logarithms can miss a whole exponent by its last digit.
    const double whole = std::round(exponent);
    Value check = base;
    check.power(Value(whole, NoError));
    setValue(check.isSolved() && check.toDouble() == toDouble() ? whole : exponent, 1);
}

void Value::cosh() {
    setValue(std::cosh(toDouble()), 1);
}

void Value::sinh() {
    setValue(std::sinh(toDouble()), 1);
}

void Value::tanh() {
    setValue(std::tanh(toDouble()), 1);
}

void Value::acosh() {
    setValue(std::acosh(toDouble()), 1);
}

void Value::asinh() {
    setValue(std::asinh(toDouble()), 1);
}

void Value::atanh() {
    setValue(std::atanh(toDouble()), 1);
}

void Value::degreeToRadian() {
    if (angleUnit != Degrees)
        return;
    numerator = numerator / 180 * pi;
    angleUnit = Radians;
}

void Value::radianToDegree() {
    if (angleUnit != Radians)
        return;
    numerator = numerator / pi * 180;
    angleUnit = Degrees;
}

void Value::cos() {
    setFunctionOfAngle(*this, Turn(*this).cosine());
}

void Value::sin() {
    setFunctionOfAngle(*this, Turn(*this).sine());
}

void Value::tan() {
    const Turn turn(*this);
    if (vanishesAt(*this, turn.cosine()))
        error = InvalidInput;
    else
        setFunctionOfAngle(*this, turn.tangent());
}

void Value::cot() {
    const double tangent = Turn(*this).tangent();
    if (vanishesAt(*this, tangent))
        error = InvalidInput;
    else
        setValue(vanishesAt(*this, 1 / tangent) ? 0 : 1 / tangent, 1);
}

void Value::acos() {
    setAngle(*this, std::acos(toDouble()));
}

void Value::asin() {
    setAngle(*this, std::asin(toDouble()));
}

void Value::atan() {
    setAngle(*this, std::atan(toDouble()));
}

void Value::acot() {
    setAngle(*this, numerator == 0 ? pi / 2 : std::atan(denominator / numerator));
}

void Value::function(const nivu::String& name) {
    // clang-format off
    switch (functionNamed(name)) {
        case Root: return root(Value(2, NoError));
        case Ln: return ln();
        case Log: return log();
        case Cos: return cos();
        case Sin: return sin();
        case Tan: return tan();
        case Cot: return cot();
        case Acos: return acos();
        case Asin: return asin();
        case Atan: return atan();
        case Acot: return acot();
        case Cosh: return cosh();
        case Sinh: return sinh();
        case Tanh: return tanh();
        case Acosh: return acosh();
        case Asinh: return asinh();
        case Atanh: return atanh();
        case None: error = InvalidInput;
    }
    // clang-format on
}

void Value::function(const nivu::String& name, const Value& indexOrBase) {
    const Function named = functionNamed(name);
    if (named == Root)
        root(indexOrBase);
    else if (named == Log)
        log(indexOrBase);
    else
        error = InvalidInput;
}

}  // namespace kx::solver
