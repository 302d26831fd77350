/*
 * Adapts the general edit oracle to drawings: it decides which ink is frozen, how long the rest
 * must wait, and what a new stroke is compared with. Strokes that could never be recognised are
 * dropped before a task reaches the base class. A tag task that finds strokes pending but none new
 * raises hasUnjudgedStrokes, and notifyTagsOrDelay then runs the field again before it reports.
 * The shared settings supply the tolerances, the freeze limit and the hurry that cuts waiting
 * short.
 */
#include "im/sketch/sketchoracle.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <utility>

#include "core/portable.h"
#include "hwr/factory.h"
#include "im/edit/freezelimits.h"
#include "ink/inkdebug.h"
#include "sketch/beautifier/sketchformatter.h"

namespace kx {
namespace {

using Error = InputMethod::Error;
using Gesture = InputMethod::Gesture;

/// Nothing else could ever be recognised, and so it would wait for ever.
bool isWorthWaiting(const InkItem& item) {
    // A flow marker is kept even when empty; a stroke has to hold ink.
    return item.is(InkItem::FlowMarker) || (item.is(InkItem::Stroke) && !item.isEmpty());
}

/// Whether the constraint is between two things, with one mark on each.
bool hasTwoMarks(const ConstraintData& record, const InkRange& marks) {
    switch (record.tangibleType) {
        case ConstraintData::Parallelism:
        case ConstraintData::LengthEquality:
        case ConstraintData::RadiusEquality:
        case ConstraintData::AngleEquality:
            // Callers read ranges 0 and 1 on the strength of this test, so exactly two are
            // required. A partial constraint is treated as one piece.
            return !record.partial && marks.rangeCount() == 2;
        default:
            return false;
    }
}

// Makes a segment of the given ink alone, with the constraint as its selected candidate. The
// candidate must be appended before the last one is selected.
EditFeatures markFeatures(const Candidate& constraint, const InkRange& ink) {
    Segment mark;
    mark.append(ink);
    mark.append(constraint);
    mark.selectLastCandidate();
    return EditFeatures(mark);
}

/// The marks, the shapes that are old, and whatever comes from a clock that ran ahead.
InkRange inkToFreeze(const InkField& field, const FreezeLimits& limits) {
    nivu::List<InkRange> parts;
    // A shape is frozen whole or not at all, by the time stamp of its segment.
    for (const Segment& shape : field.segments(Candidate::Shape)) {
        if (limits.isFrozen(shape.timeStamp()))
            parts.append(shape.inkRange());
    }
    const InkRange whole = field.topLevelSegment().inkRange();
    // This goes through the whole field, so it may pick up ink of a shape added above; the union
    // takes care of the overlap.
    for (const ItemRange& range : whole.ranges()) {
        if (range.is(InkItem::Constraint) || limits.isAhead(range.item().timeStamp()))
            parts.append(range);
    }
    return InkRange::unionOf(parts);
}

}  // namespace

SketchOracle::SketchOracle(const InputMethodConfig* config, EditListener* listener,
                           const SketchSettings* settings)
    : EditOracle(config, listener), settings(settings) {
    if (joinedEngine)
        recognizer = engineFactory.engine()->createHandwritingRecognizer();
    kind = WritingKind::Sketch;
    freeWriting = true;
    symbolWriting = true;
}

bool SketchOracle::init() {
    // This error stands when there is no recogniser; otherwise the result of its init replaces it.
    // The listener hears of either outcome.
    Error error = Error::EngineNotLoaded;
    if (recognizer) {
        recognizer->setId(oracleId);
        recognizer->setCoordinateResolution(config->coordinateResolution());
        error = recognizer->init() ? Error::None : Error::EngineNotInitialized;
    }
    listener->oracleConfigured(this, error, nivu::String());
    return error == Error::None;
}

void SketchOracle::processTagTask(const InkField& field) {
    std::vector<InkItem> pending = field.pendingStrokes().vector();
    InkField sound = field;
    // The field is changed only if something was dropped. The tolerances are then set before the
    // base class judges the strokes that are left.
    if (std::erase_if(pending, std::not_fn(isWorthWaiting)) > 0)
        sound.setPendingStrokes(pending);
    // Marks are judged by these tolerances too, and a restored drawing has had no run to set them.
    if (!pending.empty())
        SketchFormatter::tuneFor(settings->parameters());
    EditOracle::processTagTask(sound);
}

void SketchOracle::processDispatchTask(const nivu::List<InkItem>& strokes) {
    std::vector<InkItem> arrived = strokes.vector();
    std::erase_if(arrived, std::not_fn(isWorthWaiting));
    EditOracle::processDispatchTask(arrived);
}

void SketchOracle::notifyTagsOrDelay() {
    // The flag is cleared before the run, so that updateFieldForRecognition can raise it again and
    // cause another round. Clearing it afterwards would lose that request.
    while (std::exchange(hasUnjudgedStrokes, false)) {
        const InkField rest = context->field;  // outlives the context
        processTagTask(rest);
    }
    EditOracle::notifyTagsOrDelay();
}

nivu::SharedPtr<nivu::Data> SketchOracle::getPrimitiveData(const Segment& segment) {
    const nivu::List<InkItem> items = segment.items();
    // A line or arc item carries its own geometry, which takes precedence over that of the
    // candidate.
    if (!items.isEmpty() && (items.first().is(InkItem::Line) || items.first().is(InkItem::Arc)))
        return items.first().typeParams();
    return segment.selectedCandidate().typeParams();
}

/// In a drawing a flat stroke is a line.
nivu::Flags<Gesture> SketchOracle::updateGestureSet(const InkField& field) const {
    return EditOracle::updateGestureSet(field).remove(Gesture::Space).remove(Gesture::Backspace);
}

int SketchOracle::remainingDelay(const InkItem& item, int delay) const {
    return settings->isInHurry() ? 0 : EditOracle::remainingDelay(item, delay);
}

/// A line for each: lines of hatching, taken together, would be a scribble.
void SketchOracle::updatePendingStrokeLines() {
    std::vector<float> lines(context->field.pendingStrokes().vector().size());
    std::iota(lines.begin(), lines.end(), 0.0f);
    context->pendingStrokeLines = std::move(lines);
}

std::vector<EditFeatures> SketchOracle::extractCharacterFeaturesList(const InkField& field) const {
    std::vector<EditFeatures> features;
    for (const Segment& primitive :
         field.topLevelSegment().segmentsOfType(Candidate::Dot, Candidate::Line, Candidate::Arc)) {
        // Raw strokes are left out; only beautified primitives can be compared with a new stroke
        // here.
        if (!primitive.inkRange().is(InkItem::Stroke))
            features.emplace_back(primitive);
    }
    for (const Segment& segment : field.segments(Candidate::Constraint)) {
        const Candidate constraint = segment.selectedCandidate();
        const auto record = std::dynamic_pointer_cast<ConstraintData>(constraint.typeParams());
        // Constraints without data, and those that are not explicit, yield no features.
        if (!record || record->category != ConstraintData::Explicit)
            continue;
        const InkRange marks = segment.inkRange().filtered(InkItem::Constraint);
        // Each of two marks gets features of its own, so that a new stroke can be measured against
        // one of them and not against the ink of both. Two lines with a tick each for equal length
        // give two entries; other constraints give one.
        if (hasTwoMarks(*record, marks)) {
            features.push_back(markFeatures(constraint, marks.rangeAt(0)));
            features.push_back(markFeatures(constraint, marks.rangeAt(1)));
        } else {
            features.push_back(markFeatures(constraint, marks));
        }
    }
    return features;
}

void SketchOracle::updateFieldForRecognition(int strokeCount) {
    // With no new strokes but some still pending, this run leaves work over; notifyTagsOrDelay
    // reads the flag.
    hasUnjudgedStrokes = strokeCount == 0 && !context->field.pendingStrokes().isEmpty();
    InkLayout layout = context->tagsField.inkLayout();
    // Forced recognition is taken off the copy for gestures only; tagsField keeps its own layout.
    layout.setModifiers(layout.modifiers().remove(InkLayout::ForceReco));
    context->gestureField = context->tagsField;
    context->gestureField.setInkLayout(layout);
}

void SketchOracle::updateFieldTags(int strokeCount) {
    InkDebug(nivu::Log::InputMethods)
        << *this << "Tagging new parts processing" << strokeCount << "new strokes";
    const int timeout = config->freezeTimeout();
    const nivu::TimeStamp now;
    FreezeLimits limits(now, timeout);
    // The limit from the settings replaces the one just computed. This must happen before
    // inkToFreeze, which goes by it.
    limits.old = settings->freezeLimit(now, timeout);
    const InkRange whole = context->field.topLevelSegment().inkRange();
    InkRange frozen = inkToFreeze(context->field, limits);

    const InkRange rest = whole.substracted(frozen);
    int delay = 0;
    // Ink newer than the limit waits for what is left of its time-out: stamped 300 ago with a
    // time-out of 1000, it waits 700. A stamp in the future counts as now, so the wait is never
    // longer than the time-out. In a hurry, or when the rest is old enough, the whole field is
    // frozen at once.
    if (!rest.isEmpty() && rest.timeStamp() > limits.old && !settings->isInHurry())
        delay = static_cast<int>(std::min<std::int64_t>(rest.timeStamp() - now, 0)) + timeout;
    else if (!rest.isEmpty())
        frozen = whole;
    // Without a delay the whole field should be frozen by now. Anything else is reported, under a
    // number that tells whether unfrozen ink was left, and the run goes on.
    if (delay == 0 && frozen != whole)
        nivu::reportAssertion("src/im/sketchoracle", rest.isEmpty() ? 1238 : 1233);

    // The tag and the delay belong together: the delay is for the ink that this tag leaves out.
    context->tagsField = context->field.taggedWith(InkTag(InkTag::Frozen, frozen), false);
    context->tagsDelay = delay;
}

}  // namespace kx
