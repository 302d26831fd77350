/*
 * Sets up the decision maker for new ink, passes its results to the listener and supplies the
 * small rules that the larger steps call. The delays are worked out once, at construction; init()
 * then prepares the recogniser that a derived class has made. A decision lives in `context`, and
 * notifyTagsOrDelay() turns it into a single listener call. The type and strokes of the last
 * gesture are kept apart from the context under a mutex, so that other threads can ask for them
 * while the worker goes on.
 */
#include "im/edit/editoracle.h"

#include <algorithm>
#include <limits>

#include "hwr/factory.h"
#include "im/pendingitems.h"
#include "ink/inkdebug.h"

namespace kx {

namespace {

using Error = InputMethod::Error;
using Gesture = InputMethod::Gesture;

// Capped at one second: a timeout of 600 gives 600, and one of 3000 gives 1000.
int editDelayFor(int freezeTimeout) {
    return std::min(freezeTimeout, 1000);
}

// Two thirds of the timeout, but at least 200: 600 gives 400, and 240 gives 200 rather than 160.
// As 999 gives 666 too, there is no jump at 1000.
int gestureDelayFor(int freezeTimeout) {
    return freezeTimeout < 1000 ? std::max(200, 2 * freezeTimeout / 3) : 666;
}

/// One rating in a line of the debug dump.
nivu::String ratingText(const char* text, float rating) {
    return nivu::String(text).arg(rating, 3, 'f', 2);
}

}  // namespace

// The configuration is read at once, so `config` must not be null, and a later change of its
// freeze timeout doesn't reach the two delays.
EditOracle::EditOracle(const InputMethodConfig* config, EditListener* listener)
    : config(config),
      editDelay(editDelayFor(config->freezeTimeout())),
      gestureDelay(gestureDelayFor(config->freezeTimeout())),
      listener(listener),
      joinedEngine(engineFactory.createEngine()) {}

EditOracle::~EditOracle() {
    recognizer.reset();  // before its engine
    // Only an engine that was joined is given back, so that joins and releases stay in balance.
    if (joinedEngine)
        engineFactory.releaseEngine();
}

// Each path tells the listener the outcome once, and the result is true only for Error::None. The
// recogniser must have been made and the alphabet knowledge set before the call.
bool EditOracle::init() {
    const auto report = [this](Error error) {
        listener->oracleConfigured(this, error, nivu::String());
        return error == Error::None;
    };
    if (!recognizer)
        return report(Error::EngineNotLoaded);
    recognizer->setId(oracleId);
    recognizer->setSpeedQualityCompromise(0);
    // One candidate of each type is enough, because preRecognize() goes by the selected one.
    for (Candidate::Type type : {Candidate::Sentence, Candidate::Word, Candidate::Char})
        recognizer->setCandidateListSize(type, 1);
    recognizer->setCoordinateResolution(config->coordinateResolution());
    if (!recognizer->init())
        return report(Error::EngineNotInitialized);
    // This is checked after the recogniser's own init(), so after a false result the recogniser
    // may already be initialised.
    if (!alphabetKnowledge)
        return report(Error::MissingAlphabetKnowledge);
    recognizer->attachResource(alphabetKnowledge);
    return report(Error::None);
}

// Before the first field there is nothing to report. A wait is reported with its time alone, since
// no tags have been decided yet.
void EditOracle::notifyTagsOrDelay() {
    if (!context)
        return;
    if (context->decision == Delay)
        return listener->oracleDelay(context->delay);
    listener->oracleTagsUpdate(context->tagsField,
                               countWithoutFlowMarkers(context->gestureField.pendingStrokes()),
                               context->tagsDelay);
}

InputMethod::GestureType EditOracle::gestureType() const {
    std::lock_guard<std::mutex> lock(lastGestureMutex);
    return lastGestureType;
}

nivu::List<InkItem> EditOracle::gestureStrokes() const {
    std::lock_guard<std::mutex> lock(lastGestureMutex);
    return lastGestureStrokes;
}

// With centre 0.9 and half width 0.1, 0.95 gives (0.1 + 0.05) / 0.2 = 0.75, and 0.9 gives 0.5. The
// half width must be above 0, as it is divided by.
float EditOracle::rate(float x, float centre, float halfWidth) {
    if (centre - halfWidth > x)
        return 0;
    if (x > centre + halfWidth)
        return 1;
    return (halfWidth + (x - centre)) / (2 * halfWidth);
}

int EditOracle::remainingDelay(const InkItem& item, int delay) const {
    // Ink may come from another time: from files, or from before the clock was set.
    const std::int64_t elapsed =
        std::clamp<std::int64_t>(item.timeStamp().elapsed(), 0, std::numeric_limits<int>::max());
    // A time stamp in the future counts as just now, which leaves the whole delay. The upper clamp
    // makes the cast fit, and for a delay of 0 or more the difference can't overflow. With a delay
    // of 400 and 150 elapsed, 250 are left.
    return delay - static_cast<int>(elapsed);
}

float EditOracle::pendingStrokeLine(int index) const {
    const nivu::List<float>& lines = context->pendingStrokeLines;
    return lines.isEmpty() ? 0 : lines[std::min(index, lines.size() - 1)];
}

nivu::Flags<Gesture> EditOracle::updateGestureSet(const InkField& field) const {
    nivu::Flags<Gesture> gestures = gesturesEnabled();
    // These two stay only for a single stroke in a field whose top segment is a guide box.
    if (!field.topLevelSegment().is(InkItem::GuideBox) || field.pendingStrokes().size() > 1)
        gestures.remove(Gesture::Space).remove(Gesture::Backspace);
    return gestures;
}

// Needs the orientation of the wet ink, so the absolute features must have been computed. It runs
// before the priorities are weighed, or a gesture that is switched off could still suppress one
// that is on.
void EditOracle::updateRatingsWithGestureSet() {
    const nivu::Flags<Gesture> insert = Gesture::Insert, join = Gesture::Join;
    const int orientation = context->wetFeatures->orientation;
    const struct {
        nivu::Flags<Gesture> gestures;  ///< any of these allows the rating
        float EditFeatures::*rating;
    } needs[] = {
        {Gesture::Erase, &EditFeatures::strikeThroughRating},
        {Gesture::Erase, &EditFeatures::scratchOutRating},
        {Gesture::Erase, &EditFeatures::pigTailRating},
        {orientation == EditFeatures::TopToBottomStroke   ? insert
         : orientation == EditFeatures::BottomToTopStroke ? join
                                                          : insert | join,
         &EditFeatures::verticalCutRating},
        {join, &EditFeatures::joinLinkRating},
        {Gesture::Overwrite, &EditFeatures::overwriteRating},
        {Gesture::Selection, &EditFeatures::selectionRating},
        {Gesture::Underline, &EditFeatures::underlineRating},
        {Gesture::Junction, &EditFeatures::junctionRating},
        {Gesture::Parallel, &EditFeatures::parallelRating},
        {Gesture::Length, &EditFeatures::lengthRating},
        {Gesture::Perpendicular, &EditFeatures::perpendicularRating},
        {Gesture::Angle, &EditFeatures::angleRating},
    };
    const nivu::List<EditFeatures*> impacted = context->getImpactedFeaturesList();
    for (const auto& need : needs) {
        if (context->gestureSet.has(need.gestures))
            continue;
        for (EditFeatures* word : impacted)
            word->*need.rating = 0;
    }
}

// Splits the pending strokes of `tagsField`: with five pending and a count of 2, the first two
// become the edition items and three stay in `gestureField`. A count of 0 leaves all of them
// pending, as an overwrite needs.
void EditOracle::updateFieldForEdition(int strokeCount) {
    const nivu::List<InkItem> pending = context->tagsField.pendingStrokes();
    context->editionItems = pending.mid(0, strokeCount);
    context->gestureField = context->tagsField;
    context->gestureField.setPendingStrokes(pending.mid(strokeCount));
}

void EditOracle::printDebugFeatures(EditContext* context, const char* title) const {
    // Leaves early, so that no text is put together when the log is off.
    if (!nivu::Log::isActive(nivu::Log::InputMethods))
        return;
    const auto print = [](const nivu::String& text) {
        InkDebug(nivu::Log::InputMethods) << text.c_str();
    };
    for (const EditFeatures* word : context->overlappedWords)
        print(nivu::String("EditOracle : %1 '%2':").arg(title).arg(labelOf(word)) +
              ratingText(" StrikeThrough=%1", word->strikeThroughRating) +
              ratingText(" ScratchOut=%1", word->scratchOutRating) +
              ratingText(" Selection=%1", word->selectionRating) +
              ratingText(" Underline=%1", word->underlineRating) +
              ratingText(" Overwrite=%1", word->overwriteRating) +
              ratingText(" PigTail=%1", word->pigTailRating) +
              ratingText(" Perpendicular=%1", word->perpendicularRating) +
              ratingText(" Parallel=%1", word->parallelRating) +
              ratingText(" Length=%1", word->lengthRating) +
              ratingText(" Angle=%1", word->angleRating));
    // These ratings belong to the gap and not to a touched word, so one neighbour is enough to
    // show them.
    const EditFeatures* const beside =
        context->nextWord ? context->nextWord : context->previousWord;
    if (beside)
        print(nivu::String("EditOracle : %1 '%2'<->'%3':")
                  .arg(title)
                  .arg(labelOf(context->previousWord))
                  .arg(labelOf(context->nextWord)) +
              ratingText(" VerticalCut=%1", beside->verticalCutRating) +
              ratingText(" JoinLink=%1", beside->joinLinkRating));
}

std::ostream& operator<<(std::ostream& stream, const EditOracle&) {
    return stream << "EditOracle :";
}

}  // namespace kx
