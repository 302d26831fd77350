// A calculation as text in which square brackets group: 2^[n+1], [[1+2]/3].
#include "im/calc/calcwriter.h"

namespace kx {

namespace {

// As with the spreadsheet, a writer lives for one node, and what must last is kept in the shared
// data.
class TextWriter : CalcLineWriter {
public:
    explicit TextWriter(void* context)
        : CalcLineWriter(CalcOutput::interpretedStringFuncText, context, "[", "]") {}

    void writeNode(const CalcNode& node);

private:
    void writeFence(const CalcNode& fence);
};

void TextWriter::writeNode(const CalcNode& node) {
    switch (node.type()) {
        case Candidate::Terminal:
            // A bracket that was written gets a backslash, "\[", so that it cannot be taken for
            // one that groups.
            return write(node.isSymbol("[") || node.isSymbol("]") ? "\\" : "", node.label());
        case Candidate::HorizontalPair:
            // In the side of a fraction a row of several members gets brackets: 1+2 over 3 gives
            // [[1+2]/3].
            return writeRow(node, [&] {
                for (const Segment& member : node.parts())
                    write(member);
            });
        case Candidate::Fence:
            // A row directly inside written brackets gets no pair of its own, so (1+2) over 3
            // gives [(1+2)/3].
            return writeFenced([&] { writeFence(node); });
        case Candidate::Superscript:
            return write(node.part(0), "^[", node.part(1), "]");
        case Candidate::Subscript:
            return write(node.part(0), "_[", node.part(1), "]");
        case Candidate::SubSuperscript:
            // The superscript comes first although it is the last part: x, 1, 2 gives x^[2]_[1].
            return write(node.part(0), "^[", node.part(2), "]_[", node.part(1), "]");
        case Candidate::Underscript:
            return write("[", node.part(0), "]__[", node.part(1), "]");
        case Candidate::Overscript:
            return write("[", node.part(0), "]^^[", node.part(1), "]");
        case Candidate::UnderOverscript:
            // As with the side scripts, what is above precedes what is below. The base is
            // bracketed because it may be longer than one symbol.
            return write("[", node.part(0), "]^^[", node.part(2), "]__[", node.part(1), "]");
        case Candidate::Fraction:
        case Candidate::BarUnderscript:
        case Candidate::BarOverscript:
            // This pair belongs to the notation and is written in any case; writeFraction decides
            // on its own about brackets for a nested fraction.
            write("[");
            writeFraction(node);
            return write("]");
        case Candidate::Sqrt:
            return write(node.part(0), "[", node.part(1), "]");
        case Candidate::Presuperscript:
            if (node.isRootWithIndex())
                return write(node.part(0).part(0), "_[", node.part(1), "][", node.part(0).part(1),
                             "]");
            return write("^[", node.part(1), "][", node.part(0), "]");
        default:
            return;
    }
}

void TextWriter::writeFence(const CalcNode& fence) {
    for (const Segment& part : fence.parts()) {
        // Just this label is exchanged; other parts, written square brackets included, go through
        // writeNode and get their backslash there.
        if (CalcNode(part).label() == "∥")
            write("‖");
        else
            write(part);
    }
}

}  // namespace

Segment CalcOutput::interpretedStringFuncText(int, const Segment& segment, void* context) {
    TextWriter(context).writeNode(segment);
    return segment;
}

}  // namespace kx
