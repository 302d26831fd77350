// The kinds of node. Their operations are defined by concern: in nodeparsing.cpp, nodesolving.cpp,
// nodeinverse.cpp and nodetext.cpp.
#pragma once

#include "solver/node.h"

namespace kx::solver {

/// A symbol without meaning, such as a letter.
class NodeMessage : public Node {
public:
    explicit NodeMessage(nivu::String text = {})
        : Node(Message, PrecedenceLeaf, 0, 0), text(std::move(text)) {}
    void solveExpression() override {}
    bool bansImplicitMultiplication() const override { return true; }
    void writeTextRepr(nivu::String& out, WriteMode mode) const override;

    nivu::String text;
};

/// A written "?", a missing operand, a result, or the mark on an impossible operand.
class NodeUnknown : public Node {
public:
    NodeUnknown() : Node(Unknown, PrecedenceLeaf, 0, 0) {}
    void solveExpression() override;
    void correctValueUnknown(const Value& value, bool inFence) override;
    void initBracketing(bool afterSign) override { bracketIfNegative = afterSign; }
    bool needsBrackets() const override;
    void writeTextRepr(nivu::String& out, WriteMode mode) const override;
    void writeTextRepr(nivu::String& out, int precision, WriteMode mode) const override;

    nivu::String name = "?";
    bool bracketIfNegative = false;
};

class NodeNumber : public Node {
public:
    explicit NodeNumber(const Value& value = {}) : Node(Number, PrecedenceLeaf, 0, 0) {
        Value::operator=(value);
    }
    void solveExpression() override;
    void initBracketing(bool afterSign) override { bracketIfNegative = afterSign; }
    bool needsBrackets() const override;
    void writeTextRepr(nivu::String& out, WriteMode mode) const override;
    void writeTextRepr(nivu::String& out, int precision, WriteMode mode) const override;

    bool hidden = false;  ///< the zero of a unary sign
    bool bracketIfNegative = false;
    bool decimal = false;     ///< written with a separator
    bool correction = false;  ///< the difference that `correctValue` found
};

/// A chain of factors.
class NodeMultiplication : public Node {
public:
    NodeMultiplication() : Node(Multiplication, PrecedenceMultiplication, 2, unlimited) {}
    void solveExpression() override;
    void initBracketing(bool afterSign) override;
    void writeTextRepr(nivu::String& out, WriteMode mode) const override;

protected:
    NodeMultiplication(Type type, ENodePrecedence precedence, int maxChildCount)
        : Node(type, precedence, 2, maxChildCount) {}
};

/// A dividend and its divisors.
class NodeDivision : public NodeMultiplication {
public:
    explicit NodeDivision(bool slash = false)
        : NodeMultiplication(Division, PrecedenceDivision, unlimited), slash(slash) {}
    void writeTextRepr(nivu::String& out, WriteMode mode) const override;

    bool slash;  ///< the last sign is "/", not "÷"
};

class NodeFraction : public NodeMultiplication {
public:
    NodeFraction() : NodeMultiplication(Fraction, PrecedenceFraction, 2) {}
    void writeTextRepr(nivu::String& out, WriteMode mode) const override;
};

/// A unary sign, or a chain of terms with one and the same sign between them.
class NodeAdditionSubtraction : public Node {
public:
    explicit NodeAdditionSubtraction(Type type)
        : Node(type, type == Plus || type == Minus ? PrecedenceSum : PrecedencePrefix, 2,
               unlimited) {}
    bool adds() const { return type == Plus || type == UnaryPlus; }
    void parseAt(int& index, NodeList& nodes) override;
    void solveExpression() override;
    void initBracketing(bool afterSign) override;
    bool bansImplicitMultiplication() const override;
    bool containsNegatedNegativeUnknown() const override;
    void writeTextRepr(nivu::String& out, WriteMode mode) const override;
};

/// A base and its exponents: the children a, b, c are a^(b^c).
class NodePower : public Node {
public:
    NodePower() : Node(Power, PrecedencePrefix, 2, unlimited) {}
    void parseAt(int& index, NodeList& nodes) override;
    void solveExpression() override;
    void initBracketing(bool afterSign) override { initBracketingHelper(afterSign, false); }
    void writeTextRepr(nivu::String& out, WriteMode mode) const override;
    void writeWholeTextRepr(nivu::String& out, WriteMode mode) const override;
};

/// A named function or a root. Its argument is the last child; a base or index comes before it.
class NodeFunction : public Node {
public:
    explicit NodeFunction(nivu::String name)
        : Node(name.isUnicodeChar(nivu::Char::squareRoot_unicode) ? Root : NamedFunction,
               PrecedencePrefix, 1, 1),
          name(std::move(name)) {}
    bool usesAngleUnit() const override;
    void parseAt(int& index, NodeList& nodes) override;
    void solveExpression() override;
    void writeTextRepr(nivu::String& out, WriteMode mode) const override;
    void writeWholeTextRepr(nivu::String& out, WriteMode mode) const override;

    bool isBaseValid(const Value& base) const;
    /// The argument that gives the value which this node holds.
    Value solveInverseExpression() const;
    Value solveInverseExpression(const Value& base) const;
    /// The base or index that gives the value which this node holds.
    Value solveInverseExpressionForBase(const Value& argument) const;

    nivu::String name;
};

class NodeFactorial : public Node {
public:
    NodeFactorial() : Node(Factorial, PrecedenceFactorial, 1, 1) {}
    void parseAt(int& index, NodeList& nodes) override;
    void solveExpression() override;
    void writeTextRepr(nivu::String& out, WriteMode mode) const override;
    void writeWholeTextRepr(nivu::String& out, WriteMode mode) const override;
};

/// "50 + 10 %": the base, and the percentage of it that is added, subtracted or taken.
class NodePercentage : public Node {
public:
    NodePercentage() : Node(Percentage, PrecedencePercentage, 2, 2) {}
    void parseAt(int& index, NodeList& nodes) override;
    void solveExpression() override;
    void initBracketing(bool afterSign) override { initBracketingHelper(afterSign, true); }
    void writeTextRepr(nivu::String& out, WriteMode mode) const override;
    void writeWholeTextRepr(nivu::String& out, WriteMode mode) const override;

    /// What the base is multiplied by; the percentage must be solved.
    Value factor() const;

    nivu::List<int> operatorStrokes;  ///< they are also the first of `strokes`
    Type operation = NoType;          ///< `Plus`, `Minus` or `Multiplication`
};

/// A chain of sides. It is an `Equality`, and solved, when all its signs are "=", "≈" or "≃".
class NodeEquality : public Node {
public:
    explicit NodeEquality(const nivu::String& relation);
    void parseAt(int& index, NodeList& nodes) override;
    void solveExpression() override;
    /// The first sign.
    void writeTextRepr(nivu::String& out, WriteMode mode) const override;
    void writeWholeTextRepr(nivu::String& out, WriteMode mode) const override;

    /// The sign to show after the side of that index.
    nivu::String signAfter(int side) const;

    nivu::String relation;                    ///< the first sign as written
    nivu::List<nivu::String> laterRelations;  ///< the other signs of a chain
    bool approximate = false;
};

/// The root of a calculation without a relation: solving adds "=" and the result below it.
class NodeConditionalEquality : public Node {
public:
    NodeConditionalEquality() : Node(ConditionalEquality, PrecedenceRelation, 1, 1) {}
    void parseAt(int& index, NodeList& nodes) override;
    void solveExpression() override;
    void writeTextRepr(nivu::String&, WriteMode) const override {}
    void writeWholeTextRepr(nivu::String& out, WriteMode mode) const override;
};

/// A pair of brackets, of which one or both may not have been written.
class NodeFence : public Node {
public:
    explicit NodeFence(Type type = RoundFence)
        : Node(type, ENodePrecedence(PrecedenceSquareFence + (type - SquareFence)), 1, 1) {}
    void parseAt(int& index, NodeList& nodes) override;
    void solveExpression() override;
    void correctValueUnknown(const Value& value, bool inFence) override;
    void writeTextRepr(nivu::String&, WriteMode) const override {}
    void writeWholeTextRepr(nivu::String& out, WriteMode mode) const override;

    /// Whether typeset output must draw the brackets. An unwritten group has none, unless the
    /// calculation would read otherwise without them, as when "ln ½" has become "ln (½ + 1)".
    bool isShown() const;

    /// `strokes` becomes the opening's strokes, then the closing's; nothing else sets it.
    void resetStrokes();
    void setStrokes(const nivu::List<int>&) {}
    void appendStrokes(const nivu::List<int>&) {}

    nivu::List<int> openingStrokes;
    nivu::List<int> closingStrokes;
    bool hasOpening = false;
    bool hasClosing = false;

protected:
    /// Takes what stands between this fence and the symbol that closes it, and that symbol.
    void takeUpTo(int closing, int index, NodeList& nodes);
};

class NodeAbsoluteValue : public NodeFence {
public:
    explicit NodeAbsoluteValue(Type type = Bars) : NodeFence(type) {}
    void parseAt(int& index, NodeList& nodes) override;
    void solveExpression() override;
    /// Never: an absolute value has chosen the sign of its content itself.
    bool containsNegatedNegativeUnknown() const override { return false; }
    void writeWholeTextRepr(nivu::String& out, WriteMode mode) const override;

    /// Whether the bar at that position opens, judged by what stands before it. With
    /// `lastCloses`, a bar that ends the list does not, even after an operator.
    bool surroundingNodesSuggestsOpeningSign(int position, const NodeList& nodes,
                                             bool lastCloses) const;

private:
    int barsBefore = 0;  ///< side by side on its left, once the pass has come to it
};

/// What the scripts that are no powers share. They can be written, but have no value.
class NodeScript : public Node {
public:
    void parseAt(int& index, NodeList& nodes) override;
    void solveExpression() override;
    void initBracketing(bool afterSign) override { initBracketingHelper(afterSign, false); }
    bool bansImplicitMultiplication() const override { return true; }
    void writeTextRepr(nivu::String& out, WriteMode mode) const override;
    void writeWholeTextRepr(nivu::String& out, WriteMode mode) const override;

protected:
    struct Family {
        Type upper, lower, both;
        const char *upperMark, *lowerMark;
    };
    NodeScript(Type type, const Family& family)
        : Node(type, PrecedencePrefix, 2, 2), family(family) {}

private:
    Family family;
};

class NodeSubSuperscript : public NodeScript {
public:
    explicit NodeSubSuperscript(Type type)
        : NodeScript(type, {Superscript, Subscript, SubSuperscript, "^", "_"}) {}
    NodePtr transtyped() override;
};

class NodePreSubSuperscript : public NodeScript {
public:
    explicit NodePreSubSuperscript(Type type)
        : NodeScript(type, {PreSuperscript, PreSubscript, PreSubSuperscript, "^^^", "___"}) {}
};

class NodeUnderOverscript : public NodeScript {
public:
    explicit NodeUnderOverscript(Type type)
        : NodeScript(type, {Overscript, Underscript, UnderOverscript, "^^", "__"}) {}

    /// A lone minus over or under something is a bar: it becomes a message.
    static NodePtr parseBar(NodePtr script);
};

/// Neighbours that can't be multiplied, such as a number and a letter. It has no value.
class NodeGroup : public Node {
public:
    NodeGroup() : Node(Group, PrecedenceMultiplication, 2, unlimited) {}
    void solveExpression() override;
    bool bansImplicitMultiplication() const override { return true; }
    void writeTextRepr(nivu::String&, WriteMode) const override {}
};

}  // namespace kx::solver
