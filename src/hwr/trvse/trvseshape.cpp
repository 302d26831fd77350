/*
 * Runs shape recognition on the strokes of a field. After init has made two engine processors and
 * a document, recognize fills the document, runs both processors on it, builds the result and
 * clears everything for the next call. Small strokes are turned into dots here and never reach the
 * engine. The lists of sent strokes and dots live for one run only, and a cancel flag, set from
 * outside and handed on by the progress callback, decides whether a result is built.
 */
#include "hwr/trvse/trvseshape.h"

#include "core/logname.h"
#include "core/portable.h"
#include "hwr/trvse/engineinput.h"
#include "hwr/trvse/engineworker.h"
#include "hwr/trvse/trvseengine.h"
#include "ink/inkdump.h"
#include "ink/shapedata.h"

namespace kx {
namespace {

using engineapi::AttachmentInterface;
using engineapi::call;
using engineapi::ShapeDocumentInterface;
using engineapi::ShapeProcessorInterface;
using nivu::Log;

}  // namespace

TRVSEShape::TRVSEShape(TRVSEEngine* engine) : mEngine(engine) {
    checkGeometryModule(handle());
}

// The resources have to be detached in the body, while the processors still exist; members are
// destroyed only after it.
TRVSEShape::~TRVSEShape() {
    TRVSEShape::detachResources();
}

bool TRVSEShape::init() {
    InkDebug(Log::Engines) << *this << "initializing";
    if (!mEngine)
        return false;
    // Both properties are switches, off at 0.
    const auto create = [this](engineapi::Object& object, int32_t type, int32_t property,
                               const char* logText) {
        object = engineapi::Object(handle(), kxCreateObject(handle(), type));
        if (!object) {
            InkDebug(Log::Engines) << *this << "initializing error " << mEngine->errorString();
            return false;
        }
        const float off = 0;
        kxSetProperty(handle(), object.get(), property, &off, sizeof off);
        InkDebug(Log::Engines) << *this << logText << mEngine->errorString();
        return true;
    };
    if (!create(mRecognizer, engineapi::type::shapeRecognizer, engineapi::property::shapeRejection,
                "rejected shapes disabled") ||
        !create(mSecondProcessor, engineapi::type::shapeBeautifier,
                engineapi::property::shapeAlignment, "alignment property disabled"))
        return false;
    // The document is made after both processors, and it is what recognize tests before it starts.
    mDocument = {handle(), kxCreateObject(handle(), engineapi::type::shapeDocument)};
    if (!mDocument)
        return false;
    // At 0 no call is made and the engine keeps its own resolution.
    if (mConfig.coordinateResolution != 0) {
        call<&ShapeDocumentInterface::setCoordinateResolution>(handle(), mDocument.get(),
                                                               mConfig.coordinateResolution);
        InkDebug(Log::Engines) << *this << "coordinate resolution set to"
                               << mConfig.coordinateResolution << mEngine->errorString();
    }
    return true;
}

// Works only once init has made the recogniser; before that, the resource is silently ignored.
void TRVSEShape::attachResource(nivu::TRVResource* resource) {
    if (!mRecognizer || !resource ||
        kxGetType(handle(), resource->object) != engineapi::type::shapeKnowledge)
        return;
    // The mutex belongs to the engine factory and not to this object, so it also holds off other
    // recognisers that take it to change shared resources.
    const std::lock_guard lock(engineFactory.resourcesMutex());
    // Only the attachment to the recogniser goes through attachCounted; the second processor gets
    // a plain attach. detachResources follows the same split.
    attachCounted(handle(), mRecognizer.get(), resource);
    call<&AttachmentInterface::attach>(handle(), mSecondProcessor.get(), resource->object);
    InkDebug(Log::Engines) << *this << "resource attached" << resource->path
                           << mEngine->errorString();
    // detachResources goes by this list, so a resource missing here would stay attached.
    mConfig.attachedResources.append(resource);
}

void TRVSEShape::detachResources() {
    if (!mEngine)
        return;
    const std::lock_guard lock(engineFactory.resourcesMutex());
    // Frees the second processor by hand, as detachAll is given only the recogniser.
    for (nivu::TRVResource* resource : mConfig.attachedResources)
        call<&AttachmentInterface::detach>(handle(), mSecondProcessor.get(), resource->object);
    detachAll(*this, *mEngine, mRecognizer.get(), mConfig.attachedResources, "resource detached");
}

InkField TRVSEShape::recognize(const InkField& field) {
    if (!mDocument)
        return InkField();
    RunTimes times;
    // Forgets earlier requests, so a cancel made before this call has no effect on it.
    mCancelRequested = false;
    InkDebug(Log::Engines) << *this << "updating :" << field;
    buildInput(field);
    times.endPhase();
    recognizerRun();
    times.endPhase();
    InkField result;
    // A cancelled run gives an empty field, even if the request came after the engine had
    // finished.
    if (mCancelRequested)
        InkDebug(Log::Engines) << *this << "empty recognition result returned";
    else
        result = buildField(field);
    times.endPhase();
    times.log(*this, "recognize", mRunCount, id != oracleId);
    ++mRunCount;
    // Comes after buildField, which needs the strokes and dots of this run, and also follows a
    // cancelled run, so that no strokes are left for the next one.
    clear();
    return result;
}

// Only sets the flag. The first processor can learn of it through its progress callback; otherwise
// recognize sees it after the run. The answer is true even when nothing is running.
bool TRVSEShape::cancel() {
    InkDebug(Log::Engines) << *this << "cancel request";
    mCancelRequested = true;
    return true;
}

void TRVSEShape::setProgressCallback(ProgressCallback callback, void* user) {
    mConfig.progressCallback = callback;
    mConfig.progressUserData = user;
}

void TRVSEShape::setCoordinateResolution(float resolution) {
    mConfig.coordinateResolution = resolution;
}

std::ostream& operator<<(std::ostream& stream, const TRVSEShape& recognizer) {
    return stream << nivu::logName("Shape", recognizer.id);
}

_kxReference* TRVSEShape::handle() const {
    return mEngine ? mEngine->handle() : nullptr;
}

// Sorts the strokes outside the Frozen tag into dots and strokes for the engine.
void TRVSEShape::buildInput(const InkField& field) {
    const InkRange frozen = field.tagRange(InkTag::Frozen);
    for (const InkItem& item : field.items()) {
        if (!item.is(InkItem::Stroke) || frozen.contains(item))
            continue;
        const Segment dot = mConfig.dotRecognition ? dotRecognition(item) : Segment();
        if (!dot.isEmpty())
            mDots.append(dot);
        else if (addStroke(item))
            mSentStrokes.append(item);
    }
}

bool TRVSEShape::addStroke(const InkItem& item) {
    if (!item.is(InkItem::Stroke))
        nivu::reportAssertion("src/hwr/trvse/trvseshape", 308);
    const StrokePoints points(item);
    const bool isSent =
        sendStroke<&ShapeDocumentInterface::addStroke>(handle(), mDocument.get(), points);
    InkDebug(Log::Engines) << *this << points << mEngine->errorString();
    return isSent;
}

// Takes a single stroke whose larger side is below the minimum size, or below twice that if it
// crosses itself enough. With a minimum of 10, a size of 8 is a dot, 15 needs three crossings and
// 20 is none. A minimum of 0 finds no dots.
Segment TRVSEShape::dotRecognition(const InkRange& ink) const {
    if (ink.rangeCount() == 0)
        nivu::reportAssertion("src/hwr/trvse/trvseshape", 170);
    if (ink.rangeCount() != 1)
        return Segment();
    constexpr float scribbleFactor = 2;
    constexpr int crossingsOfScribble = 3;
    const nivu::Path path = ink.rangeAt(0).item().path();
    const nivu::Rect box = path.boundingRect();
    const float size = std::max(box.getWidth(), box.getHeight());
    const bool isDot =
        size < mConfig.minStrokeSize || (size < scribbleFactor * mConfig.minStrokeSize &&
                                         path.intersections(path).size() >= crossingsOfScribble);
    if (!isDot)
        return Segment();
    DotData data;
    data.setType(DotData::RecognisedDot);
    data.setPosition(ink.barycenter());
    Candidate candidate;
    candidate.setType(Candidate::Dot);
    candidate.setTypeParams(data.shared());
    Segment dot;
    dot.append(ink);
    dot.append(candidate);
    dot.selectLastCandidate();
    return dot.promoted();
}

// Empties the engine's document and the lists together; clearing one alone would break the match
// between stroke numbers and mSentStrokes.
void TRVSEShape::clear() {
    call<&ShapeDocumentInterface::clear>(handle(), mDocument.get());
    InkDebug(Log::Engines) << *this << "clear" << mEngine->errorString();
    mSentStrokes.clear();
    mDots.clear();
}

// Both processors work on the same document, one after the other. The second gets no callback, so
// a cancel during its run shows only in recognize.
void TRVSEShape::recognizerRun() {
    const nivu::TimeStamp start;
    call<&ShapeProcessorInterface::run>(handle(), mRecognizer.get(), mDocument.get(),
                                        notifyRecognizerProgressFunc, this);
    call<&ShapeProcessorInterface::run>(handle(), mSecondProcessor.get(), mDocument.get(), nullptr,
                                        nullptr);
    InkDebug(Log::Runs) << *this << "run;;" << start.elapsed() << ";ms" << mEngine->errorString();
}

bool TRVSEShape::notifyRecognizerProgressFunc(uint32_t done, uint32_t total, void* user) {
    // The pointer is the one that recognizerRun passes as this; any other would make the cast
    // invalid.
    const auto& recognizer = *static_cast<const TRVSEShape*>(user);
    return passProgress(done, total, recognizer.mConfig.progressCallback,
                        recognizer.mConfig.progressUserData, recognizer.mCancelRequested);
}

// The recogniser comes without engine objects, so init has to be called before it can take
// resources or strokes.
std::unique_ptr<HandwritingRecognizer> TRVSEEngine::createShapeRecognizer() {
    return std::make_unique<TRVSEShapeRecognizer>(this);
}

}  // namespace kx
