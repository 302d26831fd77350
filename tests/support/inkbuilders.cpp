/*
 * Builds ink and its reading together, so that tests know both without a recogniser. The pen's
 * methods nest: a sentence makes words, a word makes characters and a character makes one stroke,
 * which moves the pen's place and clock. The order of calls therefore decides where and when ink
 * stands. The free functions make single strokes, fields and boxes without such a state, and list
 * readings for comparison.
 */
#include "support/inkbuilders.h"

namespace support {
namespace {

constexpr float advance = 10;
constexpr float lineGap = 50;
constexpr float midlineShift = 10;
constexpr int strokeMs = 40;
constexpr int strokePeriodMs = 100;

kx::Segment spacing(const char* label) {
    return kx::Segment::fromLabel(label).promoted();
}

}  // namespace

// Uses the place and time as they are and then moves both on, so two calls never give the same
// stroke.
kx::InkItem Pen::stroke() {
    nivu::Path path;
    path.startAt(nivu::Point(x, baseline));
    for (int i = 1; i < 5; ++i)
        path.lineTo(nivu::Point(x + 2.0f * i, baseline - 2.5f * i));
    const nivu::TimeStamp start(time), end(time + strokeMs);
    x += advance;
    time += strokePeriodMs;
    return kx::InkItem::createStroke(path, start, end);
}

kx::Segment Pen::character(const nivu::String& label) {
    kx::Candidate reading;
    reading.setType(kx::Candidate::Char);
    reading.setLabel(label);
    kx::Segment character;
    character.append(reading);
    // The reading was just appended, so it is the last one.
    character.selectLastCandidate();
    character.append(kx::InkRange(stroke()));
    // Writing the stroke moved x but not the baseline, so it still fits this character.
    character.setBaseline(baseline);
    character.setBaselineSkew(0);
    character.setMidlineShift(midlineShift);
    return character;
}

kx::Segment Pen::word(const nivu::String& label) {
    // Blanks move the place but not the clock: the stroke after a space still begins 100 ms after
    // the one before it.
    if (label == " ") {
        x += advance;
        return spacing(" ");
    }
    if (label == "\n") {
        x = 0;
        baseline += lineGap;
        return spacing("\n");
    }
    kx::Candidate reading;
    reading.setType(kx::Candidate::Word);
    for (nivu::Char c : label.characters())
        reading.append(character(c));
    return kx::Segment::fromCandidate(reading);
}

// Each blank is a word of its own: "ab c" gives "ab", " " and "c".
kx::Segment Pen::sentence(const nivu::String& text) {
    kx::Candidate reading;
    reading.setType(kx::Candidate::Sentence);
    nivu::String letters;
    // Does nothing without letters, so blanks at the start, at the end or in a row make no empty
    // words.
    const auto finishWord = [&] {
        if (!letters.isEmpty())
            reading.append(word(letters));
        letters.clear();
    };
    for (nivu::Char c : text.characters()) {
        if (c != ' ' && c != '\n') {
            letters += c;
            continue;
        }
        // Must come before the blank's word, which moves the pen away from where the letters
        // belong.
        finishWord();
        reading.append(word(c));
    }
    // The last word has no blank behind it to finish it.
    finishWord();
    return kx::Segment::fromCandidate(reading);
}

kx::InkItem stroke(std::initializer_list<nivu::Point> points, long long time) {
    nivu::Path path;
    for (const nivu::Point& point : points)
        path.lineTo(point);
    return kx::InkItem::createStroke(path, nivu::TimeStamp(time));
}

kx::InkItem straightStroke(int pointCount, long long time) {
    nivu::Path path;
    for (int i = 0; i < pointCount; ++i)
        path.lineTo(10.0f * i, 0);
    return kx::InkItem::createStroke(path, nivu::TimeStamp(time));
}

kx::InkItem drawn(std::initializer_list<nivu::Point> corners, long long time) {
    constexpr float step = 2;
    nivu::Path path;
    // The first corner has no predecessor, so its line runs from the corner to itself and the
    // empty path isn't asked for its last element.
    for (const nivu::Point& corner : corners)
        path.addSampledLine(path.isEmpty() ? corner : path.lastElement(), corner, step);
    return kx::InkItem::createStroke(path, nivu::TimeStamp(time));
}

nivu::List<kx::InkItem> strokes(const PenInk& ink) {
    nivu::List<kx::InkItem> items;
    for (const PenStroke& stroke : ink) {
        nivu::Path path;
        for (const PenPoint& point : stroke)
            path.lineTo(point.x, point.y);
        // Only the first and last times are kept, so each stroke needs at least one point.
        items.append(kx::InkItem::createStroke(path, nivu::TimeStamp(stroke.front().time),
                                               nivu::TimeStamp(stroke.back().time)));
    }
    return items;
}

// The pen is new each time, so two fields have their ink at the same places and times.
kx::InkField field(const nivu::String& text) {
    kx::InkField result;
    result.setTopLevelSegment(Pen().sentence(text));
    return result;
}

kx::Segment boxedWord(const nivu::String& label, float x, float y) {
    constexpr float size = 20;
    kx::Candidate reading;
    reading.setType(kx::Candidate::Word);
    for (const nivu::Char c : label.characters()) {
        kx::Segment character = kx::Segment::fromLabel(c);
        // The boxes touch: with x = 5 the first two begin at 5 and 25.
        character.setInkRange(kx::InkItem::createCharBox(nivu::Rect(x, y, size, size)));
        reading.append(character);
        x += size;
    }
    return kx::Segment::fromCandidate(reading);
}

kx::Segment withReadings(kx::Segment segment, std::initializer_list<const char*> labels) {
    for (const char* label : labels) {
        kx::Candidate reading;
        // New readings take the type of the selected one, so a word's alternatives are words.
        reading.setType(segment.selectedCandidate().type());
        reading.setLabel(label);
        segment.append(reading);
    }
    return segment;
}

nivu::List<nivu::String> readings(const kx::Segment& segment) {
    nivu::List<nivu::String> labels;
    for (const kx::Candidate& candidate : segment.candidates())
        labels.append(candidate.label());
    return labels;
}

nivu::String partLabels(const kx::Candidate& candidate) {
    nivu::String labels;
    for (const kx::Segment& part : candidate.segments()) {
        // Told by address, as a later part may have the same label as the first. Parts with an
        // empty label still get their bar: "ab", "" and "c" give "ab||c".
        if (&part != &candidate.segments().first())
            labels += "|";
        labels += part.selectedCandidate().label();
    }
    return labels;
}

}  // namespace support
