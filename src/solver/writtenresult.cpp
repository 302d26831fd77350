#include "solver/writtenresult.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>

#include "solver/noise.h"
#include "solver/parser.h"

namespace kx::solver {

namespace {

// A place is that of a digit, as a power of ten: -2 for hundredths.

double unitOf(int place) {
    return std::pow(10.0, place);
}

/// The place of the 1 in 10¹².
std::optional<int> placeOfPower(const Node& node) {
    if (node.type != Node::Power || node.childCount() != 2 || node.child(0).toDouble() != 10)
        return std::nullopt;
    const double exponent = node.child(1).toDouble();
    return isExactInteger(exponent) ? std::optional(static_cast<int>(exponent)) : std::nullopt;
}

/// The place of the last written digit: 0.130 ends at the third decimal, 1.08×10¹² at 10¹⁰.
std::optional<int> lastPlaceOf(const Node& node) {
    if (node.isFence() || node.isUnarySign())
        return lastPlaceOf(node.lastChild());
    if (node.type == Node::Number)  // π has no last digit
        return node.numerator == std::trunc(node.numerator)
                   ? std::optional(-static_cast<int>(std::lround(std::log10(node.denominator))))
                   : std::nullopt;
    if (node.type != Node::Multiplication || node.childCount() != 2)
        return placeOfPower(node);
    const auto ofDigits = lastPlaceOf(node.child(0));
    const auto ofPower = placeOfPower(node.child(1));
    return ofDigits && ofPower ? std::optional(*ofDigits + *ofPower) : std::nullopt;
}

/// The number that a reader sees.
double shownFor(Value exact) {
    exact.round(Parser::precisionValue);
    nivu::String digits;
    exact.writeTextRepr(digits, false, WriteModeRounded);
    return std::atof(digits.c_str());
}

/// Whether doubles hold both parts to the last digit.
bool isCounted(const Value& value) {
    return isExactInteger(value.numerator) && isExactInteger(value.denominator);
}

/// How much larger than the written size the exact one is, in units of a place.
struct Excess {
    Excess(const Value& exact, const Value& written, int place) {
        Value difference = exact;
        difference.subtract(written);
        const double unit = exact.toDouble() < 0 ? -unitOf(place) : unitOf(place);
        units = difference.toDouble() / unit;
        noise = noiseOfFewSteps;
        if (!isCounted(exact) || !isCounted(written) || !isCounted(difference))
            noise += noiseOfFewSteps * exact.toDouble() / unit;
    }

    bool isNoise() const { return std::abs(units) <= noise; }
    bool isHalf() const { return std::abs(std::abs(units) - 0.5) <= noise; }
    bool isOfRounding() const { return units >= -0.5 - noise && units < 0.5 - noise; }
    bool isOfCutting() const { return units >= 0 && units < 1 - noise; }

    double units;
    double noise;  ///< so many of the units may be made up
};

}  // namespace

bool isWrittenResult(const Node& node) {
    return lastPlaceOf(node).has_value();
}

bool isRoundingOf(const Value& exact, const Node& written) {
    const double number = written.toDouble();
    if (number == 0 || exact.numerator == 0)
        return number == exact.toDouble();

    const int decimals = usablePrecision(Parser::precisionValue);
    const int place = lastPlaceOf(written).value_or(0);
    const int shownPlace = exact.lastPlaceShown(decimals);
    if (place < shownPlace) {
        const Excess excess(exact, written, place);
        if (excess.isNoise() || excess.isOfRounding() || excess.isOfCutting())
            return true;
        if (place != 0)  // the zeros of 1080000000000 may only hold its places
            return false;
    }
    if (std::abs(shownFor(exact) - number) < unitOf(std::min(place, shownPlace)) / 2)
        return true;
    // Some round 188.605 up, some to the even digit, and some cut it.
    if (place >= shownPlace && Excess(exact, written, shownPlace).isHalf())
        return true;

    // A value without any of the decimals that are shown may be written with fewer digits: 0.01 for
    // 0.006, and 8×10⁻²⁵ for 8.2×10⁻²⁵, but not 10⁻²⁴.
    if (std::abs(exact.toDouble()) >= unitOf(-decimals))
        return false;
    const int firstPlace = exact.lastPlaceShown(0);
    return Excess(exact, written, place >= -decimals ? place : std::min(place, firstPlace))
        .isOfRounding();
}

bool looksTheSame(const Value& a, const Value& b) {
    const Value& larger = std::abs(a.toDouble()) > std::abs(b.toDouble()) ? a : b;
    const double unit = unitOf(larger.lastPlaceShown(Parser::precisionValue));
    return std::abs(a.toDouble() - b.toDouble()) < (0.5 - noiseOfWriting) * unit;
}

}  // namespace kx::solver
