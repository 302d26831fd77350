// The text of nodes and of whole trees.
#include <algorithm>
#include <string_view>

#include "solver/nodes.h"
#include "solver/parser.h"

namespace kx::solver {

namespace {

using nivu::String;

constexpr int decimalsOfWrittenNumbers = 10;

bool isLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

/// Appends the text; in LaTeX after a blank where it would lengthen the name of a command.
void write(String& out, const String& text, WriteMode mode) {
    if (mode == WriteModeLatex && isLetter(text.c_str()[0])) {
        const std::string& before = out.string();
        const auto stop = std::find_if_not(before.rbegin(), before.rend(), isLetter);
        if (stop != before.rbegin() && stop != before.rend() && *stop == '\\')
            out += " ";
    }
    out += text;
}

/// Appends a text of the node, with the marks that the mode gives to what nobody wrote.
void writeDecorated(String& out, const Node& node, const String& text, WriteMode mode) {
    if (mode == WriteModeMarked && node.type == Node::Unknown)
        out += "@2{" + text + "}";
    else if (mode == WriteModeMarked && node.strokes.isEmpty())
        out += "@1{" + text + "}";
    else if (mode == WriteModeLatex && node.strokes.isEmpty())
        out += "{" + text + "}";
    else
        write(out, text, mode);
}

String ownText(const Node& node, WriteMode mode) {
    String text;
    node.writeTextRepr(text, mode);
    return text;
}

void writeChildren(String& out, const Node& node, WriteMode mode) {
    for (const NodePtr& child : node.children)
        child->writeWholeTextRepr(out, mode);
}

bool isOneGroup(std::string_view latex) {
    int depth = 0;
    for (std::size_t i = 0; i < latex.size(); ++i) {
        depth += (latex[i] == '{') - (latex[i] == '}');
        if (depth <= 0)
            return i > 0 && i + 1 == latex.size();
    }
    return false;
}

/// The subtree in LaTeX, without the braces that hold all of it.
std::string ungroupedLatex(const Node& node) {
    String text;
    node.writeWholeTextRepr(text, WriteModeLatex);
    std::string_view latex = text.string();
    while (isOneGroup(latex))
        latex = latex.substr(1, latex.size() - 2);
    return std::string(latex);
}

/// Appends a subtree that LaTeX must read as one group.
void writeOperand(String& out, const Node& node, WriteMode mode) {
    if (mode == WriteModeLatex)
        out += "{" + ungroupedLatex(node) + "}";
    else
        node.writeWholeTextRepr(out, mode);
}

/// Appends all exponents of the power, each after the sign.
void writeExponents(String& out, const Node& power, const String& sign, WriteMode mode) {
    const int last = power.childCount() - 1;
    for (int level = 1; level <= last; ++level) {
        out += sign;
        if (level == last)
            writeOperand(out, power.child(level), mode);
        else
            power.child(level).writeWholeTextRepr(out += mode == WriteModeLatex ? "{" : "", mode);
    }
    if (mode == WriteModeLatex)
        out += String("}").repeated(last - 1);
}

void writeNameAndBase(String& out, const Node& function, WriteMode mode) {
    function.writeTextRepr(out, mode);
    if (function.childCount() < 2)
        return;
    if (function.type == Node::Root && mode == WriteModeLatex) {
        const std::string index = ungroupedLatex(function.child(0));
        out += index.find(']') == std::string::npos ? "[" + index + "]" : "[{" + index + "}]";
        return;
    }
    out += "_";
    writeOperand(out, function.child(0), mode);
}

void writeArgument(String& out, const Node& function, WriteMode mode) {
    if (function.childCount() == 0)
        return;
    if (function.type == Node::Root)
        writeOperand(out, function.lastChild(), mode);
    else
        function.lastChild().writeWholeTextRepr(out, mode);
}

bool latexKnows(const String& name) {
    static constexpr std::string_view commands[] = {"ln",     "log",  "cos",    "sin",
                                                    "tan",    "cot",  "arccos", "arcsin",
                                                    "arctan", "cosh", "sinh",   "tanh"};
    return std::ranges::find(commands, name.string()) != std::end(commands);
}

void writeValue(String& out, const Node& node, int precision, bool decimal, WriteMode mode) {
    WriteMode digitsMode = mode;
    if (node.strokes.isEmpty() && mode == WriteModeLatex)
        digitsMode = WriteModeText;
    else if (!node.strokes.isEmpty() && node.type == Node::Number)
        digitsMode = std::max(mode, WriteModeSymbols);  // a written π stays π

    const bool bracketed = node.needsBrackets();
    if (bracketed)
        out += mode == WriteModeLatex ? "\\left(" : "[";
    node.Value::writeTextRepr(out, precision, decimal, digitsMode);
    if (bracketed)
        out += mode == WriteModeLatex ? "\\right)" : "]";
}

/// Whether the number follows a LaTeX command.
bool followsCommand(const Node& number) {
    const Node* father = number.father;
    if (father && father->type == Node::Division)
        return number.place() > 0 && !static_cast<const NodeDivision*>(father)->slash;
    return father && (father->type == Node::Fraction || father->type == Node::Root ||
                      father->type == Node::NamedFunction);
}

/// Whether the node reads as one operand wherever it stands.
bool isClosed(const Node& node) {
    return node.childCount() == 0 || node.isFence() || node.isAbsoluteValue() ||
           node.type == Node::Fraction || node.type == Node::Root;
}

/// Whether the node's place sets it apart, as a numerator's or an exponent's does.
bool standsApart(const Node& node) {
    const Node* father = node.father;
    if (!father)
        return true;
    if (father->isUnwrittenGroup())
        return standsApart(*father);
    if (father->type == Node::Power)
        return node.place() == father->childCount() - 1;
    if (father->type == Node::NamedFunction)
        return node.place() < father->childCount() - 1;
    return isClosed(*father) || father->isRelation() || father->isScript() ||
           father->type == Node::ConditionalEquality;
}

/// `shapes` has the bracket of each type of fence, the square one first.
String bracket(const NodeFence& fence, bool isWritten, const char* shapes, WriteMode mode) {
    if (mode == WriteModeMarked)
        return isWritten ? "" : "@1{}";
    if (mode != WriteModeText && mode != WriteModeRounded)
        return "";
    return shapes[isWritten ? fence.type - Node::SquareFence : 0];
}

}  // namespace

void Node::writeTextRepr(String& out, int, WriteMode mode) const {
    writeTextRepr(out, mode);
}

void Node::writeWholeTextRepr(String& out, WriteMode mode) const {
    const String own = ownText(*this, mode);
    if (type == Fraction && mode == WriteModeLatex) {
        out += own;
        for (const NodePtr& part : children)
            writeOperand(out, *part, mode);
        return;
    }
    if (childCount() < 2)
        writeDecorated(out, *this, own, mode);
    for (int i = 0; i < childCount(); ++i) {
        if (i > 0)
            writeDecorated(out, *this, own, mode);
        child(i).writeWholeTextRepr(out, mode);
    }
}

void Node::initBracketing(bool) {
    initBracketingHelper(false, false);
}

void Node::initBracketingHelper(bool first, bool others) {
    for (int i = 0; i < childCount(); ++i)
        child(i).initBracketing(i == 0 ? first : others);
}

void NodeMessage::writeTextRepr(String& out, WriteMode) const {
    out += text;
}

bool NodeUnknown::needsBrackets() const {
    return bracketIfNegative && toDouble() < 0;
}

void NodeUnknown::writeTextRepr(String& out, WriteMode mode) const {
    if (error == Unsolved)
        out += name;
    else
        writeTextRepr(out, Parser::precisionValue, mode);
}

void NodeUnknown::writeTextRepr(String& out, int precision, WriteMode mode) const {
    writeValue(out, *this, precision, false, mode);
}

bool NodeNumber::needsBrackets() const {
    return bracketIfNegative && toDouble() < 0;
}

void NodeNumber::writeTextRepr(String& out, WriteMode mode) const {
    const bool braced =
        mode == WriteModeLatex && !hidden && !needsBrackets() && followsCommand(*this);
    if (braced)
        out += "{";
    writeTextRepr(out, strokes.isEmpty() ? Parser::precisionValue : decimalsOfWrittenNumbers, mode);
    if (braced)
        out += "}";
}

void NodeNumber::writeTextRepr(String& out, int precision, WriteMode mode) const {
    if (!hidden)
        writeValue(out, *this, precision, decimal, mode);
}

void NodeMultiplication::initBracketing(bool afterSign) {
    initBracketingHelper(afterSign && type != Fraction, false);
}

void NodeMultiplication::writeTextRepr(String& out, WriteMode mode) const {
    out += mode == WriteModeLatex ? "\\times" : "×";
}

void NodeDivision::writeTextRepr(String& out, WriteMode mode) const {
    if (mode == WriteModeLatex)
        out += slash ? "/" : "\\div";
    else
        out += slash ? nivu::Char::divisionSlash : nivu::Char::divisionSign;
}

void NodeFraction::writeTextRepr(String& out, WriteMode mode) const {
    out += mode == WriteModeLatex ? String("\\dfrac") : nivu::Char::fractionSlash;
}

void NodeAdditionSubtraction::initBracketing(bool afterSign) {
    initBracketingHelper(afterSign || isUnarySign(), true);
}

void NodeAdditionSubtraction::writeTextRepr(String& out, WriteMode) const {
    out += adds() ? "+" : "-";
}

void NodePower::writeTextRepr(String& out, WriteMode) const {
    out += "^";
}

void NodePower::writeWholeTextRepr(String& out, WriteMode mode) const {
    if (childCount() < 2)
        return Node::writeWholeTextRepr(out, mode);
    const Node& base = child(0);
    if (base.type == NamedFunction) {
        writeNameAndBase(out, base, mode);
        writeExponents(out, *this, "^", mode);
        return writeArgument(out, base, mode);
    }
    base.writeWholeTextRepr(out, mode);
    writeExponents(out, *this, mode == WriteModeMarked && strokes.isEmpty() ? "@1{^}" : "^", mode);
}

void NodeFunction::writeTextRepr(String& out, WriteMode mode) const {
    if (mode != WriteModeLatex)
        out += name;
    else if (type == Root)
        out += "\\sqrt";
    else
        out += latexKnows(name) ? "\\" + name : "\\mathrm{" + name + "}";
}

void NodeFunction::writeWholeTextRepr(String& out, WriteMode mode) const {
    writeNameAndBase(out, *this, mode);
    writeArgument(out, *this, mode);
}

void NodeFactorial::writeTextRepr(String& out, WriteMode) const {
    out += "!";
}

void NodeFactorial::writeWholeTextRepr(String& out, WriteMode mode) const {
    writeChildren(out, *this, mode);
    writeDecorated(out, *this, ownText(*this, mode), mode);
}

void NodePercentage::writeTextRepr(String& out, WriteMode mode) const {
    out += mode == WriteModeLatex ? "\\%" : "%";
}

void NodePercentage::writeWholeTextRepr(String& out, WriteMode mode) const {
    if (childCount() != 2)
        return;
    child(0).writeWholeTextRepr(out, mode);
    writeDecorated(out, *this, operation == Plus ? "+" : operation == Minus ? "-" : "*", mode);
    child(1).writeWholeTextRepr(out, mode);
    writeDecorated(out, *this, ownText(*this, mode), mode);
}

void NodeEquality::writeTextRepr(String& out, WriteMode) const {
    out += signAfter(0);
}

void NodeEquality::writeWholeTextRepr(String& out, WriteMode mode) const {
    for (int side = 0; side < childCount(); ++side) {
        if (side > 0)
            writeDecorated(out, *this, signAfter(side - 1), mode);
        child(side).writeWholeTextRepr(out, mode);
    }
}

String NodeEquality::signAfter(int side) const {
    if (type == Equality && isSolved())
        return approximate && Parser::isRounded ? "≃" : "=";
    return side > 0 && side <= laterRelations.size() ? laterRelations[side - 1] : relation;
}

void NodeConditionalEquality::writeWholeTextRepr(String& out, WriteMode mode) const {
    if (childCount() == 1)
        writeChildren(out, *this, mode);
}

void NodeFence::writeWholeTextRepr(String& out, WriteMode mode) const {
    if (mode == WriteModeLatex) {
        const bool shown = isShown();
        out += shown ? "\\left(" : "{";
        writeChildren(out, *this, mode);
        out += shown ? "\\right)" : "}";
        return;
    }
    out += bracket(*this, !openingStrokes.isEmpty(), "[{(", mode);
    writeChildren(out, *this, mode);
    out += bracket(*this, !closingStrokes.isEmpty(), "]})", mode);
}

bool NodeFence::isShown() const {
    return !isUnwrittenGroup() || (childCount() > 0 && !isClosed(child(0)) && !standsApart(*this));
}

void NodeAbsoluteValue::writeWholeTextRepr(String& out, WriteMode mode) const {
    const auto writeBar = [&](const nivu::List<int>& barStrokes) {
        const String bar = type == DoubleBars ? "∥" : "|";
        out += mode == WriteModeMarked && barStrokes.isEmpty() ? "@1{" + bar + "}" : bar;
    };
    writeBar(openingStrokes);
    writeChildren(out, *this, mode);
    writeBar(closingStrokes);
}

void NodeScript::writeTextRepr(String& out, WriteMode) const {
    if (type != family.upper)
        out += family.lowerMark;
    if (type != family.lower)
        out += family.upperMark;
}

void NodeScript::writeWholeTextRepr(String& out, WriteMode mode) const {
    if (childCount() == 0)
        return writeTextRepr(out, mode);
    child(0).writeWholeTextRepr(out, mode);
    for (int i = 1; i < childCount(); ++i) {
        out += type == family.upper || i > 1 ? family.upperMark : family.lowerMark;
        writeOperand(out, child(i), mode);
    }
}

}  // namespace kx::solver
