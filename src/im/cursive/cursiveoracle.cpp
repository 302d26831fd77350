#include "im/cursive/cursiveoracle.h"

#include <algorithm>
#include <cmath>

#include "core/log.h"
#include "im/edit/editgeometry.h"
#include "im/edit/scribble.h"
#include "im/text/activewords.h"
#include "ink/tree/spelling.h"

namespace kx {

namespace {

using Words = nivu::List<EditFeatures*>;

// How much of a character a gesture must lie on: shares of the zones that `EditFeatures` names.
constexpr Ramp struckWidth = {0.5f, 0.1f};
constexpr Ramp underlinedWidth = {0.6f, 0.1f};
constexpr Ramp scratchedArea = {0.4f, 0.05f};
constexpr Ramp overwrittenArea = {0.4f, 0.1f};
constexpr Ramp circledArea = {0.95f, 0.05f};
constexpr Ramp circleInside = {0.2f, 0.05f};  // what a circle around it must not touch
constexpr Ramp pigTailArea = {0.65f, 0.05f};
constexpr Ramp cutAboveBaseline = {0.7f, 0.05f}, cutThroughBaseline = {0.8f, 0.05f};
constexpr Ramp linkedGap = {0.95f, 0.05f};

// What the stroke itself must look like
constexpr Ramp straight = {0.9f, 0.05f};
constexpr Ramp strikeLike = {0.9f, 0.05f};
constexpr Ramp pigTailLike = {0.8f, 0.1f};
constexpr Ramp flatForItsWidth = {0.8f, 0.2f};
constexpr Ramp flatForTheLine = {0.4f, 0.2f};
constexpr Ramp steep = {0.4f, 0.5f};         // radians
constexpr Ramp bent = {0.07f, 0.05f};        // the arc of a link is no straight line
constexpr Ramp sparse = {-1.5f, 1};          // of the negated density: a circle goes round once
constexpr float faithInUnevenStrike = 0.5f;  // a strike to and fro, beside a straight one
constexpr float faithInUnderline = 0.7f;     // what may as well be a strike is one

// A scratch counts on a character that it does not cover only if its own ink there lies in its
// middle.
constexpr Ramp coveredForSure = {0.7f, 0.1f};
constexpr float widestOffCentre = 0.125f;  // in heights of the new ink
constexpr float leastStruckBelow = 0.3f;  // of a line, for a stroke between two to strike the lower

float areaOf(const nivu::Rect& rect) {
    return rect.getWidth() * rect.getHeight();
}

/// The share of the new ink's box that lies to the upper right of the character's middle, where a
/// pig tail ends.
float upperRightShare(const nivu::Rect& newInk, const Segment& character) {
    const nivu::Point middle = inkBox(character).center();
    return ratio((newInk.getRight() - middle.x()) * (middle.y() - newInk.getTop()), areaOf(newInk));
}

/// How much of the character lies above the lower end of the new ink inside the characters.
float shareAboveEnd(const nivu::Rect& character, const nivu::Rect& inside) {
    if (!inside.intersects(character))
        return 0;
    const nivu::Rect covered =
        character.getTop() < inside.getTop()
            ? nivu::Rect(character.getX(), character.getY(), character.getWidth(),
                         inside.getBottom() - character.getTop())
            : inside.intersected(character);
    return ratio(areaOf(covered), areaOf(character));
}

bool isOneLineBelow(const Words& lower, const Words& upper) {
    return !lower.isEmpty() && !upper.isEmpty() &&
           lower.first()->lineIndex == upper.first()->lineIndex + 1;
}

/// Whether the boxes lie over one another, at whatever heights.
bool overlapInX(nivu::Rect box, float margin, const nivu::Rect& wordBox) {
    box = box.adjusted(-margin, 0, margin, 0);
    box.moveTop(wordBox.getTop());
    return box.intersects(wordBox);
}

/// Whether a stroke with this box crosses the character as the bar of a "t" or an "f" does.
bool isBarOf(const nivu::Rect& stroke, const Segment& character) {
    // In midline shifts
    constexpr float widest = 2;
    constexpr float leastBelowTop = 0.2f;
    const float shift = character.midlineShift();
    const nivu::Rect box = inkBox(character);
    const float y = stroke.center().y();
    // The bar of an "f" is hardly higher than a strike through it, but ends under its hook.
    const bool endsInside =
        box.center().x() < stroke.getRight() && stroke.getRight() < box.getRight();
    const float leastAboveBaseline = endsInside ? 0.8f : 0.9f;
    return character.is(InkItem::Stroke) && stroke.intersects(box) &&
           stroke.getWidth() < widest * shift && stroke.getWidth() > 2 * stroke.getHeight() &&
           character.baseline() - y > leastAboveBaseline * shift &&
           y - box.getTop() > leastBelowTop * shift;
}

/// Whether it is as small and as high on the character's line as the dot of an "i".
bool isDotAbove(const nivu::Rect& stroke, const Segment& character) {
    const float shift = character.midlineShift();
    return std::max(stroke.getWidth(), stroke.getHeight()) < shift / 3 &&
           character.baseline() - stroke.center().y() > shift;
}

/// Whether the new ink only finishes letters: bars, and the dots that people set along with them.
bool crossesLetters(const EditContext& context) {
    const Words& characters = context.overlappedWords;
    bool hasBar = false;
    for (const InkItem& stroke : context.wetFeatures->segment.items()) {
        const auto isOnSome = [&](auto fits) {
            return std::any_of(characters.begin(), characters.end(), [&](const EditFeatures* f) {
                return fits(stroke.boundingRect(), f->segment);
            });
        };
        if (isOnSome(isBarOf))
            hasBar = true;
        else if (!isOnSome(isDotAbove))
            return false;
    }
    return hasBar;
}

/// Whether the label shows that no character of the word is a space or a line break.
bool isSpelledWithoutSpacing(const Candidate& word) {
    const std::string& label = word.label().string();
    constexpr char firstOfWideSpace = "\u3000"[0];  // kana share it, and are then asked one by one
    const auto mayBeginSpacing = [](char byte) {
        return byte == ' ' || byte == '\n' || byte == firstOfWideSpace;
    };
    return isSpelledByItsParts(word) && std::ranges::none_of(label, mayBeginSpacing);
}

/// Leaves the new ink nothing to be but writing.
void dropGesturesOfBars(EditContext& context) {
    for (EditFeatures* f : context.getImpactedFeaturesList())
        f->strikeThroughRating = f->scratchOutRating = f->overwriteRating = f->underlineRating = 0;
    context.forwardStroke = context.backwardStroke = false;
}

}  // namespace

CursiveOracle::CursiveOracle(const InputMethodConfig* config, EditListener* listener)
    : TextOracle(config, listener) {
    freeWriting = true;
    if (recognizer)
        recognizer->setTaggingEnabled(true);
    const nivu::String language = config->locale().mid(0, 2);
    const bool isEastAsian = language == "zh" || language == "ko" || language == "ja";
    oversizeFactor = isEastAsian ? 1.2f : 1.8f;
}

void CursiveOracle::updateRatingsWithRelativeFeatures() {
    const nivu::Rect newInk = inkBox(context->wetFeatures->segment);
    for (EditFeatures* f : context->getImpactedFeaturesList()) {
        f->strikeThroughRating = std::max(struckWidth(f->HSR), struckWidth(f->RHSR));
        f->scratchOutRating = scratchedArea(f->CV);
        f->verticalCutRating = cutAboveBaseline(f->upcutR) * cutThroughBaseline(f->undcutR);
        f->selectionRating = circledArea(f->CV) * (1 - circleInside(f->MSR));
        f->underlineRating = underlinedWidth(f->UHSR);
        if (f->spaceBefore || f->space)
            f->joinLinkRating = linkedGap(f->undjoinR) * linkedGap(f->undCV);
        f->overwriteRating = f->differentBaseline ? 0 : overwrittenArea(f->MCV);
        f->pigTailRating = f == context->closestWord && f != context->wetFeatures.get()
                               ? pigTailArea(upperRightShare(newInk, f->segment))
                               : 0;
    }
}

void CursiveOracle::updateRatingsWithAbsoluteFeatures() {
    const EditFeatures& wet = *context->wetFeatures;
    const float ownHeight = wet.segment.midlineShift();
    const float lineHeight = context->getMeanMidlineShift();
    float likeness = ratio(ownHeight, lineHeight == -1 ? ownHeight : lineHeight);
    if (likeness > 1)
        likeness = 1 / likeness;

    const float line = straight(wet.straightness);
    const float strike = strikeLike(wet.strikeThroughScore);
    const float level = wet.mainOrientation == 0 ? 1 : 1 - steep(std::abs(wet.mainOrientation));
    const float underline = faithInUnderline * flatForItsWidth(wet.boxStraightness) *
                            std::max(strike, flatForTheLine(wet.lineFlatness) * level);
    const bool isVertical = wet.orientation == EditFeatures::TopToBottomStroke ||
                            wet.orientation == EditFeatures::BottomToTopStroke;
    const float scribble = scribbleRating(wet);
    const bool isJoinShaped = context->gestureSet.has(InputMethod::Gesture::Unnamed);

    for (EditFeatures* f : context->getImpactedFeaturesList()) {
        f->strikeThroughRating *= std::max(line, faithInUnevenStrike * strike);
        f->selectionRating *= sparse(-wet.density);
        f->underlineRating *= underline;
        f->pigTailRating *= pigTailLike(wet.pigTailScore);
        f->verticalCutRating *= isVertical ? line : 0;
        if (isJoinShaped)
            f->joinLinkRating *= bent(1 - wet.straightness);
        f->overwriteRating *= std::sqrt(std::max(likeness, 0.f));
        f->scratchOutRating *= scribble;
    }
    if (crossesLetters(*context))
        dropGesturesOfBars(*context);
}

void CursiveOracle::updateRatingsWithNumberOfIntersections(int) {}

void CursiveOracle::updateRatingsWithRatioOfInsideIntersectedBoundingRects(const nivu::Rect& inside,
                                                                           float threshold) {
    const Words& characters = context->overlappedWords;
    const nivu::Rect newInk = inkBox(context->wetFeatures->segment);
    if (std::abs(inside.center().y() - newInk.center().y()) >
        widestOffCentre * newInk.getHeight()) {
        for (EditFeatures* f : characters) {
            if (f->scratchOutRating == 0 || coveredForSure(f->MCV) != 0)
                continue;
            f->scratchOutRating = 0;
            nivu::logFmt(nivu::Log::InputMethods,
                         "Feat '%s': Ignored ScratchOut due to low intersected bounding rect "
                         "coverage\n",
                         f->segment.selectedCandidate().label().c_str());
        }
    }

    // Between two lines it is one or the other.
    Words underlined, struck;
    for (EditFeatures* f : characters) {
        if (f->underlineRating > threshold)
            underlined.append(f);
        if (f->strikeThroughRating > threshold)
            struck.append(f);
    }
    if (!isOneLineBelow(struck, underlined))
        return;
    float sum = 0;
    for (const EditFeatures* f : struck)
        sum += shareAboveEnd(inkBox(f->segment), inside);
    if (sum / static_cast<float>(struck.size()) <= leastStruckBelow) {
        for (EditFeatures* f : struck)
            f->strikeThroughRating = 0;
    } else {
        for (EditFeatures* f : underlined)
            f->underlineRating = 0;
    }
}

void CursiveOracle::updateRatingsConsideringTimeOuts(float threshold) {
    const nivu::TimeStamp limit = context->getEditionTimeout(editDelay);
    dropGesturesOnActiveWords(
        *context, threshold, limit, [&](const EditFeatures& f, float EditFeatures::*rating) {
            if (rating == &EditFeatures::scratchOutRating && context->scratchesOut)
                return true;
            return rating == &EditFeatures::overwriteRating
                       ? f.touchesMidBand && f.segment.timeStamp() < limit
                       : f.wordSegment.timeStamp() < limit;
        });
}

std::vector<EditFeatures> CursiveOracle::extractCharacterFeaturesList(const InkField& field) const {
    std::vector<EditFeatures> characters;
    bool afterSpace = false;
    int line = 0;
    const Candidate text = field.topLevelSegment().selectedCandidate();
    size_t count = 0;
    for (const Segment& word : text.segments())
        count += word.selectedCandidate().segments().vector().size();
    characters.reserve(count);
    for (const Segment& word : text.segments()) {
        const Candidate& reading = word.selectedCandidate();
        const bool mayHoldSpacing = !isSpelledWithoutSpacing(reading);
        for (const Segment& character : reading.segments()) {
            const bool isLineBreak = mayHoldSpacing && character.selectedCandidate().isLineBreak();
            const bool isSpacing =
                isLineBreak || (mayHoldSpacing && character.selectedCandidate().isSpace());
            if (!isSpacing)
                characters.emplace_back(character, word, afterSpace, line);
            afterSpace = isSpacing;
            line += isLineBreak;
        }
    }
    return characters;
}

bool CursiveOracle::strokeAndWordIntersects(const InkItem& stroke, const Segment& word,
                                            float margin) const {
    return overlapInX(stroke.boundingRect(), margin, inkBox(word));
}

bool CursiveOracle::rangeAndWordIntersects(const InkRange& range, const Segment& word) const {
    const nivu::Rect box = range.boundingRect();
    const nivu::Rect wordBox = inkBox(word);
    const int length = word.selectedCandidate().label().length();
    const float margin = 1.2f * ratio(wordBox.getWidth(), static_cast<float>(length));
    return !box.isNull() && !wordBox.isNull() && overlapInX(box, margin, wordBox);
}

}  // namespace kx
