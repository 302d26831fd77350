/*
 * Takes a field with pending strokes to a decision and carries that decision out. processTagTask()
 * builds a fresh context, picks the strokes that belong together, reads them and sorts the words
 * around them; then it appends, waits, or goes straight on to processResumeTask(), which rates the
 * gestures and takes the best. processDispatchTask() later hands the stored result to the
 * listener. All steps share `context`, and each relies on what the earlier ones wrote there, so
 * their order matters. Only `lastErasure` and `processingOverwrite` carry over from one decision
 * to the next.
 */
#include <algorithm>
#include <limits>
#include <set>
#include <utility>

#include "im/edit/editgeometry.h"
#include "im/edit/editoracle.h"
#include "im/edit/scribble.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"
#include "ink/tree/reading.h"

namespace kx {

/// The strokes that one decision is about.
struct EditOracle::WetInk {
    // Never empty: the field is checked for pending strokes first, and wetInk() takes at least one
    // of them. last() depends on that.
    nivu::List<InkItem> strokes;
    bool isAllPending;  ///< no other strokes wait

    int count() const { return strokes.size(); }
    bool isMulti() const { return count() > 1; }
    const InkItem& last() const { return strokes.last(); }
};

namespace {

using Gesture = InputMethod::Gesture;
using GestureType = InputMethod::GestureType;
using Words = nivu::List<EditFeatures*>;

constexpr int newLineDelayMs = 1000;
// The short wait for a stroke read as a backspace and, in Chinese and Japanese, for a tap.
constexpr int quickGestureDelayMs = 200;
// The starting value for distances, so that the first word looked at is always nearer.
constexpr float farAway = std::numeric_limits<float>::max();

/// How a gesture on words is logged and reported, by its decision.
constexpr struct {
    // The rows follow the enum from StrikeThrough = 0 to Angle = 12, because takeRange() uses the
    // decision as the index. A decision put in between needs a row at the same place.
    const char* name;
    GestureType type;
} gestures[] = {
    {"StrikeThrough", GestureType::StrikeThrough},
    {"ScratchOut", GestureType::ScratchOut},
    {"VerticalCut", GestureType::VerticalCut},
    {"JoinLink", GestureType::JoinLink},
    {"Selection", GestureType::Selection},
    {"Overwrite", GestureType::Overwrite},
    {"Pig Tail", GestureType::PigTail},
    {"Underline", GestureType::Underline},
    {"Junction", GestureType::Junction},
    {"Perpendicular", GestureType::Perpendicular},
    {"Parallel", GestureType::Parallel},
    {"Length", GestureType::Length},
    {"Angle", GestureType::Angle},
};

// The pointers lead into the vector, so it must neither grow nor be replaced as long as they are
// in use.
Words viewsOf(std::vector<EditFeatures>& words) {
    std::vector<EditFeatures*> views(words.size());
    std::ranges::transform(words, views.begin(), [](EditFeatures& word) { return &word; });
    return views;
}

bool isShape(const InkRange& ink) {
    return ink.has(InkItem::Line) || ink.has(InkItem::Arc) || ink.has(InkItem::Dot) ||
           ink.has(InkItem::Constraint);
}

bool isOneGuideline(const InkLayout& layout) {
    return layout.guidelineCount() == 1 && layout.modifiers().has(InkLayout::NoTLE);
}

/// Whether the ink may simply go on with a text that holds the word.
bool goesOnAfter(const Segment& word, const Segment& ink, const EditContext& context, int editDelay,
                 bool underlineMode) {
    // One of the three is enough: the ink is on another line, or behind the word in the direction
    // of the writing, or it came soon after the word.
    return EditFeatures::wetInkIsOnADifferentLineFromDryInk(ink, word, underlineMode) ||
           EditFeatures::wetInkIsAfterDryInk(ink, word, context.direction, 0) ||
           EditFeatures::inksAreCloseInTime(ink, word, editDelay);
}

/// Sorts the recognised words of a context by how the wet ink lies to them, and drops what the wet
/// ink can't be beside them.
class WordSorter {
public:
    // Members are initialised in the order of their declaration, and the last start, top and
    // bottom are computed from `wet` and `last`, which therefore have to stay declared before
    // them.
    WordSorter(EditContext& context, const InkItem& lastStroke, bool underlineMode, int editDelay)
        : context(context),
          wet(context.wetFeatures->segment),
          last(segmentOf({lastStroke})),
          lastStart(InkLocation(lastStroke).location().x()),
          wetTop(std::min(inkBox(wet).getTop(), inkBox(last).getTop())),
          wetBottom(std::max(inkBox(wet).getBottom(), inkBox(last).getBottom())),
          underlineMode(underlineMode),
          editDelay(editDelay) {}

    void sort(const Words& words) {
        context.otherWords.reserve(words.size());
        for (EditFeatures* word : words) {
            // A lone word that ends in punctuation says little about the height of a line, so it
            // is passed over. Among several words it counts.
            if (words.size() > 1 || !labelOf(word->segment).lastChar().isLatinPunctuation())
                addLineHeight(word->segment);
            // The line height has been taken by now, so distant words still add to the mean. They
            // take no part in the questions below, where another line would not speak against
            // appending anyway.
            if (isLinesAway(word->segment)) {
                context.otherWords.append(word);
                continue;
            }
            const bool isBesideShape = isShape(word->segment.inkRange());
            const bool overlaps = EditFeatures::wetInkOverlapsDryInk(wet, word->segment,
                                                                     underlineMode, isBesideShape);
            if (overlaps) {
                context.overlappedWords.append(word);
                considerAsClosest(word);
            } else {
                context.otherWords.append(word);
            }
            if (!EditFeatures::wetInkIsOnAStrictDifferentLineFromDryInk(wet, word->segment))
                considerAsNeighbour(word);
            // Both flags can only be lowered here: one word that doesn't allow a new line, or that
            // the ink can't simply follow, settles it for the whole field.
            context.mayStartNewLine = context.mayStartNewLine && allowsNewLine(word->segment);
            // A mark may stop short of the level and the upright line that it is for.
            const bool goesOn =
                overlaps && isBesideShape
                    ? EditFeatures::inksAreCloseInTime(wet, word->segment, editDelay)
                    : goesOnAfter(word->segment, wet, context, editDelay, underlineMode);
            context.appendType = context.appendType && goesOn;
        }
    }

private:
    bool isLinesAway(const Segment& word) const;
    // Remembers the word that a pig tail is meant for; carryOut() prefers it to the best rated
    // one.
    void considerAsClosest(EditFeatures* word);
    void addLineHeight(const Segment& word);
    void considerAsNeighbour(EditFeatures* word);
    bool allowsNewLine(const Segment& word) const;

    // The sorter writes its results straight into this context.
    EditContext& context;
    const Segment wet;
    const Segment last;     ///< the last stroke alone
    const float lastStart;  ///< the x where it begins
    // Span the wet ink and the last stroke together, for the quick test in isLinesAway().
    const float wetTop, wetBottom;
    const bool underlineMode;
    const int editDelay;

    // The line of the neighbours found so far, and how far off line and neighbours are.
    int line = -1;
    // How far the wet ink is above or below the nearest line met so far.
    float lineDistance = farAway;
    float nextDistance = farAway;
    float previousDistance = farAway;
};

/// Whether the word lies so far above or below the wet ink that no rule needs to look at it, as
/// most of a page does. The rules reach two midline shifts, or the word's height; this is twice
/// their sum.
bool WordSorter::isLinesAway(const Segment& word) const {
    const InkRange& ink = word.inkRange();
    // Other kinds of items are never skipped, however far off they are.
    if (!ink.is(InkItem::Stroke) && !ink.is(InkItem::CharBox))
        return false;
    const nivu::Rect box = ink.boundingRect();
    const float baseline = word.baseline();
    // A little slack in proportion to the coordinates, since floats lose absolute precision far
    // down a long page.
    const float rounding = 1e-5f * (std::abs(baseline) + std::abs(box.getTop()));
    // For a box 30 high and a midline shift of 20 this is 2 * (30 + 40) = 140. If the word spans y
    // from 100 to 130, ink is lines away when it begins below 270 or ends above -40.
    const float reach = 2 * (box.getHeight() + 2 * std::abs(word.midlineShift())) + rounding;
    return wetTop > std::max(baseline, box.getBottom()) + reach ||
           wetBottom < std::min(baseline, box.getTop()) - reach;
}

void WordSorter::considerAsClosest(EditFeatures* word) {
    const nivu::Point centre = inkBox(word->segment).center();
    const nivu::Point lastCentre = last.inkRange().barycenter();
    // Only a word to the left of the last stroke's centre of mass and not above it comes into
    // question.
    if (lastCentre.x() < centre.x() || lastCentre.y() > centre.y())
        return;
    const auto distance = [this](const EditFeatures* other) {
        // Measured from where the stroke begins and not from its centre, since the stroke runs on
        // away from the word. Of two equally distant words the later one is kept.
        return std::abs(inkBox(other->segment).center().x() - lastStart);
    };
    if (!context.closestWord || distance(word) <= distance(context.closestWord))
        context.closestWord = word;
}

void WordSorter::addLineHeight(const Segment& word) {
    // Without a midline shift the width of the word's ink has to serve as the measure.
    if (word.midlineShift() == Segment::midlineShiftUndefined)
        context.addMidlineShift(inkBox(word).getWidth());
    else
        context.addMidlineShift(word.midlineShift());
}

void WordSorter::considerAsNeighbour(EditFeatures* word) {
    const Segment& dry = word->segment;
    // The reference point lies half a midline shift above the baseline, so tall letters and
    // descenders don't move it.
    const nivu::Point middle(dry.inkRange().barycenter().x(),
                             dry.baseline() - dry.midlineShift() * 0.5f);
    const nivu::Point way = wet.inkRange().barycenter() - middle;
    const float height = std::abs(way.y());
    // A word without a line index, or one of the current line, only brings the line nearer and
    // keeps the neighbours found so far.
    if (height < lineDistance && (word->lineIndex == line || word->lineIndex == -1)) {
        lineDistance = height;
    } else if (height < lineDistance) {
        context.previousWord = context.nextWord = nullptr;
        line = word->lineIndex;
        lineDistance = height;
        nextDistance = previousDistance = farAway;
    }
    if (word->lineIndex != line)
        return;
    // Words without a line can be at any height, so there the vertical distance counts too.
    const float distance = std::abs(way.x()) + (line == -1 ? height : 0);
    // Previous and next are sides of the page and not reading order: ink to the left of the word's
    // middle makes it the next word, whatever the direction of the text.
    if (way.x() <= 0 && distance < nextDistance) {
        context.nextWord = word;
        nextDistance = distance;
    } else if (way.x() > 0 && distance < previousDistance) {
        context.previousWord = word;
        previousDistance = distance;
    }
}

// Judges by the last stroke alone, as only the end of the ink can begin a line. A word that has no
// reading yet also allows it, if it was written within the last second.
bool WordSorter::allowsNewLine(const Segment& word) const {
    return EditFeatures::wetInkIsOnADifferentLineFromDryInk(last, word, false) ||
           (labelOf(word).isEmpty() &&
            EditFeatures::inksAreCloseInTime(last, word, newLineDelayMs));
}

// Joins the ink of all words that pass the condition; it is the common last step of the methods
// that turn ratings into a range.
template <class Condition>
InkRange inkOf(const Words& words, Condition isTaken) {
    nivu::List<InkRange> parts;
    for (const EditFeatures* word : words)
        if (isTaken(*word))
            parts.append(word->segment.inkRange());
    return InkRange::unionOf(parts);
}

bool isRoot(const nivu::String& label) {
    return label.isUnicodeChar(nivu::Char::squareRoot_unicode);
}

bool isIntegral(const nivu::String& label) {
    return label.isUnicodeChar(nivu::Char::integralSign_unicode) ||
           label.isUnicodeChar(nivu::Char::dblIntegralSign_unicode) ||
           label.isUnicodeChar(nivu::Char::tplIntegralSign_unicode);
}

/// Whether the middle of the word lies in the band.
bool isCoreInside(const EditFeatures& word, const nivu::Rect& band) {
    if (!band.intersects(inkBox(word.segment)))
        return false;
    const nivu::Rect middle = word.getMidCharRect();
    // Cutting a quarter off each side leaves the inner half of the middle in both directions, and
    // only that has to fit into the band. Tall letters may stick out.
    const float dx = middle.getWidth() / 4, dy = middle.getHeight() / 4;
    return band.contains(middle.adjusted(dx, dy, -dx, -dy));
}

/// Whether the wet ink reaches the word itself: the common box of several strokes also holds what
/// lies between them.
bool isReached(const EditFeatures& word, const EditFeatures& wet) {
    // The box of a single stroke holds nothing between strokes, so the overlap already found is
    // enough.
    const nivu::List<ItemRange>& strokes = wet.segment.inkRange().ranges();
    if (strokes.size() == 1)
        return true;
    const float margin = word.segment.midlineShift() / 4;
    // The word's box is extended and then widened by a quarter of the midline shift, so a stroke
    // that passes just beside the letters still reaches the word.
    const nivu::Rect zone =
        EditFeatures::extendedToSegMidHeight(realInkBox(word.segment), word.segment)
            .adjusted(-margin, -margin, margin, margin);
    return std::any_of(strokes.begin(), strokes.end(), [&zone](const ItemRange& stroke) {
        return stroke.item().boundingRect().intersects(zone);
    });
}

/// The lines that a gesture is meant for. On close lines its ink reaches into the next ones too.
std::set<int> ratedLines(const Words& words, float EditFeatures::*rating) {
    std::set<int> lines;
    for (const EditFeatures* word : words)
        if (word->*rating >= gestureFloor)
            lines.insert(word->lineIndex);
    return lines;
}

/// The mean midline shift of the words; 0 without any.
float meanMidlineShift(const Words& words) {
    float sum = 0;
    for (const EditFeatures* word : words)
        sum += word->segment.midlineShift();
    return ratio(sum, static_cast<float>(words.size()));
}

/// Whether a stroke is near enough to other ink to be of one word or one gesture with it.
bool isBeside(const InkItem& stroke, const nivu::Rect& ink, float midlineShift) {
    // An "H" begins with one stem, and the other stands a letter's width away.
    const bool isStem = ink.getWidth() < 0.3f * midlineShift && ink.getHeight() > midlineShift;
    // With a midline shift of 20, the ink is widened by 10 on the left and right and by 30 above
    // and below. If it is a stem 5 wide and 30 high, the sides get 30 as well.
    const float dx = (isStem ? 1.5f : 0.5f) * midlineShift, dy = 1.5f * midlineShift;
    return stroke.boundingRect().intersects(ink.adjusted(-dx, -dy, dx, dy));
}

}  // namespace

// Starts over with each field. The gesture is published for waits and plain writing too, so that
// other threads don't go on seeing an old one.
void EditOracle::processTagTask(const InkField& field) {
    makeContext(field);
    decideOnPendingStrokes();
    publishGesture();
}

void EditOracle::processResumeTask() {
    // A field without strokes, or one that was appended unread, has no wet ink to rate.
    if (!context || !context->wetFeatures)
        return;
    rateGestures();
    float best = 0;
    int decision = NoGesture;
    const EditFeatures* bestWord = nullptr;
    const Words impacted = context->getImpactedFeaturesList();
    for (int i = StrikeThrough; i <= Angle; ++i) {
        for (const EditFeatures* word : impacted) {
            const float rating = word->*EditFeatures::ratings[static_cast<size_t>(i)];
            // Starting from 0, a rating of 0 never wins. At equal ratings the earlier decision of
            // the enum is kept, and within it the earlier word: a strike-through and a scratch-out
            // at 0.7 each give StrikeThrough.
            if (rating > best) {
                best = rating;
                decision = i;
                bestWord = word;
            }
        }
    }
    context->decision = chooseDecision(best, decision);
    // This may still change the decision: takeBackspace() falls back to Append when there is no
    // word beside the stroke.
    carryOut(bestWord);
    publishGesture();
}

void EditOracle::processDispatchTask(const nivu::List<InkItem>& strokes) {
    if (!context)
        return;
    // The field is changed in place, so dispatching the same decision twice would add the new
    // strokes twice.
    InkField& field = context->gestureField;
    nivu::List<InkItem> pending = field.pendingStrokes();
    pending.extend(strokes);
    field.setPendingStrokes(pending);

    const InkRange& range = context->gestureRange;
    const InkLocation& location = context->gestureLocation;
    switch (context->decision) {
        case StrikeThrough:
        case ScratchOut:
        case PigTail:
            return listener->oracleErase(field, range);
        case VerticalCut:
            // One decision stands for two gestures: a stroke drawn downwards parts the text, and
            // otherwise the cut joins it.
            if (context->wetFeatures->orientation == EditFeatures::TopToBottomStroke)
                return listener->oracleInsert(field, location);
            return listener->oracleJoin(field, location);
        case JoinLink:
            return listener->oracleJoin(field, location);
        case Selection:
            return listener->oracleSelection(field, range);
        case Overwrite:
            return listener->oracleOverwrite(field, range);
        case Underline:
            return listener->oracleUnderline(field, range);
        case Junction:
            return listener->oracleJunction(field, range);
        case Perpendicular:
            return listener->oraclePerpendicular(field, range);
        case Parallel:
            return listener->oracleParallel(field, range);
        case Length:
            return listener->oracleLength(field, range);
        case Angle:
            return listener->oracleAngle(field, range);
        case TextGesture:
            return listener->oracleGesture(field, context->gestureText, location);
        case SingleTap:
            return listener->oracleSingleTap(field, location);
        case SpaceInsert:
            return listener->oracleInsert(field, location);
        case ForcedBackspace:
            // takeBackspace() has marked by the gesture type whether it left a location to join at
            // or a range to erase.
            if (context->gestureType == GestureType::JoinLink)
                return listener->oracleJoin(field, location);
            return listener->oracleErase(field, range);
        // Plain writing ends up here, and so do a wait and a field without strokes.
        default:
            return listener->oracleAppend(field);
    }
}

nivu::String EditOracle::preRecognize(bool gestureMode, const nivu::List<InkItem>& strokes,
                                      bool arrowMode) const {
    // In free writing the strokes are read together; elsewhere only the last one is looked at.
    const nivu::List<InkItem> read = freeWriting ? strokes : strokes.mid(strokes.size() - 1);
    InkField field;
    // For equations each stroke becomes a symbol of its own with a placeholder label, and the
    // symbols are then put together as one sentence.
    if (recognizer->getMode() == Recognizer::Equation) {
        nivu::List<InkField> symbols;
        for (const InkItem& stroke : read)
            symbols.append(InkField::fromItem(stroke, nivu::Char::replacementChar,
                                              Segment::baselineUndefined, Candidate::Terminal));
        field = InkField::grafted(symbols, Candidate::Sentence);
    } else {
        field = InkField::fromItemList(read);
    }
    field.setInkLayout(InkLayout());
    // In gesture mode the recogniser may give up early on anything else and leave the label empty.
    // decideOnWetInk() takes that as the sign to read the ink again in full.
    recognizer->setAbortIfNotGesture(gestureMode);
    const Segment result = recognizer->recognize(field).topLevelSegment();

    Candidate reading;
    reading.setLabel(labelOf(result));
    reading.setResemblanceScore(result.selectedCandidate().resemblanceScore());
    if (arrowMode && context->overlappedWords.isEmpty()) {
        // An arrow found in the stroke's own features replaces what was read and gets the full
        // score.
        const bool left = context->wetFeatures->isGestureLeft();
        if (left || context->wetFeatures->isGestureRight()) {
            reading.setLabel(left ? nivu::Char::gestureLeft : nivu::Char::gestureRight);
            reading.setResemblanceScore(1);
        }
    }

    const Candidate selected = result.selectedCandidate();
    // If the result as a whole has no baseline, its first part supplies the line measures.
    const bool isPartMeasured =
        result.baseline() == Segment::baselineUndefined && !selected.segments().isEmpty();
    const Segment& measured = isPartMeasured ? selected.segments().first() : result;
    Segment& wet = context->wetFeatures->segment;
    wet.setBaselineSkew(measured.baselineSkew());
    wet.setBaseline(measured.baseline());
    wet.setMidlineShift(measured.midlineShift());
    // The reading becomes the selected candidate, which is where the later rules look for it. A
    // second call adds a second reading and selects that one instead.
    wet.append(reading);
    wet.selectLastCandidate();
    return reading.label();
}

void EditOracle::updateContextWithGesturePreReco(EditContext* context) const {
    EditFeatures& wet = *context->wetFeatures;
    const nivu::Flags<Gesture> gestures = context->gestureSet;
    const nivu::String label = labelOf(wet.segment);
    const bool rightToLeft = context->direction == InkLayout::RtoL;
    const auto isRead = [&](Gesture gesture, nivu::Char leftToRight, nivu::Char mirrored) {
        // Directions are mirrored for right-to-left text: there an arrow to the left is the space
        // and one to the right the backspace.
        return gestures.has(gesture) && label.contains(rightToLeft ? mirrored : leftToRight);
    };
    context->returnGesture =
        isRead(Gesture::Return, nivu::Char::gestureDownThenLeft, nivu::Char::gestureDownThenRight);
    context->spaceGesture =
        isRead(Gesture::Space, nivu::Char::gestureRight, nivu::Char::gestureLeft);
    context->backspaceGesture =
        isRead(Gesture::Backspace, nivu::Char::gestureLeft, nivu::Char::gestureRight);
    // What follows describes the path of one stroke, so for several strokes the remaining flags
    // are left as they are.
    if (wet.segment.strokeCount() != 1)
        return;

    // Has to come before the straightness and orientation are used below.
    wet.computeAbsoluteFeaturesSub(wet.segment.inkRange().extractPaths());
    const nivu::Rect box = realInkBox(wet.segment);
    // A negative mean counts as no line height, and then no stroke with any extent is small enough
    // for a tap.
    const float lineHeight = std::max(context->getMeanMidlineShift(), 0.f);
    const Segment text = context->field.topLevelSegment();
    const bool isOverWords = !context->overlappedWords.isEmpty();

    if (gestures.has(Gesture::Unnamed) && freeWriting && box.getWidth() >= 4 * box.getHeight() &&
        rate(wet.straightness, 0.9f, 0.1f) >= gestureFloor) {
        const bool isForward = wet.orientation == (rightToLeft ? EditFeatures::RightToLeftStroke
                                                               : EditFeatures::LeftToRightStroke);
        // A stroke against the writing direction may stand alone, but one along it must lie over
        // words. Both count only as a last resort, when chooseDecision() finds no rating high
        // enough.
        context->backwardStroke = !isForward && gestures.has(Gesture::Backspace);
        context->forwardStroke = isForward && gestures.has(Gesture::Space) && isOverWords;
    }

    // With a line height of 20, a stroke is long from 30 on beside full-size CJK text and from 50
    // on beside other text.
    const float longLength = labelOf(text).firstChar().isCJKFullSizeCharacter() ? 1.5f : 2.5f;
    context->longStroke = isOverWords && !text.isEmpty() &&
                          box.getWidth() >= lineHeight * longLength &&
                          rate(wet.straightness, 0.9f, 0.05f) >= gestureFloor;

    // A tap is tiny and quick: with a line height of 40 it is at most 10 wide and high. It must
    // also come at least `editDelay` after the text, or it could be the dot of a letter just
    // written.
    context->singleTap = gestures.has(Gesture::SingleTap) &&
                         std::max(box.getWidth(), box.getHeight()) <= lineHeight * 0.25f &&
                         wet.segment.duration() <= 500 &&
                         checkIfStrokeIsSingleTap(text, box, lineHeight) &&
                         text.timeStamp().shifted(editDelay) <= wet.segment.timeStamp();
}

void EditOracle::makeContext(const InkField& field) {
    nivu::List<InkItem> strokes;
    for (const InkItem& item : field.pendingStrokes()) {
        // Markers are passed on at once and taken out of the field, so that all later counts and
        // indexes refer to real strokes.
        if (item.is(InkItem::FlowMarker))
            listener->oracleFlowSync(item.flowMarker());
        else
            strokes.append(item);
    }
    InkField written = field;
    written.setPendingStrokes(strokes);
    // This ends the old context, and every pointer to its words with it.
    context = std::make_unique<EditContext>(written, config->localeTextDirection());
    updatePendingStrokeLines();
}

void EditOracle::decideOnPendingStrokes() {
    const InkLayout layout = context->field.inkLayout();
    const int strokeCount = context->field.pendingStrokes().size();
    if (strokeCount == 0) {
        // Recognition was asked for even though no ink is new, so the field goes through the
        // append path with no strokes.
        if (layout.modifiers().has(InkLayout::ForceReco))
            return appendStrokes(0, "(coz recognition forced)");
        updateFieldTags(0);
        context->decision = NoStrokes;
        processingOverwrite = false;
        return;
    }
    context->gestureSet = updateGestureSet(context->field);
    // Without any gesture to look for, the ink is writing, and the cost of reading and sorting is
    // saved.
    if (context->gestureSet.isEmpty())
        return appendStrokes(strokeCount, "(coz no gesture to be detected)");

    context->dryWords = extractCharacterFeaturesList(context->field);
    // A stroke that carries on the last erasure has done its work already. It is taken out, or it
    // would be read as text.
    if (lastErasure &&
        lastErasure->goesOnWith(context->field.pendingStrokes().first(), context->dryWords))
        return dropStrokes(1);
    // Taken only after `dryWords` has its final content, since these are pointers into it.
    const Words words = viewsOf(context->dryWords);
    const WetInk wet = wetInk(words);
    context->wetFeatures = std::make_unique<EditFeatures>(segmentOf(wet.strokes));
    context->wetFeatures->kind = kind;
    const nivu::String label = preRecognize(true, wet.strokes, wet.isAllPending && !wet.isMulti());
    // With a single guideline there is no second line that a flat stroke below the text could
    // belong to.
    const bool underlineMode = strokeMayBeUnderline(context.get()) || isOneGuideline(layout);
    context->mayStartNewLine = freeWriting && !words.isEmpty() && layout.guidelineCount() == 0 &&
                               !layout.modifiers().has(InkLayout::NoTLE);
    // The sorting can only lower this flag. A free field without any words therefore keeps it, and
    // its strokes are appended unless they are a quick gesture.
    context->appendType = freeWriting;
    // The two calls after this one need the overlapped words, so the sorting comes first.
    WordSorter(*context, wet.last(), underlineMode, editDelay).sort(words);
    considerScratchOut(wet, underlineMode);
    updateContextWithGesturePreReco(context.get());
    decideOnWetInk(wet, underlineMode, !label.isEmpty());
}

/// A word may be scratched out as soon as it is written: nobody goes on with it like that.
void EditOracle::considerScratchOut(const WetInk& wet, bool underlineMode) {
    const Words& words = context->overlappedWords;
    if (!freeWriting || symbolWriting || words.isEmpty())
        return;
    const float midlineShift = meanMidlineShift(words);
    context->scratchesOut = isScratchOutOfNewWord(wet.strokes, {words, midlineShift});
    if (!context->scratchesOut)
        return;
    const Segment ink = segmentOf(wet.strokes);
    context->appendType =
        context->appendType && std::all_of(words.begin(), words.end(), [&](EditFeatures* word) {
            // With a delay of 0, coming soon after the word no longer speaks for appending. Only
            // ink on another line or behind the word still goes on with the text.
            return goesOnAfter(word->segment, ink, *context, 0, underlineMode);
        });
}

EditOracle::WetInk EditOracle::wetInk(const Words& words) const {
    const nivu::List<InkItem> pending = context->field.pendingStrokes();
    // Forms and sketches are decided stroke by stroke. Past this point there are at least two
    // strokes, which the look at `pending[1]` below relies on.
    if (!freeWriting || kind == WritingKind::Sketch || pending.size() == 1)
        return {pending.mid(0, 1), pending.size() == 1};
    Words line;
    const Segment first = segmentOf({pending.first()});
    for (EditFeatures* word : words)
        if (!EditFeatures::wetInkIsOnADifferentLineFromDryInk(first, word->segment, false))
            line.append(word);
    const float midlineShift = meanMidlineShift(line);
    const Letters letters{line, midlineShift};
    const EditFeatures begin = measuredAlone(pending.first(), kind);
    const bool isScratch =
        symbolWriting ? scribbleRating(begin) >= gestureFloor : isScribble(begin, letters);
    // A scratch over text must not pass for writing just because the text is fresh, so closeness
    // in time is switched off for it.
    const int delay = isScratch && !symbolWriting ? 0 : editDelay;
    const auto goesOn = [&](const InkItem& stroke) {
        const Segment ink = segmentOf({stroke});
        // True when the line is empty: ink with no words around it is writing.
        return std::all_of(line.begin(), line.end(), [&](const EditFeatures* word) {
            return goesOnAfter(word->segment, ink, *context, delay, false);
        });
    };
    // A gesture in the text and writing behind it are two things, however fast they come.
    const bool isWriting = goesOn(pending.first());
    // So are two changes at different places of the text.
    nivu::Rect box = pending.first().boundingRect();
    // So are erasing and what is written there at once.
    const bool erases = !isWriting && (isScratch || isStrike(begin, pending[1], letters));
    const auto erasesToo = [&](int index) {
        const EditFeatures stroke = measuredAlone(pending[index], kind);
        // After erasing, a stroke that may begin a new word ends the group, so the replacement
        // isn't erased along with the old text.
        if (mayBeNewWord(stroke, pending[index - 1]))
            return false;
        // The second line of a strike is for `lastErasure`.
        return isScratch ? goesOnErasing(stroke, letters) : isScribble(stroke, letters);
    };
    const auto belongs = [&](int index) {
        const InkItem& stroke = pending[index];
        if (symbolWriting && (isScratch || !erases))
            return !erases;  // what goes on scratching symbols out is for `lastErasure`
        // A further stroke must be of the same nature as the first. For writing that is enough,
        // while a gesture also has to stay near the ink gathered so far and, if it erases, go on
        // erasing.
        return goesOn(stroke) == isWriting && (isWriting || isBeside(stroke, box, midlineShift)) &&
               (!erases || erasesToo(index));
    };
    // The group is always an unbroken run from the first stroke. If the third of four strokes
    // doesn't belong, the count is 2, other strokes are still waiting, and so no delay will be
    // set.
    int count = 1;
    while (count < pending.size() && pendingStrokeLine(count) == pendingStrokeLine(0) &&
           belongs(count))
        box = box.united(pending[count++].boundingRect());
    return {pending.mid(0, count), count == pending.size()};
}

void EditOracle::decideOnWetInk(const WetInk& wet, bool underlineMode, bool isRead) {
    // A gesture that was read, or a tap, goes before all questions about writing.
    if (context->spaceGesture || context->backspaceGesture || context->returnGesture ||
        context->singleTap)
        return decideOnQuickGesture(wet);
    if (context->mayStartNewLine && !underlineMode) {
        const int timeLeft = timeToWait(wet, newLineDelayMs);
        // Only the last stroke may start a line, so the ones before it needn't wait and are
        // appended now.
        if (timeLeft > 0 && wet.isMulti())
            return appendAllButLast(wet);
        if (timeLeft > 0)
            return wait(timeLeft, wet, "strokes (coz last strokes may start a new line)");
    }
    if (!freeWriting)
        return processResumeTask();
    // Appending is settled before anything is rated, so ink that simply goes on with the text
    // can't be mistaken for a gesture.
    if (context->appendType)
        return appendStrokes(wet.count(), "(coz last stroke is of append type)");
    // The first reading was given up because the ink isn't a gesture character. The ratings by
    // shape need a label, so it is read once more without that limit.
    if (!isRead)
        preRecognize(false, wet.strokes, false);
    // New text over old may take several strokes, so it is worth waiting for the next one. A long
    // straight stroke is no letter and is decided at once.
    if (context->gestureSet.has(Gesture::Overwrite) && !context->longStroke)
        return waitOrResume(wet, gestureDelay);
    processResumeTask();
}

void EditOracle::decideOnQuickGesture(const WetInk& wet) {
    // A quick gesture is one stroke, so the strokes before the last are written down first and the
    // last stays pending.
    if (wet.isMulti())
        return appendAllButLast(wet);
    const nivu::String locale = config->locale();
    // In these scripts short dots are common parts of characters, so a tap first waits to see
    // whether more strokes follow. In other languages it is decided at once.
    const bool marksAreTaps = locale.contains("zh_") || locale.contains("ja_");
    if (context->backspaceGesture || (context->singleTap && marksAreTaps))
        return waitOrResume(wet, quickGestureDelayMs);
    if (context->singleTap)
        return processResumeTask();
    waitOrResume(wet, gestureDelay);
}

int EditOracle::timeToWait(const WetInk& wet, int delay) const {
    return wet.isAllPending ? remainingDelay(wet.strokes.last(), delay) : 0;
}

void EditOracle::wait(int milliseconds, const WetInk& wet, const char* reason) {
    // Nothing sleeps here. The time is only noted, notifyTagsOrDelay() reports it, and
    // processResumeTask() decides once it is called.
    InkDebug(nivu::Log::InputMethods)
        << *this << "-> Delay" << milliseconds << "ms of" << wet.count() << reason;
    context->decision = Delay;
    context->delay = milliseconds;
}

// When other strokes are pending already, timeToWait() gives 0 and the decision is taken at once,
// as the user has clearly gone on.
void EditOracle::waitOrResume(const WetInk& wet, int delay) {
    const int timeLeft = timeToWait(wet, delay);
    if (timeLeft > 0)
        wait(timeLeft, wet, "strokes (coz last stroke(s) may be gesture)");
    else
        processResumeTask();
}

void EditOracle::appendStrokes(int count, const char* reason) {
    InkDebug(nivu::Log::InputMethods) << *this << "-> Append" << reason << "of"
                                      << (count == 0 ? "no" : std::to_string(count)) << "strokes";
    // The overwriting ends as soon as its strokes are appended, and from then on gestures on words
    // are possible again.
    processingOverwrite = false;
    // Real writing ends an erasure; later strokes can't go on with it. An append of no strokes
    // leaves it open.
    if (count > 0)
        lastErasure.reset();
    updateFieldTags(count);
    updateFieldForRecognition(count);
    context->decision = Append;
    context->gestureType = GestureType::NotAGesture;
}

void EditOracle::appendAllButLast(const WetInk& wet) {
    appendStrokes(wet.count() - 1, "(coz more than one stroke)");
}

/// They are neither text nor a gesture on any.
void EditOracle::dropStrokes(int count) {
    // Cut from the context's field itself before the updates, so that neither the tags nor the
    // recognition see these strokes. `lastErasure` stays, and further strokes can still belong to
    // it.
    context->field.setPendingStrokes(context->field.pendingStrokes().mid(count));
    updateFieldTags(0);
    updateFieldForRecognition(0);
    context->decision = Append;
}

// Fills the ratings from the measured features and then lets each rule adjust them.
void EditOracle::rateGestures() {
    EditFeatures& wet = *context->wetFeatures;
    const float lineHeight = context->getMeanMidlineShift();
    int crossings = 0;
    nivu::Rect inside;
    // The wet ink is measured first, because the words are then measured against it.
    wet.computeAbsoluteFeatures(lineHeight);
    if (!symbolWriting)
        judgeScratchOut(wet, {context->overlappedWords, lineHeight});
    for (EditFeatures* word : context->overlappedWords) {
        word->computeRelativeFeatures(wet, symbolWriting);
        // The crossings and inner boxes of all touched words are added up, as the rules below
        // judge the stroke by its sum and not word by word.
        crossings += word->NI;
        inside = inside.united(word->insideRect);
    }
    wet.computeInBetweenFeatures(context->previousWord, context->nextWord, lineHeight,
                                 context->gestureSet.has(Gesture::Unnamed),
                                 isOneGuideline(context->field.inkLayout()));

    updateRatingsWithRelativeFeatures();
    updateRatingsWithNumberOfIntersections(crossings);
    updateRatingsWithRatioOfInsideIntersectedBoundingRects(inside, gestureFloor);
    printDebugFeatures(context.get(), "Relative features");
    updateRatingsWithAbsoluteFeatures();
    printDebugFeatures(context.get(), "Absolute features");
    updateRatingsWithStrokeShape();
    printDebugFeatures(context.get(), "Shape info");
    updateRatingsConsideringTimeOuts(gestureFloor);
    updateRatingsWithSurrounding(firstPath(wet.segment));
    printDebugFeatures(context.get(), "Timing and surrounding");
    // Gestures that are switched off lose their ratings before the priorities are compared, so
    // they can't push out an allowed one.
    updateRatingsWithGestureSet();
    updateRatingsWithGesturePriority();
    printDebugFeatures(context.get(), "Gesture exclusion");
}

// From the surest sign to the weakest: a gesture that was read, a tap, the best rating, a plain
// stroke along or against the text. What is left is writing.
int EditOracle::chooseDecision(float bestRating, int bestDecision) const {
    if (context->spaceGesture || context->backspaceGesture || context->returnGesture)
        return TextGesture;
    if (context->singleTap)
        return SingleTap;
    // While new text is written over old, its strokes cross the old words and would rate as
    // gestures, so ratings are ignored until the overwriting ends.
    if (!processingOverwrite && bestRating >= gestureFloor)
        return bestDecision;
    if (context->forwardStroke)
        return SpaceInsert;
    return context->backwardStroke ? ForcedBackspace : Append;
}

void EditOracle::carryOut(const EditFeatures* bestWord) {
    const Words& words = context->overlappedWords;
    const int decision = context->decision;
    switch (decision) {
        case StrikeThrough:
        case ScratchOut:
            // Remembers the last stroke and the words it erased, so that a stroke which goes on
            // with the erasing can be recognised in the next field.
            lastErasure = Erasure::by(context->wetFeatures->segment.items().last(),
                                      {words, context->getMeanMidlineShift()}, kind);
            return takeRange(sweptInk(), wetStrokeCount());
        case VerticalCut:
            return takeLocation(context->wetFeatures->orientation == EditFeatures::TopToBottomStroke
                                    ? "VerticalCut for Insert"
                                    : "VerticalCut for Join",
                                GestureType::VerticalCut);
        case JoinLink:
            return takeLocation("JoinLink for Join", GestureType::JoinLink);
        case Selection: {
            const nivu::Path loop = firstPath(context->wetFeatures->segment);
            return takeRange(inkOf(words,
                                   [&loop](const EditFeatures& word) {
                                       // A word with a weak rating is still taken if its centre
                                       // lies in the loop, so a selection has no holes.
                                       return word.selectionRating > gestureFloor ||
                                              loop.surrounds(inkBox(word.segment).center());
                                   }),
                             1);
        }
        case Overwrite:
            // Stays set across contexts until the new strokes have been appended or a field comes
            // without any.
            processingOverwrite = true;
            return takeRange(overwrittenInk(), 0);  // the strokes are the new text
        case PigTail:
            return takeRange(
                (context->closestWord ? context->closestWord : bestWord)->segment.inkRange(), 1);
        case Underline:
            return takeRange(sweptInk(), 1);
        case Junction:
        case Perpendicular:
        case Parallel:
        case Length:
        case Angle: {
            const auto rating = EditFeatures::ratings[static_cast<size_t>(decision)];
            return takeRange(
                inkOf(words,
                      [rating](const EditFeatures& word) { return word.*rating > gestureFloor; }),
                1);
        }
        case TextGesture:
            return takeTextGesture();
        case SingleTap:
            context->gestureLocation = getInBetweenInkLocation(context.get());
            InkDebug(nivu::Log::InputMethods)
                << *this << "-> Gesture Single Tap at" << context->gestureLocation;
            return updateFieldForEdition(1);
        case SpaceInsert:
            return takeLocation("Space Insert for Insert", GestureType::Space);
        case ForcedBackspace:
            return takeBackspace();
        default:
            return appendWetInk();
    }
}

void EditOracle::takeRange(const InkRange& range, int strokeCount) {
    // Valid only for the first thirteen decisions. carryOut() calls this method for those that act
    // on a range.
    const auto& gesture = gestures[context->decision];
    InkDebug(nivu::Log::InputMethods) << *this << "-> Gesture" << gesture.name << range;
    // The tags have to be refreshed before the split, which takes the pending strokes from
    // `tagsField`.
    updateFieldTags(0);
    updateFieldForEdition(strokeCount);
    context->gestureType = gesture.type;
    context->gestureRange = range;
}

void EditOracle::takeLocation(const char* name, GestureType type) {
    context->gestureLocation = getInBetweenInkLocation(context.get());
    InkDebug(nivu::Log::InputMethods) << *this << "-> Gesture" << name << context->gestureLocation;
    updateFieldTags(0);
    updateFieldForEdition(1);
    context->gestureType = type;
}

void EditOracle::takeTextGesture() {
    // If the label holds more than one gesture character, backspace goes before space and space
    // before return.
    if (context->backspaceGesture) {
        context->gestureType = GestureType::Backspace;
        context->gestureText = "\b";
    } else if (context->spaceGesture) {
        context->gestureType = GestureType::Space;
        context->gestureText = " ";
    } else {
        context->gestureType = GestureType::Return;
        context->gestureText = "\n";
    }
    context->gestureLocation = context->gestureType == GestureType::Return
                                   ? returnLocation()
                                   : getInBetweenInkLocation(context.get());
    InkDebug(nivu::Log::InputMethods)
        << *this << "-> Gesture" << InputMethod::gestureTypeName(context->gestureType).c_str();
    updateFieldForEdition(1);
}

void EditOracle::takeBackspace() {
    const bool rightToLeft = context->direction == InkLayout::RtoL;
    // Neighbours are stored by side, so in right-to-left text the right one is read first.
    const EditFeatures* const before = rightToLeft ? context->nextWord : context->previousWord;
    const EditFeatures* const after = rightToLeft ? context->previousWord : context->nextWord;
    // With no word on either side there is nothing to delete, and the stroke counts as writing
    // after all.
    if (!before && !after) {
        context->decision = Append;
        return appendWetInk();
    }
    // Deletes the nearest thing before the gap. If there is a space before the second word,
    // closing it joins the two; if not, the ink of the first word is erased. With no word before
    // the gap, only joining is left.
    const bool joins = after && (!before || after->spaceBefore);
    if (joins)
        context->gestureLocation = after->segment.begin();
    else
        context->gestureRange = before->segment.inkRange();
    context->gestureType = joins ? GestureType::JoinLink : GestureType::PigTail;
    InkDebug(nivu::Log::InputMethods)
        << *this << "-> Gesture Backspace (Forced) for" << (joins ? "Join" : "Erase") << "at"
        << context->gestureLocation;
    updateFieldTags(0);
    updateFieldForEdition(1);
}

void EditOracle::appendWetInk() {
    const Words impacted = context->getImpactedFeaturesList();
    // Such ink is dropped and not appended, so it doesn't turn into stray letters in the text.
    if (std::any_of(impacted.begin(), impacted.end(), [](const EditFeatures* word) {
            return word->additionalRating > gestureFloor;
        })) {
        return dropStrokes(wetStrokeCount());
    }
    appendStrokes(wetStrokeCount(), processingOverwrite ? "(coz processing overwrite)"
                                                        : "(coz gesture scores too weak)");
}

InkRange EditOracle::sweptInk() const {
    const int decision = context->decision;
    const bool isUnderline = decision == Underline;
    const auto rating = EditFeatures::ratings[static_cast<size_t>(decision)];
    const std::set<int> lines = ratedLines(context->overlappedWords, rating);
    const auto isTaken = [&](const EditFeatures& word) {
        if (!isUnderline && !isReached(word, *context->wetFeatures))
            return false;
        if (word.*rating >= gestureFloor)
            return true;
        // An underline may miss the end of a word, so more than 0.4 of UHSR is enough even without
        // a full rating.
        if (isUnderline)
            return word.UHSR > 0.4f;
        // On a line that the gesture is meant for, words with a weaker rating go along: from an
        // EXHSR of 0.8 on, or for a strike-through from an HSR of 0.25 on. Symbols need a rating
        // of their own, so that erasing one doesn't take its neighbours.
        return !symbolWriting && lines.contains(word.lineIndex) &&
               (word.EXHSR >= 0.8f || (decision == StrikeThrough && word.HSR >= 0.25f));
    };
    InkRange ink = inkOf(context->overlappedWords, isTaken);

    // What lies in the middle of these words goes with them.
    nivu::Rect band;
    for (const EditFeatures* word : context->overlappedWords) {
        const nivu::String label = labelOf(word->segment);
        // Roots and fraction bars stretch over other symbols. Counted into the band, they would
        // pull in all that lies under them.
        const bool reachesFar =
            isUnderline ? isRoot(label) : symbolWriting && (isRoot(label) || label == "-");
        if (isTaken(*word) && !reachesFar)
            band = band.united(word->getMidCharRect());
    }
    const auto isAmongThem = [&](const EditFeatures& word) {
        const Segment& segment = word.segment;
        // Drawn shapes don't go along with erased words just because they lie among them; an
        // underline may include them.
        const bool isDrawing =
            !isUnderline && (segment.is(InkItem::Dot) || segment.is(InkItem::Line) ||
                             segment.is(InkItem::Arc) || segment.is(InkItem::Constraint));
        return !isDrawing && isCoreInside(word, band) && !isRoot(labelOf(segment)) &&
               (isUnderline || isReached(word, *context->wetFeatures));
    };
    // Also looks through words that the ink didn't touch, such as a short one that the stroke
    // skipped.
    return InkRange::unionOf({ink, inkOf(context->overlappedWords, isAmongThem),
                              inkOf(context->otherWords, isAmongThem)});
}

InkRange EditOracle::overwrittenInk() const {
    // An "o" on an integral sign makes it a contour integral.
    const bool isCircle = labelOf(context->wetFeatures->segment).containsOneCharOf("0Oo");
    const std::set<int> lines =
        ratedLines(context->overlappedWords, &EditFeatures::overwriteRating);
    return inkOf(context->overlappedWords, [&](const EditFeatures& word) {
        if (!isReached(word, *context->wetFeatures))
            return false;
        const bool isRated = word.overwriteRating >= gestureFloor;
        // In text, a word that is half covered goes with a rated one on the same line, so that a
        // whole word is replaced. Symbols are replaced one by one.
        if (!symbolWriting)
            return isRated || (word.EXHSR >= 0.5f && lines.contains(word.lineIndex));
        const nivu::String label = labelOf(word.segment);
        // Roots, bars and, under a circle, integrals stay: what is written on them adds to them
        // and doesn't replace them.
        return isRated && !isRoot(label) && label != "-" && !(isCircle && isIntegral(label));
    });
}

InkLocation EditOracle::returnLocation() const {
    // Behind the first words in a row that lie in the stroke's box.
    std::vector<EditFeatures> words = extractCharacterFeaturesList(context->field);
    const EditFeatures* covered = nullptr;
    for (EditFeatures& word : words) {
        // Works on a fresh copy of the words, so the features that the context holds aren't
        // touched.
        word.computeRelativeFeatures(*context->wetFeatures, false);
        // With CV values of 0.1, 0.8, 0.9, 0.2 and 0.7 the break goes behind the third word: the
        // first covered run ends there, and the fifth word is no longer looked at.
        if (word.CV > 0.5f)
            covered = &word;
        else if (covered)
            break;
    }
    return covered ? covered->segment.end() : getInBetweenInkLocation(context.get());
}

int EditOracle::wetStrokeCount() const {
    // One range per stroke, so this is the number of pending strokes that the decision uses up.
    return context->wetFeatures->segment.inkRange().rangeCount();
}

void EditOracle::publishGesture() {
    // Both fields change under one lock, which is held only for the two assignments.
    std::lock_guard<std::mutex> lock(lastGestureMutex);
    lastGestureType = context->gestureType;
    lastGestureStrokes = context->editionItems;
}

}  // namespace kx
