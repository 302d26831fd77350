// Computing a tree, and solving it for its unknowns.
//
// The side of an equation that holds an unknown is gone through up to four times:
//   1. From the leaves up, as far as it can be computed. Impossible operands are marked.
//   2. From the top down: the value of the other side is required of it, and the inverse rules
//      hand that on until the unknowns have values.
//   3. From the leaves up again. A node that does not come to what was required of it is
//      corrected or fails, so no inverse rule has to be trusted.
//   4. With rounded results, once more, after the solutions were rounded. Rounding comes last
//      because a rounded value excuses every difference.
//
// A child may be wrapped in a new node while it is evaluated: it is taken by index every time.
#include <algorithm>
#include <cmath>
#include <optional>

#include "solver/nodeinverse.h"
#include "solver/nodes.h"
#include "solver/noise.h"
#include "solver/parser.h"
#include "solver/valuefunctions.h"
#include "solver/writtenresult.h"

namespace kx::solver {

namespace {

/// Empty when an operand is unsolved or was found impossible.
using Result = std::optional<Value>;

template <class Predicate>
bool holds(const Node& node, Predicate matches) {
    return matches(node) || std::ranges::any_of(node.children, [&](const NodePtr& operand) {
               return holds(*operand, matches);
           });
}

bool operandsAreSolved(const Node& node) {
    return std::ranges::all_of(node.children, &Node::isSolved);
}

void markImpossible(Node& operand, EComputationError error = InvalidInput) {
    operand.correctValueUnknown(Value(1, error), true);
}

/// Computes the operands that were never computed.
void solveNewOperands(Node& node) {
    if (!node.isNodeComplete())
        node.completeTree();
    for (int i = 0; i < node.childCount(); ++i)
        if (node.child(i).error == Unsolved)
            node.child(i).solveExpression();
}

/// Computes a solved node again from its leaves, which stay as they are.
void recompute(Node& node) {
    if (node.isSolved() && node.childCount() > 0)
        node.solveExpression();
}

/// Evaluates the operands, and answers whether the node is to hand a requirement down to them.
/// An operand that fails only when it is computed again gets none: it would be the same again.
bool prepareOperands(Node& node) {
    if (node.isSolved() && node.isNodeComplete() && operandsAreSolved(node)) {
        for (int i = 0; i < node.childCount(); ++i)
            recompute(node.child(i));
        return false;
    }
    solveNewOperands(node);
    return node.isSolved();
}

void passFailureDown(Node& node) {
    node.raiseError(IncompleteInput);
    node.setErrorToChildren();
    node.setErrorFromChildren();
}

void takeResult(Node& node, const Value& result) {
    const Value required = node;
    if (required.error > Unsolved)
        return node.raiseError(result.error);
    node.setValue(result);
    node.fixNearlyWholeValue();
    if (required.isSolved())
        node.correctValue(required);
}

/// What all operations share.
template <class Kind>
void solveOperation(Kind& node, Result (*compute)(Kind&), void (*invert)(Kind&)) {
    const bool hasRequirement = prepareOperands(node);
    if (const Result result = compute(node))
        takeResult(node, *result);
    else if (hasRequirement)
        invert(node);
    else if (!node.isSolved())
        passFailureDown(node);
    node.setErrorFromChildren();
}

Result computeSum(NodeAdditionSubtraction& sum) {
    return operandsAreSolved(sum) ? Result(sumOfSolved(sum)) : std::nullopt;
}

Result computeProduct(NodeMultiplication& product) {
    if (product.type != Node::Multiplication)
        for (int i = 1; i < product.childCount(); ++i)
            if (product.child(i).isSolved() && product.child(i).numerator == 0)
                markImpossible(product.child(i), DivisionByZero);
    return operandsAreSolved(product) ? Result(SolvedFactors(product).quotient()) : std::nullopt;
}

Result computePower(NodePower& power) {
    if (!power.lastChild().isSolved())
        return std::nullopt;
    Value tower = power.lastChild();
    for (int level = power.childCount() - 2; level >= 0; --level) {
        Value raised = power.child(level);
        if (!raised.isSolved())
            return std::nullopt;
        if (raised.numerator == 0 && tower.numerator == 0)
            markImpossible(power.child(level + 1));
        raised.power(tower);
        if (!raised.isSolved()) {
            markImpossible(power.child(level));
            return std::nullopt;
        }
        tower = raised;
    }
    return tower;
}

/// The result of an operation on the node's last child, which is marked if there is none.
Result unlessImpossible(Node& node, const Value& result) {
    if (result.isSolved())
        return result;
    markImpossible(node.lastChild());
    return std::nullopt;
}

Value appliedFunction(const NodeFunction& function) {
    Value result = function.lastChild();
    if (function.childCount() > 1)
        result.function(function.name, function.child(0));
    else
        result.function(function.name);
    return result;
}

Result computeFunction(NodeFunction& function) {
    const bool hasBase = function.childCount() > 1;
    if (hasBase && function.child(0).isSolved() && !function.isBaseValid(function.child(0)))
        markImpossible(function.child(0));
    if (!operandsAreSolved(function))
        return std::nullopt;
    return unlessImpossible(function, appliedFunction(function));
}

Result computeFactorial(NodeFactorial& factorial) {
    if (!operandsAreSolved(factorial))
        return std::nullopt;
    Value result = factorial.child(0);
    result.factorial();
    return unlessImpossible(factorial, result);
}

Result computePercentage(NodePercentage& percentage) {
    if (!operandsAreSolved(percentage))
        return std::nullopt;
    Value result = percentage.factor();
    result.multiply(percentage.child(0));
    return result;
}

/// Content that has no error of its own to give, a message, is incomplete.
void takeContent(NodeFence& fence) {
    if (fence.child(0).error == Unsolved)
        fence.child(0).setValue(Value(0, IncompleteInput));
    fence.setValue(fence.child(0));
}

Value differenceTo(const Value& required, const Node& node) {
    Value difference = required;
    difference.subtract(node);
    if (required.isInexact() || node.isInexact())
        difference.fixCancelledValue(
            std::max(std::abs(required.toDouble()), std::abs(node.toDouble())));
    return difference;
}

/// What the solver, and not the person, has put into the tree.
bool isSolution(const Node& node) {
    return node.type == Node::Unknown ||
           (node.type == Node::Number && static_cast<const NodeNumber&>(node).correction);
}

/// Whether the node has the required value, but for the noise of computing.
bool meets(const Node& node, const Value& required) {
    const Value difference = differenceTo(required, node);
    if (difference.numerator == 0)
        return true;
    const double share = std::abs(difference.toDouble()) /
                         std::max(std::abs(node.toDouble()), std::abs(required.toDouble()));
    if (share > noiseOfSolving && !difference.isNegligible())
        return false;
    if (holds(node, isSolution))
        return true;
    // Two small numbers, such as 2×10⁻¹³ and 3×10⁻¹³, are not the same for being small.
    if (difference.isNegligible())
        return share <= noiseOfWriting;
    return share <= noiseOfComputing &&
           !(isExactInteger(node.toDouble()) && isExactInteger(required.toDouble()));
}

/// Puts "node ± term" in the place of the node.
void extend(Node& node, Node::Type sign, NodePtr term, bool inFence) {
    Node* top = &Node::takeFatherOf(node, std::make_unique<NodeAdditionSubtraction>(sign));
    top->appendChild(std::move(term));
    if (inFence)
        top = &Node::takeFatherOf(*top, std::make_unique<NodeFence>());
    top->solveExpression();
}

/// Shows by how much the node misses the required value, and answers whether it does.
bool addDifference(Node& node, const Value& required) {
    Value difference = differenceTo(required, node);
    if (!difference.isSolved()) {
        node.error = difference.error;  // too far off to say by how much
        return false;
    }
    if (difference.numerator == 0)
        return false;
    const Node::Type sign = difference.toDouble() < 0 ? Node::Minus : Node::Plus;
    difference.abs();
    auto term = std::make_unique<NodeNumber>(difference);
    term->correction = true;
    const bool standsAlone =
        node.father->isRelation() || node.father->isFence() || node.father->isAbsoluteValue();
    extend(node, sign, std::move(term), !standsAlone);
    return true;
}

/// What no value of an unknown can make right, and no requirement may overwrite.
bool isBeyondSolving(const Node& node) {
    return node.type == Node::Message || node.type == Node::Group || node.isScript() ||
           ((node.type == Node::Number || node.isRelation()) && !node.isSolved());
}

/// Rounds what the solver has put into the subtree, and answers whether there was any.
bool roundSolutions(Node& node) {
    if (isSolution(node)) {
        node.round(Parser::precisionValue);
        return true;
    }
    bool found = false;
    for (const NodePtr& operand : node.children)
        found |= roundSolutions(*operand);
    return found;
}

/// Whether a side may stay beside one that is taken as exact.
bool isRightBeside(const Node& exact, const Node& side) {
    if (Parser::isRounded && isWrittenResult(side))
        return isRoundingOf(exact, side);
    if (Parser::isRounded && isWrittenResult(exact))
        return isRoundingOf(side, exact);
    return meets(side, exact) || (Parser::isRounded && looksTheSame(side, exact));
}

/// The side that the others are judged by: the reference or, if that is only its rounded result,
/// the first calculation. So 0.334 is wrong in 0.33=1÷3=0.334.
const Node& exactSide(const NodeEquality& equality, const Node& reference) {
    if (!Parser::isRounded || !isWrittenResult(reference))
        return reference;
    const auto calculation = std::ranges::find_if(equality.children, [](const NodePtr& side) {
        return side->isSolved() && !isWrittenResult(*side);
    });
    return calculation != equality.children.end() && isRoundingOf(**calculation, reference)
               ? **calculation
               : reference;
}

/// Makes one side of an equality come to the value of another, or fail.
void equate(NodeEquality& equality, int side, const Value& reference, const Node& exact) {
    if (equality.child(side).isSolved()) {
        if (!isRightBeside(exact, equality.child(side)))
            addDifference(equality.child(side), reference);
    } else if (!holds(equality.child(side), isBeyondSolving)) {
        require(equality.child(side), reference);
        recompute(equality.child(side));
    }
    if (Parser::isRounded && roundSolutions(equality.child(side)))
        recompute(equality.child(side));
    const Node& outcome = equality.child(side);
    equality.approximate |= outcome.isSolved() && (outcome.rounded || !meets(outcome, reference));
}

}  // namespace

bool Node::usesAngleUnit() const {
    return std::ranges::any_of(children, &Node::usesAngleUnit);
}

bool Node::correctValue(const Value& required) {
    setErrorFromChildren();
    if (!isSolved() || !required.isSolved() || rounded || !father || meets(*this, required))
        return false;
    if (Parser::isRounded && differenceTo(required, *this).isNegligibleRegardingPrecision())
        return false;
    return addDifference(*this, required);
}

void Node::correctValueUnknown(const Value& value, bool inFence) {
    if ((!isSolved() && !value.isSolved()) || !father) {
        setValue(value);
        return solveExpression();
    }
    auto mark = std::make_unique<NodeUnknown>();
    mark->setValue(value);
    extend(*this, Plus, std::move(mark), inFence);
}

bool Node::containsNegatedNegativeUnknown() const {
    return std::ranges::any_of(children, &Node::containsNegatedNegativeUnknown);
}

void NodeUnknown::solveExpression() {
    if (Parser::isRounded)
        round(Parser::precisionValue);
    if (error == Unsolved)
        error = IncompleteInput;
}

void NodeUnknown::correctValueUnknown(const Value& value, bool) {
    setValue(value);
}

void NodeNumber::solveExpression() {
    if (error == Unsolved)
        error = NoError;
}

void NodeMultiplication::solveExpression() {
    solveOperation(*this, computeProduct, invertProduct);
}

void NodeAdditionSubtraction::solveExpression() {
    solveOperation(*this, computeSum, invertSum);
}

bool NodeAdditionSubtraction::containsNegatedNegativeUnknown() const {
    if (!isUnarySign())
        return Node::containsNegatedNegativeUnknown();
    // A plus negates nothing: |+?| = 3 keeps its 3.
    return type == UnaryMinus && childCount() > 1 && child(1).type == Unknown && toDouble() >= 0;
}

void NodePower::solveExpression() {
    solveOperation(*this, computePower, invertPower);
}

bool NodeFunction::usesAngleUnit() const {
    const Function named = functionNamed(name);
    return (named >= Function::Cos && named <= Function::Acot) || Node::usesAngleUnit();
}

void NodeFunction::solveExpression() {
    solveOperation(*this, computeFunction, invertFunction);
}

bool NodeFunction::isBaseValid(const Value& base) const {
    if (type == Root)
        return base.error != Unsolved && base.toDouble() != 0;
    if (functionNamed(name) == Function::Log)
        return base.error != Unsolved && base.toDouble() > 0 && base.toDouble() != 1;
    return true;
}

void NodeFactorial::solveExpression() {
    solveOperation(*this, computeFactorial, invertFactorial);
}

void NodePercentage::solveExpression() {
    solveOperation(*this, computePercentage, invertPercentage);
}

Value NodePercentage::factor() const {
    Value percent(operation == Plus || operation == Minus ? 100 : 0, NoError);
    if (operation == Minus)
        percent.subtract(child(1));
    else
        percent.add(child(1));
    percent.divide(Value(100, NoError));
    return percent;
}

void NodeEquality::solveExpression() {
    if (isSolved())
        return;
    solveNewOperands(*this);
    const auto solved = std::ranges::find_if(children, &Node::isSolved);
    if (error != Unsolved || solved == children.end())
        return passFailureDown(*this);

    const Value reference = **solved;
    const int referenceSide = (*solved)->place();
    const Node& exact = exactSide(*this, **solved);
    for (int side = 0; side < childCount(); ++side)
        if (type == Equality && side != referenceSide)
            equate(*this, side, reference, exact);
    setValue(reference);
    if (!operandsAreSolved(*this))
        passFailureDown(*this);
}

void NodeConditionalEquality::solveExpression() {
    solveNewOperands(*this);
    if (child(0).isSolved() && !child(0).isRelation() && child(0).type != Number)
        takeFatherOf(child(0), std::make_unique<NodeEquality>("=")).solveExpression();
    setValue(child(0));
}

void NodeFence::solveExpression() {
    if (prepareOperands(*this) || error > Unsolved)
        require(child(0), *this);
    takeContent(*this);
}

void NodeFence::correctValueUnknown(const Value& value, bool) {
    if (!isNodeComplete())
        completeTree();
    child(0).correctValueUnknown(value, false);
    setValue(child(0));
}

void NodeAbsoluteValue::solveExpression() {
    const bool hasRequirement = prepareOperands(*this);
    if (error > Unsolved)
        return passFailureDown(*this);
    if (hasRequirement && !child(0).isSolved())
        invertAbsoluteValue(*this);
    takeContent(*this);
    abs();
}

void NodeScript::solveExpression() {
    solveNewOperands(*this);
    error = InvalidInput;
    Node& base = child(0);
    if (base.error == Unsolved || base.error == IncompleteInput) {
        base.error = InvalidInput;
        base.solveExpression();
    }
}

void NodeGroup::solveExpression() {
    solveNewOperands(*this);
    error = InvalidInput;
}

}  // namespace kx::solver
