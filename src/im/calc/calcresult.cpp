// From the solved expression back to a tree over the written ink.
#include "im/calc/calcnode.h"
#include "im/calc/calcsolver.h"
#include "im/calc/calcunknown.h"
#include "ink/inkdebug.h"
#include "solver/nodes.h"

namespace kx {

namespace {

using nivu::String;
using solver::Node;
using Parts = nivu::List<Segment>;

Candidate symbolReading(const String& label) {
    Candidate reading;
    reading.setType(Candidate::Terminal);
    reading.setLabel(label);
    return reading;
}

// A segment with one reading, already selected. The ink is passed separately because a symbol's
// reading here holds only a type and a label.
Segment segmentOf(const Candidate& reading, const InkRange& ink) {
    Segment segment;
    segment.setInkRange(ink);
    segment.append(reading);
    segment.selectLastCandidate();
    return segment;
}

/// Without metrics.
Segment groupOf(Candidate::Type type, const Parts& parts) {
    Candidate reading;
    reading.setType(type);
    reading.setSegments(parts);
    // The range is taken from the reading, so its parts have to be set before this line.
    return segmentOf(reading, reading.inkRange());
}

/// The symbol with one more reading, which is selected.
Segment relabelled(Segment symbol, const String& label) {
    // Starts from a copy of the selected reading, so that only the label differs. The earlier
    // readings stay in the segment.
    Candidate reading = symbol.selectedCandidate();
    reading.setLabel(label);
    symbol.append(reading);
    symbol.selectLastCandidate();
    return symbol;
}

/// A "?" that was in error is marked with ink that nobody wrote.
Segment withoutMark(Segment unknown) {
    unknown.setInkRange(InkRange::getRealInkRange(unknown.inkRange()));
    return unknown;
}

/// Whether a product that stands in the node's place would be torn apart by what is around it, as
/// in 1÷5×10⁻³.
bool bindsTighterThanProduct(const Node& node) {
    const Node* father = node.father;
    if (!father)
        return false;
    // Compared by address, so the node must be the one that hangs in the tree and not a copy of
    // it.
    const bool isLast = &node == &father->lastChild();
    switch (father->type) {
        case Node::UnaryPlus:
        case Node::UnaryMinus:
            // A sign passes the question up. In 1÷−x the value sits under the minus, and the minus
            // is the divisor, so the value needs brackets.
            return bindsTighterThanProduct(*father);
        case Node::SquareFence:
            // A hidden fence draws nothing and is looked through. A shown one already holds the
            // product together with its own brackets.
            return !static_cast<const solver::NodeFence*>(father)->isShown() &&
                   bindsTighterThanProduct(*father);
        case Node::Division:
            // Only what follows a division sign needs brackets: 10⁻³÷5 reads correctly from left
            // to right, 5÷10⁻³ is kept whole by its own.
            return node.place() > 0;
        case Node::Power:
            // The topmost exponent stands alone on its level. The base and the levels between
            // would otherwise lend only their last factor to the exponent above.
            return !isLast;
        case Node::Factorial:
        case Node::Percentage:
        case Node::NamedFunction:
            // The last child is the operand that the "!" or "%" follows, or the argument of the
            // function. An earlier child, such as the base of a logarithm, is set apart already.
            return isLast;
        default:
            return false;
    }
}

/// The layout of each kind of node.
class Layout {
public:
    explicit Layout(CalcSolver::BuildData* data) : data(data) {}

    Segment of(const Node& node);

    Segment onLine(Segment segment) const {
        segment.setBaseline(data->baseline);
        segment.setMidlineShift(data->midlineShift);
        return segment;
    }
    Segment group(Candidate::Type type, const Parts& parts) const {
        return onLine(groupOf(type, parts));
    }
    /// Each symbol that was written for the node, once.
    Parts writtenSymbols(const Node& node) const;

private:
    Segment row(const Parts& parts) const { return group(Candidate::HorizontalPair, parts); }
    Segment operand(const Node& node, int index) {
        // An index outside the children gives an empty segment, so a node that lacks an operand
        // can still be laid out. With no children at all, lastOperand asks for index -1 and ends
        // here as well.
        return index >= 0 && index < node.childCount() ? of(node.child(index)) : Segment();
    }
    Segment lastOperand(const Node& node) { return operand(node, node.childCount() - 1); }
    Segment transient(const String& label) {
        // Each call creates new ink and adds it to the transient range, so it should be made only
        // for a symbol that is going to be shown.
        return CalcSolver::buildTransientSymbolFromLabel(label, data->transientRange);
    }
    Segment nextSign(const Node& node, const String& label, int& cursor) {
        // The cursor is a position in the node's strokes. Calls that share one cursor get the
        // node's written symbols one after another.
        return CalcSolver::buildSymbolForNextNodeItem(&node, data, label, cursor);
    }
    Segment onlySign(const Node& node, const String& label) {
        int cursor = 0;
        return nextSign(node, label, cursor);
    }
    Segment infix(const Node& node, const String& sign,
                  Candidate::Type type = Candidate::HorizontalPair) {
        // The label is not forced: a sign that was written keeps its own reading, and the label
        // serves only where the node has no strokes.
        return CalcSolver::buildInfixOperatorGroup(&node, data, sign, false, type);
    }
    Segment sideBySide(const Node& node, Candidate::Type type) {
        return CalcSolver::buildTypedOperator(&node, data, type);
    }
    String textOf(const Node& node, solver::WriteMode mode = solver::WriteModeText) const {
        String text;
        node.writeTextRepr(text, data->precision, mode);
        return text;
    }
    InkRange writtenInk(const Node& node) const;

    Segment writtenNumber(const Node& number);
    Segment value(const Node& node);
    Segment standingFor(const Node& node, const Segment& symbol) const;
    String valueText(const Node& node) const;
    Segment failedValue(const Node& node, const String& errorText);
    Segment scientificValue(const Node& node, String text);
    Segment fence(const solver::NodeFence& node);
    Segment root(const Node& node);
    Segment function(const Node& node);
    Segment power(const Node& node);
    Segment tower(const Node& power, int firstLevel);
    Segment percentage(const solver::NodePercentage& node);

    // Shared by the whole layout and filled along the way, so its ranges are complete only when
    // the root has been built.
    CalcSolver::BuildData* data;
};

Segment Layout::of(const Node& node) {
    switch (node.type) {
        case Node::ConditionalEquality: {
            // The root passes on just the selected reading of its content, in a new segment over
            // the same ink.
            const Segment content = operand(node, 0);
            return onLine(segmentOf(content.selectedCandidate(), content.inkRange()));
        }
        case Node::Relation:
        case Node::Equality:
            // Relations force the label: each sign shows what the solved node gives for its place,
            // even over ink that was read as something else.
            return CalcSolver::buildInfixOperatorGroup(&node, data, textOf(node), true,
                                                       Candidate::HorizontalPair);
        case Node::Message:
            return onLine(segmentOf(symbolReading(textOf(node)), writtenInk(node)));
        case Node::Unknown:
            return value(node);
        case Node::Number:
            // A number without strokes was computed and is shown as a value. One with strokes
            // keeps the symbols that were written for it.
            return node.strokes.isEmpty() ? value(node) : writtenNumber(node);
        case Node::SquareFence:
        case Node::BraceFence:
        case Node::RoundFence:
        case Node::Bars:
        case Node::DoubleBars:
            return fence(static_cast<const solver::NodeFence&>(node));
        case Node::UnaryPlus:
            return row({onlySign(node, "+"), lastOperand(node)});
        case Node::UnaryMinus:
            return row({onlySign(node, "-"), lastOperand(node)});
        case Node::Factorial:
            return row({operand(node, 0), onlySign(node, "!")});
        case Node::Superscript:
            return sideBySide(node, Candidate::Superscript);
        case Node::Subscript:
            return sideBySide(node, Candidate::Subscript);
        case Node::PreSuperscript:
            return sideBySide(node, Candidate::Presuperscript);
        case Node::SubSuperscript:
            return sideBySide(node, Candidate::SubSuperscript);
        case Node::Overscript:
            return sideBySide(node, Candidate::Overscript);
        case Node::Underscript:
            return sideBySide(node, Candidate::Underscript);
        case Node::UnderOverscript:
            return sideBySide(node, Candidate::UnderOverscript);
        case Node::PreSubscript:  // these two have no shape of their own
        case Node::PreSubSuperscript:
        case Node::Group:
            return sideBySide(node, Candidate::HorizontalPair);
        case Node::Percentage:
            return percentage(static_cast<const solver::NodePercentage&>(node));
        case Node::Root:
            return root(node);
        case Node::Power:
            return power(node);
        case Node::NamedFunction:
            return function(node);
        case Node::Fraction:
            return infix(node, "-", Candidate::Fraction);
        case Node::Division:
            return infix(node, "/");
        case Node::Multiplication:
            return infix(node, nivu::Char::multiplicationSign);
        case Node::Plus:
            return infix(node, "+");
        case Node::Minus:
            return infix(node, "-");
        case Node::NoType:
            break;
    }
    InkDebug(nivu::Log::Setup) << "CalcSolver: Unknown node type returned"
                               << static_cast<int>(node.type);
    // A kind without a layout becomes an empty reading without ink, so the rest of the tree is
    // still built.
    return onLine(segmentOf(Candidate(), InkRange()));
}

Parts Layout::writtenSymbols(const Node& node) const {
    Parts symbols;
    for (const int item : node.strokes) {
        const Segment symbol = CalcSolver::findSymbol(item, *data);
        // A symbol of several strokes turns up once for each of them. Only neighbours are
        // compared: if items 0 and 1 form a "4" and item 2 a "2", the result is "4", "2".
        if (!symbol.isEmpty() && (symbols.isEmpty() || symbol != symbols.last()))
            symbols.append(symbol);
    }
    return symbols;
}

InkRange Layout::writtenInk(const Node& node) const {
    InkRange ink;
    for (const Segment& symbol : writtenSymbols(node))
        ink.append(symbol.inkRange());
    return ink;
}

/// ".5" and "5." get their zero, and what is no number a "?".
Segment Layout::writtenNumber(const Node& number) {
    Parts parts = writtenSymbols(number);
    // Both ends are checked in turn, the second on the list as the first left it. A lone "."
    // becomes "0." and then "0.0".
    if (!parts.isEmpty() && CalcNode(parts.first()).isDecimalSeparator())
        parts.insert(0, transient("0"));
    if (!parts.isEmpty() && CalcNode(parts.last()).isDecimalSeparator())
        parts.append(transient("0"));
    // Relies on the order of the error codes: whatever ranks below Overflow leaves the number
    // unmarked.
    if (number.error < solver::Overflow)
        return row(parts);

    Segment mark = transient("?");
    // The reason is added as a second reading and is not selected here, so the "?" remains the one
    // to show.
    Candidate reason;
    reason.setLabel(textOf(number));
    mark.append(reason);
    parts.append(mark);
    const Segment marked = row(parts);
    // The error covers the whole number, its written digits as well as the added symbols.
    data->errorRange.append(marked.inkRange());
    return marked;
}

Segment Layout::value(const Node& node) {
    const String text = valueText(node);
    // Whether the node is solved is asked first, so that an "E" in an error text is not taken for
    // the start of an exponent.
    const Segment shown = !node.isSolved()     ? failedValue(node, text)
                          : text.contains("E") ? scientificValue(node, text)
                                               : standingFor(node, transient(text));
    // Assigned, not appended: if several values are laid out, the last one is the active one.
    data->activeRange = shown.inkRange();
    return shown;
}

/// A symbol of the node's value, with the "?" that was written for the node or for its last value.
Segment Layout::standingFor(const Node& node, const Segment& symbol) const {
    for (const Segment& written : writtenSymbols(node)) {
        // The symbol may be an earlier value that already stands for a written "?". That original
        // is then used again, so the link to the user's ink survives each new solution.
        const Parts earlier = writtenUnknowns(written);
        if (!earlier.isEmpty())
            return shownForUnknown(symbol, earlier.first());
        // A "?" still shown as such is replaced only by a solved value. For a failed one the new
        // mark is returned as it is, since failedValue has given it the written ink.
        if (node.isSolved() && CalcNode(written).isSymbol("?"))
            return shownForUnknown(symbol, withoutMark(written));
    }
    return symbol;
}

String Layout::valueText(const Node& node) const {
    const bool rounds = data->roundingMode == CalcInputMethod::Rounded;
    String text = textOf(node, rounds ? solver::WriteModeRounded : solver::WriteModeText);
    // With any other separator the text stays as the solver wrote it. Error texts pass through
    // here too, because value asks for the text before it looks at the outcome.
    if (data->decimalSeparator == ".")
        text.replace(",", ".");
    else if (data->decimalSeparator == ",")
        text.replace(".", ",");
    // Only round brackets are left after this, and scientificValue depends on that: it looks for
    // "(" alone.
    return text.replace("[", "(").replace("]", ")");
}

/// A written unknown keeps its ink. The second reading says what is wrong.
Segment Layout::failedValue(const Node& node, const String& errorText) {
    const bool isUnknown = node.type == Node::Unknown;
    // An unknown is shown under its own name, any other failed node as "?". The symbol starts with
    // created ink and the written ink is added to it, so the error range below covers both.
    Segment mark =
        onLine(transient(isUnknown ? static_cast<const solver::NodeUnknown&>(node).name : "?"));
    mark.append(writtenInk(node));
    mark.append(symbolReading(errorText));
    data->errorRange.append(mark.inkRange());
    return standingFor(node, mark);
}

/// "1.5E+20" as 1.5×10²⁰. The mantissa is a symbol without any ink.
Segment Layout::scientificValue(const Node& node, String text) {
    // Must be settled before the next line, which strips the brackets from the text. They are
    // built again as symbols of their own at the end.
    const bool isBracketed = text.contains("(") || bindsTighterThanProduct(node);
    const nivu::List<String> pieces = text.remove("(").remove(")").split('E');
    const String mantissa = pieces.first();

    Parts parts;
    // A mantissa of 1 is left out: "1E+20" becomes 10²⁰ and "-1E+20" becomes −10²⁰, with the minus
    // as a separate symbol. In "-1.5E+20" the minus stays inside the label of the mantissa.
    if (mantissa == "-1")
        parts = {transient("-")};
    else if (mantissa != "1")
        parts = {onLine(segmentOf(symbolReading(mantissa), InkRange())),
                 transient(nivu::Char::multiplicationSign)};
    // The "10" is the symbol that stands for a written "?", as it is there whatever the mantissa,
    // which may be missing. Going through an integer turns "+20" into "20".
    parts.append(group(Candidate::Superscript, {standingFor(node, transient("10")),
                                                transient(std::to_string(pieces.last().toInt()))}));
    // Without a mantissa the power is the only part and needs no row around it.
    const Segment product = parts.size() == 1 ? parts.first() : row(parts);
    return isBracketed ? group(Candidate::Fence, {transient("("), product, transient(")")})
                       : product;
}

Segment Layout::fence(const solver::NodeFence& node) {
    if (!node.isShown())
        return operand(node, 0);
    // Indexed by the distance of the node's type from SquareFence, so the order must match that of
    // the node types: square, brace, round, bars, double bars.
    static constexpr struct {
        const char *opening, *closing;
    } shapes[] = {{"[", "]"}, {"{", "}"}, {"(", ")"}, {"|", "|"}, {"∥", "∥"}};
    // A group that only needs brackets since something was added to it gets round ones.
    const auto& shape =
        shapes[(node.isUnwrittenGroup() ? Node::RoundFence : node.type) - Node::SquareFence];
    int cursor = 0;
    // Each bracket looks at its own strokes, so a missing partner is made up: "(2+3" has no
    // closing strokes and gets a transient ")". The cursor does not move for a made-up bracket, so
    // if only the closing one was written, it is the first symbol found.
    const auto bracket = [&](const nivu::List<int>& strokes, const char* label) {
        return strokes.isEmpty() ? transient(label) : nextSign(node, label, cursor);
    };
    // The shared cursor needs the opening bracket to be built before the closing one. The braces
    // ensure this, since the elements of a braced list are evaluated from left to right.
    return group(Candidate::Fence, {bracket(node.openingStrokes, shape.opening), operand(node, 0),
                                    bracket(node.closingStrokes, shape.closing)});
}

Segment Layout::root(const Node& node) {
    const Segment radical =
        groupOf(Candidate::Sqrt, {onlySign(node, nivu::Char::squareRoot), lastOperand(node)});
    // With two children the first is the degree and the last the radicand. The radical comes first
    // in the group and the degree, its script, second.
    return node.childCount() < 2 ? onLine(radical)
                                 : group(Candidate::Presuperscript, {radical, operand(node, 0)});
}

Segment Layout::function(const Node& node) {
    const Segment name = CalcSolver::buildSymbolForAllNodeItems(&node, data);
    // A single child is the argument. With two, the first is the base, set below the name: log₂ 8
    // becomes a row of the subscript group (log, 2) and the 8.
    if (node.childCount() < 2)
        return row({name, operand(node, 0)});
    return row({groupOf(Candidate::Subscript, {name, operand(node, 0)}), operand(node, 1)});
}

/// The exponent of a function goes on its name: sin² 30.
Segment Layout::power(const Node& node) {
    // A power of anything else is a plain tower that starts at its base.
    if (node.childCount() < 2 || node.child(0).type != Node::NamedFunction)
        return tower(node, 0);
    const CalcNode applied = operand(node, 0);
    const CalcNode head = applied.part(0);
    const bool hasBase = node.child(0).childCount() > 1;
    // For sin² 30 the function is laid out as (sin, 30), the head is sin, and the raised group
    // becomes (sin, 2). With a base, as in log₂³ 8, the head is itself the group (log, 2). It is
    // taken apart so that the exponent joins it as the third part, after the subscript.
    Parts raised = hasBase ? head.parts() : Parts{head.segment()};
    raised.append(tower(node, 1));
    // The old row is dropped and a new one is made from the raised head and the untouched
    // argument.
    return row({groupOf(hasBase ? Candidate::SubSuperscript : Candidate::Superscript, raised),
                applied.lastPart().segment()});
}

/// The levels of the power from that one up, each the exponent of the one before it.
Segment Layout::tower(const Node& power, int firstLevel) {
    // The last level ends the recursion. The exponents nest to the right: 2, 3 and 4 give 2 raised
    // to the group (3, 4). A power with one child gives just that child.
    if (firstLevel >= power.childCount() - 1)
        return operand(power, firstLevel);
    return group(Candidate::Superscript,
                 {operand(power, firstLevel), tower(power, firstLevel + 1)});
}

Segment Layout::percentage(const solver::NodePercentage& node) {
    // An operation other than plus or minus is shown as a multiplication.
    const String sign = node.operation == Node::Plus    ? "+"
                        : node.operation == Node::Minus ? "-"
                                                        : "×";
    int cursor = 0;
    // In 200+10% the cursor yields the "+" first and then the "%". If the operator was not
    // written, it has not moved and its first symbol is the "%". This relies on the left-to-right
    // order of the braced list and on the operator's strokes coming first in the node.
    return row({operand(node, 0),
                node.operatorStrokes.isEmpty() ? transient(sign) : nextSign(node, sign, cursor),
                operand(node, 1), nextSign(node, "%", cursor)});
}

}  // namespace

Segment CalcSolver::buildSegment(const Node* node, BuildData* data) {
    // The node must not be null. A Layout holds nothing but the pointer to the data, so a new one
    // for each call loses no state.
    return Layout(data).of(*node);
}

Segment CalcSolver::buildInfixOperatorGroup(const Node* node, BuildData* data, const String& label,
                                            bool forceLabel, Candidate::Type type) {
    Parts parts;
    int cursor = 0;
    // Takes any number of operands: 1+2+3 has three children and two signs, each placed before the
    // operand that follows it. The cursor runs on through all of them, so each sign gets its own
    // ink.
    for (int i = 0; i < node->childCount(); ++i) {
        if (i > 0) {
            const String shown =
                node->isRelation()
                    ? static_cast<const solver::NodeEquality*>(node)->signAfter(i - 1)
                    : label;
            const Segment sign = buildSymbolForNextNodeItem(node, data, shown, cursor);
            // The forced label is added as a further reading of the sign, whose ink stays.
            parts.append(forceLabel ? relabelled(sign, shown) : sign);
        }
        parts.append(buildSegment(&node->child(i), data));
    }
    return Layout(data).group(type, parts);
}

Segment CalcSolver::buildTypedOperator(const Node* node, BuildData* data, Candidate::Type type) {
    Parts parts;
    // The children go in as they are ordered, without signs. The type alone says how they stand to
    // each other.
    for (const solver::NodePtr& operand : node->children)
        parts.append(buildSegment(operand.get(), data));
    return Layout(data).group(type, parts);
}

Segment CalcSolver::buildSymbolForNextNodeItem(const Node* node, BuildData* data,
                                               const String& label, int& index) {
    if (node->strokes.isEmpty())
        return buildTransientSymbolFromLabel(label, data->transientRange);
    Segment current;
    // Stops at the first stroke of the next symbol and leaves the index there. With strokes 3, 4
    // and 7, where 3 and 4 form one symbol, the first call returns it and leaves index 2, the
    // second returns that of 7, and a third gives an empty segment. Strokes without a symbol are
    // passed over at the start.
    for (; index < node->strokes.size(); ++index) {
        const Segment symbol = findSymbol(node->strokes[index], *data);
        if (!current.isEmpty() && symbol != current)
            break;
        current = symbol;
    }
    return current;
}

Segment CalcSolver::buildSymbolForAllNodeItems(const Node* node, BuildData* data) {
    String label;
    InkRange ink;
    // Joins letters that were read singly: "s", "i" and "n" become one symbol "sin" over the ink
    // of all three.
    for (const Segment& symbol : Layout(data).writtenSymbols(*node)) {
        label += symbol.selectedCandidate().label();
        ink.append(symbol.inkRange());
    }
    return segmentOf(symbolReading(label), ink);
}

Segment CalcSolver::buildTransientSymbolFromLabel(const String& label, InkRange& range) {
    // No label means no symbol, and no ink is created or tagged for it.
    if (label.isEmpty())
        return Segment();
    const InkRange ink = InkItem::createStringHolder(1);
    range.append(ink);
    return segmentOf(symbolReading(label), ink);
}

Segment CalcSolver::findSymbol(int itemIndex, const BuildData& data) {
    // A bad index and an item that belongs to no symbol both give an empty segment, which callers
    // have to expect.
    if (itemIndex < 0 || itemIndex >= data.symbolOfItem.size())
        return Segment();
    const int symbol = data.symbolOfItem[itemIndex];
    return symbol == -1 ? Segment() : data.segments[symbol];
}

}  // namespace kx
