// A calculation as LaTeX, to stand inside a formula.
#include "im/calc/calcwriter.h"
#include "ink/beautification/quprautil.h"

namespace kx {

namespace {

using nivu::String;

/// No label can spell a command: two carets and a code would be any character to LaTeX.
String latexOf(const String& label) {
    return QUPRAUtil::getLatexFor(label).replace("^", "\\hat{} ");
}

/// What follows "\left" or "\right".
String delimiterOf(const CalcNode& bracket) {
    const String label = bracket.label();
    // A bare brace only groups in LaTeX; a backslash makes it a visible delimiter.
    if (label == "{" || label == "}")
        return "\\" + label;
    if (label == "|")
        return label;
    if (label == "∥")
        return "\\|";
    const String latex = latexOf(label);
    // A letter right after "\left" would become part of the command name: "\left" and "x" would
    // read as "\leftx". The space keeps them apart.
    return latex.firstChar().isLatinLetter() ? " " + latex : latex;
}

/// Null for an overscript that is no accent.
const char* accentOf(const CalcNode& overscript) {
    // Each command ends with an open brace, which writeNode closes after the base.
    static constexpr struct {
        const char *label, *command;
    } accents[] = {{"-", "\\overline {"},
                   {"∧", "\\widehat {"},
                   {"←", "\\overleftarrow {"},
                   {"→", "\\overrightarrow {"},
                   {"↔", "\\overleftrightarrow {"}};
    for (const auto& accent : accents)
        if (overscript.label() == accent.label)
            return accent.command;
    return nullptr;
}

/// A "]" would end the index early.
String indexOf(const CalcNode& root) {
    BeautifyData index;
    // The index goes into a buffer of its own, because its whole text must be known before it can
    // be decided whether it needs braces.
    root.part(1).visit(CalcOutput::interpretedStringFuncLatex, &index);
    return index.text.contains("]") ? "{" + index.text + "}" : index.text;
}

class LatexWriter : CalcWriter {
public:
    explicit LatexWriter(void* context)
        : CalcWriter(CalcOutput::interpretedStringFuncLatex, context) {}

    void writeNode(const CalcNode& node);
};

// Writes one node and hands its parts back to the callback, which makes a new writer on the same
// context. Scripts have their base in part 0. A type not listed writes nothing.
void LatexWriter::writeNode(const CalcNode& node) {
    switch (node.type()) {
        case Candidate::Terminal:
            return write(latexOf(node.label()));
        case Candidate::HorizontalPair:
            for (const Segment& member : node.parts())
                write(member);
            return;
        case Candidate::Fence:
            write("\\left", delimiterOf(node.part(0)), " ");
            if (node.partCount() == 3)
                write(node.part(1), "\\right", delimiterOf(node.part(2)), " ");
            return;
        case Candidate::Overscript:
            if (const char* accent = accentOf(node.part(1)))
                return write(accent, node.part(0), "}");
            // An overscript that is no accent is written like a power: "n" over "x" gives "x^{n}".
            [[fallthrough]];
        case Candidate::Superscript:
            return write(node.part(0), "^{", node.part(1), "}");
        case Candidate::Subscript:
        case Candidate::Underscript:
            return write(node.part(0), "_{", node.part(1), "}");
        case Candidate::SubSuperscript:
        case Candidate::UnderOverscript:
            // Part 1 is the lower script and part 2 the upper one, so a sum from "i" to "n" ends
            // in "^{n}_{i}".
            return write(node.part(0), "^{", node.part(2), "}_{", node.part(1), "}");
        case Candidate::Fraction:
        case Candidate::BarUnderscript:
        case Candidate::BarOverscript:
            // A side that the fraction lacks is an empty node. Its braces are written all the
            // same, since the command takes two arguments: "\dfrac {}{2}".
            return write("\\dfrac {", node.numerator(), "}{", node.denominator(), "}");
        case Candidate::Sqrt:
            return write("\\sqrt {", node.part(1), "}");
        case Candidate::Presuperscript:
            // The radicand is part 1 of the inner root, whose own sign is passed over. A cube root
            // of 8 gives "\sqrt [3] {8}".
            if (node.isRootWithIndex())
                return write("\\sqrt [", indexOf(node), "] {", node.part(0).part(1), "}");
            return write("^{", node.part(1), "}{", node.part(0), "}");
        default:
            return;
    }
}

}  // namespace

// The text gathers in the context, so a writer need not outlive its node. The segment goes back
// unchanged because the walk is only for reading.
Segment CalcOutput::interpretedStringFuncLatex(int, const Segment& segment, void* context) {
    LatexWriter(context).writeNode(segment);
    return segment;
}

}  // namespace kx
