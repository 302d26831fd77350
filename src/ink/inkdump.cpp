#include "ink/inkdump.h"

#include <algorithm>
#include <cstring>
#include <sstream>
#include <string>

#include "core/rect.h"
#include "ink/field/inkfield.h"
#include "ink/shapedata.h"

namespace kx {

namespace {

using nivu::toInt;

template <class Element, class Write>
void writeList(std::ostream& stream, const char* opening, const nivu::List<Element>& elements,
               const char* separator, Write write) {
    stream << opening;
    const char* before = "";
    for (const Element& element : elements) {
        stream << before;
        write(element);
        before = separator;
    }
    stream << ')';
}

void writeBox(std::ostream& stream, const char* opening, const InkItem& item) {
    const nivu::Rect box = item.boundingRect();
    stream << opening << toInt(box.getX()) << ',' << toInt(box.getY()) << ' '
           << toInt(box.getWidth()) << 'x' << toInt(box.getHeight()) << ", " << item.length()
           << " pts";
}

void writeKind(std::ostream& stream, const InkItem& item) {
    switch (item.type()) {
        case InkItem::FlowMarker:
            stream << "flow(" << item.flowMarker();
            break;
        case InkItem::GuideBox:
            writeBox(stream, "gid(", item);
            break;
        case InkItem::CharBox:
            writeBox(stream, "box(", item);
            break;
        case InkItem::StringHolder:
            stream << "str(" << item.length() << " chars";
            break;
        case InkItem::Stroke:
            stream << "ink(" << item.length() << " pts";
            break;
        case InkItem::Dot:
            stream << "dot(1 pt";
            break;
        case InkItem::Line:
            stream << "line(" << item.length() << " pts";
            break;
        case InkItem::Arc:
            stream << "arc(" << item.length() << " pts";
            break;
        case InkItem::Constraint:
            stream << "cst(" << toInt(item.barycenter().x()) << ',' << toInt(item.barycenter().y());
            break;
    }
}

void writeInterval(std::ostream& stream, const IntegerRange& range) {
    stream << '[' << range.begin() << '-' << range.end() << ']';
}

/// Nothing for a whole item; of many intervals only the first and the last.
void writeSelection(std::ostream& stream, const ItemRange& range) {
    constexpr int many = 6;
    const int count = range.rangeCount();
    if (count == 1 && range.rangeAt(0) == range.item().allPoints())
        return;
    stream << ':';
    writeInterval(stream, range.rangeAt(0));
    if (count >= many)
        stream << ",#" << count - 2;
    for (int i = count >= many ? count - 1 : 1; i < count; ++i) {
        stream << ',';
        writeInterval(stream, range.rangeAt(i));
    }
}

nivu::List<Segment> shapesOf(const Candidate& candidate) {
    Segment holder;
    holder.append(candidate);
    holder.selectLastCandidate();
    return holder.segmentsOfType(Candidate::Shape);
}

void writeShape(std::ostream& stream, const Segment& shape) {
    const Candidate candidate = shape.selectedCandidate();
    if (const auto* data = dynamic_cast<const ShapeData*>(candidate.typeParams().get()))
        stream << data->getShapeLabel();
}

struct TextLine {
    float baseline = Segment::baselineUndefined;
    float midlineShift = Segment::midlineShiftUndefined;
    bool isMixed = false;  ///< its words have different baselines

    void add(const Segment& word) {
        if (word.baseline() != Segment::baselineUndefined) {
            if (baseline != Segment::baselineUndefined && baseline != word.baseline())
                isMixed = true;
            baseline = word.baseline();
        }
        if (word.midlineShift() != Segment::midlineShiftUndefined)
            midlineShift = word.midlineShift();
    }
};

nivu::List<TextLine> textLines(const InkField& field) {
    nivu::List<TextLine> lines;
    const nivu::List<Segment> words = field.segments(Candidate::Word);
    if (words.isEmpty())
        return lines;
    lines.append(TextLine());
    for (const Segment& word : words) {
        lines.last().add(word);
        if (word.selectedCandidate().isLineBreak())
            lines.append(TextLine());
    }
    return lines;
}

void writeMetric(std::ostream& stream, float metric) {
    static_assert(Segment::baselineUndefined == Segment::midlineShiftUndefined);
    if (metric == Segment::baselineUndefined)
        stream << '?';
    else
        stream << toInt(metric);
}

void writeBaselines(std::ostream& stream, const nivu::List<TextLine>& lines) {
    if (lines.isEmpty())
        return;
    writeList(stream, " lines(", lines, ",", [&stream](const TextLine& line) {
        writeMetric(stream, line.baseline);
        if (line.isMixed)
            stream << '*';
    });
}

void writeLines(std::ostream& stream, const InkField& field) {
    const auto modifiers = field.inkLayout().modifiers();
    if (modifiers.has(InkLayout::Calc)) {
        writeBaselines(stream, {TextLine{field.topLevelSegment().baseline()}});
        return;
    }
    if (modifiers.has(InkLayout::Sketch))
        return;
    const nivu::List<TextLine> lines = textLines(field);
    writeBaselines(stream, lines);
    if (!lines.isEmpty())
        writeList(stream, " midlines(", lines, ",",
                  [&stream](const TextLine& line) { writeMetric(stream, line.midlineShift); });
}

/// In lower case when the tag covers only a part of the recognised ink.
nivu::String tagText(const InkTag& tag, const InkRange& recognised) {
    constexpr const char* names[] = {"User",  "Frozen",    "Freezing",     "Active",
                                     "Alien", "Transient", "OutOfContext", "Error"};
    if (tag.name() < InkTag::User || tag.name() > InkTag::Error)
        return "?";
    const nivu::String name = names[tag.name()];
    return tag.range() == recognised ? name : name.toLower();
}

}  // namespace

std::ostream& operator<<(std::ostream& stream, const InkLayout& layout) {
    const auto modifiers = layout.modifiers();
    if (layout.guidelineCount() == 0 && modifiers.isEmpty() &&
        layout.defaultDirection() == InkLayout::NoDirection)
        return stream;
    const struct {
        const char* name;
        bool holds;
    } flags[] = {
        {"Guidelines", layout.guidelineCount() != 0},
        {"NoSnap", modifiers.has(InkLayout::NoSnap)},
        {"ForceReco", modifiers.has(InkLayout::ForceReco)},
        {"Iso", modifiers.has(InkLayout::Iso)},
        {"Calc", modifiers.has(InkLayout::Calc)},
        {"Sketch", modifiers.has(InkLayout::Sketch)},
        {"NoTLE", modifiers.has(InkLayout::NoTLE)},
        {"EDTL", modifiers.has(InkLayout::EDTL)},
        {"NoOversize", modifiers.has(InkLayout::NoOversize)},
        {"NoAddChar", modifiers.has(InkLayout::NoAddChar)},
        {"LtoR", layout.defaultDirection() == InkLayout::LtoR},
        {"RtoL", layout.defaultDirection() == InkLayout::RtoL},
    };
    nivu::List<const char*> names;
    for (const auto& flag : flags) {
        if (flag.holds)
            names.append(flag.name);
    }
    writeList(stream, " layout(", names, ",", [&stream](const char* name) { stream << name; });
    return stream;
}

std::ostream& operator<<(std::ostream& stream, const ItemRange& range) {
    if (range.isEmpty())
        return stream << "empty";
    writeKind(stream, range.item());
    writeSelection(stream, range);
    return stream << ')';
}

std::ostream& operator<<(std::ostream& stream, const InkItem& item) {
    return stream << ItemRange(item);
}

std::ostream& operator<<(std::ostream& stream, const InkRange& range) {
    constexpr int most = 5;
    const int count = range.rangeCount();
    if (count == 0)
        return stream << "empty ink range";
    if (count == 1)
        return stream << "1 item:" << range.rangeAt(0);
    stream << count << " items:" << range.rangeAt(0);
    if (count > most)
        stream << ",...";
    for (int i = count > most ? count - 4 : 1; i < count; ++i)
        stream << ',' << range.rangeAt(i);
    return stream;
}

std::ostream& operator<<(std::ostream& stream, const InkLocation& location) {
    if (location.isAtBeginningOfItem())
        stream << "before ";
    else if (location.isAtEndOfItem())
        stream << "after ";
    else
        stream << "at point #" << location.point() << " of ";
    return stream << "item " << location.item();
}

std::ostream& operator<<(std::ostream& stream, const Candidate& candidate) {
    nivu::String label = candidate.label();
    label.replace("\n", "\u00B6");
    const nivu::List<Segment> shapes = shapesOf(candidate);
    if (!label.isEmpty() || shapes.isEmpty())
        stream << label;
    if (!shapes.isEmpty())
        writeList(stream, label.isEmpty() ? "shapes(" : "+shapes(", shapes, ", ",
                  [&stream](const Segment& shape) { writeShape(stream, shape); });
    if (candidate.flags() != 0)
        stream << '*';
    return stream;
}

std::ostream& operator<<(std::ostream& stream, const Segment& segment) {
    return stream << segment.selectedCandidate() << " with " << segment.inkRange();
}

std::ostream& operator<<(std::ostream& stream, const InkField& field) {
    const Segment tree = field.topLevelSegment();
    stream << tree;
    writeLines(stream, field);
    stream << field.inkLayout();
    const nivu::List<InkTag> tags = field.tags();
    if (!tags.isEmpty())
        writeList(stream, " tags(", tags, ",",
                  [&](const InkTag& tag) { stream << tagText(tag, tree.inkRange()).c_str(); });
    const int pending = field.pendingStrokes().size();
    if (pending > 0)
        stream << " pending(" << pending << ')';
    return stream;
}

void setDebuggerText(DebuggerText& buffer, std::string text) {
    const auto areBlanks = [](char a, char b) { return a == ' ' && b == ' '; };
    text.erase(std::unique(text.begin(), text.end(), areBlanks), text.end());
    std::size_t length = std::min(text.size(), sizeof buffer - 1);
    const auto isInsideCharacter = [&text](std::size_t at) { return (text[at] & 0xC0) == 0x80; };
    while (length > 0 && length < text.size() && isInsideCharacter(length))
        --length;
    std::memcpy(buffer, text.data(), length);
    buffer[length] = 0;
}

template <class T>
const char* dbT(const T& value) {
    static DebuggerText buffer;
    std::ostringstream stream;
    stream << value << ' ';
    setDebuggerText(buffer, stream.str());
    return buffer;
}

template const char* dbT(const nivu::Point&);
template const char* dbT(const nivu::Rect&);
template const char* dbT(const Segment&);

const char* db(const nivu::Point& point) {
    return dbT(point);
}

const char* db(const nivu::Rect& rect) {
    return dbT(rect);
}

const char* db(const Segment& segment) {
    return dbT(segment);
}

}  // namespace kx
