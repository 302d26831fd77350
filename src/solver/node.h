// The tree of a calculation: what all kinds of node have in common.
#pragma once

#include <memory>
#include <vector>

#include "core/list.h"
#include "core/string.h"
#include "solver/value.h"

namespace kx::solver {

class Node;
class NodeList;
using NodePtr = std::unique_ptr<Node>;

/// The pass of the parser in which a node takes its operands. A node of an earlier pass is a
/// finished operand; one of a later pass still waits.
enum ENodePrecedence : int {
    PrecedenceRelation = 0,
    PrecedenceLeaf,
    PrecedenceSquareFence,
    PrecedenceBraceFence,
    PrecedenceRoundFence,
    PrecedenceBar,
    PrecedenceDoubleBar,
    PrecedenceScriptRelation,  ///< a relation within a script
    PrecedenceFactorial,
    PrecedencePrefix,  ///< signs, scripts and functions; the one pass that runs from the right
    PrecedenceFraction,
    PrecedenceDivision,
    PrecedencePercentage,
    PrecedenceMultiplication,
    PrecedenceSum
};

/// A node of a calculation's tree, and the value of its subtree. The kinds are in `nodes.h`.
///
///   1. `Parser::parseExpression` makes the tree.
///   2. `solveExpression` on the root computes it and solves for its unknowns. This adds nodes:
///      a result, a correction "+ 1" to what is wrong, a mark "+ ?" to an impossible operand.
///   3. Read the root's `error`, and write the tree as text or walk it.
///
/// When the root's error is `NoError`, the equation that the tree shows is true.
class Node : public Value {
public:
    enum Type : int {
        ConditionalEquality = 0,
        Relation,  ///< only written, never judged
        Equality,
        Message,
        Unknown,
        Number,
        SquareFence,
        BraceFence,
        RoundFence,
        Bars,
        DoubleBars,
        UnaryPlus,  ///< a hidden zero, then the operand
        UnaryMinus,
        Factorial,
        Superscript,
        Subscript,
        PreSuperscript,
        PreSubscript,
        SubSuperscript,  ///< base, lower script, upper script, as in the other double scripts
        PreSubSuperscript,
        Overscript,
        Underscript,
        UnderOverscript,
        Percentage,
        Root,
        Power,
        NamedFunction,
        Fraction,
        Division,
        Multiplication,
        Group,  ///< neighbours that can't be multiplied
        Plus,
        Minus,
        NoType
    };

    Node(const Node&) = delete;
    Node& operator=(const Node&) = delete;
    virtual ~Node() = default;

    int childCount() const { return static_cast<int>(children.size()); }
    /// The index must be that of a child. Solving may put another node in a child's place.
    Node& child(int index) { return *children[static_cast<std::size_t>(index)]; }
    const Node& child(int index) const { return *children[static_cast<std::size_t>(index)]; }
    Node& lastChild() { return *children.back(); }
    const Node& lastChild() const { return *children.back(); }
    /// The node's index among the children of its father.
    int place() const { return placeInFather; }
    bool isRelation() const { return type == Relation || type == Equality; }
    /// A bracket of any shape; bars are none.
    bool isFence() const { return type >= SquareFence && type <= RoundFence; }
    bool isAbsoluteValue() const { return type == Bars || type == DoubleBars; }
    bool isUnarySign() const { return type == UnaryPlus || type == UnaryMinus; }
    bool isScript() const { return type >= Superscript && type <= UnderOverscript; }
    /// An unknown that nobody wrote.
    bool isPlaceholder() const { return type == Unknown && strokes.isEmpty(); }
    /// Square brackets that nobody wrote: they hold a script, a radicand or a fraction together.
    bool isUnwrittenGroup() const { return type == SquareFence && strokes.isEmpty(); }

    /// What this does depends on the node's error. `Unsolved`: compute it. `NoError`: the value
    /// that it holds is required of it. Any other: hand that failure down to the unknowns.
    virtual void solveExpression() = 0;
    virtual bool usesAngleUnit() const;

    /// Appends the node's own text: its sign, name or number.
    virtual void writeTextRepr(nivu::String& out, WriteMode mode) const = 0;
    virtual void writeTextRepr(nivu::String& out, int precision, WriteMode mode) const;
    /// Appends the text of the whole subtree.
    virtual void writeWholeTextRepr(nivu::String& out, WriteMode mode) const;
    /// Tells the numbers and unknowns below whether they stand after a sign.
    virtual void initBracketing(bool afterSign);
    virtual bool needsBrackets() const { return false; }

    // Building and rewriting.

    void appendChild(NodePtr node);
    /// Null for an index that no child has.
    NodePtr takeChildAt(int index);
    /// Puts the wrapper in the place of the node, which must have a father, and appends the node
    /// to the wrapper's children. Answers the wrapper.
    static Node& takeFatherOf(Node& node, NodePtr wrapper);
    /// Appends the other's children; its strokes go behind this node's, or in front of them.
    void mergeAndDeleteNode(NodePtr other, bool appendStrokes);
    /// Fills every missing operand with a placeholder.
    void completeTree();
    virtual bool isNodeComplete() const { return childCount() >= minChildCount; }
    virtual bool isNodeFull() const { return childCount() == maxChildCount; }
    virtual bool isSubTreeComplete() const;
    /// The first incomplete node on the way down, or `node`, which callers give as this one.
    virtual Node* findLastIncompleteNode(Node* node);

    // For the parser.

    /// Takes the operands out of the list. `index` is this node's position, and afterwards that
    /// of the finished node, which may be another one: this one is then deleted.
    virtual void parseAt(int& index, NodeList& nodes);
    /// Rewrites superscripts as powers. Answers the node that replaces this one, or null.
    virtual NodePtr transtyped();
    virtual bool bansImplicitMultiplication() const { return false; }
    /// No fewer than the levels below this node, while the tree is built from its leaves up.
    int height() const { return levelsBelow; }

    // For solving.

    void setErrorFromChildren();
    /// Hands this node's error to the children that are unsolved or incomplete.
    void setErrorToChildren();
    void resetSubtreeToUnsolvedState();
    /// Where the node's value is not the required one, puts "node ± difference" in its place.
    bool correctValue(const Value& required);
    /// Puts "node + ?" in the node's place, the unknown holding the given value or error.
    virtual void correctValueUnknown(const Value& value, bool inFence);
    virtual bool containsNegatedNegativeUnknown() const;

    static constexpr int unlimited = -1;

    nivu::List<int> strokes;  ///< ink item indexes; empty for a node that nobody wrote
    Type type;
    ENodePrecedence precedence;
    std::vector<NodePtr> children;  ///< to be changed only through the operations above
    Node* father = nullptr;
    int minChildCount;
    int maxChildCount;

protected:
    Node(Type type, ENodePrecedence precedence, int minChildCount, int maxChildCount)
        : type(type),
          precedence(precedence),
          minChildCount(minChildCount),
          maxChildCount(maxChildCount) {}

    void initBracketingHelper(bool first, bool others);
    /// Answers the child that stood there.
    NodePtr replaceChildAt(int index, NodePtr node);

private:
    int placeInFather = 0;
    int levelsBelow = 0;
};

}  // namespace kx::solver
