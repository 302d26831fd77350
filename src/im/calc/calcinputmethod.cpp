/*
 * Front of the calculator: the constructor gives the method its CalcPrivate, and solve passes the
 * field straight to CalcSolver without using that state.
 */
#include "im/calc/calcinputmethod.h"

#include "im/calc/calcprivate.h"
#include "im/calc/calcsolver.h"

namespace kx {

CalcInputMethod::CalcInputMethod(const nivu::String& name) {
    d = std::make_shared<CalcPrivate>(name, this);
}

CalcInputMethod::~CalcInputMethod() {
    releaseDriver();
}

InkField CalcInputMethod::solve(const InkField& field, RoundingMode rounding, bool* usesAngleUnit,
                                int precision, const nivu::Char& decimalSeparator,
                                AngleUnit angleUnit) const {
    // The solver takes the rounding last, unlike this method, so the arguments change places.
    return CalcSolver::solve(field, usesAngleUnit, precision, decimalSeparator, angleUnit,
                             rounding);
}

}  // namespace kx
