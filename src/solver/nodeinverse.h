// The inverse rules. Each is given a node that holds the value required of it and has unsolved
// operands, and requires of these the values that lead there. None checks its outcome: the node
// is computed again afterwards.
#pragma once

#include "solver/nodes.h"

namespace kx::solver {

/// Stores the value, or its error, into the node, and lets the node hand it down.
void require(Node& node, const Value& value);

/// The sum of the solved terms, each with its sign; zero where they cancel but for their noise.
Value sumOfSolved(const NodeAdditionSubtraction& sum);

/// The solved operands of a product or quotient, multiplied up on either side of the bar.
struct SolvedFactors {
    explicit SolvedFactors(const Node& product);
    /// With the error of either side.
    Value quotient() const;

    Value above{1, NoError};
    Value below{1, NoError};
};

void invertSum(NodeAdditionSubtraction& sum);
void invertProduct(NodeMultiplication& product);
void invertPower(NodePower& power);
void invertFunction(NodeFunction& function);
void invertFactorial(NodeFactorial& factorial);
void invertPercentage(NodePercentage& percentage);
void invertAbsoluteValue(NodeAbsoluteValue& bars);

}  // namespace kx::solver
