/*
 * Rates pending ink as gestures on boxed characters, and builds the field in which pending strokes
 * stand in their boxes. The relative features assign the ratings that the absolute ones multiply,
 * so they come first. updateFieldForRecognition() works in two passes: it first puts each stroke
 * into a copy of the boxes and collects the ink affected, then cuts the field around that ink and
 * grafts the new boxes into the gaps. The result is left in context->gestureField.
 */
#include "im/isolatedoracle.h"

#include <algorithm>

#include "im/activewords.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {

namespace {

Segment characterOf(const InkRange& ink, const nivu::String& label) {
    Candidate reading;
    reading.setType(Candidate::Char);
    reading.setLabel(label);
    Segment character;
    character.setInkRange(ink);
    character.append(reading);
    character.selectLastCandidate();
    return character;
}

nivu::Rect rectOf(const Segment& box) {
    return box.inkRange().boundingRect();
}

}  // namespace

IsolatedOracle::IsolatedOracle(const InputMethodConfig* config, EditListener* listener)
    : TextOracle(config, listener) {
    boxedWriting = true;
}

void IsolatedOracle::updateRatingsWithRelativeFeatures() {
    const float straightness = rate(context->wetFeatures->straightness, 0.6f, 0.05f);
    for (EditFeatures* word : context->getImpactedFeaturesList()) {
        word->strikeThroughRating = rate(word->BHSR, 0.9f, 0.05f);
        word->scratchOutRating = rate(word->CV, 0.6f, 0.05f);
        // One low factor is enough to sink the product, so a vertical cut needs both ratios and a
        // straight stroke.
        word->verticalCutRating =
            rate(word->upcutR, 0.7f, 0.05f) * rate(word->undcutR, 0.8f, 0.05f) * straightness;
    }
}

void IsolatedOracle::updateRatingsWithAbsoluteFeatures() {
    const EditFeatures& wet = *context->wetFeatures;
    const float strikeThrough = rate(wet.straightness, 0.6f, 1);
    // Two ways lead to a scratch-out: a high score alone, or ink that is both dense and full of
    // turns. The second is a product, so density without turns does not count.
    const float scratchOut = std::max(
        rate(wet.scratchOutScore, 0.85f, 0.05f),
        rate(wet.density, 1.5f, 1) * rate(static_cast<float>(wet.directionChanges), 7, 0.5f));
    for (EditFeatures* word : context->getImpactedFeaturesList()) {
        // Strike-through and scratch-out are scaled; the vertical cut had its straightness factor
        // in the relative step.
        word->strikeThroughRating *= strikeThrough;
        word->scratchOutRating *= scratchOut;
    }
}

void IsolatedOracle::updateRatingsConsideringTimeOuts(float threshold) {
    const nivu::TimeStamp limit = context->getEditionTimeout(editDelay);
    for (const EditFeatures* word : context->overlappedWords)
        InkDebug(nivu::Log::InputMethods)
            << "f->wordSeg.timeStamp() " << word->wordSegment.timeStamp() << " editionTimeout "
            << limit;
    dropGesturesOnActiveWords(
        *context, threshold, limit, [&](const EditFeatures& word, float EditFeatures::*) {
            // The answer is the same for each kind of gesture, as the pointer to the rating is not
            // used.
            return word.wordSegment.timeStamp() < limit || word.wordSegment.is(InkItem::GuideBox);
        });
}

void IsolatedOracle::updateFieldForRecognition(int strokeCount) {
    const InkField& field = context->tagsField;
    const nivu::List<InkItem> pending = field.pendingStrokes();
    const nivu::List<Segment> oldBoxes = field.segments(Candidate::Char);
    // The copy takes the changes, while oldBoxes keeps the ink by which the cut parts are matched
    // later. Indices agree between the two.
    nivu::List<Segment> boxes = oldBoxes;
    int newest = newestBoxIndex(boxes);
    InkRange changed;
    InkRange skipped;
    for (const InkItem& stroke : pending.mid(0, strokeCount)) {
        const int index = closestBoxIndex(boxes, stroke);
        if (index == -1)
            continue;
        // Noted before the box is replaced below, so that the ink it held is cut out of the field.
        changed.append(boxes[index].inkRange());
        InkRange ink;
        // A stroke in another box than the newest begins a new character there, even if it comes
        // at once.
        if (index == newest && continuesCharacter(stroke, boxes[index])) {
            InkDebug(nivu::Log::InputMethods) << *this << "Updating" << boxes[index];
            ink = boxes[index].inkRange();
        } else {
            // Boxes without a reading to the left turn into spaces: with text in box 0 and a
            // stroke in box 3, these are 1 and 2.
            for (int i = 0; i < index; ++i) {
                if (!boxes[i].selectedCandidate().isEmpty())
                    continue;
                InkDebug(nivu::Log::InputMethods) << *this << "Adding space in" << boxes[i];
                skipped.append(boxes[i].inkRange());
                boxes[i] = characterOf(boxes[i].inkRange(), " ");
            }
            InkDebug(nivu::Log::InputMethods) << *this << "Overwriting" << boxes[index];
            // Drops the old strokes but keeps the guide box, which marks the place of the
            // character.
            ink = boxes[index].inkRange().filtered(InkItem::GuideBox);
            // Lets the next stroke go on with this character.
            newest = index;
        }
        boxes[index] = characterOf(ink.united(stroke), nivu::Char::replacementChar);
    }
    // Skipped boxes have to be cut out as well, or the field would keep them empty and their
    // spaces would be lost.
    changed.append(skipped);

    nivu::List<InkField> parts;
    int next = 0;
    // Tells the two kinds of part apart: they alternate, beginning with one outside the changed
    // ink.
    bool inside = false;
    for (const InkField& part : field.cutAround(changed)) {
        if (!inside) {
            parts.append(part);
        } else {
            const InkRange ink = part.topLevelSegment().inkRange();
            const auto isInPart = [&] { return oldBoxes[next].inkRange().intersects(ink); };
            // The index only moves forward, as parts and boxes both follow the row. With boxes 1
            // and 3 of four changed, the first cut part skips 0 and takes 1, the second skips 2
            // and takes 3. The size is tested before the box is read.
            while (next < boxes.size() && !isInPart())
                ++next;
            for (; next < boxes.size() && isInPart(); ++next) {
                parts.append(InkField::fromSegment(boxes[next]));
                parts.last().setTransform(field.transform());
            }
        }
        inside = !inside;
    }

    InkField& result = context->gestureField;
    result = InkField::grafted(parts, Candidate::Word);
    // Frozen ink is left alone by IsolatedRecognizer::merge(), which keeps the spaces from being
    // read anew.
    result = result.taggedWith(InkTag(InkTag::Frozen, skipped));
    // Strokes from the count onwards wait for a later call; -1 leaves none waiting.
    result.setPendingStrokes(strokeCount == -1 ? nivu::List<InkItem>() : pending.mid(strokeCount));
    InkLayout layout = field.inkLayout();
    layout.setModifiers(layout.modifiers() &
                        ~nivu::Flags<InkLayout::Modifier>(InkLayout::ForceReco));
    result.setInkLayout(layout);
}

void IsolatedOracle::updatePendingStrokeLines() {
    const auto count = static_cast<size_t>(context->field.pendingStrokes().size());
    // Filled with zeros, one for each pending stroke, as the boxes form a single line.
    context->pendingStrokeLines = std::vector<float>(count);
}

nivu::List<EditFeatures*> IsolatedOracle::extractCharacterFeaturesList(
    const InkField& field) const {
    nivu::List<EditFeatures*> features;
    for (const Segment& box : field.segments(Candidate::Char))
        features.append(new EditFeatures(box, box, box.selectedCandidate().isWhitespace(), 0));
    return features;
}

bool IsolatedOracle::strokeAndWordIntersects(const InkItem& stroke, const Segment& word,
                                             float margin) const {
    // Widened sideways only, so a stroke above or below the word does not meet it through the
    // margin.
    return stroke.boundingRect().adjusted(-margin, 0, margin, 0).intersects(rectOf(word));
}

int IsolatedOracle::newestBoxIndex(const nivu::List<Segment>& boxes) const {
    if (boxes.isEmpty())
        return -1;
    int newest = 0;
    // With equal time stamps the box further on in the row wins.
    for (int i = 1; i < boxes.size(); ++i)
        if (!boxes[i].is(InkItem::GuideBox) && boxes[i].timeStamp() >= boxes[newest].timeStamp())
            newest = i;
    return newest;
}

int IsolatedOracle::closestBoxIndex(const nivu::List<Segment>& boxes, const InkItem& stroke) const {
    // A single box takes the stroke wherever it lies; without boxes the result is -1.
    if (boxes.size() < 2)
        return boxes.size() - 1;
    const nivu::Point centre = stroke.barycenter();
    int closest = -1;
    for (int i = 0; i < boxes.size(); ++i) {
        const nivu::Rect box = rectOf(boxes[i]);
        if (box.contains(centre))
            return i;
        // Outside all boxes, the leftmost one beyond the centre is taken. With left edges at 0, 12
        // and 24 and widths of 10, a centre at 11 gives index 1; a centre at 40 gives -1.
        if (box.getLeft() > centre.x() &&
            (closest == -1 || box.getLeft() < rectOf(boxes[closest]).getLeft()))
            closest = i;
    }
    return closest;
}

bool IsolatedOracle::continuesCharacter(const InkItem& stroke, const Segment& box) const {
    const nivu::TimeStamp limit = stroke.timeStamp().shifted(-stroke.duration() - editDelay);
    return box.inkRange().has(InkItem::Stroke) && box.timeStamp() > limit;
}

}  // namespace kx
