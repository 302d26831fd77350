#include <algorithm>
#include <cmath>
#include <map>

#include "im/cursive/cursiveoracle.h"
#include "im/text/linefinder.h"
#include "ink/inkdebug.h"

namespace kx {

namespace {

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
    if (next == undersized.size())
        return -1;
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
    if (height == 0 || field.inkLayout().modifiers().has(InkLayout::NoOversize))
        return false;
    const auto isOversized = [height](const InkItem& item) {
        return item.is(InkItem::Stroke) && item.boundingRect().getHeight() > height;
    };
    const InkRange ink = field.topLevelSegment().inkRange();
    return std::ranges::any_of(field.pendingStrokes(), isOversized) ||
           std::ranges::any_of(ink.ranges(), [&](const ItemRange& range) {
               return !range.isEmpty() && isOversized(range.item());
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
    LineFinder finder(seenInk);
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

}  // namespace

void CursiveOracle::updatePendingStrokeLines() {
    context->pendingStrokeLines.clear();
    context->lineRanges.clear();
    const InkField& field = context->field;
    const InkLayout layout = field.inkLayout();
    const nivu::List<InkItem> strokes = field.pendingStrokes();
    if (strokes.isEmpty() && !layout.modifiers().has(InkLayout::ForceReco))
        return;
    ValuedLines lines;
    const InkRange ink = field.topLevelSegment().inkRange();
    if (!keepsLines(layout) && !(ink.isEmpty() && strokes.size() == 1)) {
        context->pendingLinesFlag =
            hasOversizedStroke(field, layout.guidelineGap() * oversizeFactor);
        InkDebug(nivu::Log::Inputs)
            << *this
            << (context->pendingLinesFlag ? "OversizeHandling is activated."
                                          : "No OversizeHandling detected.");
        lines = findLines(*recognizer, field, context->pendingLinesFlag);
    }
    if (lines.ranges.isEmpty())
        lines = {{ink}, {0}};
    LineFinder finder(lines.ranges);
    for (const InkItem& stroke : strokes) {
        int line = finder.lineOf(stroke);
        if (line == -1) {
            line = finder.lineNearTo(stroke.boundingRect());
            lines.ranges[line].append(InkRange(stroke));
        }
        context->pendingStrokeLines.append(lines.values[line]);
    }
    context->lineRanges = lines.ranges;
}

}  // namespace kx
