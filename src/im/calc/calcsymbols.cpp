// From the recognised tree to the solver's symbols.
#include <algorithm>

#include "im/calc/calcnode.h"
#include "im/calc/calcsolver.h"
#include "im/calc/calcunknown.h"

namespace kx {

namespace {

float widthOf(const CalcNode& node) {
    return node.segment().inkRange().boundingRect().getWidth();
}

/// Of two dashes, one over the other, the wider one is the bar.
bool beginsWithNumerator(const CalcNode& fraction) {
    const CalcNode first = fraction.part(0), last = fraction.lastPart();
    // With three parts the bar is in the middle. With two, a first part that is no dash must be
    // the numerator.
    if (fraction.partCount() == 3 || first.label() != "-")
        return true;
    // A narrow "-" above a wide one is a numerator over its bar. If the first is as wide or wider,
    // or the last is no dash, the first is the bar and the numerator is missing.
    return last.label() == "-" && widthOf(first) < widthOf(last);
}

// The ink must lie wholly in the transient range; a segment with some written ink is part of the
// calculation and is walked. An empty one is no result.
bool isResult(const Segment& segment, const CalcSolver::WalkData& data) {
    return !segment.isEmpty() && data.transientRange.contains(segment.inkRange());
}

/// Whether the member of a row, should nobody have written it, is in the place of an operand. The
/// zero of "0.5", a correction, an added result and the base given to "10%" are not.
bool isOperandOf(const CalcNode& row, int index, const CalcSolver::WalkData& data) {
    // At either end of the row one neighbour lies outside it; the checks rely on such a part being
    // no separator, no sign and no result.
    const CalcNode before = row.part(index - 1), after = row.part(index + 1);
    if (before.isDecimalSeparator() || after.isDecimalSeparator())
        return false;
    // A result right after another result is an operand just when the one before is a "×" that was
    // added too.
    if (isResult(before.segment(), data))
        return before.isSymbol("×");
    // In a row ending in "%", a base that was added together with the sign after it is recognised
    // by that sign, and stays out of the question.
    return !isResult(after.segment(), data) || !row.lastPart().isSymbol("%");
}

// Adds the symbols of one node to the sequence. Children are sent back through
// interpretedStringFunc, which makes a new Walk on the same data, so the order of the calls is the
// order of the symbols.
class Walk {
public:
    explicit Walk(CalcSolver::WalkData& data) : data(data) {}

    void add(const CalcNode& node);
    /// A value that was found for it.
    void addUnknown(const CalcNode& value) { addWritten("?", value); }

private:
    // This takes the way through the callback and not straight to add(), since the callback is
    // what leaves out earlier results among the children.
    void walk(const CalcNode& node) { node.visit(CalcSolver::interpretedStringFunc, &data); }
    // The symbol names its ink by indexes into data.items, by which the solved nodes can later be
    // laid over the same strokes.
    void addWritten(const nivu::String& text, const CalcNode& node) {
        data.sequence.append({text, CalcSolver::itemIndexes(node.segment().items(), data.items)});
    }
    /// Each character is a symbol that nobody wrote.
    void addMarks(std::string_view marks) {
        for (const char mark : marks)
            data.sequence.append({mark, {}});
    }
    /// The node in square brackets, after the marks that say what it is.
    void addGroup(const CalcNode& node, std::string_view marks = {}) {
        addMarks(marks);
        addMarks("[");
        walk(node);
        addMarks("]");
    }

    void addOperand(const CalcNode& node, bool isInPlaceOfOne = true);
    void addExponent(const CalcNode& exponent);
    void addFraction(const CalcNode& fraction);
    void addFraction(const CalcNode& numerator, const CalcNode& bar, const CalcNode& denominator);
    void addPresuperscript(const CalcNode& node);

    CalcSolver::WalkData& data;
};

// Operands go through addOperand, which can turn a found value back into "?"; other parts go
// through walk, where an earlier result without a "?" adds nothing.
void Walk::add(const CalcNode& node) {
    switch (node.type()) {
        case Candidate::Terminal:
            return addWritten(node.label(), node);
        case Candidate::HorizontalPair:
            for (int i = 0; i < node.partCount(); ++i)
                addOperand(node.part(i), isOperandOf(node, i, data));
            return;
        case Candidate::Fence:
            for (const Segment& part : node.parts())
                addOperand(part);
            return;
        case Candidate::Superscript:
            addOperand(node.part(0));
            return addExponent(node.part(1));
        case Candidate::Subscript:
            walk(node.part(0));
            return addGroup(node.part(1), "_");
        // Part 1 is the subscript and part 2 the superscript, so x with 1 below and 2 above gives
        // x_[1]^[2].
        case Candidate::SubSuperscript:
            walk(node.part(0));
            addGroup(node.part(1), "_");
            return addGroup(node.part(2), "^");
        case Candidate::Underscript:
            addGroup(node.part(0));
            return addGroup(node.part(1), "__");
        case Candidate::Overscript:
            addGroup(node.part(0));
            return addGroup(node.part(1), "^^");
        case Candidate::UnderOverscript:
            addGroup(node.part(0));
            addGroup(node.part(1), "__");
            return addGroup(node.part(2), "^^");
        case Candidate::Fraction:
            return addFraction(node);
        case Candidate::BarUnderscript:
            // The bar is part 0 here and part 1 in the case below. The empty segment stands for
            // the missing side, which still gets its pair of brackets.
            return addFraction(Segment(), node.part(0), node.part(1));
        case Candidate::BarOverscript:
            return addFraction(node.part(0), node.part(1), Segment());
        case Candidate::Sqrt:
            // The outer pair holds the root sign and its radicand together: [√[2]].
            addMarks("[");
            walk(node.part(0));
            addGroup(node.part(1));
            return addMarks("]");
        case Candidate::Presuperscript:
            return addPresuperscript(node);
        default:
            return;
    }
}

/// A value that was found for "?" is "?" again. Left out, it would turn "2×?-1" into "2×-1".
void Walk::addOperand(const CalcNode& node, bool isInPlaceOfOne) {
    // In "2×3-1", where 3 was found for a "?", the 3 becomes "?" again. A value holding two or
    // more written "?" is walked instead, so that each gets its own symbol. A lone symbol without
    // digits, such as an added sign or bracket, is no value.
    if (isInPlaceOfOne && isResult(node.segment(), data) &&
        writtenUnknowns(node.segment()).size() < 2 &&
        (node.type() != Candidate::Terminal || node.label().containsOneCharOf("0123456789")))
        addUnknown(node);
    else
        walk(node);
}

/// An earlier result may have put a level of a tower into brackets. They go, the level stays one.
void Walk::addExponent(const CalcNode& exponent) {
    // An exponent is normally one group, so 2^3^2 gives 2^[3^[2]]. When the lowest level stands in
    // brackets that a result added, the level and what is above it become two groups, ^[a]^[b].
    // The added brackets drop out in the walk, as results without a "?".
    const CalcNode level = exponent.part(0);
    if (exponent.type() != Candidate::Superscript || level.type() != Candidate::Fence ||
        !isResult(level.part(0).segment(), data) || !isResult(level.lastPart().segment(), data))
        return addGroup(exponent, "^");
    addGroup(level, "^");
    // The rest may be a tower with added brackets as well, so it gets the same check.
    addExponent(exponent.part(1));
}

void Walk::addFraction(const CalcNode& fraction) {
    if (fraction.partCount() == 0)
        return;
    // The index of the bar: 1 behind a numerator, 0 when the numerator is missing. For 1 over 2
    // the symbols are [[1]/[2]], with the fraction slash naming the ink of the bar; a missing side
    // is left out with its brackets.
    const int bar = beginsWithNumerator(fraction) ? 1 : 0;
    addMarks("[");
    if (bar == 1)
        addGroup(fraction.part(0));
    addWritten(nivu::Char::fractionSlash, fraction.part(bar));
    if (bar + 1 < fraction.partCount())
        addGroup(fraction.part(bar + 1));
    addMarks("]");
}

void Walk::addFraction(const CalcNode& numerator, const CalcNode& bar,
                       const CalcNode& denominator) {
    addMarks("[");
    addGroup(numerator);
    addWritten(nivu::Char::fractionSlash, bar);
    addGroup(denominator);
    addMarks("]");
}

void Walk::addPresuperscript(const CalcNode& node) {
    const CalcNode base = node.part(0);
    // The cube root of 8 gives √_[3][8]: the index goes between the root sign and the radicand,
    // though it is the outer node that holds it.
    if (node.isRootWithIndex()) {
        walk(base.part(0));
        addGroup(node.part(1), "_");
        return addGroup(base.part(1));
    }
    // With any other base the script follows in a group marked "^^^", and the outer pair keeps
    // both together.
    addMarks("[");
    addGroup(base);
    addGroup(node.part(1), "^^^");
    addMarks("]");
}

}  // namespace

Segment CalcSolver::interpretedStringFunc(int, const Segment& segment, void* context) {
    auto& data = *static_cast<WalkData*>(context);
    // Four cases: written ink is walked; a result with one "?" becomes that "?"; one with several
    // is walked down to the single values; one with none adds no symbol, which is how the old
    // answer disappears.
    const int unknowns = isResult(segment, data) ? writtenUnknowns(segment).size() : 0;
    if (unknowns == 1)
        Walk(data).addUnknown(segment);
    else if (unknowns > 1 || !isResult(segment, data))
        Walk(data).add(segment);
    return segment;
}

// The list must be sorted by the order of InkItem, since the search is binary. The answer has one
// entry for each of the items, in their order, so -1 keeps the places aligned.
nivu::List<int> CalcSolver::itemIndexes(const nivu::List<InkItem>& items,
                                        const nivu::List<InkItem>& allItems) {
    nivu::List<int> indexes;
    indexes.reserve(items.size());
    for (const InkItem& item : items) {
        const auto found = std::lower_bound(allItems.begin(), allItems.end(), item);
        // lower_bound gives the first item that is not less, which may be a different one or the
        // end; the end is checked before it is read.
        const bool isThere = found != allItems.end() && *found == item;
        indexes.append(isThere ? static_cast<int>(found - allItems.begin()) : -1);
    }
    return indexes;
}

}  // namespace kx
