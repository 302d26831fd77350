/*
 * Rates pending ink as a strike-through, scratch-out or vertical cut of the characters it touches,
 * and puts pending strokes into guide boxes for recognition. Ratings are assigned from relative
 * features and then multiplied by absolute ones, so they have to be computed in that order. For
 * writing, updateFieldForRecognition() hands the strokes one by one to write(), which picks a box
 * and records its new content in a Boxes value. Its putInto() then cuts the field around the
 * changed ink and grafts the new boxes in, and the result goes to context->gestureField.
 */
#include "im/isolated/isolatedoracle.h"

#include <algorithm>
#include <cmath>

#include "im/edit/scribble.h"
#include "im/text/activewords.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {

namespace {

/// From the edge; 0 inside.
float distanceTo(const nivu::Rect& box, const nivu::Point& point) {
    // The largest of the three is the gap on this axis, or 0 between the edges. A box from x 10 to
    // 20 and a point at x 25 give max(-15, 5, 0) = 5; with a dy of 12 the distance is 13.
    const float dx = std::max({box.getLeft() - point.x(), point.x() - box.getRight(), 0.0f});
    const float dy = std::max({box.getTop() - point.y(), point.y() - box.getBottom(), 0.0f});
    return std::hypot(dx, dy);
}

}  // namespace

/// The boxes of a field while new strokes are put into them.
struct IsolatedOracle::Boxes {
    // Stays as given, since the former ink of a box is looked up here by its index in the other
    // list; both keep the same length and order.
    const nivu::List<Segment> before;
    nivu::List<Segment> now;
    int newest;  ///< the one written in last
    // Holds the ink from before the change, because putInto() cuts the original field, which lacks
    // the new strokes in its boxes.
    nivu::List<InkRange> changed;
    nivu::List<InkRange> skipped;  ///< those that became spaces

    void change(int index, const InkRange& ink, const nivu::String& label);
    InkField putInto(const InkField& field) const;

private:
    /// The boxes as they are now, of those that had ink in the range.
    nivu::List<InkField> replacing(const InkRange& ink) const;
};

void IsolatedOracle::Boxes::change(int index, const InkRange& ink, const nivu::String& label) {
    Candidate reading;
    reading.setType(Candidate::Char);
    reading.setLabel(label);
    Segment box;
    box.setInkRange(ink);
    box.append(reading);
    box.selectLastCandidate();
    now[index] = box;
    changed.append(before[index].inkRange());
}

InkField IsolatedOracle::Boxes::putInto(const InkField& field) const {
    const nivu::List<InkField> parts = field.cutAround(InkRange::unionOf(changed));
    nivu::List<InkField> joined;
    for (int i = 0; i < parts.size(); ++i) {
        // Parts alternate between untouched and changed ink, untouched first: of three parts, 0
        // and 2 are kept and 1 is replaced.
        const bool isChanged = i % 2 == 1;
        if (isChanged)
            joined.extend(replacing(parts[i].topLevelSegment().inkRange()));
        else
            joined.append(parts[i]);
    }
    // Parts built from bare segments need the field's transform too, so that all agree when they
    // are grafted.
    for (InkField& part : joined)
        part.setTransform(field.transform());
    return InkField::grafted(joined, Candidate::Word);
}

nivu::List<InkField> IsolatedOracle::Boxes::replacing(const InkRange& ink) const {
    nivu::List<InkField> fields;
    // Neighbouring boxes can share one range, so several may match; they come out in row order.
    for (int i = 0; i < now.size(); ++i)
        if (before[i].inkRange().intersects(ink))
            fields.append(InkField::fromSegment(now[i]));
    return fields;
}

IsolatedOracle::IsolatedOracle(const InputMethodConfig* config, EditListener* listener)
    : TextOracle(config, listener) {
    kind = WritingKind::Boxes;
    boxedWriting = true;
}

void IsolatedOracle::updateRatingsWithRelativeFeatures() {
    const float straightness = rate(context->wetFeatures->straightness, 0.6f, 0.05f);
    for (EditFeatures* word : context->getImpactedFeaturesList()) {
        word->strikeThroughRating = rate(word->BHSR, 0.9f, 0.05f);
        word->scratchOutRating = rate(word->CV, 0.6f, 0.05f);
        // As a product, this falls with its weakest factor: a cut has to pass both ratios and be
        // straight as well.
        word->verticalCutRating =
            rate(word->upcutR, 0.7f, 0.05f) * rate(word->undcutR, 0.8f, 0.05f) * straightness;
    }
}

void IsolatedOracle::updateRatingsWithAbsoluteFeatures() {
    const EditFeatures& wet = *context->wetFeatures;
    const float strikeThrough = rate(wet.straightness, 0.6f, 1);
    const float scratchOut = scribbleRating(wet);
    for (EditFeatures* word : context->getImpactedFeaturesList()) {
        // The vertical cut is left alone here, as straightness already went into it with the
        // relative features.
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
            // Holds for a word last written before the limit and for one that is a guide box,
            // whichever rating is asked about.
            return word.wordSegment.timeStamp() < limit || word.wordSegment.is(InkItem::GuideBox);
        });
}

void IsolatedOracle::updateFieldForRecognition(int strokeCount) {
    const InkField& field = context->tagsField;
    const nivu::List<InkItem> pending = field.pendingStrokes();
    const nivu::List<Segment> segments = field.segments(Candidate::Char);
    Boxes boxes{segments, segments, newestBoxIndex(segments), {}, {}};
    // Order matters: each stroke sees the boxes as the strokes before it left them, and may change
    // which one is newest.
    for (const InkItem& stroke : pending.mid(0, strokeCount))
        write(stroke, boxes);

    // IsolatedRecognizer::merge() leaves frozen ink as it was given, so the tag keeps a new
    // reading from replacing these spaces.
    InkField result =
        boxes.putInto(field).taggedWith(InkTag(InkTag::Frozen, InkRange::unionOf(boxes.skipped)));
    // A count of -1 leaves nothing pending. With five pending strokes and a count of 2, those at
    // 2, 3 and 4 stay.
    result.setPendingStrokes(strokeCount == -1 ? nivu::List<InkItem>() : pending.mid(strokeCount));
    InkLayout layout = field.inkLayout();
    layout.setModifiers(layout.modifiers().remove(InkLayout::ForceReco));
    result.setInkLayout(layout);
    context->gestureField = result;
}

void IsolatedOracle::updatePendingStrokeLines() {
    const auto count = static_cast<size_t>(context->field.pendingStrokes().size());
    context->pendingStrokeLines = std::vector<float>(count);
}

std::vector<EditFeatures> IsolatedOracle::extractCharacterFeaturesList(
    const InkField& field) const {
    std::vector<EditFeatures> features;
    for (const Segment& box : field.segments(Candidate::Char))
        features.emplace_back(box, box, box.selectedCandidate().isWhitespace(), 0);
    return features;
}

bool IsolatedOracle::strokeAndWordIntersects(const InkItem& stroke, const Segment& word,
                                             float margin) const {
    // The margin widens the stroke to the left and right only; in height its own ink has to reach
    // the word.
    return stroke.boundingRect()
        .adjusted(-margin, 0, margin, 0)
        .intersects(word.inkRange().boundingRect());
}

int IsolatedOracle::newestBoxIndex(const nivu::List<Segment>& boxes) const {
    if (boxes.isEmpty())
        return -1;
    int newest = 0;
    // Ties go to the later box: three written boxes stamped 5, 9 and 9 give index 2.
    for (int i = 1; i < boxes.size(); ++i)
        if (!boxes[i].is(InkItem::GuideBox) && boxes[i].timeStamp() >= boxes[newest].timeStamp())
            newest = i;
    return newest;
}

int IsolatedOracle::closestBoxIndex(const nivu::List<Segment>& boxes, const InkItem& stroke) const {
    // Without boxes this gives -1, and a single box gives 0 wherever the stroke lies.
    if (boxes.size() < 2)
        return boxes.size() - 1;
    const nivu::Point centre = stroke.barycenter();
    const nivu::Rect ink = stroke.boundingRect();
    const auto nearest = [&](auto mayBe) {
        int found = -1;
        float least = 0;
        for (int i = 0; i < boxes.size(); ++i) {
            const nivu::Rect box = boxes[i].inkRange().boundingRect();
            const float distance = distanceTo(box, centre);
            // The comparison is strict, so of two boxes equally near, the first in the row wins.
            if (mayBe(box) && (found == -1 || distance < least)) {
                found = i;
                least = distance;
            }
        }
        return found;
    };
    // Around it, or above or below as the dot of an "i" may be
    int index = nearest([&](const nivu::Rect& box) {
        return box.getLeft() <= centre.x() && centre.x() <= box.getRight();
    });
    // Reached when the centre is in no box's column. With boxes from x 0 to 10 and 12 to 22, a
    // centre at 11 and ink from 9 to 13 at their height touch both at distance 1, and box 0 wins.
    // Ink from 10.5 to 11.5 touches neither and goes on to the box at the right, 1.
    if (index == -1)
        index = nearest([&](const nivu::Rect& box) { return box.intersects(ink); });
    if (index == -1)
        index = nearest([&](const nivu::Rect& box) { return box.getLeft() > centre.x(); });
    return index;
}

void IsolatedOracle::write(const InkItem& stroke, Boxes& boxes) const {
    const int index = closestBoxIndex(boxes.now, stroke);
    if (index == -1)
        return;
    const Segment& box = boxes.now[index];
    const InkRange ink = box.inkRange();
    // Only the newest box can be continued. A stroke that goes back to another box overwrites it,
    // however soon it comes.
    if (index == boxes.newest && continuesCharacter(stroke, ink)) {
        InkDebug(nivu::Log::InputMethods) << *this << "Updating" << box;
        return boxes.change(index, ink.united(stroke), nivu::Char::replacementChar);
    }
    // Writing into box 3 when only box 0 has a reading turns 1 and 2 into spaces, so that the text
    // keeps its gap. Boxes with a reading are passed by.
    for (int i = 0; i < index; ++i) {
        const Segment& skipped = boxes.now[i];
        if (!skipped.selectedCandidate().isEmpty())
            continue;
        InkDebug(nivu::Log::InputMethods) << *this << "Adding space in" << skipped;
        boxes.skipped.append(skipped.inkRange());
        boxes.change(i, skipped.inkRange(), " ");
    }
    InkDebug(nivu::Log::InputMethods) << *this << "Overwriting" << box;
    // The guide box is kept while the old strokes go, since validation asks for one in each of
    // several characters.
    boxes.change(index, ink.filtered(InkItem::GuideBox).united(stroke),
                 nivu::Char::replacementChar);
    boxes.newest = index;
}

bool IsolatedOracle::continuesCharacter(const InkItem& stroke, const InkRange& character) const {
    // Counts back from the stroke's time stamp by its duration and the delay. A stamp of 5000, a
    // duration of 300 and a delay of 1000 give 3700: a character stamped 3900 goes on, one stamped
    // 3700 is finished. The duration is widened to a signed type before the minus, which would
    // wrap around on an unsigned value.
    const nivu::TimeStamp limit =
        stroke.timeStamp().shifted(-std::int64_t{stroke.duration()} - editDelay);
    return character.has(InkItem::Stroke) && character.timeStamp() > limit;
}

}  // namespace kx
