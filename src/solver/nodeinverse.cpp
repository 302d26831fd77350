/*
 * Solves backwards: from the value required of a node and from its solved operands, it works out
 * what the unsolved operands must be. Each `invert` function expects the requirement in the node's
 * own value, and passes its results down with `require`, which lets an operand with children do
 * the same in turn. Where several operands are unsolved, the split is a convention, such as equal
 * shares or a neutral 0 or 1. A requirement that can't be met travels the same way, as a value
 * that carries an error.
 */
#include "solver/nodeinverse.h"

#include <algorithm>
#include <cmath>

#include "solver/valuefunctions.h"

namespace kx::solver {

namespace {

Value exactly(double number) {
    return Value(number, NoError);
}

Value failure(EComputationError error) {
    return Value(1, error);
}

int unsolvedCount(const Node& node) {
    return node.childCount() -
           static_cast<int>(std::ranges::count_if(node.children, &Node::isSolved));
}

// "First" means the first unsolved operand, not the first child. Anything that depends on the
// number of unsolved operands must be computed before, because this call changes it.
void requireOfUnsolved(Node& node, const Value& ofFirst, const Value& ofOthers) {
    bool isFirst = true;
    for (int i = 0; i < node.childCount(); ++i) {
        if (node.child(i).isSolved())
            continue;
        require(node.child(i), isFirst ? ofFirst : ofOthers);
        isFirst = false;
    }
}

/// Gives the unsolved operands equal sizes that multiply to the product; the first has its sign.
void shareProduct(Node& node, const Value& product) {
    Value size = product;
    size.abs();
    // For -8 and three unknowns the size is 8 and its cube root 2, so they get -2, 2 and 2. A
    // failed product skips the root and hands its error on as it is.
    if (size.isSolved())
        size.root(exactly(unsolvedCount(node)));
    Value first = size;
    if (product.toDouble() < 0)
        first.opposite();
    requireOfUnsolved(node, first, size);
}

void failQuotient(Node& quotient) {
    // Divisors are failed even if they are solved; only a solved first operand is spared.
    for (int i = quotient.child(0).isSolved() ? 1 : 0; i < quotient.childCount(); ++i) {
        quotient.child(i).error = Overflow;
        quotient.child(i).solveExpression();
    }
}

/// The exponent that raises the base to the result.
Value exponentFor(Value result, const Value& base) {
    if (!result.isSolved())
        return result;
    // Comes before the test of the base, so that 1 to the power of ? = 1 gets 0 instead of a
    // failure. For base 2 and result 8 the logarithm below gives 3.
    if (result.toDouble() == 1)
        return exactly(0);
    if (base.toDouble() == 1 && result.toDouble() > 0)
        return failure(Overflow);
    result.log(base);
    return result;
}

/// Whether the subtree can be solved again for the opposite value, with no new risk of failing
/// and without starting a second search of this kind below.
bool takesEitherSign(const Node& node) {
    // These kinds can't give every value of either sign. Once solved they act as constants, and
    // nothing is required of them any more.
    const bool limitsSign = node.isAbsoluteValue() || node.type == Node::Power ||
                            node.type == Node::Root || node.type == Node::NamedFunction ||
                            node.type == Node::Factorial;
    if (node.isRelation() || (limitsSign && !node.isSolved()))
        return false;
    return std::ranges::all_of(node.children,
                               [](const NodePtr& operand) { return takesEitherSign(*operand); });
}

/// The size of the largest inexact value that went into the sum, also through the sums and
/// brackets in it. A term that has come to zero is clean.
double largestInexactTerm(const Node& sum) {
    double largest = 0;
    for (const NodePtr& term : sum.children) {
        if (!term->isSolved() || term->numerator == 0)
            continue;
        const double size = std::abs(term->toDouble());
        const bool isSum =
            term->isFence() || dynamic_cast<const NodeAdditionSubtraction*>(term.get());
        // A bracket that has come to 0.1 from an inexact 1000.1 - 1000 carries noise on the scale
        // of 1000.1, so the terms within count as well as the total.
        const double largestWithin = isSum ? largestInexactTerm(*term) : 0;
        // 10¹⁶ + 2 is more than doubles count to, and exact all the same.
        const bool addsUpExactly = isSum && largestWithin == 0 && size == std::trunc(size);
        largest = std::max(largest, largestWithin);
        if (term->isInexact() && !addsUpExactly)
            largest = std::max(largest, size);
    }
    return largest;
}

/// Takes from the result what is only the noise of the sum's terms, as in sin 30° - 0.5.
void removeNoise(const Node& sum, Value& result) {
    const double size = std::abs(result.toDouble());
    // Noise stands out only where larger terms have cancelled. In 1 + 2 = 3 no term exceeds the
    // result, which is then left alone.
    const bool hasCancelled = std::ranges::any_of(sum.children, [&](const NodePtr& term) {
        return term->isSolved() && std::abs(term->toDouble()) > size;
    });
    if (result.isSolved() && size != 0 && hasCancelled)
        result.fixCancelledValue(largestInexactTerm(sum));
}

/// The tower from that level up, with 1 for every level that is unsolved.
Value towerFrom(const Node& power, int level) {
    Value tower = exactly(1);
    // Runs from the top, as powers are grouped from the right: levels 3 and 2 give 2 first, then
    // 3² = 9. An unsolved level gives 1 whatever stands above it.
    for (int i = power.childCount() - 1; i >= level && tower.isSolved(); --i) {
        Value raised = power.child(i).isSolved() ? Value(power.child(i)) : exactly(1);
        raised.power(tower);
        tower = raised;
    }
    return tower;
}

}  // namespace

// A leaf only takes the value. Solving an operand may put another node in its place, so callers
// must fetch the child again afterwards.
void require(Node& node, const Value& value) {
    node.setValue(value);
    if (node.childCount() > 0)
        node.solveExpression();
}

Value sumOfSolved(const NodeAdditionSubtraction& sum) {
    Value result = exactly(0);
    for (int i = 0; i < sum.childCount() && result.isSolved(); ++i) {
        // Unsolved operands count as nothing: ? - 3 - 2 gives -5, with the sign that the known
        // part has in the sum.
        if (!sum.child(i).isSolved())
            continue;
        if (i == 0 || sum.adds())
            result.add(sum.child(i));
        else
            result.subtract(sum.child(i));
    }
    removeNoise(sum, result);
    return result;
}

SolvedFactors::SolvedFactors(const Node& product) {
    for (int i = 0; i < product.childCount(); ++i) {
        const Node& operand = product.child(i);
        // In 12 : 3 : 2 the 12 goes above and 3 · 2 below. In a multiplication all factors go
        // above.
        Value& side = i == 0 || product.type == Node::Multiplication ? above : below;
        if (operand.isSolved() && side.isSolved())
            side.multiply(operand);
        if (operand.error == DivisionByZero)
            below = failure(DivisionByZero);
    }
}

Value SolvedFactors::quotient() const {
    if (!above.isSolved() || !below.isSolved())
        return failure(std::max(above.error, below.error));
    Value result = above;
    result.divide(below);
    return result;
}

void invertSum(NodeAdditionSubtraction& sum) {
    const Value known = sumOfSolved(sum);
    if (!known.isSolved())
        return requireOfUnsolved(sum, known, known);
    // Copies just the value of the node, which is the required total. For 5 - ? - ? = 1 the rest
    // is 1 - 5 = -4; its sign is turned and it is halved, so each unknown gets 2.
    Value rest = sum;
    rest.subtract(known);
    removeNoise(sum, rest);
    if (sum.isInexact())  // what is required has its noise too
        rest.fixCancelledValue(std::abs(sum.toDouble()));
    const bool firstIsSolved = sum.child(0).isSolved();
    // An unsolved first operand takes the whole rest: ? - 3 = 4 leaves 4 - (-3) = 7. Unsolved
    // operands after it get 0.
    if (!sum.adds() && !firstIsSolved)
        return requireOfUnsolved(sum, rest, exactly(0));

    // A mark reads "- 3", not "+ -3".
    if (sum.type == Node::Plus && sum.strokes.isEmpty() && sum.childCount() == 2 && firstIsSolved &&
        rest.toDouble() < 0)
        sum.type = Node::Minus;
    // Must follow the change of type above: 5 + ? = 2 leaves -3, becomes a subtraction, and so
    // shows 5 - 3.
    if (!sum.adds())
        rest.opposite();
    rest.divide(exactly(unsolvedCount(sum)));
    requireOfUnsolved(sum, rest, rest);
}

void invertProduct(NodeMultiplication& product) {
    const SolvedFactors known(product);
    Value required = product;
    if (product.type == Node::Multiplication) {
        required.divide(known.above);
        return shareProduct(product, known.above.isSolved() ? required : known.above);
    }
    if (!known.below.isSolved())
        return failQuotient(product);
    // The dividend absorbs everything: in ? : 3 : ? = 4 it gets 4 · 3 = 12, and the other unknown
    // gets 1.
    if (!product.child(0).isSolved()) {
        required.multiply(known.below);
        return requireOfUnsolved(product, required, exactly(1));
    }
    // No divisor turns zero into another number, or another number into zero. If both are zero any
    // divisor but zero would do, and the next step settles on 1.
    if ((known.above.numerator == 0) != (required.numerator == 0))
        return failQuotient(product);
    if (required.numerator == 0)
        return shareProduct(product, exactly(1));
    // For 24 : 2 : ? = 3 the known quotient 12 is divided by 3, which leaves 4. Two unknown
    // divisors would get 2 each.
    Value divisor = known.quotient();
    divisor.divide(required);
    shareProduct(product, divisor);
}

void invertPower(NodePower& power) {
    Value required = power;
    int level = 0;
    // Strips the solved levels from the base up: 2^3^? = 512 requires 9 of 3^?, and then 2 of the
    // unknown. At least one operand must be unsolved, or the loop would run past the last one.
    for (; power.child(level).isSolved(); ++level)
        required = exponentFor(required, power.child(level));
    if (required.isSolved() && level + 1 < power.childCount()) {
        // For ?^2 = 9 the levels above the unknown give 2, and the square root gives 3. Unsolved
        // levels above it count as 1 here and are given 1 below.
        const Value exponent = towerFrom(power, level + 1);
        required.root(exponent);
        required.raiseError(exponent.error);
    }
    requireOfUnsolved(power, required, exactly(1));
}

void invertFunction(NodeFunction& function) {
    Node& argument = function.lastChild();
    if (function.childCount() == 1)
        return require(argument, function.solveInverseExpression());
    Node& base = function.child(0);
    if (base.isSolved())
        require(argument, function.solveInverseExpression(base));
    else if (argument.isSolved())
        require(base, function.solveInverseExpressionForBase(argument));
}

void invertFactorial(NodeFactorial& factorial) {
    Value operand = factorial;
    operand.inverseFactorial();
    require(factorial.child(0), operand);
}

void invertPercentage(NodePercentage& percentage) {
    Value required = percentage;
    if (percentage.child(1).isSolved()) {
        required.divide(percentage.factor());
        return require(percentage.child(0), required);
    }
    // With both operands unknown, a base of 100 is assumed. It may itself be an expression that
    // can't reach 100, hence the second test before it is used as a divisor.
    if (!percentage.child(0).isSolved())
        require(percentage.child(0), exactly(100));
    if (!percentage.child(0).isSolved())
        return;
    required.divide(percentage.child(0));
    // 50 + ?% = 60 gives a ratio of 1.2, then 0.2, then 20. For 50 - ?% = 40 it is 0.8, then -0.2,
    // and the factor -100 makes it 20 again.
    if (percentage.operation != Node::Multiplication)
        required.subtract(exactly(1));
    required.multiply(exactly(percentage.operation == Node::Minus ? -100 : 100));
    require(percentage.child(1), required);
}

void invertAbsoluteValue(NodeAbsoluteValue& bars) {
    Value required = bars;
    if (required.toDouble() < 0)
        return bars.child(0).correctValueUnknown(failure(Underflow), true);
    // Must be decided before solving, since afterwards a root or power inside would count as
    // solved and no longer rule out the other sign.
    const bool hasChoice = required.numerator != 0 && takesEitherSign(bars.child(0));
    require(bars.child(0), required);
    // |-?| = 3 is to give 3, not -3.
    if (hasChoice && bars.child(0).isSolved() && bars.child(0).containsNegatedNegativeUnknown()) {
        // Without the reset the unknowns would keep the values of the first try, because
        // requirements go to unsolved operands only.
        bars.child(0).resetSubtreeToUnsolvedState();
        required.opposite();
        require(bars.child(0), required);
    }
}

Value NodeFunction::solveInverseExpression() const {
    const auto after = [this](void (Value::*inverse)(), bool isReached = true) {
        Value argument = *this;
        (argument.*inverse)();
        // The inverse yields a number even where the function never gives the required value. For
        // acos ? = 200° it would be cos 200°, about -0.94, whose arc cosine is 160°.
        return isReached ? argument : failure(Overflow);
    };
    // The degrees serve only for the range checks below; the argument is computed from the value
    // as it stands.
    Value angle = *this;
    angle.radianToDegree();
    const double degrees = angle.toDouble();
    // clang-format off
    switch (functionNamed(name)) {
        case Function::Root: return solveInverseExpression(exactly(2));
        case Function::Log: return solveInverseExpression(exactly(10));
        case Function::Ln: return after(&Value::exp);
        case Function::Cos: return after(&Value::acos);
        case Function::Sin: return after(&Value::asin);
        case Function::Tan: return after(&Value::atan);
        case Function::Cot: return after(&Value::acot);
        case Function::Acos: return after(&Value::cos, degrees >= 0 && degrees <= 180);
        case Function::Asin: return after(&Value::sin, std::abs(degrees) <= 90);
        case Function::Atan: return after(&Value::tan, std::abs(degrees) < 90);
        case Function::Acot: return after(&Value::cot, degrees != 0);
        case Function::Cosh: return after(&Value::acosh);
        case Function::Sinh: return after(&Value::asinh);
        case Function::Tanh: return after(&Value::atanh);
        case Function::Acosh: return after(&Value::cosh, toDouble() >= 0);
        case Function::Asinh: return after(&Value::sinh);
        case Function::Atanh: return after(&Value::tanh);
        case Function::None: break;
    }
    // clang-format on
    return Value();
}

Value NodeFunction::solveInverseExpression(const Value& base) const {
    const double number = base.error == Unsolved ? 0 : base.toDouble();
    if (type == Root) {
        // A negative root needs an odd positive index: a cube root of -2 gives the radicand -8,
        // while an index of 2, or one still unsolved, is refused.
        if (toDouble() < 0 && std::fmod(number, 2) != 1)
            return failure(InvalidInput);
        Value radicand = *this;
        radicand.power(base);
        return radicand;
    }
    if (functionNamed(name) != Function::Log)
        return Value();
    if (number <= 0)
        return failure(Overflow);
    // For a logarithm to base 2 that is to be 3, the argument is 2³ = 8.
    Value argument = base;
    argument.power(*this);
    return argument;
}

Value NodeFunction::solveInverseExpressionForBase(const Value& argument) const {
    Value base = argument;
    // The index of a root of 8 that is to give 2 is the logarithm of 8 to base 2, so 3. Required
    // values up to 1 are refused, 1 being no base for a logarithm. The base of a logarithm of 8
    // that is to be 3 is the cube root of 8, so 2.
    if (type == Root) {
        if (error == Unsolved || toDouble() <= 1)
            return failure(InvalidInput);
        base.log(*this);
    } else if (functionNamed(name) == Function::Log) {
        base.root(*this);
    } else {
        base = *this;
    }
    return base;
}

}  // namespace kx::solver
