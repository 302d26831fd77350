// A calculation as a spreadsheet formula, up to its equals sign.
//
// A spreadsheet reads some things otherwise than a person does, and says nothing: -2^2 is 4, 2^3^2
// is 64, 200+10% is 200.1 and ln2 is a cell. Those get parentheses. What it refuses openly, such as
// "!" or a bar, stays as it was written.
#include <algorithm>

#include "im/calc/calcwriter.h"
#include "solver/valuefunctions.h"

namespace kx {

namespace {

// A row's members are its parts in reading order; the checks below look at neighbours by index in
// it.
bool isRow(const CalcNode& node) {
    return node.type() == Candidate::HorizontalPair;
}

bool isSign(const CalcNode& node) {
    return node.isSymbol("+") || node.isSymbol("-");
}

bool isDivisionSign(const CalcNode& node) {
    return node.isSymbol("/") || node.isSymbol("÷");
}

// writeMembers stops at such a sign, so the approximate signs end a formula just as "=" does.
bool isEqualsSign(const CalcNode& node) {
    const nivu::String label = node.label();
    return label == "=" || label == "≃" || label == "≈";
}

bool isNumber(const CalcNode& node) {
    // Digits may stand as separate symbols, so a row counts as a number when its members do: "1",
    // "2", ".", "5" pass together. An empty label passes too, as nothing in it is out of place.
    if (isRow(node))
        return std::ranges::all_of(node.parts(), isNumber);
    return node.type() == Candidate::Terminal &&
           node.label().string().find_first_not_of("0123456789.,") == std::string::npos;
}

/// Whether it reads as one operand beside any operator.
bool isClosed(const CalcNode& node) {
    // A power is not closed, so 2^3^2 comes out as 2^(3^2): the exponent is itself a Superscript
    // and gets parentheses from writeOperand.
    const Candidate::Type type = node.content().type();
    return type == Candidate::Terminal || type == Candidate::Fence || type == Candidate::Sqrt ||
           isNumber(node);
}

/// Also with a base or an exponent on it.
bool isFunctionName(const CalcNode& node) {
    // Scripts are peeled off down to the base, so a name carrying both an exponent and a base is
    // still found.
    if (node.type() == Candidate::Superscript || node.type() == Candidate::Subscript)
        return isFunctionName(node.part(0));
    return node.type() == Candidate::Terminal &&
           solver::functionNamed(node.label().toLower()) != solver::Function::None;
}

/// Whether a minus before it would be raised with the base.
bool beginsWithPower(const CalcNode& node) {
    // The leftmost thing written decides: the first member of a row, then the numerator of a
    // fraction. A root with an index counts because writeRootWithIndex spells it as a power.
    if (isRow(node))
        return beginsWithPower(node.part(0));
    if (node.isFraction())
        return beginsWithPower(node.numerator());
    return node.type() == Candidate::Superscript || node.isRootWithIndex();
}

// Signs are taken off one at a time, so a fraction behind a minus is still seen as one.
bool isFractionButForSigns(const CalcNode& wrapped) {
    const CalcNode node = wrapped.content();
    if (isRow(node) && node.partCount() == 2 && isSign(node.part(0)))
        return isFractionButForSigns(node.part(1));
    return node.isFraction();
}

/// A base, an operator, a value and the percent sign.
bool isPercentage(const CalcNode& row) {
    // "200+10%" must be exactly these four members: 200, +, 10 and %. A longer row is written
    // member by member, and so is a percentage after a minus that has no base.
    return row.partCount() == 4 && row.lastPart().isSymbol("%") &&
           (isSign(row.part(1)) || row.part(1).isSymbol("×"));
}

// Index 0 asks for part(-1), and relies on that being neither a sign nor a function name, so the
// first member gets no parentheses.
bool needsParentheses(const CalcNode& row, int index) {
    const CalcNode before = row.part(index - 1), member = row.part(index);
    // 1÷ followed by the fraction 2/3 is 1.5, but 1/2/3 would be read from the left as one sixth.
    // Hence 1/(2/3).
    if (isDivisionSign(before))
        return isFractionButForSigns(member);
    // Just a minus that opens the row is a sign: -2^2 becomes -(2^2), which is -4. In 5-2^2 the
    // minus subtracts, and the power is taken first anyway.
    if (index == 1 && before.isSymbol("-"))
        return beginsWithPower(member);
    // "ln" and "2" become ln(2). An argument that is a fence brings its own parentheses.
    return isFunctionName(before) && member.content().type() != Candidate::Fence;
}

// One writer is made for each node visited, so it keeps nothing between nodes; the text and the
// flags are in the shared data.
class SpreadsheetWriter : CalcLineWriter {
public:
    explicit SpreadsheetWriter(void* context)
        : CalcLineWriter(CalcOutput::interpretedStringFuncSpreadsheet, context, "(", ")") {}

    void writeNode(const CalcNode& node);

private:
    void writeSymbol(const nivu::String& label) {
        write(label == "×" ? "*" : label == "÷" ? "/" : label == "π" ? "PI()" : label);
    }
    // Going through writeFenced tells a row or a fraction inside that it is bracketed already;
    // otherwise one in the side of a fraction could get a second pair.
    void writeInParentheses(const CalcNode& node) {
        writeFenced([&] { write("(", node, ")"); });
    }
    void writeOperand(const CalcNode& node) {
        if (isClosed(node))
            write(node);
        else
            writeInParentheses(node);
    }
    void writeMembers(const CalcNode& row);
    void writePercentage(const CalcNode& row);
    void writeRootWithIndex(const CalcNode& root);
};

// Children go back through the callback given to the constructor, which calls this again on a new
// writer with the same data. The order of the writes is therefore the order of the text.
void SpreadsheetWriter::writeNode(const CalcNode& node) {
    switch (node.type()) {
        case Candidate::Terminal:
            return writeSymbol(node.label());
        case Candidate::HorizontalPair:
            return writeRow(
                node, [&] { isPercentage(node) ? writePercentage(node) : writeMembers(node); });
        case Candidate::Fence:
            // The brackets are themselves parts of the fence and are written as ordinary symbols.
            return writeFenced([&] {
                for (const Segment& part : node.parts())
                    write(part);
            });
        case Candidate::Superscript:
            // Both sides need the check: (1/2)^(n+1) would mean something else without either
            // pair.
            writeOperand(node.part(0));
            write("^");
            return writeOperand(node.part(1));
        case Candidate::Subscript:
            return write(node.part(0), "_", node.part(1));
        case Candidate::Fraction:
        case Candidate::BarUnderscript:
        case Candidate::BarOverscript:
            return writeFraction(node);
        // Part 0 is the root sign, which the name SQRT replaces; part 1 is the radicand.
        case Candidate::Sqrt:
            write("SQRT");
            return writeInParentheses(node.part(1));
        case Candidate::Presuperscript:
            if (node.isRootWithIndex())
                return writeRootWithIndex(node);
            // A script before its base that is no root index has no spelling here, and is treated
            // like the notations below.
            [[fallthrough]];
        case Candidate::SubSuperscript:
        case Candidate::Underscript:
        case Candidate::Overscript:
        case Candidate::UnderOverscript:
            // Nothing is written for the node, and the flag is the one trace that the formula
            // lacks a piece.
            data.isIncomplete = true;
            return;
        default:
            return;
    }
}

void SpreadsheetWriter::writeMembers(const CalcNode& row) {
    // Stops at the first equals sign, so "1+2=3" gives "1+2". In a nested row it ends that row
    // alone.
    for (int i = 0; i < row.partCount() && !isEqualsSign(row.part(i)); ++i) {
        if (needsParentheses(row, i))
            writeInParentheses(row.part(i));
        else
            write(row.part(i));
    }
}

// With a sign the percentage is a share of the base: 200+10% becomes 200*(1+10%), which is 220.
// With "×" the plain 200*10% is already right, at 20.
void SpreadsheetWriter::writePercentage(const CalcNode& row) {
    const bool isShareOfBase = isSign(row.part(1));
    write(row.part(0), isShareOfBase ? "*(1" : "", row.part(1));
    writeOperand(row.part(2));
    write(isShareOfBase ? "%)" : "%");
}

// Part 0 is the root with its radicand and part 1 the index, so the cube root of 8 becomes
// (8)^(1/(3)).
void SpreadsheetWriter::writeRootWithIndex(const CalcNode& root) {
    writeInParentheses(root.part(0).part(1));
    write("^(1/");
    writeInParentheses(root.part(1));
    write(")");
}

}  // namespace

// The result is the text gathered in the context; the segment is handed back unchanged.
Segment CalcOutput::interpretedStringFuncSpreadsheet(int, const Segment& segment, void* context) {
    SpreadsheetWriter(context).writeNode(segment);
    return segment;
}

}  // namespace kx
