/*
 * Builds fields of guide boxes with one character each and reads them back. BoxRow places the
 * boxes and strokes, field joins one small field per box into a word, and boxedText and isInBoxes
 * check the text and the geometry of such a field.
 */
#include "support/boxes.h"

#include "support/inkbuilders.h"

namespace support {
namespace {

constexpr float side = 80;
constexpr float pitch = 100;
constexpr long long firstStroke = 10000;

}  // namespace

nivu::Rect BoxRow::box(int index) const {
    // From right to left the first of three boxes gets place 2, at x = 200.
    const int place = rightToLeft ? count - 1 - index : index;
    return nivu::Rect(pitch * static_cast<float>(place), 0, side, side);
}

kx::InkItem BoxRow::stroke(int index, long long time) const {
    const nivu::Point centre = box(index).center();
    // Runs from 20 to 60 within a box of 80, so the box's bounds stay unchanged.
    return drawn({centre - nivu::Point(20, 20), centre + nivu::Point(20, 20)}, time);
}

kx::InkField BoxRow::field(const nivu::String& characters) const {
    nivu::List<kx::InkField> boxes;
    for (int i = 0; i < count; ++i) {
        const nivu::String character = characters.mid(i, 1);
        // All made at once, as far as a clock can tell.
        nivu::List<kx::InkItem> ink{kx::InkItem::createGuideBox(box(i), nivu::TimeStamp(1))};
        // A space keeps its label but gets no ink, like a box never written in, whose label is
        // empty.
        if (character != "_" && character != " ")
            ink.append(stroke(i, firstStroke + 100 * i));
        boxes.append(kx::InkField::fromItemList(ink, character == "_" ? "" : character));
    }
    kx::InkField field = kx::InkField::grafted(boxes, kx::Candidate::Word);
    kx::InkLayout layout;
    layout.setModifiers(kx::InkLayout::Iso);
    field.setInkLayout(layout);
    return field;
}

nivu::String boxedText(const kx::InkField& field) {
    nivu::String text;
    for (const kx::Segment& box : field.segments(kx::Candidate::Char)) {
        const nivu::String label = box.selectedCandidate().label();
        text += label.isEmpty() ? "_" : label;
    }
    return text;
}

bool isInBoxes(const kx::InkField& field, const BoxRow& row) {
    const nivu::List<kx::Segment> boxes = field.segments(kx::Candidate::Char);
    if (boxes.size() != row.count)
        return false;
    // Equal bounds mean that no ink sticks out of the box.
    for (int i = 0; i < row.count; ++i)
        if (boxes[i].inkRange().filtered(kx::InkItem::GuideBox).rangeCount() != 1 ||
            boxes[i].inkRange().boundingRect() != row.box(i))
            return false;
    return true;
}

}  // namespace support
