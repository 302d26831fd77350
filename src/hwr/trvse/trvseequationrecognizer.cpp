/*
 * Runs the engine's math recognizer over a field and turns what it finds into a field again. Each
 * run goes through recognizePrivate(): drop outdated input, send the symbols that the engine
 * lacks, run, then build the result from the engine's tree. mItems and mSentRange mirror the
 * engine's input and are emptied together with it in clear(), while mUnreadRange outlives that.
 * When a run gives nothing, recognizeUnread() replaces the new ink by one "?" and goes through the
 * same steps once more. init() has to succeed before recognize() does anything.
 */
#include "hwr/trvse/trvseequationrecognizer.h"

#include <iostream>

#include "core/logname.h"
#include "hwr/trvse/engineinput.h"
#include "hwr/trvse/engineworker.h"
#include "hwr/trvse/trvseengine.h"
#include "ink/inkdump.h"

namespace kx {
namespace {

using engineapi::call;
using engineapi::MathInputInterface;
using nivu::Log;

/// The ink as one symbol that nobody could read.
Segment unreadSymbol(const InkRange& ink) {
    // The baseline is the bottom of the box and the midline shift half its height, so ink 40 high
    // gets a shift of 20.
    const nivu::Rect box = ink.boundingRect();
    Segment symbol = Segment::fromLabel("?", Candidate::Terminal);
    symbol.setInkRange(ink);
    symbol.setBaseline(box.getBottom());
    symbol.setMidlineShift(box.getHeight() * 0.5f);
    return symbol;
}

/// The box of ink that was not read, large enough to be seen.
nivu::Rect unreadBox(const InkRange& ink) {
    // Each side is raised on its own: a dot of 2 by 3 becomes 10 by 10, a dash of 40 by 3 becomes
    // 40 by 10.
    constexpr float smallest = 10;
    nivu::Rect box = ink.boundingRect();
    box.setWidth(std::max(box.getWidth(), smallest));
    box.setHeight(std::max(box.getHeight(), smallest));
    return box;
}

/// The symbols whose ink the engine had before this run.
nivu::List<InkField> buildOldItemsFrom(const InkField& field, const InkRange& known) {
    // Stays empty when nothing is known, which recognizeUnread() takes as a sign that there is
    // nothing to build a second try on.
    nivu::List<InkField> old;
    for (const Segment& symbol : field.segments(Candidate::Terminal))
        if (!known.isEmpty() && known.contains(symbol.inkRange()))
            old.append(InkField::fromSegment(symbol));
    return old;
}

/// The ink of the other symbols, without those that are only shown.
InkRange buildNewItemsFrom(const InkField& field, const InkRange& known) {
    // A symbol that is known in part counts as new here, since its ink as a whole is not contained
    // in the known ink.
    const InkRange transient = field.tagRange(InkTag::Transient);
    nivu::List<InkRange> added;
    for (const Segment& symbol : field.segments(Candidate::Terminal))
        if (!known.contains(symbol.inkRange()) && !transient.contains(symbol.inkRange()))
            added.append(symbol.inkRange());
    return InkRange::unionOf(added);
}

}  // namespace

TRVSEEquationRecognizer::TRVSEEquationRecognizer(TRVSEEngine* engine) : mEngine(engine) {
    // This just reports. The object is built all the same, and it is init() that tells whether it
    // can be used.
    if (!engineapi::has<engineapi::MathRecognizerInterface>(handle()))
        std::cerr << "The lib KelantorMath is not linked !!" << std::endl;
    checkGeometryModule(handle());
}

TRVSEEquationRecognizer::~TRVSEEquationRecognizer() {
    // The qualified name makes plain that no override of a derived class runs here. The members
    // still exist at this point, so mRecognizer can be handed to detachAll().
    TRVSEEquationRecognizer::detachResources();
}

bool TRVSEEquationRecognizer::init() {
    InkDebug(Log::Engines) << *this << "initializing";
    if (!mEngine)
        return false;
    // The engine object for the input comes last. recognize() asks for both objects, so after a
    // failure halfway it returns an empty field.
    mRecognizer = {handle(), kxCreateObject(handle(), engineapi::type::mathRecognizer)};
    if (!mRecognizer) {
        InkDebug(Log::Engines) << *this << "initializing error " << mEngine->errorString();
        return false;
    }
    const float tuning = 0;
    kxSetProperty(handle(), mRecognizer.get(), engineapi::property::mathRecognizerTuning, &tuning,
                  sizeof tuning);
    mInput = {handle(), kxCreateObject(handle(), engineapi::type::mathInput)};
    return static_cast<bool>(mInput);
}

void TRVSEEquationRecognizer::attachResource(nivu::TRVResource* resource) {
    // Needs a successful init() first; a resource that comes earlier is dropped without being
    // remembered.
    if (!mRecognizer || !resource)
        return;
    attachCounted(handle(), mRecognizer.get(), resource);
    InkDebug(Log::Engines) << *this << "resource attached" << resource->path
                           << mEngine->errorString();
    mConfig.attachedResources.append(resource);
    // Just the getters depend on this choice. A resource of another type is attached all the same,
    // and a second one of the same kind takes the place of the first in the getter while both stay
    // in the list.
    switch (kxGetType(handle(), resource->object)) {
        case engineapi::type::alphabetKnowledge:
        case engineapi::type::cursiveAlphabetKnowledge:
        case engineapi::type::cursiveAlphabetKnowledge2:
        case engineapi::type::isolatedAlphabetKnowledge:
        case engineapi::type::mathAlphabetKnowledge:
            mAlphabetKnowledge = resource;
            break;
        case engineapi::type::mathGrammar:
            mGrammar = resource;
            break;
        default:
            break;
    }
}

void TRVSEEquationRecognizer::detachResources() {
    if (mEngine)
        detachAll(*this, *mEngine, mRecognizer.get(), mConfig.attachedResources,
                  "resource detached");
    // The getters must not hand out resources that are no longer attached.
    mAlphabetKnowledge = nullptr;
    mGrammar = nullptr;
}

InkField TRVSEEquationRecognizer::recognize(const InkField& field) {
    if (!mRecognizer || !mInput)
        return InkField();
    // Each call starts afresh, so a cancel request that came before this line has no effect on the
    // run.
    mCancelRequested = false;
    return recognizePrivate(field, true);
}

bool TRVSEEquationRecognizer::cancel() {
    InkDebug(Log::Engines) << *this << "cancel request";
    // Sets a flag and does not wait. The flag goes to passProgress() with each progress report,
    // and buildField() gives no result once it is set. It is atomic, so the request may come from
    // another thread during the run.
    mCancelRequested = true;
    return true;
}

bool TRVSEEquationRecognizer::canBuildField() const {
    return call<&MathInputInterface::hasResult>(handle(), mInput.get()) == 1;
}

void TRVSEEquationRecognizer::setProgressCallback(ProgressCallback callback, void* user) {
    mConfig.progressCallback = callback;
    mConfig.progressUserData = user;
}

std::ostream& operator<<(std::ostream& stream, const TRVSEEquationRecognizer& recognizer) {
    return stream << nivu::logName("Recognizer", recognizer.id);
}

_kxReference* TRVSEEquationRecognizer::handle() const {
    return mEngine ? mEngine->handle() : nullptr;
}

// Does one run and, through recognizeUnread(), at most one more. The inner run gets mayRetry as
// false and hands on an empty known range, which ends the recursion.
InkField TRVSEEquationRecognizer::recognizePrivate(const InkField& field, bool mayRetry) {
    RunTimes times;
    InkDebug(Log::Engines) << *this << "updating :" << field;
    // Has to come before buildEquationInput(): it may empty mSentRange, and what is sent next
    // depends on that range. The returned range is a copy from before the new symbols are sent.
    const InkRange known = dropOutdatedInput(field);
    buildEquationInput(field);
    times.endPhase();
    recognizerEquationRun();
    times.endPhase();
    InkField result = buildField();
    if (!result.isEmpty()) {
        times.endPhase();
        times.logRecognition(*this, mRunCount, id == oracleId, result);
    } else {
        InkDebug(Log::Engines) << *this << "Empty recognition result returned";
        result = recognizeUnread(field, mayRetry ? known : InkRange());
    }
    // Taken from the field that was passed in. After a second try this overwrites the layout that
    // the inner run derived from the grafted field.
    InkLayout layout = field.inkLayout();
    nivu::Flags<InkLayout::Modifier> modifiers = layout.modifiers();
    modifiers.add(InkLayout::Calc);
    modifiers.remove(InkLayout::NoAddChar);
    modifiers.remove(InkLayout::EDTL);
    layout.setModifiers(modifiers);
    result.setInkLayout(layout);
    ++mRunCount;
    return result;
}

// Suppose a and b were known and c is new. Then a and b keep their segments, c becomes a "?", and
// the three are run again. If that gives nothing either, the inner call finds no known ink and
// makes one "?" of the whole field.
InkField TRVSEEquationRecognizer::recognizeUnread(const InkField& field, const InkRange& known) {
    nivu::List<InkField> old = buildOldItemsFrom(field, known);
    if (!old.isEmpty() && mCancelRequested)
        return InkField();
    // Worked out from the known range of the caller, which the following clear() does not touch.
    const InkRange newInk = buildNewItemsFrom(field, known);
    clear();
    if (old.isEmpty() || newInk.isEmpty()) {
        // Once the whole field is a "?", no single symbol is to blame, so the next run tries to
        // read them all. A cancelled run proves nothing about the ink and leaves the range alone.
        if (!mCancelRequested)
            mUnreadRange = InkRange();
        return InkField::fromSegment(unreadSymbol(field.topLevelSegment().inkRange()));
    }
    const InkRange unreadBefore = mUnreadRange;
    // Must happen before the second run, because addSymbol() looks here to decide that the ink
    // goes out as one box with its label "?" and not as strokes.
    mUnreadRange.append(newInk);
    old.append(InkField::fromSegment(unreadSymbol(newInk)));
    const InkField result = recognizePrivate(InkField::grafted(old, Candidate::Sentence), false);
    if (mCancelRequested) {  // the next run shall try again to read the new ink
        clear();
        mUnreadRange = unreadBefore;
    }
    return result;
}

// With a and b sent, a field of a, b and c keeps the input and returns a and b. A field of a and c
// lacks b, so the input is emptied and nothing counts as known.
InkRange TRVSEEquationRecognizer::dropOutdatedInput(const InkField& field) {
    nivu::List<InkRange> others;
    bool isPartlySent = false;  // some symbol, which would be sent whole once more
    for (const Segment& symbol : field.segments(Candidate::Terminal)) {
        const InkRange& ink = symbol.inkRange();
        if (symbol.selectedCandidate().label() != "?")
            others.append(ink);
        isPartlySent |= mSentRange.intersects(ink) && !mSentRange.contains(ink);
    }
    // Ink that was given up on but now belongs to a symbol with another label than "?" gets a new
    // chance. It leaves mUnreadRange here, so that addSymbol() sends its strokes again.
    const InkRange readAgain = mUnreadRange.intersected(InkRange::unionOf(others));
    mUnreadRange = mUnreadRange.substracted(readAgain);
    const bool hasGrown = field.topLevelSegment().inkRange().contains(mSentRange);
    // May hold ink even when the input is emptied below. The engine then gets that ink once more,
    // but a second try still has to tell it from the new ink.
    const InkRange known = hasGrown ? mSentRange.substracted(readAgain) : InkRange();
    // The engine's input is emptied as a whole here; symbols are not taken out or extended one by
    // one.
    if (!hasGrown || !readAgain.isEmpty() || isPartlySent)
        clear();
    return known;
}

void TRVSEEquationRecognizer::buildEquationInput(const InkField& field) {
    const InkRange transient = field.tagRange(InkTag::Transient);
    for (const Segment& symbol : field.segments(Candidate::Terminal)) {
        const InkRange ink = symbol.inkRange();
        // Asks for the whole symbol. dropOutdatedInput() has already emptied the input if some
        // symbol was sent in part, so no stroke goes out twice that way.
        if (mSentRange.contains(ink) || transient.contains(ink))
            continue;
        // Marked before the engine is asked, so ink that it refuses is not offered again until
        // clear(). buildField() appends this range to the formula, which keeps such ink in the
        // result.
        mSentRange.append(ink);
        addSymbol(symbol);
    }
}

// Ink given up on goes first, whatever it consists of. A boxed square root is sent with the box of
// all its ink, and other symbols go item by item.
void TRVSEEquationRecognizer::addSymbol(const Segment& symbol) {
    const InkRange ink = symbol.inkRange();
    const nivu::String label = symbol.selectedCandidate().label();
    if (!mUnreadRange.isEmpty() && mUnreadRange.contains(ink))
        addWhole(symbol, unreadBox(ink));
    else if (symbol.is(InkItem::CharBox) && label == nivu::Char::squareRoot)
        addWhole(symbol, ink.boundingRect());
    else
        addParts(symbol);
}

void TRVSEEquationRecognizer::addWhole(const Segment& symbol, const nivu::Rect& box) {
    const InkItem whole = InkItem::createCharBox(box, symbol.timeStamp());
    const Candidate reading = symbol.selectedCandidate();
    // The box is made here and is no item of the field, so the field's own items go along as
    // sources. It is noted only if the engine took it, as the places in mItems must match the
    // engine's numbering.
    if (addCharacter(whole, reading.label().firstChar(), reading.normalizedRecognitionScore()))
        mItems.append({whole, symbol.items()});
}

// Boxed items are paired with the label by place: for "12" in two boxes, the first is sent as 1
// and the second as 2. A box beyond the end of the label is not sent, and the characters share the
// score of the whole reading.
void TRVSEEquationRecognizer::addParts(const Segment& symbol) {
    const nivu::String label = symbol.selectedCandidate().label();
    const float score = symbol.selectedCandidate().normalizedRecognitionScore();
    const nivu::List<InkItem> items = symbol.items();
    nivu::List<InkItem> sent, notSent;
    for (int i = 0; i < items.size(); ++i) {
        const bool isSent = items[i].is(InkItem::Stroke)
                                ? addStroke(items[i])
                                : i < label.length() && addCharacter(items[i], label.at(i), score);
        (isSent ? sent : notSent).append(items[i]);
    }
    for (const InkItem& item : sent)
        mItems.append({item, {}});
    if (sent.isEmpty() || notSent.isEmpty())
        return;
    // The engine numbers what it got. The last of that stands for the rest, too.
    notSent.append(sent.last());
    // The list names the last item itself as well. If the second of three strokes is refused,
    // mItems gets the first and the third, and the sources of the third are the second and the
    // third.
    mItems.last().sources = notSent;
}

bool TRVSEEquationRecognizer::addStroke(const InkItem& item) {
    const StrokePoints points(item);
    // A stroke without points is reported as not sent, so addParts() lets another item of the
    // symbol stand for it.
    if (!points.count())
        return false;
    const bool isSent = sendStroke<&MathInputInterface::addStroke>(handle(), mInput.get(), points);
    InkDebug(Log::Engines) << *this << points << mEngine->errorString();
    return isSent;
}

bool TRVSEEquationRecognizer::addCharacter(const InkItem& item, const nivu::Char& character,
                                           float score) {
    const nivu::List<ScoredLabel> reading = {{character, score}};
    const nivu::Rect box = item.boundingRect();
    const bool isSent =
        sendCharacter<&MathInputInterface::addCharacter>(handle(), mInput.get(), reading, box);
    InkDebug(Log::Engines) << *this << "addCharacter" << box << reading << mEngine->errorString();
    return isSent;
}

// The three go together: items left over from an earlier input would shift the numbers by which
// the engine's tree refers to them. mUnreadRange stays, since it is a finding about the ink and
// not part of the input.
void TRVSEEquationRecognizer::clear() {
    call<&MathInputInterface::clear>(handle(), mInput.get());
    InkDebug(Log::Engines) << *this << "clear" << mEngine->errorString();
    mItems.clear();
    mSentRange = InkRange();
}

void TRVSEEquationRecognizer::recognizerEquationRun() {
    if (serializeInput(handle(), mInput.get(), mRunCount))
        InkDebug(Log::Engines) << *this << "Input serialized as number" << mRunCount;
    const nivu::TimeStamp start;
    // The engine hands the last argument back to notifyRecognizerProgressFunc(), which casts it to
    // this class.
    call<&engineapi::MathRecognizerInterface::run>(handle(), mRecognizer.get(), mInput.get(),
                                                   notifyRecognizerProgressFunc, this);
    InkDebug(Log::Runs) << *this << "run;;" << start.elapsed() << ";ms" << mEngine->errorString();
}

bool TRVSEEquationRecognizer::notifyRecognizerProgressFunc(uint32_t done, uint32_t total,
                                                           void* user) {
    const auto& recognizer = *static_cast<const TRVSEEquationRecognizer*>(user);
    return passProgress(done, total, recognizer.mConfig.progressCallback,
                        recognizer.mConfig.progressUserData, recognizer.mCancelRequested);
}

InkField TRVSEEquationRecognizer::buildField() const {
    // After a cancel, even a result that the engine has ready is not used.
    if (mCancelRequested || !canBuildField())
        return InkField();
    const engineapi::Object root(handle(), call<&MathInputInterface::root>(handle(), mInput.get()));
    Segment formula;
    TRVSEEquationParser::NodeInfo info;
    // A formula that was converted in part is thrown away, and the caller gets an empty field,
    // which leads to recognizeUnread().
    if (!TRVSEEquationParser::parseEquationToSegment(handle(), root.get(), formula, mItems, info))
        return InkField();
    formula.append(mSentRange);  // should the engine leave ink out, it stays with the formula
    return InkField::fromSegment(formula);
}

std::unique_ptr<HandwritingRecognizer> TRVSEEngine::createCalcRecognizer() {
    // The caller still has to call init(), and must drop the recognizer before this engine.
    return std::make_unique<TRVSEHandwritingCalcRecognizer>(this);
}

}  // namespace kx
