/*
 * Decides what new strokes over a calculation mean: striking out, scratching out, cutting,
 * selecting or overwriting a symbol. Ratings per symbol live in the shared context.
 * updateRatingsWithRelativeFeatures sets them and the other rating methods only scale or clear
 * them, so it has to run first. For recognition, updateFieldTags freezes old symbols in tagsField,
 * from which updateFieldForRecognition then builds gestureField. Typeset answers are split into
 * letters, so that single digits can be corrected like handwriting.
 */
#include "im/calc/calcoracle.h"

#include <algorithm>
#include <cmath>

#include "hwr/factory.h"
#include "im/calc/calcunknown.h"
#include "im/edit/editgeometry.h"
#include "im/edit/freezelimits.h"
#include "im/edit/scribble.h"
#include "im/text/activewords.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {

namespace {

constexpr int shortestRetagDelayMs = 10;
constexpr float unfreezeMargin = 0.8f;     // around a new stroke, in midline shifts
constexpr float widestOffCentre = 0.125f;  // of what erases, in its heights
constexpr float levelSlope = 0.01f;
constexpr float nearlyLevelSlope = 0.25f;  // of a strike by hand, or told in whole pixels
// On either side of its centre, in its heights
constexpr float middleOfSymbol = 0.25f;
constexpr float insideOfSymbol = 0.4f;  // beyond it, a fraction bar only grazes the symbol

// An undefined shift is a large marker value, so an upper bound is needed besides the test for
// zero and below.
bool isMeasured(float midlineShift) {
    return midlineShift > 0 && midlineShift < Segment::midlineShiftUndefined;
}

/// 1 for writing of the same size, less the more the sizes differ.
float likenessInSize(float wetShift, float dryShift) {
    // Without two measured sizes nothing speaks for an overwrite, and the 0 clears that rating.
    if (!isMeasured(wetShift) || !isMeasured(dryShift))
        return 0;
    // The square root softens the penalty: shifts of 4 and 16 have the ratio 0.25 but give 0.5.
    return std::sqrt(std::min(wetShift, dryShift) / std::max(wetShift, dryShift));
}

/// The letters of a typeset symbol, each in its box.
nivu::List<Segment> lettersOf(const Segment& symbol) {
    const Candidate whole = symbol.selectedCandidate();
    const nivu::List<nivu::Char> characters = whole.label().characters();
    const nivu::List<InkItem> boxes = symbol.items();
    nivu::List<Segment> letters;
    // Boxes and characters are paired by position, and the shorter list ends the loop. "12" in two
    // boxes gives a "1" and a "2", each with the scores of the whole.
    for (int i = 0; i < std::min(boxes.size(), characters.size()); ++i) {
        Candidate reading;
        reading.setLabel(characters[i]);
        reading.setNormalizedRecognitionScore(whole.normalizedRecognitionScore());
        reading.setResemblanceScore(whole.resemblanceScore());
        reading.setType(whole.type());
        // The reading of the whole symbol is taken off, so the single letter is the only candidate
        // left.
        Segment letter = symbol.withoutCandidates();
        letter.setInkRange(boxes[i]);
        letter.append(reading);
        letter.selectLastCandidate();
        letters.append(letter);
    }
    return letters;
}

/// Whether a symbol is struck no further from its centre than this share of its height. One that
/// is low, such as a minus, counts as a midline shift high.
bool isStruckWithin(float share, const EditContext& context) {
    const float y = inkBox(context.wetFeatures->segment).center().y();
    // Without this floor a minus 2 high would have to be hit within 0.5 of its centre at a share
    // of 0.25. With a mean shift of 10 the reach is 2.5. A mean of -1, for none, loses to the
    // height of the box.
    const float lowest = context.getMeanMidlineShift();
    return std::ranges::any_of(context.overlappedWords, [&](const EditFeatures* symbol) {
        const nivu::Rect box = inkBox(symbol->segment);
        // Symbols whose strike rating is already 0 don't count, so the answer depends on the
        // rating steps that ran before.
        return symbol->strikeThroughRating != 0 &&
               std::abs(box.center().y() - y) <= share * std::max(box.getHeight(), lowest);
    });
}

/// Milliseconds until the ink has the age at which it freezes; 0 without ink.
int retagDelay(const InkRange& active, const nivu::TimeStamp& freezeLimit, int freezeTimeout) {
    if (active.isEmpty())
        return 0;
    const std::int64_t left = active.timeStamp() - freezeLimit;
    // Ink that is already due gets the shortest delay and not 0, which would mean that there is no
    // ink to wait for. The timeout caps the rest, so with a timeout of 1000, 300 left gives 300
    // and 5000 left gives 1000.
    return left < 1 ? shortestRetagDelayMs
                    : static_cast<int>(std::min<std::int64_t>(left, freezeTimeout));
}

}  // namespace

CalcOracle::CalcOracle(const InputMethodConfig* config, EditListener* listener)
    : EditOracle(config, listener) {
    kind = WritingKind::Calculation;
    freeWriting = true;
    symbolWriting = true;
    if (joinedEngine)
        recognizer = engineFactory.engine()->createCalcRecognizer();
}

bool CalcOracle::init() {
    if (!EditOracle::init())
        return false;
    // A calculation can't be read without its grammar, so the listener is told which resource is
    // lacking and the recognizer is left untouched.
    if (!grammar) {
        listener->oracleConfigured(this, InputMethod::Error::ResourceNotLoaded, "math grammar");
        return false;
    }
    recognizer->attachResource(grammar);
    return true;
}

// Assigns all five ratings afresh from how the stroke lies on each symbol. What an earlier step
// put there is lost.
void CalcOracle::updateRatingsWithRelativeFeatures() {
    for (EditFeatures* symbol : context->getImpactedFeaturesList()) {
        // Either of the two measures is enough for a strike, hence the larger one. The vertical
        // cut below multiplies its two, so both have to be high.
        symbol->strikeThroughRating =
            std::max(rate(symbol->HSR, 0.5f, 0.1f), rate(symbol->RHSR, 0.5f, 0.1f));
        symbol->scratchOutRating = rate(symbol->CV, 0.4f, 0.05f);
        symbol->verticalCutRating =
            rate(symbol->upcutR, 0.7f, 0.05f) * rate(symbol->undcutR, 0.8f, 0.05f);
        symbol->selectionRating =
            rate(symbol->CV, 0.95f, 0.05f) * (1 - rate(symbol->MSR, 0.2f, 0.05f));
        symbol->overwriteRating = rate(symbol->MCV, 0.4f, 0.1f);
    }
}

// Scales the ratings by what the new stroke looks like by itself. As these are factors, a 0 here
// rules a gesture out for each impacted symbol, however well it lies on it.
void CalcOracle::updateRatingsWithAbsoluteFeatures() {
    const EditFeatures& wet = *context->wetFeatures;
    const float straight = rate(wet.straightness, 0.9f, 0.05f);
    const nivu::Rect box = inkBox(wet.segment);
    const bool isFlat = box.getWidth() > box.getHeight();  // a small "0" goes up and down
    // A flat stroke that isn't straight can still be a strike, but reaches at most half the rating
    // of a straight one.
    const float strikeThrough =
        std::max(straight, isFlat ? 0.5f * rate(wet.strikeThroughScore, 0.9f, 0.05f) : 0);
    const float scratchOut = scribbleRating(wet);
    const bool isVertical = wet.orientation == EditFeatures::TopToBottomStroke ||
                            wet.orientation == EditFeatures::BottomToTopStroke;
    const float selection = rate(-wet.density, -1.5f, 1);
    const float wetShift = wet.segment.midlineShift();
    const float meanShift = context->getMeanMidlineShift();
    // A mean of -1 says that there is no size to compare with. The stroke is then compared with
    // itself, which gives 1 if its own size is known and so leaves the overwrite rating as it is.
    const float overwrite = likenessInSize(wetShift, meanShift == -1 ? wetShift : meanShift);
    for (EditFeatures* symbol : context->getImpactedFeaturesList()) {
        symbol->strikeThroughRating *= strikeThrough;
        symbol->scratchOutRating *= scratchOut;
        symbol->verticalCutRating *= isVertical ? straight : 0;
        symbol->selectionRating *= selection;
        symbol->overwriteRating *= overwrite;
    }
}

// Clears gestures on symbols whose lines the stroke doesn't cross. Overwriting survives if both
// have the same label: a "1" written just beside an old "1" never touches it and may still replace
// it. The vertical cut and the selection are left alone.
void CalcOracle::updateRatingsWithNumberOfIntersections(int) {
    const nivu::String label = labelOf(context->wetFeatures.get());
    for (EditFeatures* symbol : context->overlappedWords) {
        if (symbol->NI != 0)
            continue;
        symbol->strikeThroughRating = symbol->scratchOutRating = 0;
        if (labelOf(symbol) != label)  // the same lines may lie side by side
            symbol->overwriteRating = 0;
    }
}

// Tells a strike or scratch-out from a stroke that only grazes symbols. An off-centre stroke loses
// either rating. A centred one that looks like a fraction bar loses just the strike. Both tests
// are made before the loop, because isStruckWithin reads the ratings that the loop clears.
void CalcOracle::updateRatingsWithRatioOfInsideIntersectedBoundingRects(const nivu::Rect& inside,
                                                                        float) {
    const nivu::Rect wet = inkBox(context->wetFeatures->segment);
    // For a stroke 100 wide, nearly level means at most 25 high and level at most 1 high.
    const auto isWithin = [&](float slope) { return wet.getHeight() <= slope * wet.getWidth(); };
    const bool isNearlyLevel = isWithin(nearlyLevelSlope);
    // A level line is centred on all that it crosses; only rounding could say otherwise.
    const bool isCentred =
        isWithin(levelSlope) || (isNearlyLevel && isStruckWithin(middleOfSymbol, *context)) ||
        std::abs(inside.center().y() - wet.center().y()) <= widestOffCentre * wet.getHeight();
    // A bar between numerator and denominator often touches one of them near its edge. For a
    // struck symbol 20 high, a stroke up to 8 from its centre still strikes it; at 9 it is taken
    // for a bar, unless another symbol is struck closer.
    const bool isFractionBar = isNearlyLevel && !isStruckWithin(insideOfSymbol, *context);
    if (isCentred && !isFractionBar) {
        InkDebug(nivu::Log::Inputs) << *this << "strokeBoundingRect" << wet << *this
                                    << "insideIntersectedBoundingRects" << inside;
        return;
    }
    for (EditFeatures* symbol : context->overlappedWords) {
        const bool isStruck = symbol->strikeThroughRating != 0;
        float& rating = isStruck ? symbol->strikeThroughRating : symbol->scratchOutRating;
        // When the stroke is centred, the loop was reached because of the fraction bar test, which
        // says nothing against a scratch-out.
        if (rating == 0 || (isCentred && !isStruck))
            continue;
        rating = 0;
        InkDebug(nivu::Log::InputMethods)
            << "Ignored" << (isStruck ? "StrikeThrough" : "ScratchOut")
            << "done on active characters because InsideIntersectedBoundingRect is not big enough";
    }
}

// Gestures may not hit what is still being written. The lambda names the symbols that are open to
// them: those older than the edit delay, and values filled in for a "?", however new these are.
void CalcOracle::updateRatingsConsideringTimeOuts(float threshold) {
    const nivu::TimeStamp limit = context->getEditionTimeout(editDelay);
    const InkRange values = valuesOfUnknowns(context->field);  // nobody is writing them
    dropGesturesOverActiveWords(*context, threshold,
                                [&](const EditFeatures& symbol, float EditFeatures::*) {
                                    return symbol.segment.timeStamp() < limit ||
                                           values.intersects(symbol.segment.inkRange());
                                });
}

// Makes the field in which gestures are looked for. It starts from tagsField, so updateFieldTags
// must have run for the same strokes.
void CalcOracle::updateFieldForRecognition(int strokeCount) {
    InkField field = withUnknownsAskedAgain(context->tagsField);
    InkLayout layout = field.inkLayout();
    layout.setModifiers(layout.modifiers().remove(InkLayout::ForceReco));
    field.setInkLayout(layout);

    const nivu::List<InkItem> pending = field.pendingStrokes();
    // Only the first strokeCount strokes take part. With 5 pending and a count of 2, two are
    // grafted in under the label "#" and three stay pending.
    const nivu::List<InkItem> moved = pending.mid(0, strokeCount);
    field.graft(InkField::fromItemList(moved, "#", Segment::baselineUndefined, Candidate::Terminal),
                Candidate::Sentence);
    // Counted by what was really taken, so that no stroke is both in the tree and pending, or in
    // neither.
    field.setPendingStrokes(pending.mid(moved.size()));
    context->gestureField = field;
}

// Sorts the symbols by age: old ones are frozen, the others stay active. A new stroke near an old
// symbol keeps it active, since the two may belong together, as when a "-" becomes a "+".
void CalcOracle::updateFieldTags(int strokeCount) {
    InkDebug(nivu::Log::InputMethods)
        << *this << "Tagging new parts processing" << strokeCount << "new strokes";
    const InkField& field = context->field;
    const int timeout = config->freezeTimeout();
    const FreezeLimits limits(nivu::TimeStamp(), timeout);
    // With a mean midline shift of 20, a stroke wakes symbols up to 16 away from its box.
    const float margin = unfreezeMargin * context->getMeanMidlineShift();
    const nivu::List<InkItem> strokes = field.pendingStrokes().mid(0, strokeCount);

    nivu::List<InkRange> frozen, active;
    for (const Segment& symbol : field.segments(Candidate::Terminal)) {
        const bool freezes = limits.isFrozen(symbol.timeStamp()) &&
                             std::ranges::none_of(strokes, [&](const InkItem& stroke) {
                                 return strokeAndSymbolIntersects(stroke, symbol, margin);
                             });
        (freezes ? frozen : active).append(symbol.inkRange());
    }
    context->tagsField = field.taggedWith(InkTag(InkTag::Frozen, InkRange::unionOf(frozen)), false);
    // Measured against the same limit as the tags above, so the next tagging falls due when the
    // active ink is old enough to freeze.
    context->tagsDelay = retagDelay(InkRange::unionOf(active), limits.old, timeout);
}

void CalcOracle::updatePendingStrokeLines() {
    const auto count = static_cast<size_t>(context->field.pendingStrokes().size());
    context->pendingStrokeLines = std::vector<float>(count);
}

// Lists the symbols that a gesture may act on, typeset ones letter by letter.
std::vector<EditFeatures> CalcOracle::extractCharacterFeaturesList(const InkField& given) const {
    // Where a value has no place of its own, the "?" is still seen where it was written.
    const InkRange typeset = given.topLevelSegment().inkRange().filtered(InkItem::CharBox);
    const InkField field = withUnknownsAskedAgain(given, typeset);
    // Computed results are left out below because nobody wrote them. Values that stand for a "?"
    // are taken off this range, so they can still be struck out or overwritten.
    const InkRange transient =
        field.tagRange(InkTag::Transient).substracted(valuesOfUnknowns(field));
    std::vector<EditFeatures> features;
    for (const Segment& symbol : field.segments(Candidate::Terminal)) {
        if (transient.contains(symbol.inkRange()))
            continue;
        // A typeset number is one symbol with a box for each character. Split up, a stroke over
        // one digit is rated against that digit and not the whole number.
        for (const Segment& part :
             symbol.is(InkItem::CharBox) ? lettersOf(symbol) : nivu::List<Segment>{symbol})
            features.emplace_back(part, part, false, -1);
    }
    return features;
}

// Compares boxes, not lines, so a slanted stroke can count as near a symbol that it passes at some
// distance. For freezing this errs towards keeping the symbol active.
bool CalcOracle::strokeAndSymbolIntersects(const InkItem& stroke, const Segment& symbol,
                                           float margin) const {
    return stroke.boundingRect()
        .adjusted(-margin, -margin, margin, margin)
        .intersects(inkBox(symbol));
}

}  // namespace kx
