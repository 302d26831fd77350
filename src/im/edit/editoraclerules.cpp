/*
 * Adjusts the ratings of the words near the new ink until gestures that exclude each other no
 * longer compete, and finds the place in the text that a mark between words is meant for.
 * rateGestures() calls the three rating methods in a fixed order: first the shape as it was read,
 * then whether a loop goes round the words, and last the priorities, which count the ratings that
 * are left. They change the context's words in place, so each step builds on the one before. The
 * search for a location and the tap check only read the context, and need its neighbours and
 * overlapped words to be sorted already.
 */
#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

#include "im/edit/editgeometry.h"
#include "im/edit/editoracle.h"
#include "ink/inkdebug.h"

namespace kx {

namespace {

using Words = nivu::List<EditFeatures*>;

constexpr int mostLettersUnderALink = 2;  ///< a line through more of them strikes them out

void scale(const Words& words, float EditFeatures::*rating, float factor) {
    for (EditFeatures* word : words)
        word->*rating *= factor;
}

void clear(const Words& words, float EditFeatures::*rating) {
    for (EditFeatures* word : words)
        word->*rating = 0;
}

// The floor itself is not enough: a word rated exactly at `floor` is left out.
Words ratedAbove(const Words& words, float EditFeatures::*rating, float floor) {
    Words rated;
    for (EditFeatures* word : words)
        if (word->*rating > floor)
            rated.append(word);
    return rated;
}

/// A small mark is overwritten by what is larger than it: the more is read and the more strokes
/// there are, the more likely.
void favourOverwriteOfMarks(const Words& words, int labelLength, int strokeCount) {
    // Applies only when a single word is overwritten and its label holds one of the marks; with
    // two candidates it isn't clear which one is meant.
    const Words overwritten = ratedAbove(words, &EditFeatures::overwriteRating, gestureFloor);
    if (overwritten.size() != 1 || !labelOf(overwritten.first()).containsOneCharOf(".,_;:"))
        return;
    EditFeatures* const mark = overwritten.first();
    // Both numbers count up to ten and so end up between 0 and 1. Three letters in two strokes
    // raise an overwrite rating of 0.5 to 0.5 * (0.3 + 1 + 0.2) = 0.75 and leave 0.7 of the
    // scratch-out rating; ten letters or more leave nothing of it.
    const float length = static_cast<float>(std::min(labelLength, 10)) / 10;
    const float strokes = static_cast<float>(std::min(strokeCount, 10)) / 10;
    mark->overwriteRating = std::min(1.f, mark->overwriteRating * (length + 1 + strokes));
    mark->scratchOutRating *= 1 - length;
}

// The whole label has to be the gesture character; one among other letters doesn't count.
bool isGestureCharacter(const nivu::String& label, std::initializer_list<nivu::Char> gestures) {
    return std::any_of(gestures.begin(), gestures.end(),
                       [&label](nivu::Char gesture) { return label == nivu::String(gesture); });
}

// Words with an MCV of 0 are left out of the mean: 0.6, 0 and 0.8 give 0.7.
float meanMutualCoverage(const Words& words) {
    float sum = 0;
    int count = 0;
    for (const EditFeatures* word : words) {
        sum += word->MCV;
        count += word->MCV != 0;
    }
    return ratio(sum, static_cast<float>(count));
}

/// Whether another gesture speaks against writing over the words.
bool isOutdone(const EditFeatures* word) {
    // The other gesture needs more than 0.4 and more than half the overwrite rating. A scratch-out
    // of 0.5 outdoes an overwrite of 0.9, but not one of 1.
    const float others[] = {word->strikeThroughRating, word->scratchOutRating,
                            word->selectionRating, word->underlineRating, word->pigTailRating};
    return std::any_of(std::begin(others), std::end(others), [word](float rating) {
        return rating > 0.4f && word->overwriteRating < 2 * rating;
    });
}

/// Descenders, and the boxes of a font, reach down to an underline.
bool liesBelowStruckLetters(const EditContext& context) {
    // Larger y is further down. The centre of the stroke must be below the baseline of every
    // struck word; without struck words the answer is true.
    const float y = inkBox(context.wetFeatures->segment).center().y();
    const Words struck =
        ratedAbove(context.overlappedWords, &EditFeatures::strikeThroughRating, gestureFloor);
    return std::ranges::all_of(
        struck, [y](const EditFeatures* word) { return word->segment.baseline() < y; });
}

void clearLinks(EditContext& context) {
    for (EditFeatures* word : {context.previousWord, context.nextWord})
        if (word)
            word->joinLinkRating = 0;
}

bool isLink(const EditFeatures* word) {
    return word && word->joinLinkRating > gestureFloor;
}

bool beginsWith(const Segment& segment, nivu::Char::Type type) {
    return segment.selectedCandidate().label().firstChar().is(type);
}

/// The place in the text that belongs to a gap between two words on the page.
struct TextGap {
    InkLocation location;
    bool hasSpace;
};

/// None when both words are written as the line is, and so the sides of the gap tell. Numbers and
/// words of another script go the other way, and beside them the text may go on elsewhere.
std::optional<TextGap> gapBesideForeignWord(const EditContext& context) {
    const EditFeatures* const left = context.previousWord;
    const EditFeatures* const right = context.nextWord;
    const bool rightToLeft = context.direction == InkLayout::RtoL;
    const auto isForeign = [=](const EditFeatures* word) {
        // A word is foreign when its first character runs against the direction of the line.
        return beginsWith(word->segment, nivu::Char::RightToLeftCharacter) != rightToLeft;
    };
    if (!left || !right || (!isForeign(left) && !isForeign(right)))
        return {};
    // These are in text order, while left and right are sides on the page, so the two must be
    // looked up before their order in the text is known.
    const nivu::List<Segment> words = context.field.segments(Candidate::Word);
    const auto leftWord = std::find(words.begin(), words.end(), left->wordSegment);
    const auto rightWord = std::find(words.begin(), words.end(), right->wordSegment);
    // Inside one word, or when a word isn't found in the field, the caller has to go by the sides
    // of the gap.
    if (leftWord == rightWord || leftWord == words.end() || rightWord == words.end())
        return {};

    const auto [first, second] = std::minmax(leftWord, rightWord);
    const auto isBlank = std::mem_fn(&Segment::isBlank);
    // Nothing but blanks between the two means that page and text agree on the gap, and it lies
    // before the second word. Otherwise a single word must serve as the anchor: the right one if
    // the left is foreign, else the left.
    const bool areNeighbours = std::all_of(first + 1, second, isBlank);
    const auto word = areNeighbours ? second : isForeign(left) ? rightWord : leftWord;
    const nivu::List<Segment> characters = word->selectedCandidate().segments();
    // The gap is to the right of the left word. In a left-to-right line that is the word's end, in
    // a right-to-left line its beginning; for the right word it is the other way round.
    if (areNeighbours || (word == leftWord) == rightToLeft)
        return TextGap{characters.first().begin(), word != words.begin() && isBlank(*(word - 1))};
    return TextGap{characters.last().end(), word + 1 != words.end() && isBlank(*(word + 1))};
}

/// There is only something to join where a space stands before the second word.
bool spaceIsBetween(const EditContext& context) {
    if (const std::optional<TextGap> gap = gapBesideForeignWord(context))
        return gap->hasSpace;
    // `previousWord` is the left neighbour on the page and `nextWord` the right one, so in a
    // right-to-left line the left one is read second.
    const EditFeatures* const second =
        context.direction == InkLayout::RtoL ? context.previousWord : context.nextWord;
    return second && second->spaceBefore;
}

nivu::Rect centredRect(const nivu::Point& centre, float width, float height) {
    return nivu::Rect(centre.x() - width / 2, centre.y() - height / 2, width, height);
}

/// The box of the word nearest to the point, of those that the new ink touches; else of those in
/// the zone. Null when there is none.
nivu::Rect nearestWordBox(const EditContext& context, const nivu::Point& point,
                          const nivu::Rect& zone) {
    const bool touches = !context.overlappedWords.isEmpty();
    nivu::Rect nearest;
    const auto distance = [&point](const nivu::Rect& box) {
        return std::abs(box.center().x() - point.x());
    };
    for (const EditFeatures* word : touches ? context.overlappedWords : context.otherWords) {
        const nivu::Rect box = inkBox(word->wordSegment);
        // The zone matters only when no word is touched. Distance is measured along x alone, and
        // of two equally near words the first is kept.
        if (!touches && !box.intersects(zone))
            continue;
        if (!touches)
            InkDebug(nivu::Log::InputMethods)
                << (nearest.isNull() ? "!!!! Intersected feature rect isNull !!!"
                                     : "!!!! Intersected feature rect !!!")
                << word->wordSegment.selectedCandidate().label();
        if (nearest.isNull() || distance(box) < distance(nearest))
            nearest = box;
    }
    return nearest;
}

}  // namespace

// Relies on the label that preRecognize() left with the wet ink. An "o" halves the underline and
// strike-through ratings and keeps the overwrite rating; a "-" does the opposite and clears the
// overwrite; a "(" does both.
void EditOracle::updateRatingsWithStrokeShape() {
    const Words& words = context->overlappedWords;
    const Segment& wet = context->wetFeatures->segment;
    const nivu::String label = wet.selectedCandidate().label();
    favourOverwriteOfMarks(words, label.length(), wet.inkRange().rangeCount());

    const bool isFlatStroke =
        isGestureCharacter(label, {nivu::Char::gestureLeft, nivu::Char::gestureRight});
    if (!isFlatStroke && !label.containsOneCharOf("-_/\\,.")) {
        scale(words, &EditFeatures::underlineRating, 0.5f);
        scale(words, &EditFeatures::strikeThroughRating, 0.5f);
    }
    if (isFlatStroke || label == "-" || label.containsOneCharOf("()[]{}%#§•√") ||
        isGestureCharacter(label,
                           {nivu::Char::gestureDownThenLeft, nivu::Char::gestureDownThenRight}))
        clear(words, &EditFeatures::overwriteRating);
}

void EditOracle::updateRatingsWithSurrounding(const nivu::Path& firstPath) {
    // A word counts as encircled when its centre lies within the path, so a loop that cuts off its
    // edges still selects it.
    for (EditFeatures* word :
         ratedAbove(context->overlappedWords, &EditFeatures::selectionRating, gestureFloor))
        if (!firstPath.surrounds(inkBox(word->segment).center()))
            word->selectionRating = 0;
}

void EditOracle::updateRatingsWithGesturePriority() {
    const Words& words = context->overlappedWords;
    const Words underlined = ratedAbove(words, &EditFeatures::underlineRating, gestureFloor);
    const Words looped = ratedAbove(words, &EditFeatures::pigTailRating, 0);
    int underlineCount = underlined.size();
    int strikeCount = ratedAbove(words, &EditFeatures::strikeThroughRating, gestureFloor).size();

    // Ink that covers the words so well lies on them rather than under them.
    if (context->gestureSet.has(InputMethod::Gesture::Underline) &&
        meanMutualCoverage(words) > 0.5f) {
        clear(words, &EditFeatures::underlineRating);
        underlineCount = 0;
    } else if (!underlined.isEmpty() && !looped.isEmpty() &&
               looped.first()->lineIndex - underlined.first()->lineIndex == 1) {
        // The stroke lies between two lines.
        if (looped.size() >= underlined.size() && context->wetFeatures->straightness <= 0.7f)
            clear(underlined, &EditFeatures::underlineRating);
        else
            clear(looped, &EditFeatures::pigTailRating);
    }

    if (isLink(context->previousWord) || isLink(context->nextWord)) {
        // A link without a space has nothing to close, and one across three or more struck words
        // is taken for a strike.
        if (!spaceIsBetween(*context) || strikeCount > mostLettersUnderALink) {
            clearLinks(*context);
        } else {
            for (EditFeatures* word : words) {
                if (word->underlineRating != 0) {
                    word->underlineRating = 0;
                    --underlineCount;
                }
                // The link wins over a strike of one word at most, and over any strike on a word
                // with an MCV below 0.5. The count falls as the loop goes on, so once it is down
                // to 1 the words that follow lose their strike as well.
                if (strikeCount <= 1 ||
                    (word->strikeThroughRating != 0 && rate(word->MCV, 0.6f, 0.1f) == 0)) {
                    word->strikeThroughRating = 0;
                    --strikeCount;
                }
            }
        }
    }

    // The counts start from ratings above the floor but also fall for weaker ones, so they can
    // drop below 0. If nothing is left to underline or strike and no word is outdone, overwriting
    // and links keep their ratings.
    if (underlineCount <= 0 && strikeCount <= 0 &&
        std::none_of(words.begin(), words.end(), isOutdone))
        return;
    // The gesture that covers more words wins. At equal counts the height of the stroke decides.
    if (strikeCount < underlineCount ||
        (strikeCount == underlineCount && liesBelowStruckLetters(*context)))
        clear(words, &EditFeatures::strikeThroughRating);
    clear(words, &EditFeatures::overwriteRating);
    clearLinks(*context);
}

bool EditOracle::strokeMayBeUnderline(EditContext* context) const {
    const Segment& wet = context->wetFeatures->segment;
    // The stroke must come at least `editDelay` after the text; a flat stroke that follows sooner
    // may still belong to the writing.
    if (!context->gestureSet.has(InputMethod::Gesture::Underline) || wet.strokeCount() != 1 ||
        context->field.topLevelSegment().timeStamp().shifted(editDelay) > wet.timeStamp())
        return false;
    const nivu::Rect box = inkBox(wet);
    return box.getWidth() >= 4 * box.getHeight();
}

bool EditOracle::checkIfStrokeIsSingleTap(Segment topLevelSegment, nivu::Rect strokeBox,
                                          float lineHeight) const {
    const nivu::Point tap = strokeBox.center();
    const float shift = topLevelSegment.midlineShift();
    // The larger of the two heights sets the scale for the search zone and for the foot below.
    const float height =
        shift == Segment::midlineShiftUndefined ? lineHeight : std::max(lineHeight, shift);
    const Words& touched = context->overlappedWords;
    if (touched.size() == 1 && touched.first()->wordSegment.is(InkItem::GuideBox))
        return false;
    const nivu::Rect word = nearestWordBox(*context, tap, centredRect(tap, height / 2, 2 * height));
    if (word.isNull())
        return false;
    // A full stop or a comma is put at the foot of a word.
    const float left =
        word.center().x() > tap.x() ? word.getLeft() - height / 2 : word.getRight() - height / 8;
    // With a height of 40 and a word that ends at x = 200, the area to the right runs from 195 to
    // 220 and covers the lowest 20 of the word's box. A tap in there is taken for punctuation.
    const nivu::Rect foot(left, word.getBottom() - height / 2, 5 * height / 8, height / 2);
    return !foot.contains(tap);
}

InkLocation EditOracle::getInBetweenInkLocation(EditContext* context) const {
    if (const std::optional<TextGap> gap = gapBesideForeignWord(*context))
        return gap->location;
    const EditFeatures* before = context->previousWord;
    const EditFeatures* after = context->nextWord;
    const Words impacted = context->getImpactedFeaturesList();
    const auto first =
        std::find_if(impacted.begin(), impacted.end(),
                     [=](const EditFeatures* word) { return word == before || word == after; });
    // Tells from the order of the words in the context that the right neighbour comes first in
    // Arabic text, and then the two change roles.
    const bool swapped = first != impacted.end() && *first == after &&
                         beginsWith(after->wordSegment, nivu::Char::ArabicLetter);
    if (swapped)
        std::swap(before, after);
    const EditFeatures* const word = after ? after : before;
    if (!word)
        return InkLocation();
    const bool readsOn = beginsWith(word->segment, nivu::Char::RightToLeftCharacter) == swapped;
    // In plain left-to-right text this gives the beginning of the word after the gap, or the end
    // of the word before it when nothing follows. Without any neighbour the location is empty.
    return readsOn == (word == after) ? word->segment.begin() : word->segment.end();
}

}  // namespace kx
