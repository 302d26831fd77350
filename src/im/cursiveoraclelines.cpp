#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <utility>
#include <vector>

#include "im/cursiveoracle.h"
#include "im/editgeometry.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {

namespace {

bool isLineBreak(const Segment& word) {
    return word.selectedCandidate().isLineBreak();
}

InkRange inkOf(const nivu::List<InkItem>& items) {
    nivu::List<InkRange> parts;
    for (const InkItem& item : items)
        parts.append(InkRange(item));
    return InkRange::unionOf(parts);
}

/// Whether the lines are those that the text has, and nobody looks for others.
bool keepsLines(const InkLayout& layout) {
    return layout.modifiers().has(nivu::Flags(InkLayout::EDTL) | InkLayout::NoTLE);
}

/// Says on which line ink lies.
class LineFinder {
public:
    explicit LineFinder(const nivu::List<InkRange>& lines) : lines(lines) {
        for (int i = 0; i < lines.size(); ++i)
            for (const ItemRange& range : this->lines[i].ranges())
                parts.emplace_back(&range, i);
        std::ranges::stable_sort(parts, {}, itemOf);
    }

    /// The first line that holds all of it, -1 when none does.
    int lineOf(const ItemRange& ink) const {
        for (const auto& [range, line] : std::ranges::equal_range(parts, ink.item(), {}, itemOf))
            if (range->contains(ink))
                return line;
        return -1;
    }

    /// By height. Typed text lies nowhere, and ink is near it only when all text is typed.
    int lineNearTo(const nivu::Rect& box) const {
        constexpr float farAway = std::numeric_limits<float>::infinity();
        int nearest = 0;
        float nearestDistance = farAway;
        for (int i = 0; i < lines.size(); ++i) {
            const nivu::Rect line = lines[i].boundingRect();
            const float distance =
                line.isNull() ? farAway : std::abs(line.center().y() - box.center().y());
            if (distance <= nearestDistance) {
                nearest = i;
                nearestDistance = distance;
            }
        }
        return nearest;
    }

private:
    using Part = std::pair<const ItemRange*, int>;
    static const InkItem& itemOf(const Part& part) { return part.first->item(); }

    const nivu::List<InkRange> lines;
    std::vector<Part> parts;
};

/// A line that the engine sees.
struct SeenLine {
    InkRange ink;    ///< whose place the engine knows
    InkRange typed;  ///< what else it puts there, and the ink again
    // Of the lines of the text that it stands for; -1 when it is new
    int firstNumber = -1;
    int lastNumber = -1;
};

/// A line of the text without ink whose place the engine knows.
struct UndersizedLine {
    InkRange ink;
    int number;
    int lineAbove;  ///< the lowest seen line with text from before this one, or -1
};

/// Lines from top to bottom. The value of a line that the text has is its number; new lines follow
/// it in fractions.
struct ValuedLines {
    nivu::List<InkRange> ranges;
    nivu::List<float> values;
};

/// Puts undersized lines in their places among those that the engine sees.
class LineMerge {
public:
    explicit LineMerge(const nivu::List<UndersizedLine>& undersized) : undersized(undersized) {}

    /// Lines come from top to bottom.
    void add(const SeenLine& line);
    ValuedLines finished();

private:
    int undersizedPartOf(const SeenLine& line, int& end) const;
    void addUndersized(int end);
    void append(const InkRange& line, int firstNumber, int lastNumber);

    const nivu::List<UndersizedLine> undersized;
    int next = 0;       ///< undersized line
    int seenCount = 0;  ///< seen lines added so far
    ValuedLines lines;
    int last = -1;      ///< number of the last line that the text has
    float step = 0.5f;  ///< from there to the next new line
};

void LineMerge::add(const SeenLine& line) {
    int end = undersized.size();
    const int part = undersizedPartOf(line, end);
    if (part == -1) {
        addUndersized(end);
        append(line.ink, line.firstNumber, line.lastNumber);
    } else {
        addUndersized(part);
        InkDebug(nivu::Log::Inputs) << "Appending closest undersized line at index" << part;
        const UndersizedLine& other = undersized[next++];
        append(line.ink.united(other.ink), other.number, other.number);
    }
    ++seenCount;
}

ValuedLines LineMerge::finished() {
    addUndersized(undersized.size());
    return lines;
}

/// The undersized line that a new one goes on, -1 when there is none. Those before `end` lie above.
int LineMerge::undersizedPartOf(const SeenLine& line, int& end) const {
    const nivu::Rect box = line.ink.boundingRect();
    int nearest = -1;
    float nearestDistance = 0;
    int lastTyped = -1;
    for (int i = next; i < undersized.size(); ++i) {
        const InkRange& other = undersized[i].ink;
        const nivu::Rect otherBox = other.boundingRect();
        const bool isTyped = other.is(InkItem::StringHolder);  // lies nowhere
        if (undersized[i].lineAbove >= seenCount ||
            (!isTyped && otherBox.getTop() > box.getBottom())) {
            end = i;
            break;
        }
        if (line.firstNumber != -1)
            continue;  // lines of the text stay apart
        if (isTyped) {
            if (other.intersects(line.typed))
                lastTyped = i;
        } else if (otherBox.getBottom() >= box.getTop()) {
            const float distance = std::abs(other.barycenter().y() - line.ink.barycenter().y());
            if (nearest == -1 || distance < nearestDistance) {
                nearest = i;
                nearestDistance = distance;
            }
        }
    }
    return nearest == -1 ? lastTyped : nearest;
}

void LineMerge::addUndersized(int end) {
    for (; next < end; ++next) {
        InkDebug(nivu::Log::Inputs) << "Appending undersized line at index" << next;
        append(undersized[next].ink, undersized[next].number, undersized[next].number);
    }
}

void LineMerge::append(const InkRange& line, int firstNumber, int lastNumber) {
    lines.ranges.append(line);
    if (firstNumber == -1) {
        lines.values.append(static_cast<float>(last) + step);
        step *= 1.5f;
    } else {
        lines.values.append(static_cast<float>(firstNumber));
        last = lastNumber;
        step = 0.5f;
    }
}

bool hasOversizedStroke(const InkField& field, float height) {
    const nivu::List<InkItem> items = field.items();
    return height != 0 && !field.inkLayout().modifiers().has(InkLayout::NoOversize) &&
           std::any_of(items.begin(), items.end(), [height](const InkItem& item) {
               return item.is(InkItem::Stroke) && item.boundingRect().getHeight() > height;
           });
}

/// The lines that the engine sees, without those of unplaced ink only.
nivu::List<SeenLine> seenLines(Recognizer& recognizer, const InkField& field,
                               const InkRange& unplaced) {
    nivu::List<Recognizer::HwrTagName> names;
    nivu::List<InkRange> ranges;
    recognizer.tag(recognizer.autoTagAlien(field), names, ranges);
    nivu::List<SeenLine> lines;
    for (int i = 0; i < ranges.size(); ++i) {
        const InkRange placed = ranges[i].substracted(unplaced);
        if (names[i] == Recognizer::TextLine && !placed.isEmpty())
            lines.append({placed, ranges[i]});
    }
    return lines;
}

/// Gives each line of the text to the seen line that has most of its ink, with all that the engine
/// left out. Returns the lines that remain.
nivu::List<UndersizedLine> matchLines(const nivu::List<InkRange>& text,
                                      nivu::List<SeenLine>& seen) {
    nivu::List<InkRange> seenInk;
    for (const SeenLine& line : seen)
        seenInk.append(line.ink);
    const LineFinder finder(seenInk);
    nivu::List<UndersizedLine> undersized;
    int lowest = -1;
    for (int number = 0; number < text.size(); ++number) {
        const InkRange& line = text[number];
        std::map<int, int> pieceCounts;
        InkRange leftOut;
        for (const ItemRange& range : line.ranges()) {
            const int place = finder.lineOf(range);
            if (place == -1)
                leftOut.append(range);
            else
                ++pieceCounts[place];
        }
        if (pieceCounts.empty()) {
            undersized.append({line, number, lowest});
            continue;
        }
        const auto [place, count] = *std::ranges::max_element(
            pieceCounts, {}, [](const auto& pieces) { return pieces.second; });
        lowest = std::max(lowest, place);
        SeenLine& home = seen[place];
        home.ink.append(leftOut);
        if (count + leftOut.rangeCount() > line.rangeCount() / 2) {
            home.firstNumber = home.firstNumber == -1 ? number : home.firstNumber;
            home.lastNumber = number;
        }
    }
    return undersized;
}

ValuedLines findLines(Recognizer& recognizer, InkField field, bool isOversized) {
    const InkRange ink = field.topLevelSegment().inkRange();
    InkRange unplaced = ink.filtered(InkItem::StringHolder);
    if (isOversized) {  // boxes go to the engine as strings
        unplaced.append(ink.filtered(InkItem::CharBox));
        InkLayout layout = field.inkLayout();
        layout.setModifiers(layout.modifiers() | InkLayout::NoAddChar);
        field.setInkLayout(layout);
    }
    nivu::List<SeenLine> seen = seenLines(recognizer, field, unplaced);
    LineMerge lines(matchLines(field.lineRangesFromLineBreaks(), seen));
    for (const SeenLine& line : seen)
        lines.add(line);
    return lines.finished();
}

bool isBoxed(const Segment& word) {
    return word.inkRange().has(InkItem::CharBox);
}

/// Whether new ink that ends at `right` comes behind the word.
bool isInFrontOf(float right, const Segment& word) {
    return isLineBreak(word) || word.inkRange().has(InkItem::Stroke) ||
           (isBoxed(word) && inkBox(word).getRight() < right);
}

/// Where new ink goes on a line: behind its words, and before the blank lines below them.
int endOfWords(const nivu::List<Segment>& words) {
    int end = words.size();
    for (int i = words.size() - 1; i >= 0; --i) {
        if (!words[i].isEmpty())
            return end;
        if (isLineBreak(words[i]))
            end = i;
    }
    return words.size();
}

}  // namespace

/// Writes the field to recognise line by line: what was read before, and the new ink where it
/// lies.
class CursiveOracle::FieldWriter {
public:
    FieldWriter(const CursiveOracle& oracle, const InkField& field,
                const nivu::List<InkItem>& newStrokes);

    InkField write();

private:
    struct Line {
        nivu::List<Segment> words;  ///< with the blank lines above and, for the last line, below
        nivu::List<InkItem> newStrokes;
        bool isJoined = false;  ///< made of several lines
    };

    InkRange inkOfNoWord(const InkField& result) const;
    void placeWords(const nivu::List<Segment>& words);
    void placeWord(Segment word);
    void append(const Segment& word, int line);
    void writeLine(const Line& line);
    void writeWord(Segment word, InkRange& newInk);
    void writeNewInk(const InkRange& newInk);
    void insertAmongBoxes(const Segment& newWord, float right);

    const CursiveOracle& oracle;
    const InkField field;
    const bool isOversized;
    const InkRange frozen;
    const InkRange alien;

    // The words on their way to their lines
    const LineFinder finder;
    nivu::List<Line> lines;      ///< one more than there are: for what has none
    nivu::List<Segment> blanks;  ///< met since the last word
    int lastLine = -1;           ///< of the last word

    nivu::List<Segment> written;
    nivu::List<InkRange> unfrozen;
    bool afterNewLine = false;
};

CursiveOracle::FieldWriter::FieldWriter(const CursiveOracle& oracle, const InkField& field,
                                        const nivu::List<InkItem>& newStrokes)
    : oracle(oracle),
      field(field),
      isOversized(oracle.context->pendingLinesFlag),
      frozen(field.tagRange(InkTag::Frozen)),
      alien(field.tagRange(InkTag::Alien)),
      finder(oracle.context->lineRanges),
      lines(std::vector<Line>(oracle.context->lineRanges.vector().size() + 1)) {
    for (const InkItem& stroke : newStrokes) {
        const int line = finder.lineOf(stroke);
        if (!stroke.isEmpty())
            (line == -1 ? lines.last() : lines[line]).newStrokes.append(stroke);
    }
}

InkField CursiveOracle::FieldWriter::write() {
    const nivu::List<Segment> words = field.segments(Candidate::Word);
    if (keepsLines(field.inkLayout())) {
        lines.first().words = words;
        if (!words.isEmpty() && isLineBreak(words.last()))
            std::swap(lines.first().newStrokes, lines.last().newStrokes);
    } else {
        placeWords(words);
    }
    for (const Line& line : lines)
        writeLine(line);

    InkField result = InkField::fromWordSegmentList(written);
    const InkRange unread = inkOfNoWord(result);
    if (!unread.isEmpty()) {
        written.append(oracle.buildWordSegment("#", unread));
        result = InkField::fromWordSegmentList(written);
    }
    const InkRange active = InkRange::unionOf(unfrozen);
    for (InkTag tag : field.tags()) {
        const bool mayThaw = tag.name() == InkTag::Frozen || tag.name() == InkTag::OutOfContext;
        if (mayThaw && tag.range().intersects(active))
            tag.setRange(tag.range().substracted(active));
        result.setTag(tag);
    }
    return result;
}

/// Known ink that did not get into the result.
InkRange CursiveOracle::FieldWriter::inkOfNoWord(const InkField& result) const {
    const InkRange ink = field.topLevelSegment().inkRange();
    const InkRange read = result.topLevelSegment().inkRange();
    return read.contains(ink) ? InkRange() : InkRange::getRealInkRange(ink.substracted(read));
}

void CursiveOracle::FieldWriter::placeWords(const nivu::List<Segment>& words) {
    for (const Segment& word : words) {
        if (word.isEmpty() || isLineBreak(word))
            blanks.append(word);
        else
            placeWord(word);
    }
    Line* last = &lines.first();
    for (Line& line : lines) {
        if (line.isJoined)
            line.words = InkField::fromWordSegmentList(line.words)
                             .formatted(InkField::EraseLineBreaks)
                             .segments();
        if (!line.words.isEmpty())
            last = &line;
    }
    last->words.extend(blanks);
}

/// Divides the word when it lies on several lines.
void CursiveOracle::FieldWriter::placeWord(Segment word) {
    const nivu::List<InkRange>& ranges = oracle.context->lineRanges;
    while (!word.isEmpty()) {
        Segment here = std::exchange(word, Segment());
        const InkRange ink = here.inkRange();
        int line = finder.lineOf(*std::ranges::find_if_not(ink.ranges(), &ItemRange::isEmpty));
        if (line == -1) {
            line = finder.lineNearTo(ink.boundingRect());
            InkDebug(nivu::Log::InputMethods)
                << oracle << "Error in updateFieldForRecognition processing line" << line;
        } else if (!ranges[line].contains(ink)) {
            Segment(here).split(ranges[line], here, word);
        }
        append(here, line);
    }
}

/// Takes the blanks along. The break that led from the last word's line to this one is left out: it
/// comes back when the lines are written.
void CursiveOracle::FieldWriter::append(const Segment& word, int line) {
    nivu::List<Segment>& words = lines[line].words;
    const auto lineBreak = std::find_if(blanks.begin(), blanks.end(), isLineBreak);
    const int breakIndex = static_cast<int>(lineBreak - blanks.begin());
    const bool hasBreak = breakIndex < blanks.size();
    if (!words.isEmpty()) {
        lines[line].isJoined = lines[line].isJoined || hasBreak;
    } else if (lastLine != -1) {
        if (hasBreak)
            lines[lastLine].words.extend(blanks.mid(0, breakIndex));
        blanks = blanks.mid(breakIndex + 1);
    }
    words.extend(blanks);
    words.append(word);
    blanks.clear();
    lastLine = line;
}

void CursiveOracle::FieldWriter::writeLine(const Line& line) {
    const bool isNew = line.words.isEmpty();
    if (isNew && line.newStrokes.isEmpty())
        return;
    // A new line takes the place of a blank one.
    const bool isBroken = written.isEmpty() || isLineBreak(written.last()) ||
                          (afterNewLine && !isNew && isLineBreak(line.words.first()));
    if (!isBroken)
        written.append(InkField::createLineBreak());
    afterNewLine = isNew;
    if (isNew) {
        for (const InkItem& stroke : line.newStrokes)
            written.append(oracle.buildWordSegment(nivu::Char::replacementChar, stroke));
        return;
    }
    InkRange newInk = inkOf(line.newStrokes);
    const int end = endOfWords(line.words);
    for (int i = 0; i < end; ++i)
        writeWord(line.words[i], newInk);
    if (!newInk.isEmpty())
        writeNewInk(newInk);
    written.extend(line.words.mid(end));
}

/// Words that may be read again lose their strokes to the new ink when strokes are larger than the
/// lines.
void CursiveOracle::FieldWriter::writeWord(Segment word, InkRange& newInk) {
    if (isOversized) {
        const InkRange ink = word.inkRange();
        const bool isSettled = frozen.contains(ink) || alien.contains(ink);
        if (!isSettled || oracle.rangeAndWordIntersects(newInk, word))
            word = oracle.removeStrokeItems(word, newInk);
    }
    const bool isLabelled = !word.selectedCandidate().label().isEmpty();
    if (!isLabelled && word.isEmpty())
        return;
    if (!isLabelled && word.inkRange().has(InkItem::Stroke)) {
        InkDebug(nivu::Log::Inputs) << oracle << "unfreezing isolated stroke seg" << word;
        unfrozen.append(word.inkRange());
    }
    written.append(word);
}

void CursiveOracle::FieldWriter::writeNewInk(const InkRange& newInk) {
    const Segment word = oracle.buildWordSegment(nivu::Char::replacementChar, newInk);
    InkDebug(nivu::Log::Inputs) << oracle << "inserting stroke seg" << word;
    unfrozen.append(newInk);
    if (isOversized)
        insertAmongBoxes(word, newInk.boundingRect().getRight());
    else
        written.append(word);
}

void CursiveOracle::FieldWriter::insertAmongBoxes(const Segment& newWord, float right) {
    const Segment space = oracle.buildWordSegment(" ", InkRange());
    int position = written.size();
    while (position > 0 && !isInFrontOf(right, written[position - 1]))
        --position;
    if (position > 0 && isBoxed(written[position - 1]) &&
        !written[position - 1].selectedCandidate().label().lastChar().isCJCharacter())
        written.insert(position++, space);
    written.insert(position, newWord);
    const int next = position + 1;
    if (next + 1 < written.size() && isBoxed(written[next]) &&
        !written[next].selectedCandidate().label().firstChar().isCJCharacter())
        written.insert(next, space);
}

void CursiveOracle::updateFieldForRecognition(int strokeCount) {
    const InkField field = context->tagsField.normalized(true);
    const nivu::List<InkItem> strokes = field.pendingStrokes();
    const nivu::List<InkItem> newStrokes = strokes.mid(0, strokeCount);
    context->gestureField = FieldWriter(*this, field, newStrokes).write();
    context->gestureField.setPendingStrokes(strokes.mid(newStrokes.size()));

    InkLayout layout = field.inkLayout();
    nivu::Flags<InkLayout::Modifier> modifiers = layout.modifiers();
    modifiers.remove(InkLayout::ForceReco);
    if (context->pendingLinesFlag)
        modifiers.add(InkLayout::NoAddChar);
    if (context->pendingLinesFlag || modifiers.has(InkLayout::NoTLE) ||
        field.topLevelSegment().inkRange().has(InkItem::StringHolder))
        modifiers.add(InkLayout::EDTL);
    layout.setModifiers(modifiers);
    context->gestureField.setInkLayout(layout);
}

void CursiveOracle::updatePendingStrokeLines() {
    context->pendingStrokeLines.clear();
    context->lineRanges.clear();
    const InkField& field = context->field;
    const InkLayout layout = field.inkLayout();
    const nivu::List<InkItem> strokes = field.pendingStrokes();
    if (strokes.isEmpty() && !layout.modifiers().has(InkLayout::ForceReco))
        return;
    const InkRange ink = field.topLevelSegment().inkRange();
    if (keepsLines(layout) || (ink.isEmpty() && strokes.size() == 1)) {
        context->lineRanges = {ink.united(inkOf(strokes))};
        context->pendingStrokeLines = std::vector<float>(strokes.vector().size());
        return;
    }

    context->pendingLinesFlag = hasOversizedStroke(field, layout.guidelineGap() * oversizeFactor);
    InkDebug(nivu::Log::Inputs) << *this
                                << (context->pendingLinesFlag ? "OversizeHandling is activated."
                                                              : "No OversizeHandling detected.");
    auto [ranges, values] = findLines(*recognizer, field, context->pendingLinesFlag);
    if (ranges.isEmpty()) {
        ranges.append(inkOf(strokes));
        values.append(0);
    }
    const LineFinder finder(ranges);
    for (const InkItem& stroke : strokes) {
        int line = finder.lineOf(stroke);
        if (line == -1) {
            line = finder.lineNearTo(stroke.boundingRect());
            ranges[line].append(InkRange(stroke));
        }
        context->pendingStrokeLines.append(values[line]);
    }
    context->lineRanges = ranges;
}

Segment CursiveOracle::removeStrokeItems(const Segment& word, InkRange& newInk) const {
    const InkRange strokes = word.inkRange().filtered(InkItem::Stroke);
    if (strokes.isEmpty())
        return word;
    newInk.append(strokes);
    Segment removed, kept;
    word.split(strokes, removed, kept);
    if (kept.isEmpty())
        return buildWordSegment(nivu::String(), InkRange());
    InkDebug(nivu::Log::InputMethods) << *this << "Cutting mixed unfrozen word segment" << word;
    InkDebug(nivu::Log::InputMethods) << *this << "keeping" << kept;
    return kept;
}

Segment CursiveOracle::buildWordSegment(const nivu::String& label, const InkRange& range) const {
    Candidate reading;
    reading.setType(Candidate::Char);
    reading.setLabel(label);
    Segment character;
    character.append(range);
    character.append(reading);
    character.selectLastCandidate();
    return character.promoted();
}

}  // namespace kx
