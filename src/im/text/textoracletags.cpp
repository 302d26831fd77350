/*
 * Decides which ink of a text field is frozen, and which frozen ink lies too far from active words
 * to serve as their context. An update starts from the tags already on the field: ink that has
 * grown old is added, then ink around new strokes and beside recent words is taken out again, so
 * nearness wins over age. Strokes shared between words are settled next, and context is judged
 * last, on the final split. The steps share one word list in text order, with marks kept by word
 * index, and leave a tagged field and a delay in the context.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>
#include <vector>

#include "im/edit/editgeometry.h"
#include "im/edit/freezelimits.h"
#include "im/text/textoracle.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"
#include "ink/inkfinder.h"

namespace kx {

struct TextOracle::Text {
    // Declared before `lines`, which is computed from it: members are initialised in the order of
    // their declaration.
    const nivu::List<Segment> words;
    const nivu::List<int> lines;  ///< of each word

    explicit Text(const InkField& field)
        : words(field.segments(Candidate::Word)), lines(InkField::lineNumbers(words)) {}

    int size() const { return words.size(); }
    bool isLineBreak(int word) const { return words[word].isLineBreak(); }
    bool beginsLine(int word) const { return word == 0 || lines[word] != lines[word - 1]; }
    int endOfLine(int word) const {
        return positionOf(std::upper_bound(lines.begin(), lines.end(), lines[word]));
    }
    int positionOf(nivu::List<int>::const_iterator line) const {
        return static_cast<int>(line - lines.begin());
    }
    /// A mark for every word.
    Marks unset() const { return std::vector<char>(words.vector().size()); }
    InkRange inkOf(const Marks& marked) const {
        nivu::List<InkRange> parts;
        for (int i = 0; i < size(); ++i)
            if (marked[i])
                parts.append(words[i].inkRange());
        return InkRange::unionOf(parts);
    }
    /// Marks the words that have no other ink.
    Marks within(const InkRange& ink) const {
        Marks marks = unset();
        InkFinder finder(ink);
        for (int i = 0; i < size(); ++i)
            marks[i] = finder.contains(words[i].inkRange());
        return marks;
    }
};

struct TextOracle::NearestWord {
    // -1 while no word has been found; `distance` has no meaning then.
    int position = -1;
    float distance = 0;
    bool touchesLine = false;  ///< the stroke lies on a word of its line, on this one or another
};

namespace {

// Above 0, which is what `retagDelay` gives when no ink is active.
constexpr int shortestRetagDelayMs = 10;

/// Boxes on a line, to be asked what stands over or under them.
class Stretches {
public:
    void add(const nivu::Rect& box) { ends.emplace_back(box.getLeft(), box.getRight()); }

    bool isEmpty() const { return ends.empty(); }

    /// To be called after the last `add`.
    void finish() {
        std::ranges::sort(ends);
        // A running maximum lets `overlap` look at one entry only. From 0..50 and 10..20 the
        // second becomes 10..50, so a box at 30..40 is still found under the first.
        for (size_t i = 1; i < ends.size(); ++i)
            ends[i].second = std::max(ends[i].second, ends[i - 1].second);
    }

    bool overlap(const nivu::Rect& box) const {
        // Finds the last stretch that starts left of the box's right edge. With a stretch 10..30,
        // a box 25..40 overlaps since 30 > 25, while a box 30..40 only touches it and does not
        // count.
        const auto behind = std::ranges::lower_bound(ends, box.getRight(), {}, &Ends::first);
        return behind != ends.begin() && (behind - 1)->second > box.getLeft();
    }

private:
    using Ends = std::pair<float, float>;
    std::vector<Ends> ends;  ///< the left one, and the farthest right one up to here
};

}  // namespace

void TextOracle::updateFieldTags(int strokeCount) {
    InkDebug(nivu::Log::InputMethods)
        << *this << "Tagging new parts processing" << strokeCount << "new strokes";
    const InkField& field = context->field;
    // Set before the early return, so that a field without words comes out with its tags unchanged
    // and no delay.
    context->tagsField = field;
    context->tagsDelay = 0;
    const Text text(field);
    if (text.size() == 0)
        return;

    // The one flag serves both directions: it goes to `shouldFreezeLine` when words freeze, and it
    // stops the walk to neighbouring words at line breaks when they become active again.
    const bool wholeLines = strokeCount != 0 && !config->unfreezeWordsAccrossLines();
    const nivu::TimeStamp now;
    InkRange frozen = field.tagRange(InkTag::Frozen);
    const Marks isRecent = freezeByAge(text, now, wholeLines, frozen);
    nivu::List<InkRange> active = inkAroundNewStrokes(text, strokeCount, wholeLines);
    if (!boxedWriting)
        active.extend(inkBesideRecentWords(text, isRecent));
    // Has to follow the freezing by age, so that an old word near a new stroke becomes active
    // again.
    frozen = frozen.substracted(InkRange::unionOf(active));
    Marks isFrozen = text.within(frozen);
    // Changes `frozen` and `isFrozen` as well, so the tags below must be built after this call.
    const InkRange activeInk = takeActiveInk(text, frozen, isFrozen);
    // Only words that have yet to grow old are worth another step when nothing is written.
    context->tagsDelay = retagDelay(strokeCount == 0 ? text.inkOf(isRecent) : activeInk, now);
    const bool linesStayWhole = !field.inkLayout().modifiers().has(InkLayout::NoTLE) &&
                                field.selectedLabel().contains("\n");
    context->tagsField =
        field.taggedWith(InkTag(InkTag::Frozen, frozen), false)
            .taggedWith(
                InkTag(InkTag::OutOfContext, outOfContext(text, frozen, isFrozen, linesStayWhole)),
                false);
}

// Walks the words in text order and remembers whether the last word that could be judged was
// frozen. A blank, or a word without a reading, has no age that counts and follows the word before
// it: in "old, blank, new, blank" the first blank freezes and the second stays active. Newly
// frozen ink is added to `frozen`; the marks returned are for words still too young.
TextOracle::Marks TextOracle::freezeByAge(const Text& text, const nivu::TimeStamp& now,
                                          bool wholeLines, InkRange& frozen) const {
    const FreezeLimits limits(now, config->freezeTimeout());
    Marks isRecent = text.unset();
    nivu::List<InkRange> settled;
    bool isLineFrozen = false;
    // True at the start, so that blanks ahead of the first word freeze.
    bool afterFrozen = true;
    InkFinder frozenInk(frozen);
    for (int i = 0; i < text.size(); ++i) {
        const Segment& word = text.words[i];
        const InkRange& ink = word.inkRange();
        if (text.beginsLine(i))
            isLineFrozen = shouldFreezeLine(text.lines[i], wholeLines);
        const bool isFrozen = frozenInk.contains(ink);
        if (isFrozen && afterFrozen)
            continue;
        // These freeze whatever their age, and leave `afterFrozen` as the words before them set
        // it.
        if (isLineFrozen || ink.is(InkItem::GuideBox)) {
            if (!isFrozen)
                settled.append(ink);
            continue;
        }
        if (!word.isWhitespace() && !word.selectedCandidate().isEmpty()) {
            const nivu::TimeStamp written = ink.timeStamp();
            afterFrozen = isFrozen || limits.isFrozen(written);
            // A word that was frozen on entry is not recent, even if its time stamp is young.
            isRecent[i] = !afterFrozen;
            if (!isFrozen && limits.isAhead(written))
                InkDebug(nivu::Log::InputMethods)
                    << *this << "!!! Freezing word written in the future !!! Check timestamps for"
                    << word;
        }
        if (afterFrozen && !isFrozen)
            settled.append(ink);
    }
    // Added only after the loop, which judges the words by the tags as they were on entry.
    frozen.append(InkRange::unionOf(settled));
    return isRecent;
}

// Compares horizontal extents within a line, so a word above or below a recent one on that line
// stays active with it, however old it is.
nivu::List<InkRange> TextOracle::inkBesideRecentWords(const Text& text,
                                                      const Marks& isRecent) const {
    nivu::List<InkRange> kept;
    for (int begin = 0, end = 0; begin < text.size(); begin = end) {
        end = text.endOfLine(begin);
        Stretches recent;
        for (int i = begin; i < end; ++i)
            if (isRecent[i])
                recent.add(inkBox(text.words[i]));
        if (recent.isEmpty())
            continue;
        recent.finish();
        for (int i = begin; i < end; ++i)
            if (recent.overlap(inkBox(text.words[i])))
                kept.append(keptActive(text.words[i], "overlapping"));
    }
    return kept;
}

// For each new stroke, keeps the nearest word active along with its neighbours and any e-mail
// address or URL around it. A stroke with no word within reach adds nothing.
nivu::List<InkRange> TextOracle::inkAroundNewStrokes(const Text& text, int strokeCount,
                                                     bool stopAtLineBreak) const {
    nivu::List<InkRange> kept;
    const nivu::List<InkItem> strokes = context->field.pendingStrokes().mid(0, strokeCount);
    int first = text.size();
    for (int i = 0; i < strokes.size(); ++i) {
        const NearestWord nearest = nearestWord(text, strokes[i], pendingStrokeLine(i));
        if (nearest.position == -1)
            continue;
        first = std::min(first, nearest.position);
        // The nearest word itself uses up one of the configured count: a count of 3 leaves 2
        // boundaries to cross on each side. In boxed writing, a stroke that touches no word of its
        // line leaves 1.
        const int boundaries = std::max(config->unfreezeWordCount(), 0) -
                               (boxedWriting && !nearest.touchesLine ? 2 : 1);
        const auto wordsBeside = [&](int step, const char* name) {
            return surroundingWordsRange(text.words, nearest.position, boundaries, step,
                                         stopAtLineBreak, name);
        };
        kept.append(keptActive(text.words[nearest.position],
                               nearest.touchesLine ? "intersecting" : "closest"));
        kept.append(wordsBeside(-1, "prev"));
        kept.append(wordsBeside(1, "next"));
        kept.append(surroundingEmailRange(text.words, nearest.position, stopAtLineBreak));
        kept.append(surroundingURLRange(text.words, nearest.position, stopAtLineBreak));
    }
    // Words read as unknown are kept active behind the earliest word that a stroke was matched to.
    // Without a match `first` is the word count, and the loop does not run.
    for (int i = first + 1; i < text.size(); ++i)
        if (text.words[i].selectedCandidate().label().contains(nivu::Char::replacementChar))
            kept.append(keptActive(text.words[i], "unknown"));
    return kept;
}

TextOracle::NearestWord TextOracle::nearestWord(const Text& text, const InkItem& stroke,
                                                float line) const {
    const float lineHeight = context->getMeanMidlineShift();
    // -1 stands for an unknown line height and is replaced by 1, which gives a margin of 0.8.
    const float margin = 0.8f * (lineHeight == -1 ? 1 : lineHeight);
    const nivu::List<int>& lines = text.lines;
    const int begin = text.positionOf(std::lower_bound(lines.begin(), lines.end(), line - 1));
    const int end = text.positionOf(std::upper_bound(lines.begin(), lines.end(), line + 1));
    NearestWord onLine;
    NearestWord besideLine;
    for (int i = begin; i < end; ++i) {
        const Segment& word = text.words[i];
        if (word.isEmpty() || text.isLineBreak(i))
            continue;
        const bool isOnLine = static_cast<float>(lines[i]) == line;
        // Once one word of the line is touched this stays set, even if the nearest word turns out
        // to be another.
        if (isOnLine && !onLine.touchesLine)
            onLine.touchesLine = strokeAndWordIntersects(stroke, word, margin);
        NearestWord& nearest = isOnLine ? onLine : besideLine;
        const float distance = this->distance(stroke, word, isOnLine);
        if (nearest.position == -1 || distance < nearest.distance) {
            nearest.position = i;
            nearest.distance = distance;
        }
    }
    return onLine.position == -1 ? besideLine : onLine;
}

float TextOracle::distance(const InkItem& stroke, const Segment& word, bool isOnItsLine) const {
    const Candidate& reading = word.selectedCandidate();
    // Below any measured distance, so a word whose reading has no characters wins over those that
    // have some; among several such words the first one stays.
    if (reading.segments().isEmpty())
        return -1;
    float nearest = std::numeric_limits<float>::max();
    for (const Segment& character : reading.segments()) {
        const nivu::Point way = character.inkRange().barycenter() - stroke.barycenter();
        // For a way of 3 across and 4 down, the distance is 5 on the stroke's line in boxed
        // writing, 3 on that line otherwise, and 7 for a word on another line.
        const bool isStraightWay = isOnItsLine && boxedWriting;
        const float height = isOnItsLine ? 0 : std::abs(way.y());
        nearest = std::min(nearest, isStraightWay ? way.norm() : std::abs(way.x()) + height);
    }
    return nearest;
}

// Collects the ink of words that are not wholly frozen, less what is frozen in them, and then
// evens out strokes that are only partly active. Both reference arguments are updated to match.
InkRange TextOracle::takeActiveInk(const Text& text, InkRange& frozen, Marks& isFrozen) {
    nivu::List<InkRange> parts;
    for (int i = 0; i < text.size(); ++i)
        if (!isFrozen[i])
            parts.append(text.words[i].inkRange().substracted(frozen));
    InkRange active = InkRange::unionOf(parts);

    // A stroke of several words is active as a whole.
    nivu::List<InkRange> otherParts;
    // If a stroke runs through two words and only the second is active, the first word's part of
    // it is still in `frozen` and is moved over here.
    for (const ItemRange& range : active.ranges())
        if (range.length() < range.item().length())
            otherParts.append(InkRange(range.item()).intersected(frozen));
    const InkRange others = InkRange::unionOf(otherParts);
    frozen = frozen.substracted(others);
    // A word that lost part of a shared stroke is no longer wholly frozen, so the marks are taken
    // again.
    if (!others.isEmpty())
        isFrozen = text.within(frozen);
    return active.append(others);
}

// The time until the ink reaches the freeze timeout. With a timeout of 1000, ink written 300 ago
// gives 700, and ink 1500 old gives the shortest delay.
int TextOracle::retagDelay(const InkRange& active, const nivu::TimeStamp& now) const {
    if (active.isEmpty())
        return 0;
    const int timeout = config->freezeTimeout();
    // Ink from a later time is not waited for longer than it takes to freeze it as such.
    const std::int64_t left = std::min<std::int64_t>(active.timeStamp() - now, 2 * timeout);
    return left > -timeout ? static_cast<int>(left) + timeout : shortestRetagDelayMs;
}

// Starts from the frozen ink and takes away the words that serve as context. In "A B C D" with
// only C active, B and D are context and A is out.
InkRange TextOracle::outOfContext(const Text& text, const InkRange& frozen, const Marks& isFrozen,
                                  bool wholeLines) {
    Marks isNear = text.unset();

    // The frozen words next to an active one, with the blanks behind the one before it.
    constexpr int none = -1;
    int lastFrozen = none;
    bool afterActive = false;
    for (int i = 0; i < text.size(); ++i) {
        // Context does not reach across a line break: neither the frozen word before it nor an
        // active one is remembered.
        if (text.isLineBreak(i)) {
            lastFrozen = none;
            afterActive = false;
        } else if (text.words[i].isWhitespace()) {
            continue;
        } else if (!isFrozen[i]) {
            // Marks from the last frozen word up to the active one, so the blanks between them
            // stay in context too.
            if (lastFrozen != none)
                std::fill(isNear.begin() + lastFrozen, isNear.begin() + i, true);
            lastFrozen = none;
            afterActive = true;
        } else {
            isNear[i] = afterActive;
            lastFrozen = afterActive ? none : i;
            afterActive = false;
        }
    }
    // With whole lines, one active or near word brings its entire line into context; a line is
    // left out only if every word on it is frozen and far, line breaks aside.
    for (int begin = 0, end = 0; wholeLines && begin < text.size(); begin = end) {
        end = text.endOfLine(begin);
        bool isOut = true;
        for (int i = begin; i < end; ++i)
            isOut = isOut && ((isFrozen[i] && !isNear[i]) || text.isLineBreak(i));
        if (!isOut)
            std::fill(isNear.begin() + begin, isNear.begin() + end, true);
    }
    nivu::List<InkRange> inContext;
    for (int i = 0; i < text.size(); ++i)
        if (isNear[i] && !text.isLineBreak(i))
            inContext.append(text.words[i].inkRange());
    // Marks on words that are not frozen have no effect here, since the result is always a part of
    // `frozen`.
    return frozen.substracted(InkRange::unionOf(inContext));
}

}  // namespace kx
