/*
 * Turns handwritten words that may mix left-to-right and right-to-left text into reading order and
 * adds Unicode direction marks. `reordered` cuts the field at line breaks and typed text,
 * `reorderLine` treats each piece, and the pieces are joined again. A piece is held as two lists
 * of the same words, one by time and one by place on the page; `Places` translates between their
 * indices, and comparing them shows which way the writer moved. Run types are settled first; then
 * runs are turned, symbols mirrored, embedded runs found, marks inserted and spaces put back, in
 * that order because inserting shifts the indices the earlier steps share.
 */
#include <algorithm>
#include <cstdlib>
#include <functional>
#include <numeric>
#include <set>
#include <unordered_map>
#include <utility>

#include "ink/field/inkfield.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

// Whole words are put from their places on the page into reading order; the characters inside a
// word stay as they are.

namespace kx {

namespace {

using RunType = InkField::RunType;
using Unicode = bidi::UnicodeDatabase;
using Words = nivu::List<Segment>;
using Classes = nivu::List<bidi::BidiClass>;

bool isRightToLeft(bidi::BidiClass c) {
    return c == bidi::R || c == bidi::AL;
}

bool isStrong(bidi::BidiClass c) {
    return c == bidi::L || isRightToLeft(c);
}

// Arabic digits (AN) give their own run a direction, but they are not strong: they neither decide
// the direction of the field nor count as right-to-left text when a line is tested for it.
bool isDirectional(bidi::BidiClass c) {
    return isStrong(c) || c == bidi::AN;
}

// Looks at the first character alone, so a word that starts with a quote is neutral here, while
// `directionClass` looks past the quote. Run types in `reorderLine` come from `directionClass`;
// the choice of marks and the search in brackets use this one.
bidi::BidiClass wordClass(const Segment& word) {
    return word.selectedCandidate().label().firstChar().bidiClass();
}

/// That of the first letter or digit, since a quote before it says nothing of the direction.
bidi::BidiClass directionClass(const Segment& word) {
    // In "(a" the bracket is passed over and the L of "a" is returned. A label with no letter or
    // digit, such as "...", runs through the loop and gets the class of its first character.
    for (const nivu::Char& character : word.selectedCandidate().label().characters()) {
        const bidi::BidiClass c = character.bidiClass();
        if (isDirectional(c) || c == bidi::EN)
            return c;
    }
    return wordClass(word);
}

/// Cheap, and equal for equal words.
struct WordHash {
    size_t operator()(const Segment& word) const { return word.inkRange().hashCode(); }
};

/// Where each word stands in the list; of equal words the first counts.
class Places {
public:
    explicit Places(const Words& words) {
        places.reserve(static_cast<size_t>(words.size()));
        // `emplace` leaves an existing entry alone, which is what makes the first of equal words
        // count.
        for (int i = 0; i < words.size(); ++i)
            places.emplace(words[i], i);
    }
    int of(const Segment& word) const {
        const auto found = places.find(word);
        return found == places.end() ? -1 : found->second;
    }

private:
    std::unordered_map<Segment, int, WordHash> places;
};

/// A stable sort by a number that is computed once for each word.
template <class Key>
Words sortedBy(const Words& words, Key key) {
    using Entry = std::pair<decltype(key(words[0])), int>;
    std::vector<Entry> order;
    order.reserve(static_cast<size_t>(words.size()));
    for (int i = 0; i < words.size(); ++i)
        order.emplace_back(key(words[i]), i);
    // Only the keys are compared, so words with equal keys keep the order of the list passed in.
    // Callers use this: the order of their input decides ties.
    std::stable_sort(order.begin(), order.end(),
                     [](const Entry& a, const Entry& b) { return a.first < b.first; });
    Words sorted;
    sorted.reserve(words.size());
    for (const Entry& entry : order)
        sorted.append(words[entry.second]);
    return sorted;
}

// A barycenter that is not a number fails `x == x` and becomes 0. A NaN key would break the strict
// ordering that `std::stable_sort` demands.
float centerX(const Segment& word) {
    const float x = word.inkRange().barycenter().x();
    return x == x ? x : 0;
}

Words ordered(const Words& words, InkLayout::Order order) {
    switch (order) {
        case InkLayout::LeftToRight:
            return sortedBy(words, centerX);
        case InkLayout::RightToLeft:
            // Negating the key is not the same as reversing the left-to-right list: words with the
            // same centre stay in their incoming order in both directions.
            return sortedBy(words, [](const Segment& word) { return -centerX(word); });
        case InkLayout::ByTime:
            return sortedBy(words,
                            [](const Segment& word) { return word.timeStamp().milliseconds(); });
        default:
            return words;
    }
}

/// A word without ink that holds one character.
Segment characterWord(const nivu::String& character) {
    return Segment::fromLabel(character).promoted();
}

nivu::Char markFor(RunType direction) {
    return direction == Unicode::LeftToRight ? nivu::Char::LRM : nivu::Char::RLM;
}

/// Marks are dropped and set anew; not so a written word whose label begins with one.
bool isMark(const Segment& word) {
    return word.selectedCandidate().isBidiMarker() &&
           (word.isEmpty() || word.is(InkItem::StringHolder));
}

/// The maximal groups of neighbours with one run type.
nivu::List<InkField::WordRun> runsOf(const nivu::List<RunType>& runTypes) {
    // Both ends of a run are inclusive: types L L R give (0,1) and (2,2). The runs cover the whole
    // list without gaps, and an empty list gives none.
    nivu::List<InkField::WordRun> runs;
    for (int i = 0; i < runTypes.size(); ++i) {
        if (i > 0 && runTypes[i] == runTypes[i - 1])
            runs.last().second = i;
        else
            runs.append({i, i});
    }
    return runs;
}

/// How far the words are apart on the page; negative where they overlap.
float gapBetween(const Segment& a, const Segment& b) {
    // Measures horizontally, and the order of the arguments does not matter. Boxes from 0 to 10
    // and from 14 to 20 give 14 - 10 = 4; if the second starts at 8, the result is 8 - 10 = -2.
    const nivu::Rect boxA = a.inkRange().boundingRect(), boxB = b.inkRange().boundingRect();
    return std::max(boxA.getLeft(), boxB.getLeft()) - std::min(boxA.getRight(), boxB.getRight());
}

/// Whether the words stand as close as the letters of one word.
bool isTogether(const Segment& a, const Segment& b) {
    constexpr float widestGap = 0.75F;  // in midline shifts
    const float shift = std::min(a.midlineShift(), b.midlineShift());
    if (a.isEmpty() || shift == Segment::midlineShiftUndefined)
        return false;
    // The smaller midline shift sets the scale. With a shift of 10 the gap must lie strictly
    // between -10 and 7.5, so words that overlap by more than a whole shift do not count as
    // together either.
    const float gap = gapBetween(a, b);
    return -shift < gap && gap < widestGap * shift;
}

bool isBracketOrQuote(const Segment& word) {
    const nivu::String label = word.selectedCandidate().label();
    return label.length() == 1 &&
           (label.firstChar().isPairedBracketSymbol() || label.containsOneCharOf("\"'«»‘’“”„"));
}

/// Whether the word at `sign` is a bracket or a quote whose nearest word is its neighbour at
/// `other`.
bool clingsTo(const Words& words, int sign, int other) {
    if (!isBracketOrQuote(words[sign]))
        return false;
    // The index on the far side of the sign: for a sign at 3 and `other` at 4 it is 2. The
    // neighbour at `other` wins without measuring if the far side is off the list, has no ink or
    // is itself a bracket or quote; otherwise it wins ties as well.
    const int opposite = 2 * sign - other;
    return opposite < 0 || opposite >= words.size() || words[opposite].isEmpty() ||
           isBracketOrQuote(words[opposite]) ||
           gapBetween(words[sign], words[other]) <= gapBetween(words[sign], words[opposite]);
}

/// Remembers the spaces of a line while its words change places, and puts them back.
class Spacing {
public:
    explicit Spacing(const Words& line);

    /// A space in each gap between two words, but none beside a mark at an odd place, nor where
    /// two touch that had none or of which one is the other's bracket. Uses the strokes up.
    Words appliedTo(const Words& words);

private:
    struct Gap {
        bool hasSpace = false;
        Words strokes;  ///< spaces that somebody's ink was read as
    };

    /// What parts the word at `index` from the one before it.
    Words spacesBefore(const Words& words, int index);
    /// -1 for a mark.
    int placeOf(const Segment& word) const;

    /// By ink, which a word keeps when it is mirrored.
    std::unordered_map<InkRange, int, InkRangeHash<InkRange>> places;
    // Starts with one gap and grows by one for each word that is neither blank nor mark, so there
    // is one gap more than there are places. Gap n lies before place n and behind place n - 1;
    // `spacesBefore` depends on this numbering.
    nivu::List<Gap> gaps{Gap()};  ///< before the word of each place, and behind the last
    const Segment space = characterWord(" ");
};

Spacing::Spacing(const Words& line) {
    for (const Segment& word : line) {
        const Candidate reading = word.selectedCandidate();
        if (reading.isWhitespace()) {
            // Several blanks in a row leave a single flag. Blanks with strokes are also kept
            // themselves, since replacing them by a fresh space would lose their ink.
            gaps.last().hasSpace = true;
            if (word.strokeCount() != 0)
                gaps.last().strokes.append(word);
        } else if (!isMark(word)) {
            places.emplace(word.inkRange(), gaps.size() - 1);
            gaps.append(Gap());
        }
    }
}

Words Spacing::appliedTo(const Words& words) {
    // Strokes from before the first word go ahead of everything, whichever word now comes first.
    // Taking them out here also keeps the loop at the end from adding them a second time.
    Words spaced = std::exchange(gaps.first().strokes, {});
    int place = 0;  // as if there were gaps everywhere
    for (int i = 0; i < words.size(); ++i, ++place) {
        // Words are meant to fall on even places and gaps on odd ones. For two words the second
        // arrives at place 1, gets its space there and moves to 2. A mark that arrives at an odd
        // place fills the gap itself, so word, mark, word comes out with no space at all.
        if (place % 2 == 1 && !isMark(words[i])) {
            spaced.extend(spacesBefore(words, i));
            ++place;
        }
        spaced.append(words[i]);
    }
    // Strokes whose gap was not asked for, because its words were parted or a mark took the place,
    // end up behind the line, so no ink is dropped.
    for (const Gap& gap : gaps)
        spaced.extend(gap.strokes);
    return spaced;
}

Words Spacing::spacesBefore(const Words& words, int index) {
    const int left = placeOf(words[index - 1]);
    const int right = placeOf(words[index]);
    const bool wereNeighbours = left != -1 && std::abs(left - right) == 1;
    // Words from places 1 and 2 were parted by gap 2, in whichever order they now stand, hence the
    // larger number. For words that were not neighbours the gap behind the left one is used. After
    // a mark, `left + 1` is 0, the gap whose strokes `appliedTo` has already taken.
    Gap& gap = gaps[wereNeighbours ? std::max(left, right) : left + 1];
    if (!gap.strokes.isEmpty())
        return std::exchange(gap.strokes, {});
    // Belonging together is not enough to leave the space out: the words must also be close on the
    // page. A bracket that clings to a distant word, or two words that had no space but stand far
    // apart, still get one.
    const bool belongTogether = (wereNeighbours && !gap.hasSpace) ||
                                clingsTo(words, index - 1, index) ||
                                clingsTo(words, index, index - 1);
    return belongTogether && isTogether(words[index - 1], words[index]) ? Words() : Words{space};
}

int Spacing::placeOf(const Segment& word) const {
    const auto found = places.find(word.inkRange());
    return found == places.end() ? -1 : found->second;
}

bool isTyped(const Segment& word) {
    return !word.isEmpty() && word.is(InkItem::StringHolder) &&
           !word.selectedCandidate().isWhitespace();
}

/// Typed text lies nowhere on the page and is in reading order already, with the blanks beside it.
bool isInReadingOrder(const Words& words, int index) {
    return isTyped(words[index]) || (words[index].selectedCandidate().isWhitespace() &&
                                     ((index > 0 && isTyped(words[index - 1])) ||
                                      (index + 1 < words.size() && isTyped(words[index + 1]))));
}

/// Words between line breaks and typed text, on their way into reading order.
struct Line {
    // `Unchanged` and `SymbolsMirrored` leave the words as they were; for the latter the caller
    // still has to do the mirroring. With `Reordered` the words already hold their mirrored
    // symbols, marks and spaces.
    enum Change { Unchanged, SymbolsMirrored, Reordered };

    Words words;
    Change change = Unchanged;
};

/// Puts the words in reading order, in place, and says what became of them.
Line::Change reorderLine(Words& words) {
    // Spaces and old marks are gone from this list, so a line of nothing else is empty here and
    // stays as it is. `classes` below and the run types computed from it are indexed by this list.
    const Words writingList = InkField::reorderNonSpacingWords(words, InkLayout::ByTime);
    if (writingList.isEmpty())
        return Line::Unchanged;
    Classes classes;
    for (const Segment& word : writingList)
        classes.append(directionClass(word));
    const bool hasLeftToRight = std::find(classes.begin(), classes.end(), bidi::L) != classes.end();
    const bool hasRightToLeft = std::any_of(classes.begin(), classes.end(), isRightToLeft);
    const Words positionList = ordered(writingList, InkLayout::LeftToRight);

    // A line with at most one strong direction needs no work on its order if it already stands as
    // on the page. `inTree` leaves out blanks but keeps marks, which the sorted lists lack, so a
    // line with marks in it fails both comparisons and goes the full way, where they are set anew.
    if (!hasLeftToRight || !hasRightToLeft) {
        Words inTree;
        for (const Segment& word : words)
            if (!word.selectedCandidate().isWhitespace())
                inTree.append(word);
        if (!hasRightToLeft && inTree == positionList)
            return Line::Unchanged;
        if (hasRightToLeft && inTree == ordered(writingList, InkLayout::RightToLeft))
            return Line::SymbolsMirrored;
    }

    // Called with classes that look past leading quotes, so a quoted word at the edge of the line
    // can still decide the direction.
    const RunType direction = InkField::getFieldDirection(writingList, positionList, classes);
    nivu::List<RunType> writtenRunTypes = InkField::assignWordRunDirections(
        classes, positionList, writingList, hasLeftToRight, hasRightToLeft);
    InkField::resolveWeak(writtenRunTypes, writingList, positionList, direction);

    // Must be built before `words` is overwritten, since the next statement replaces them by a
    // list without spaces.
    Spacing spacing(words);
    words = ordered(writingList, direction == Unicode::LeftToRight ? InkLayout::LeftToRight
                                                                   : InkLayout::RightToLeft);
    // Run types were worked out in writing order; from here on everything is indexed by page
    // order, read in the direction of the field. This loop carries them over.
    const Places written(writingList);
    nivu::List<RunType> runTypes;
    for (const Segment& word : words)
        runTypes.append(writtenRunTypes[written.of(word)]);
    Classes visualClasses = InkField::bidiClasses(words);
    // Taken before the sort and still right after it, since `sortToBidiRunOrder` only moves words
    // inside a run. For the same reason `runTypes` need not be moved along.
    const nivu::List<InkField::WordRun> runs = runsOf(runTypes);

    // Up to the search for embedded runs no step changes the number of words, so runs and types
    // keep fitting. Inserting marks ends that and therefore comes after. The spaces come last of
    // all, because their placing depends on where the marks stand.
    InkField::sortToBidiRunOrder(words, visualClasses, runTypes, direction);
    InkField::flipMirroredSymbols(words, runTypes);
    nivu::List<InkField::WordRun> embeddedRuns;
    nivu::List<RunType> embeddedRunTypes;
    InkField::searchEmbeddedRuns(0, words.size() - 1, direction, words, visualClasses, embeddedRuns,
                                 embeddedRunTypes);
    InkField::insertDirectionalMarks(runTypes, runs, embeddedRuns, embeddedRunTypes, direction,
                                     visualClasses, words);
    words = spacing.appliedTo(words);
    return Line::Reordered;
}

}  // namespace

bool markPosBefore(const MarkPos& a, const MarkPos& b) {
    return a.index < b.index || (a.index == b.index && a.atStart);
}

// Sorts line by line: a line break closes the current line and is put back behind it, so words
// never move across a break. Spaces and marks are left out. The last word closes its line even
// without a break.
Words InkField::reorderNonSpacingWords(const Words& words, InkLayout::Order order) {
    Words collected;
    Words line;
    for (int i = 0; i < words.size(); ++i) {
        const Candidate reading = words[i].selectedCandidate();
        if (!reading.isWhitespace() && !isMark(words[i]))
            line.append(words[i]);
        if (reading.isLineBreak() || i == words.size() - 1) {
            collected.extend(ordered(line, order));
            line.clear();
        }
        if (reading.isLineBreak())
            collected.append(words[i]);
    }
    return collected;
}

Classes InkField::bidiClasses(const Words& words) {
    Classes classes;
    classes.reserve(words.size());
    for (const Segment& word : words)
        classes.append(wordClass(word));
    return classes;
}

// Judged by first characters, and digits do not count: a field with Latin words and Arabic digits
// alone is not bidirectional by this test.
bool InkField::isBidi() const {
    const Classes classes = bidiClasses(segments(Candidate::Word));
    return std::find(classes.begin(), classes.end(), bidi::L) != classes.end() &&
           std::any_of(classes.begin(), classes.end(), isRightToLeft);
}

// Both lists are sorted line by line, so in a field of several lines the leftmost strong word is
// sought from the first line on and the rightmost from the last line back.
int InkField::direction() const {
    const Words words = segments(Candidate::Word);
    const Words writingList = reorderNonSpacingWords(words, InkLayout::ByTime);
    return getFieldDirection(writingList, reorderNonSpacingWords(words, InkLayout::LeftToRight),
                             bidiClasses(writingList));
}

// `classes` must run parallel to `writingList`. The result is always one of the two directions,
// never undetermined, and `resolveWeak` relies on that for its fallback.
RunType InkField::getFieldDirection(const Words& writingList, const Words& positionList,
                                    const Classes& classes) {
    const Places written(writingList);
    // Gives the place in writing order, not on the page, or -1 for a word that is not strong.
    // Comparing two such places therefore tells which word was written first.
    const auto strongPlace = [&](const Segment& word) {
        const int place = written.of(word);
        return place >= 0 && place < classes.size() && isStrong(classes[place]) ? place : -1;
    };
    int leftmost = -1;
    for (int i = 0; i < positionList.size() && leftmost < 0; ++i)
        leftmost = strongPlace(positionList[i]);
    if (leftmost < 0)
        return Unicode::LeftToRight;
    int rightmost = -1;
    for (int i = positionList.size() - 1; i >= 0 && rightmost < 0; --i)
        rightmost = strongPlace(positionList[i]);

    // If the left end was written before the right end, the writer went to the right. Otherwise
    // the answer is right-to-left unless both ends are L: a Hebrew word at the left written fourth
    // (3) and one at the right written first (0) give right-to-left. With a single strong word
    // both places are equal and its class decides.
    if (leftmost < rightmost)
        return Unicode::LeftToRight;
    return classes[leftmost] == bidi::L && classes[rightmost] == bidi::L ? Unicode::LeftToRight
                                                                         : Unicode::RightToLeft;
}

nivu::List<RunType> InkField::assignWordRunDirections(const Classes& classes,
                                                      const Words& positionList,
                                                      const Words& writingList, bool hasLeftToRight,
                                                      bool hasRightToLeft) {
    const Places placed(positionList);
    // `step` is -1 for the word written before and 1 for the one after, so that the sign means the
    // same for both. For a word at place 3, a previous word at 2 gives (2 - 3) * -1 = 1,
    // left-to-right, and so does a next word at 4. Neighbours in time that are not neighbours on
    // the page say nothing.
    const auto fromNeighbour = [&](int place, int neighbour, int step) {
        if (neighbour < 0 || neighbour >= writingList.size() || !isDirectional(classes[neighbour]))
            return Unicode::Undetermined;
        // Whether the writer moved on to the right or to the left.
        const int distance = (placed.of(writingList[neighbour]) - place) * step;
        return distance == 1    ? Unicode::LeftToRight
               : distance == -1 ? Unicode::RightToLeft
                                : Unicode::Undetermined;
    };
    // Falls through from certain to uncertain: the word's own class, then the single strong
    // direction of the line, then the previous and the next word in time. What is still
    // undetermined is left to `resolveWeak`.
    const auto runType = [&](int i) {
        if (classes[i] == bidi::L)
            return Unicode::LeftToRight;
        if (isDirectional(classes[i]))
            return Unicode::RightToLeft;
        if (hasLeftToRight != hasRightToLeft)
            return hasLeftToRight ? Unicode::LeftToRight : Unicode::RightToLeft;
        const int place = placed.of(writingList[i]);
        const RunType before = fromNeighbour(place, i - 1, -1);
        return before != Unicode::Undetermined ? before : fromNeighbour(place, i + 1, 1);
    };
    nivu::List<RunType> runTypes;
    runTypes.reserve(writingList.size());
    for (int i = 0; i < writingList.size(); ++i)
        runTypes.append(runType(i));
    return runTypes;
}

// Gives each undetermined word the type of a determined one beside it on the page. `runTypes` is
// indexed by writing order and the set by page place, hence the two lookups. Afterwards nothing is
// undetermined, provided that `fieldDirection` is not.
void InkField::resolveWeak(nivu::List<RunType>& runTypes, const Words& writingList,
                           const Words& positionList, RunType fieldDirection) {
    const Places placed(positionList);
    const Places written(writingList);
    std::set<int> determined;  // places on the page
    for (int place = 0; place < positionList.size(); ++place) {
        const int i = written.of(positionList[place]);
        if (i >= 0 && runTypes[i] != Unicode::Undetermined)
            determined.insert(place);
    }
    for (int i = 0; i < runTypes.size(); ++i) {
        if (runTypes[i] != Unicode::Undetermined)
            continue;
        const int place = placed.of(writingList[i]);
        // The word's own place is not in the set yet, so `upper_bound` finds the nearest
        // determined place to the right and the entry before it the nearest to the left.
        const auto next = determined.upper_bound(place);
        const int right = next == determined.end() ? -1 : written.of(positionList[*next]);
        const int left =
            next == determined.begin() ? -1 : written.of(positionList[*std::prev(next)]);
        if (left < 0 && right < 0) {
            runTypes[i] = fieldDirection;
        } else if (left < 0 || right < 0) {
            // The missing side is -1, so the larger index is the one that exists.
            runTypes[i] = runTypes[std::max(left, right)];
        } else {
            // Distance here is in writing order: for word 5 with 3 at its left and 6 at its right,
            // 2 - 1 = 1 is positive and the right one wins. On a tie the left one wins unless it
            // is right-to-left.
            const int difference = std::abs(i - left) - std::abs(i - right);
            const bool takesLeft =
                difference < 0 || (difference == 0 && runTypes[left] != Unicode::RightToLeft);
            runTypes[i] = runTypes[takesLeft ? left : right];
        }
        // Words later in writing order can now lean on this one, so the order of the loop affects
        // the result.
        determined.insert(place);
    }
}

// `classes` holds the paragraphs end to end: lengths 3, 0, 2 read entries 0 to 2, nothing, then 3
// to 4. The first strong class sets level 0 or 1. A paragraph that is empty or has no strong class
// leaves its level untouched, so the caller has to fill in a default beforehand.
void InkField::extractParagraphsLevels(int* levels, const nivu::List<int>& paragraphLengths,
                                       int paragraphCount, bidi::BidiClass* classes) {
    const bidi::BidiClass* paragraph = classes;
    for (int i = 0; i < std::min(paragraphCount, paragraphLengths.size()); ++i) {
        if (paragraphLengths[i] <= 0)
            continue;
        const bidi::BidiClass* end = paragraph + paragraphLengths[i];
        const bidi::BidiClass* strong = std::find_if(paragraph, end, isStrong);
        if (strong != end)
            levels[i] = *strong == bidi::L ? 0 : 1;
        paragraph = end;
    }
}

bool InkField::timeStampBasedOrder(const std::pair<int, Segment>& a,
                                   const std::pair<int, Segment>& b) {
    return Segment::timeStampOrder(a.second, b.second);
}

bool InkField::leftToRightBarycenterOrder(const std::pair<int, Segment>& a,
                                          const std::pair<int, Segment>& b) {
    return Segment::leftToRightBarycenterOrder(a.second, b.second);
}

// Expects the words in page order, read in the field's direction, so that only runs against it are
// backwards. In a left-to-right field, a B C d with types L R R L becomes a C B d. `classes` is
// reversed along with the words to stay parallel.
void InkField::sortToBidiRunOrder(Words& words, Classes& classes,
                                  const nivu::List<RunType>& runTypes, RunType fieldDirection) {
    for (const auto& [first, last] : runsOf(runTypes)) {
        if (runTypes[first] == fieldDirection)
            continue;
        std::reverse(words.begin() + first, words.begin() + last + 1);
        std::reverse(classes.begin() + first, classes.begin() + last + 1);
    }
}

void InkField::flipMirroredSymbols(Words& words, const nivu::List<RunType>& runTypes) {
    for (int i = 0; i < words.size(); ++i)
        if (runTypes[i] == Unicode::RightToLeft)
            words[i] = words[i].mirrored();
}

// Looks at the outermost bracket pairs in the range and calls itself for what is inside them, with
// the inner direction as the new surroundings. A run is recorded only where its direction differs
// from what is around it, so nested text of the same direction adds none.
void InkField::searchEmbeddedRuns(int first, int last, RunType surroundings, const Words& words,
                                  const Classes& classes, nivu::List<WordRun>& embeddedRuns,
                                  nivu::List<RunType>& embeddedRunTypes) {
    nivu::Char opening;
    nivu::Char closing;
    int openingIndex = -1;
    int closingIndex = -1;
    int depth = 0;
    for (int k = first; k <= last; ++k) {
        // Only the first character is tested. While a pair is open, brackets of another kind are
        // passed over; they are found when the inside is searched.
        const nivu::Char c = words[k].selectedCandidate().label().firstChar();
        if (c.isPairedBracketSymbol()) {
            if (depth == 0) {
                opening = c;
                closing = c.toMirrored();
                depth = 1;
                openingIndex = k;
                continue;
            }
            if (c == closing) {
                if (--depth == 0)
                    closingIndex = k;
            } else if (c == opening) {
                ++depth;
            }
        }
        // A pair needs at least two words inside: brackets at 1 and 4 enclose 2 and 3, while those
        // at 1 and 3 enclose one word and are skipped. As long as the current pair is open,
        // `closingIndex` is -1 or belongs to an earlier pair, which makes the difference negative.
        if (openingIndex < 0 || closingIndex - openingIndex <= 2)
            continue;

        const WordRun inner(openingIndex + 1, closingIndex - 1);
        // Of words with equal keys the later one comes first.
        Words backwards;
        backwards.reserve(inner.second - inner.first + 1);
        for (int i = inner.second; i >= inner.first; --i)
            backwards.append(words[i]);
        const Words writingList = ordered(backwards, InkLayout::ByTime);
        const RunType direction = getFieldDirection(
            writingList, ordered(backwards, InkLayout::LeftToRight), bidiClasses(writingList));
        if (direction != surroundings) {
            embeddedRuns.append(inner);
            embeddedRunTypes.append(direction);
        }
        searchEmbeddedRuns(inner.first, inner.second, direction, words, classes, embeddedRuns,
                           embeddedRunTypes);
        // Without this reset the next word would find the same pair again.
        openingIndex = -1;
        closingIndex = -1;
    }
}

void InkField::insertDirectionalMarks(const nivu::List<RunType>& runTypes,
                                      const nivu::List<WordRun>& runs,
                                      const nivu::List<WordRun>& embeddedRuns,
                                      const nivu::List<RunType>& embeddedRunTypes,
                                      RunType fieldDirection, Classes& classes, Words& words) {
    // Marks are collected per word and inserted in one pass, because inserting them at once would
    // shift the indices the runs refer to. A nested embedding lies behind a further bracket, so
    // two of them never start or end at the same word.
    std::vector<std::vector<nivu::Char>> startMarks(static_cast<size_t>(words.size()));
    std::vector<std::vector<nivu::Char>> endMarks(static_cast<size_t>(words.size()));
    const auto plan = [&](const WordRun& run, nivu::Char start, nivu::Char end) {
        startMarks[static_cast<size_t>(run.first)].push_back(start);
        endMarks[static_cast<size_t>(run.second)].push_back(end);
    };
    for (const WordRun& run : runs)
        plan(run, markFor(runTypes[run.first]), markFor(runTypes[run.second]));
    for (int i = 0; i < embeddedRuns.size(); ++i)
        plan(embeddedRuns[i],
             embeddedRunTypes[i] == Unicode::LeftToRight ? nivu::Char::LRE : nivu::Char::RLE,
             nivu::Char::PDF);

    Words marked;
    Classes markedClasses;
    const auto append = [&](const Segment& word, bidi::BidiClass c) {
        marked.append(word);
        markedClasses.append(c);
    };
    const auto appendMark = [&](nivu::Char mark) { append(characterWord(mark), mark.bidiClass()); };
    for (int i = 0; i < words.size(); ++i) {
        const bidi::BidiClass c = classes[i];
        const bool inFieldDirection = runTypes[i] == fieldDirection;
        // At one word an embedding opens before its run does, and closes after it.
        const auto& starts = startMarks[static_cast<size_t>(i)];
        for (auto mark = starts.rbegin(); mark != starts.rend(); ++mark) {
            if (*mark == nivu::Char::LRE || *mark == nivu::Char::RLE) {
                appendMark(*mark);
                continue;
            }
            // At the head of the list a run in the field's direction needs no mark. One against it
            // is preceded by a mark of the field's direction, so that the text does not begin with
            // the wrong one: in a left-to-right field that starts with a right-to-left "(", LRM
            // and then RLM go before it.
            if (marked.isEmpty()) {
                if (inFieldDirection)
                    continue;
                appendMark(markFor(fieldDirection));
            }
            // Letters show their direction themselves; a neutral symbol or a European digit at the
            // start of a run does not, so it gets the mark of the run.
            if (c == bidi::ON || c == bidi::EN)
                appendMark(*mark);
        }
        append(words[i], c);
        const bool endsList = i == words.size() - 1 && inFieldDirection;
        // The range test depends on the order of the enumerators in `bidi::BidiClass`. PDF is
        // exempt from these conditions, since an embedding that was opened has to be closed.
        const bool isNeutral = c == bidi::ON || (c >= bidi::NSM && c <= bidi::B);
        for (nivu::Char mark : endMarks[static_cast<size_t>(i)])
            if (mark == nivu::Char::PDF || (isNeutral && !endsList))
                appendMark(mark);
    }
    words = std::move(marked);
    classes = std::move(markedClasses);
}

// Encloses each European number in LRO and PDF, so n words with k numbers become n + 2k. Both
// markers take over the number's value. On entry `classes` and `values` must have an entry for
// each word.
void InkField::addExplicitMarkers(Words& words, bidi::BidiClass*& classes, int*& values,
                                  int* count) {
    const auto marker = [](nivu::Char mark) {
        Candidate candidate;
        candidate.setLabel(mark);
        Segment word;
        word.append(candidate);
        return word;
    };
    Words marked;
    std::vector<bidi::BidiClass> newClasses;
    std::vector<int> newValues;
    const auto append = [&](const Segment& word, bidi::BidiClass c, int value) {
        marked.append(word);
        newClasses.push_back(c);
        newValues.push_back(value);
    };
    for (int i = 0; i < words.size(); ++i) {
        const bool isNumber = classes[i] == bidi::EN;
        if (isNumber)
            append(marker(nivu::Char::LRO), bidi::LRO, values[i]);
        append(words[i], classes[i], values[i]);
        if (isNumber)
            append(marker(nivu::Char::PDF), bidi::PDF, values[i]);
    }
    // The old array is freed and a new one allocated, so both arrays must come from `malloc`.
    // Pointers the caller copied before the call are invalid afterwards, and the new arrays are
    // the caller's to free.
    const auto replace = [](auto*& array, const auto& with) {
        std::free(array);
        const size_t bytes = with.size() * sizeof(with[0]);
        array = static_cast<std::remove_reference_t<decltype(array)>>(std::malloc(bytes));
        if (array)
            std::copy(with.begin(), with.end(), array);
    };
    replace(classes, newClasses);
    replace(values, newValues);
    *count = marked.size();
    words = std::move(marked);
}

// Makes each mirrored character a word of its own and gathers the characters between them: "(ab)"
// with mirrored brackets becomes "(", "ab" and ")". Words of one character or without a mirrored
// one pass through as they are.
void InkField::splitBracketsWords(Words& words) {
    Words pieces;
    for (const Segment& word : words) {
        const Words characters = word.selectedCandidate().segments();
        if (characters.size() < 2 ||
            std::none_of(characters.begin(), characters.end(), std::mem_fn(&Segment::isMirrored))) {
            pieces.append(word);
            continue;
        }
        Candidate plain;
        // Does nothing when no plain characters are pending, so brackets side by side or at the
        // edge of a word leave no empty word between them.
        const auto endPlain = [&] {
            if (plain.segments().isEmpty())
                return;
            plain.setType(Candidate::Word);
            plain.setLabel(plain.label());
            pieces.append(Segment::fromCandidate(plain));
            plain = Candidate();
        };
        for (const Segment& character : characters) {
            if (!character.isMirrored()) {
                plain.append(character);
                continue;
            }
            endPlain();
            Candidate bracket;
            bracket.append(character);
            pieces.append(Segment::fromCandidate(bracket));
        }
        // Plain characters behind the last bracket are still pending here and would be lost
        // without this call.
        endPlain();
    }
    words = std::move(pieces);
}

InkField InkField::reordered(InkLayout::Order) const {
    // Each line on its own; line breaks and typed text stay where they are.
    nivu::List<Line> lines{Line()};
    Words fixedWords;  // one between two lines
    bool anyReordered = false;
    bool anyMirrored = false;
    bool allMirrored = true;
    const Words source = segments(Candidate::Word);
    for (int i = 0; i < source.size(); ++i) {
        const bool isLineBreak = source[i].selectedCandidate().isLineBreak();
        if (isLineBreak || isInReadingOrder(source, i)) {
            fixedWords.append(source[i]);
            lines.append(Line());
            // Typed text rules out mirroring the field as a whole, since it must stay as it is;
            // line breaks do not matter.
            allMirrored &= isLineBreak;
        } else {
            lines.last().words.append(source[i]);
        }
    }
    for (Line& line : lines) {
        line.change = reorderLine(line.words);
        anyReordered |= line.change == Line::Reordered;
        anyMirrored |= line.change == Line::SymbolsMirrored;
        // A line without words, as between two breaks, does not stand in the way. A line that came
        // back `Unchanged` with words in it does, because its symbols must not be mirrored.
        allMirrored &= line.change == Line::SymbolsMirrored || line.words.isEmpty();
    }
    if (!anyReordered && !anyMirrored)
        return *this;
    // With nothing reordered and every line in need of mirroring, the whole field can be formatted
    // directly and need not be rebuilt.
    if (!anyReordered && allMirrored)
        return formatted(MirrorSymbols);

    InkDebug(nivu::Log::InkFields) << *this << "entering in Bidi reordering function";
    Words words;
    for (int i = 0; i < lines.size(); ++i) {
        if (lines[i].change == Line::SymbolsMirrored)
            words.extend(fromWordSegmentList(lines[i].words).formatted(MirrorSymbols).segments());
        else
            words.extend(lines[i].words);
        // There is one line more than there are fixed words, so nothing follows the last line.
        if (i < fixedWords.size())
            words.append(fixedWords[i]);
    }
    InkField result = fromWordSegmentList(words);
    // The result was built from the words alone, so strokes still pending, layout and tags are
    // carried over from this field.
    result.setPendingStrokes(pendingStrokes());
    result.setInkLayout(inkLayout());
    for (const InkTag& tag : tags())
        result.setTag(tag);
    InkDebug(nivu::Log::InkFields) << "Ending Bidi reordering.";
    InkDebug(nivu::Log::InkFields) << result;
    return result;
}

}  // namespace kx
