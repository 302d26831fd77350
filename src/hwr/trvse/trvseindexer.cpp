/*
 * Feeds the text of a field to the engine's indexer and keeps the index that it makes. index()
 * finds out which items are text, with the help of an analyzer if there is one, sends them as
 * strokes and characters, and runs the indexer. mAnalyzerIndex holds the places of the items that
 * are not text, and mComponents the piece of ink behind each thing sent, in the same order.
 * Cancelling sets a flag that is checked between the steps and at each progress report. init() has
 * to succeed first, or index() leaves no index.
 */
#include "hwr/trvse/trvseindexer.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "core/logname.h"
#include "hwr/trvse/engineinput.h"
#include "hwr/trvse/engineworker.h"
#include "hwr/trvse/trvseengine.h"
#include "ink/inkdump.h"

namespace kx {
namespace {

using engineapi::call;
using engineapi::TextInputInterface;
using nivu::Log;

/// With fewer strokes there is no telling text from drawings.
constexpr int leastStrokesToAnalyze = 11;

/// The characters of a field that stand in boxes. Each is found once.
class BoxCharacters {
public:
    explicit BoxCharacters(const InkField& field) : characters(field.segments(Candidate::Char)) {
        for (int i = 0; i < characters.size(); ++i) {
            // A character that stands in several boxes is entered under each of them, with the
            // same number.
            for (const ItemRange& range : characters[i].inkRange().ranges()) {
                if (range.is(InkItem::CharBox))
                    places.emplace(range.item(), i);
            }
        }
    }

    /// The empty segment when no character is left for the box.
    Segment take(const ItemRange& box) {
        // Several characters may stand in one item, so the item alone does not decide; the ranges
        // have to meet as well.
        const auto [begin, end] = places.equal_range(box.item());
        for (auto place = begin; place != end; ++place) {
            // Taking leaves an empty segment behind, so the numbers in the map stay right and the
            // character is not found again. One that spans two boxes is given out for the first
            // and missing for the second.
            Segment& character = characters[place->second];
            if (character.inkRange().intersects(box))
                return std::exchange(character, Segment());
        }
        return Segment();
    }

private:
    nivu::List<Segment> characters;
    std::multimap<InkItem, int> places;  ///< the characters by the items that they stand in
};

}  // namespace

TRVSEIndexer::TRVSEIndexer(TRVSEEngine* engine) : mEngine(engine) {}

TRVSEIndexer::~TRVSEIndexer() {
    // The qualified name makes plain that no override of a derived class runs here. mIndexer is
    // still alive, as members go after this body.
    TRVSEIndexer::detachResources();
}

bool TRVSEIndexer::init() {
    if (!mEngine)
        return false;
    // The input is made before the indexer, so wherever mIndexer is set there is an input, too.
    // index() relies on this and checks just the indexer.
    mInput = {handle(), kxCreateObject(handle(), engineapi::type::textInput)};
    if (!mInput)
        return false;
    mIndexer = {handle(), kxCreateObject(handle(), engineapi::type::indexer)};
    if (!mIndexer)
        InkDebug(Log::Engines) << *this << "create myIndexer" << mEngine->errorString();
    return static_cast<bool>(mIndexer);
}

void TRVSEIndexer::attachAnalyzer(Analyzer* analyzer) {
    mAnalyzer = analyzer;
}

bool TRVSEIndexer::attachResource(nivu::TRVResource* resource) {
    // Needs a successful init() first; a resource that comes earlier is not remembered.
    if (!mIndexer || !resource)
        return false;
    mAttachedResources.append(resource);
    return attachCounted(handle(), mIndexer.get(), resource);
}

void TRVSEIndexer::detachResources() {
    if (mEngine)
        detachAll(*this, *mEngine, mIndexer.get(), mAttachedResources, "resource detached");
}

// The old index goes first, so a run that is cancelled or can't start leaves none and not an
// outdated one.
void TRVSEIndexer::index(const InkField& field) {
    mCanceled = false;
    mIndex.reset();
    if (!mIndexer)
        return;
    const InkRange text = getTextRangeCallingAnalyzer(field);
    // The analysis may take the cancel request, as cancel() passes it on to the analyzer. Nothing
    // is sent to the engine then.
    if (mCanceled)
        return;
    buildIndexingInput(field, text, false);
    runIndexing();
}

void TRVSEIndexer::index(const InkField& field, const nivu::String& path) {
    index(field);
    storeIndex(path);
}

void TRVSEIndexer::index(const InkField& field, WriteCallback write, void* user, short) {
    index(field);
    storeIndex(write, user);
}

void TRVSEIndexer::setIndexingProgressCallback(ProgressCallback callback, void* user) {
    indexingProgressCallback.set(callback, user);
}

void TRVSEIndexer::setSearchProgressCallback(ProgressCallback callback, void* user) {
    searchProgressCallback.set(callback, user);
}

void TRVSEIndexer::setCanceledCallback(CanceledCallback callback, void* user) {
    canceledCallback.set(callback, user);
}

// Sets the flag before it stops the analyzer, so that index() sees it as soon as analyze()
// returns. With notify, the canceled callback is called from within this function.
void TRVSEIndexer::cancel(bool notify) {
    InkDebug(Log::Engines) << *this << "cancel request";
    mCanceled = true;
    if (mAnalyzer)
        mAnalyzer->cancel();
    if (notify)
        notifyInkSearchCanceled();
}

std::ostream& operator<<(std::ostream& stream, const TRVSEIndexer& indexer) {
    return stream << nivu::logName("Indexer", indexer.id);
}

_kxReference* TRVSEIndexer::handle() const {
    return mEngine ? mEngine->handle() : nullptr;
}

// Notes which items are not text and then derives the text from these notes. Without an analyzer,
// or with 10 strokes and 30 boxes, the notes stay empty and the whole field is text, since boxes
// don't count towards the limit.
InkRange TRVSEIndexer::getTextRangeCallingAnalyzer(const InkField& field) {
    mAnalyzerIndex.clear();
    const auto isStroke = [](const InkItem& item) { return item.is(InkItem::Stroke); };
    if (mAnalyzer && std::ranges::count_if(field.items(), isStroke) >= leastStrokesToAnalyze) {
        nivu::List<Analyzer::AnalyzerTagName> tags;
        nivu::List<InkRange> ranges;
        mAnalyzer->analyze(field, tags, ranges);
        nivu::List<InkRange> textRanges;
        // Tags and ranges belong together by place.
        for (int i = 0; i < tags.size(); ++i) {
            if (tags[i] == Analyzer::Text)
                textRanges.append(ranges[i]);
        }
        const InkRange analyzed = InkRange::unionOf(ranges), text = InkRange::unionOf(textRanges);
        const nivu::List<InkItem> items = field.topLevelSegment().items();
        // Take three strokes, the first in a text range, the second in a drawing and the third in
        // no range at all. Just place 1 is noted, as the third is unknown and stays text. A box
        // gets no such benefit: outside the text ranges it is noted. An item that touches a text
        // range counts as text as a whole.
        for (int i = 0; i < items.size(); ++i) {
            // An analysis that failed must not hide what is written.
            const bool isUnknown = isStroke(items[i]) && !analyzed.intersects(items[i]);
            if (!isUnknown && !text.intersects(items[i]))
                mAnalyzerIndex.append(i);
        }
    }
    // Not the text as the analyzer gave it: a search only has the items to go by.
    return getTextRangeFromExistingAnalyzerIndex(field);
}

// The places count the items of the top segment, so the field must have its items in the same
// order as when the notes were made. With place 1 noted, three items give the first and the third.
InkRange TRVSEIndexer::getTextRangeFromExistingAnalyzerIndex(const InkField& field) const {
    const nivu::List<InkItem> items = field.topLevelSegment().items();
    std::vector<bool> isText(items.vector().size(), true);
    for (const int place : mAnalyzerIndex) {
        // Places that the field does not have are passed over.
        if (place >= 0 && place < items.size())
            isText[static_cast<size_t>(place)] = false;
    }
    nivu::List<ItemRange> text;
    for (int i = 0; i < items.size(); ++i) {
        if (isText[static_cast<size_t>(i)])
            text.append(items[i]);
    }
    return text;
}

// With mappingOnly, the same walk fills mComponents but sends nothing, so the components come out
// in the order in which a full run sends them. The engine's input is emptied in both cases.
void TRVSEIndexer::buildIndexingInput(const InkField& field, const InkRange& text,
                                      bool mappingOnly) {
    clear();
    if (!mappingOnly)
        call<&TextInputInterface::startUnit>(handle(), mInput.get(), engineapi::unit::text);
    // Made anew for each call, because take() uses the characters up.
    BoxCharacters characters(field);
    // Ink under the Alien tag is left out even where it counts as text.
    const InkRange ink = field.topLevelSegment().inkRange().intersected(text).substracted(
        field.tagRange(InkTag::Alien));
    for (const ItemRange& range : ink.ranges()) {
        const InkItem& item = range.item();
        if (item.is(InkItem::Stroke)) {
            // A stroke of which parts are missing goes out in pieces: with points 0 to 9 and 20 to
            // 29 left, the engine gets two strokes and mComponents two entries for the same item.
            for (const IntegerRange& stretch : range.ranges()) {
                // Cuts the stretch to the points that the item has. If none remain, it is neither
                // sent nor entered, which keeps both sides in step.
                const IntegerRange points = stretch.intersected(item.allPoints());
                if (points.isEmpty())
                    continue;
                if (!mappingOnly)
                    addStroke(item, points);
                mComponents.append(ItemRange(item, points));
            }
        } else if (item.is(InkItem::CharBox)) {
            // Empty for a further box of a character that was already taken. Such a box is skipped
            // on both sides, so one character makes one component.
            const Segment character = characters.take(range);
            if (character.isEmpty())
                continue;
            if (!mappingOnly)
                addCharacter(character.candidates(), range.boundingRect());
            mComponents.append(ItemRange(item, range.rangeAt(0)));
        }
    }
    // Closes the unit opened before the first stroke; everything sent lies between the two calls.
    if (!mappingOnly)
        call<&TextInputInterface::endUnit>(handle(), mInput.get(), engineapi::unit::text);
}

void TRVSEIndexer::addStroke(const InkItem& item, const IntegerRange& range) {
    StrokePoints points(item, range);
    // Changes the copied points, not the item. A stroke that ends with (5, 7) twice gets a last y
    // one float step above 7, too little to matter for its shape. A single point has no
    // predecessor to compare with and goes out as it is.
    const int last = points.count() - 1;
    // The engine wants a stroke to end in motion.
    if (last > 0 && points.x[last] == points.x[last - 1] && points.y[last] == points.y[last - 1])
        points.y[last] = std::nextafter(points.y[last], HUGE_VALF);
    sendStroke<&TextInputInterface::addStroke>(handle(), mInput.get(), points);
    InkDebug(Log::Engines) << *this << points << mEngine->errorString();
}

void TRVSEIndexer::addCharacter(const nivu::List<Candidate>& candidates, const nivu::Rect& box) {
    // All candidates go to the engine as readings of one box, so the index is not tied to the
    // selected one.
    const nivu::List<ScoredLabel> readings = readingsOf(candidates);
    sendCharacter<&TextInputInterface::addCharacter>(handle(), mInput.get(), readings, box);
    InkDebug(Log::Engines) << *this << "addCharacter" << box << readings << mEngine->errorString();
}

// Entries left in mComponents would no longer match what the engine gets next.
void TRVSEIndexer::clear() {
    call<&TextInputInterface::clear>(handle(), mInput.get(), nullptr);
    mComponents.clear();
}

// The input must be complete and set as the source before the run. After a cancel the function
// leaves early, and mIndex stays empty as index() reset it.
void TRVSEIndexer::runIndexing() {
    call<&engineapi::SourceInterface::setSource>(handle(), mIndexer.get(), mInput.get());
    InkDebug(Log::Engines) << *this << "setSource" << mEngine->errorString();
    // The engine passes the last argument back to notifyIndexingProgressFunc(), which casts it to
    // this class.
    call<&engineapi::RunInterface::run>(handle(), mIndexer.get(), notifyIndexingProgressFunc, this);
    InkDebug(Log::Engines) << *this << "run" << mEngine->errorString();
    if (mCanceled)
        return;
    mIndex = {handle(), call<&engineapi::IndexerInterface::index>(handle(), mIndexer.get())};
    // Reset along with the index, so that a mark left by the former one does not stick to the new
    // one.
    mIsIndexBroken = false;
    if (!mIndex)
        InkDebug(Log::Engines) << *this << "getResult" << mEngine->errorString();
}

bool TRVSEIndexer::notifyIndexingProgressFunc(uint32_t done, uint32_t total, void* user) {
    return static_cast<TRVSEIndexer*>(user)->notifyProgress("notifyIndexingProgressFunc (",
                                                            indexingProgressCallback, done, total);
}

bool TRVSEIndexer::notifyInkSearchProgressFunc(uint32_t done, uint32_t total, void* user) {
    return static_cast<TRVSEIndexer*>(user)->notifyProgress("notifySearchingProgressFunc (",
                                                            searchProgressCallback, done, total);
}

bool TRVSEIndexer::notifyProgress(const char* logText, SharedCallback<ProgressCallback>& callback,
                                  uint32_t done, uint32_t total) {
    InkDebug(Log::Engines) << *this << logText << done << "/" << total << ")";
    // Starts as true, so the run goes on if no callback gives an answer.
    bool goesOn = true;
    callback.call([&](ProgressCallback function, void* user) {
        goesOn = function(static_cast<int>(done), static_cast<int>(total), user);
    });
    // A callback that returns false has the same effect as cancel(true), including the notice. The
    // return value also turns false when cancel() was called from elsewhere, even if the callback
    // wants to go on.
    if (!goesOn)
        cancel(true);
    return !mCanceled;
}

void TRVSEIndexer::notifyInkSearchCanceled() {
    InkDebug(Log::Engines) << *this << "notifySearchingCanceled";
    canceledCallback.call([](CanceledCallback function, void* user) { function(user); });
}

std::unique_ptr<HandwritingIndexer> TRVSEEngine::createHandwritingIndexer() {
    // The caller still has to call init(); until then index() returns without doing anything.
    return std::make_unique<TRVSEHandwritingIndexer>(this);
}

}  // namespace kx
