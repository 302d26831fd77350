// A calculation as a document of presentation MathML.
#include "im/calc/calcnode.h"
#include "im/calc/calcoutput.h"
#include "ink/beautification/quprautil.h"

namespace kx {

namespace {

using nivu::String;

// Below the space, XML 1.0 allows only tab, line feed and carriage return. It can't hold the
// others even as character references, so escaping would not help.
bool isAllowedInXml(std::uint32_t codePoint) {
    if (codePoint < ' ')
        return codePoint == '\t' || codePoint == '\n' || codePoint == '\r';
    return codePoint != 0xFFFE && codePoint != 0xFFFF;
}

/// The node's label with a replacement for each character that no document may hold.
String textOf(const CalcNode& node) {
    String text;
    for (const nivu::Char character : node.label().characters())
        text += isAllowedInXml(character.unicode()) ? character : nivu::Char::replacementChar;
    return text;
}

String attribute(const char* name, const CalcNode& bracket) {
    // The sign for parallel lines is swapped for the double vertical line, which is the character
    // meant for a bracket.
    String value = bracket.label() == "∥" ? "‖" : textOf(bracket);
    // The ampersand has to be replaced first. Done last, it would also hit the entities just
    // written and turn "&lt;" into "&amp;lt;".
    value.replace("&", "&amp;").replace("<", "&lt;").replace(">", "&gt;").replace("\"", "&quot;");
    return String(" ") + name + "=\"" + value + "\"";
}

// Writes one node as elements into the shared BeautifyData. Parts go back through the callback,
// which makes a new writer for each, so nesting follows the tree of the calculation. Each open
// needs its close with the same name.
class MathMLWriter {
public:
    // The context is dereferenced at once, so it must point to a BeautifyData and can't be null.
    explicit MathMLWriter(void* context) : data(*static_cast<BeautifyData*>(context)) {}

    void writeNode(const CalcNode& node);

private:
    void write(const CalcNode& node) { node.visit(CalcOutput::interpretedStringFuncHtml, &data); }
    void open(const std::string& tag) { QUPRAUtil::startElement("<" + tag + ">\n", data); }
    void close(const std::string& name) { QUPRAUtil::endElement("</" + name + ">\n", data); }
    void writeElement(const char* name, const CalcNode& content) {
        open(name);
        write(content);
        close(name);
    }
    /// Each of the parts in a row of its own.
    void writeRows(const char* name, std::initializer_list<CalcNode> parts) {
        // MathML tells base and scripts apart by their position alone. A row for each part keeps
        // the number of children right even when a part has several members or is empty.
        open(name);
        for (const CalcNode& part : parts)
            writeElement("mrow", part);
        close(name);
    }

    void writeFence(const CalcNode& fence);
    void writeOverscript(const CalcNode& node);
    void writeMultiscripts(const CalcNode& node);

    BeautifyData& data;
};

void MathMLWriter::writeNode(const CalcNode& node) {
    switch (node.type()) {
        case Candidate::Terminal:
            return QUPRAUtil::getHtmlFor(textOf(node), data);
        case Candidate::HorizontalPair:
            for (const Segment& member : node.parts())
                write(member);
            return;
        case Candidate::Fence:
            return writeFence(node);
        case Candidate::Superscript:
            return writeRows("msup", {node.part(0), node.part(1)});
        case Candidate::Subscript:
            return writeRows("msub", {node.part(0), node.part(1)});
        case Candidate::SubSuperscript:
            return writeRows("msubsup", {node.part(0), node.part(1), node.part(2)});
        case Candidate::Underscript:
            return writeRows("munder", {node.part(0), node.part(1)});
        case Candidate::Overscript:
            return writeOverscript(node);
        case Candidate::UnderOverscript:
            // The parts already stand in the order that the element wants: base, lower, upper.
            return writeRows("munderover", {node.part(0), node.part(1), node.part(2)});
        case Candidate::Fraction:
        case Candidate::BarUnderscript:
        case Candidate::BarOverscript:
            return writeRows("mfrac", {node.numerator(), node.denominator()});
        case Candidate::Sqrt:
            return writeElement("msqrt", node.part(1));
        case Candidate::Presuperscript:
            // The element for a root with an index wants the radicand first and the index second.
            // The radicand is part 1 of the inner root.
            if (node.isRootWithIndex())
                return writeRows("mroot", {node.part(0).part(1), node.part(1)});
            return writeMultiscripts(node);
        default:
            return;
    }
}

void MathMLWriter::writeFence(const CalcNode& fence) {
    const bool isWhole = fence.partCount() == 3;
    String tag = "mfenced";
    // Round brackets are the default of this element, so a fence that opens with "(" gets no
    // attributes. One written as "[x]" gets open="[" and close="]".
    if (fence.part(0).label() != "(") {
        tag += attribute("open", fence.part(0));
        if (isWhole)
            tag += attribute("close", fence.part(2));
    }
    // The opening tag carries the attributes, but the closing one must have the bare name.
    open(tag.string());
    writeElement("mrow", isWhole ? fence.part(1) : Segment());
    close("mfenced");
}

// Not done by writeRows, because two marks are replaced: a minus over the base becomes an overline
// and a "∧" a circumflex. Other marks, such as arrows, are written as ordinary content.
void MathMLWriter::writeOverscript(const CalcNode& node) {
    const CalcNode over = node.part(1);
    open("mover");
    writeElement("mrow", node.part(0));
    open("mrow");
    if (over.label() == "-")
        QUPRAUtil::append("<mo> &#x203E;<!--overline--> </mo>\n", data);
    else if (over.label() == "∧")
        QUPRAUtil::append("<mo> &#x005E;<!--circumflex accent--> </mo>\n", data);
    else
        write(over);
    close("mrow");
    close("mover");
}

// For a script in front of its base. What follows the prescripts element is read in pairs, lower
// script before upper, so an empty element has to fill the lower place or the script would sink
// below the line.
void MathMLWriter::writeMultiscripts(const CalcNode& node) {
    open("mmultiscripts");
    write(node.part(0));
    QUPRAUtil::addElement("\t<!-- base expression -->\n", data);
    open("mprescripts");
    close("mprescripts");
    QUPRAUtil::startElement("<none>", data);
    QUPRAUtil::addElement("\t<!-- presubscript -->\n", data);
    close("none");
    write(node.part(1));
    close("mmultiscripts");
}

}  // namespace

// Called by the walk for each node; it returns the segment as it came, since all output goes to
// the context.
Segment CalcOutput::interpretedStringFuncHtml(int, const Segment& segment, void* context) {
    MathMLWriter(context).writeNode(segment);
    return segment;
}

// Wraps the calculation in the root element, which must be opened before the walk and closed after
// it. The text is added to what data already holds.
void CalcOutput::writeMathMLDocument(const Segment& calculation, BeautifyData& data) {
    QUPRAUtil::startElement("<math xmlns='http://www.w3.org/1998/Math/MathML'>\n", data);
    calculation.beautified(0, interpretedStringFuncHtml, &data);
    // Changes the names of the inverse functions to their usual written form, "acos" to "arccos".
    // The pattern spans the whole element with its spaces, so the same letters inside a longer
    // name stay as they are.
    data.text.replace("<mi> acos </mi>", "<mi> arccos </mi>")
        .replace("<mi> asin </mi>", "<mi> arcsin </mi>")
        .replace("<mi> atan </mi>", "<mi> arctan </mi>");
    QUPRAUtil::endElement("</math>\n", data);
}

}  // namespace kx
