#pragma once

#include "core/flags.h"
#include "core/string.h"
#include "solver/inputsymbol.h"
#include "solver/node.h"

namespace kx::solver {

/// Turns a calculation into a tree, which `Node::solveExpression` then solves.
///
/// There are no syntax errors: a missing operand becomes an unknown, a symbol without meaning a
/// message, and solving reports them. The settings belong to the whole process and have no lock,
/// so one calculation is parsed, solved and written at a time.
class Parser {
public:
    enum Option {
        AppendConditionalEquality = 1,  ///< a calculation without a relation gets its result
        KeepRelationPrecedence = 2,     ///< a relation within a script splits the calculation too
        LenientNumbers = 4,             ///< ".5", "5." and "1'000" are numbers
        AsteriskMultiplication = 8
    };

    static int currentUnit;     ///< a `Value::AngleUnit`; radians at first
    static int precisionValue;  ///< decimals of results, used within 0 .. 30; 10 at first
    static bool isRounded;      ///< results are rounded to these decimals; not at first

    /// Null when there is nothing to parse, or when it is nested more than 500 deep.
    static NodePtr parseExpression(const InputSequence& sequence, nivu::Flags<Option> options);
    /// Each character is a symbol that nobody wrote.
    static NodePtr parseExpression(const nivu::String& text, nivu::Flags<Option> options);
    /// Parses, solves and writes back. Each character but "[" and "]" counts as written. Empty
    /// without a tree, and in LaTeX for every failure but an incomplete calculation.
    static nivu::String solverParsing(const nivu::String& text, nivu::Flags<Option> options,
                                      WriteMode mode);
    /// Replaces the solver's special characters by their names, each put into `format` for "%1".
    static nivu::String toASCII(const nivu::String& text, const nivu::String& format);

    // For the nodes.

    /// Runs all passes and takes the root out of the list; null for an empty or refused one.
    static NodePtr parse(NodeList& nodes);
    /// The nearest such node from the position on, or -1.
    static int indexOfNextNodeWithPrecedence(ENodePrecedence precedence, int position,
                                             const NodeList& nodes);
    static int indexOfPrevNodeWithPrecedence(ENodePrecedence precedence, int position,
                                             const NodeList& nodes);
};

}  // namespace kx::solver
