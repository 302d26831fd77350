/*
 * Sends the ink of a field to the engine's analyzer and turns the answers into parallel lists of
 * tags and ink ranges. analyze() keeps a fixed order: buildDocument() fills the engine's input,
 * analyzerRun() works on it, buildTags() reads the answers, fixTags() corrects the characters in
 * boxes and clear() empties the input for the next run. The link between the steps is
 * mInputRanges, where the entry at an index is the ink that the engine's unit of that index stands
 * for. init() must succeed first, since without its two engine objects analyze() returns at once.
 */
#include "hwr/trvse/trvseanalyzer.h"

#include <algorithm>
#include <iostream>
#include <iterator>

#include "core/logname.h"
#include "hwr/trvse/engineinput.h"
#include "hwr/trvse/engineworker.h"
#include "hwr/trvse/trvseengine.h"
#include "ink/inkdump.h"

namespace kx {
namespace {

using engineapi::AnalyzerInputInterface;
using engineapi::call;
using nivu::Log;

/// Below it, what the engine takes for a drawing is text.
constexpr double leastConfidence = 0.8;

/// An eight that fills the unit square. It stands for a character of which there are no strokes.
const InkItem& eightStroke() {
    static const InkItem eight = [] {
        const nivu::Path eightPoints(std::vector<nivu::Point>{
            {30.5062f, 2.55129f},  {25.5062f, 2.55129f},  {18.5062f, 3.59712f},
            {15.5062f, 3.59712f},  {7.50617f, 6.73462f},  {1.50617f, 10.918f},
            {0.506172f, 13.0096f}, {0.506172f, 16.1471f}, {6.50617f, 27.6513f},
            {18.5062f, 42.293f},   {25.5062f, 51.7055f},  {35.5062f, 69.4846f},
            {39.5062f, 76.8055f},  {42.5062f, 89.3555f},  {40.5062f, 96.6763f},
            {36.5062f, 98.768f},   {26.5062f, 99.8138f},  {13.5062f, 96.6763f},
            {4.50617f, 87.2638f},  {2.50617f, 74.7138f},  {5.50617f, 68.4388f},
            {15.5062f, 52.7513f},  {29.5062f, 38.1096f},  {36.5062f, 30.7888f},
            {46.5062f, 19.2846f},  {49.5062f, 10.918f},   {48.5062f, 6.73462f},
            {45.5062f, 3.59712f},  {35.5062f, 0.459619f}, {26.5062f, 0.459619f},
        });
        // The points span about 50 by 100, hence the two factors: the largest x, 49.5062, becomes
        // 0.990 and the largest y, 99.8138, becomes 0.998. addCharacter() relies on this unit
        // size.
        return InkItem::createStroke(eightPoints).mapped(nivu::Transform(0.02f, 0.01f, 0, 0));
    }();
    return eight;
}

/// Lists the tags that have a name.
void logTags(const TRVSEAnalyzer& analyzer, const nivu::List<Analyzer::AnalyzerTagName>& tags,
             const nivu::List<InkRange>& ranges) {
    // Indexed by the value of the tag, so the order must follow AnalyzerTagName. The table in
    // transcodeTagName() goes by the engine's codes and has the last two the other way round.
    constexpr const char* names[] = {"",        "  Text",     "  NonText", "  Underline",
                                     "  Shape", "  TableLine"};
    InkDebug(Log::Engines) << analyzer
                           << (tags.isEmpty() ? "empty tag list returned" : "tag list (extract) :");
    for (int i = 0; i < tags.size(); ++i) {
        if (tags[i] != Analyzer::NoTag)
            InkDebug(Log::Engines) << analyzer << names[tags[i]] << ranges[i];
    }
}

}  // namespace

TRVSEAnalyzer::TRVSEAnalyzer(TRVSEEngine* engine) : mEngine(engine) {
    if (!engineapi::has<AnalyzerInputInterface>(handle()))
        std::cout << "The lib KelantorAnalyzer is not linked !!" << std::endl;
    checkGeometryModule(handle());
}

// Members are destroyed after this body, so the resources are detached while mAnalyzer still
// exists. The qualified name says what a destructor does anyway: no derived override is called.
TRVSEAnalyzer::~TRVSEAnalyzer() {
    TRVSEAnalyzer::detachResources();
}

bool TRVSEAnalyzer::init() {
    InkDebug(Log::Engines) << *this << "initializing";
    if (!mEngine)
        return false;
    mAnalyzer = {handle(), kxCreateObject(handle(), engineapi::type::analyzer)};
    if (!mAnalyzer) {
        InkDebug(Log::Engines) << *this << "initializing error " << mEngine->errorString();
        return false;
    }
    const int32_t level = 1;
    kxSetProperty(handle(), mAnalyzer.get(), engineapi::property::analyzerLevel, &level,
                  sizeof level);
    InkDebug(Log::Engines) << *this << "analyzer level set to" << level << mEngine->errorString();
    mInput = {handle(), kxCreateObject(handle(), engineapi::type::analyzerInput)};
    return static_cast<bool>(mInput);
}

void TRVSEAnalyzer::attachResource(nivu::TRVResource* resource) {
    if (!mAnalyzer || !resource)
        return;
    attachCounted(handle(), mAnalyzer.get(), resource);
    InkDebug(Log::Engines) << *this << "resource attached" << resource->path
                           << mEngine->errorString();
    mConfig.attachedResources.append(resource);
}

void TRVSEAnalyzer::detachResources() {
    if (mEngine)
        detachAll(*this, *mEngine, mAnalyzer.get(), mConfig.attachedResources, "resource detached");
}

void TRVSEAnalyzer::analyze(const InkField& field, nivu::List<AnalyzerTagName>& tags,
                            nivu::List<InkRange>& ranges) {
    if (!mAnalyzer || !mInput)
        return;
    RunTimes times;
    // Reset for each run, so a cancel() that comes before this line doesn't stop the run.
    mCancelRequested = false;
    InkDebug(Log::Engines) << *this << "analyzing :" << field;
    buildDocument(field);
    times.endPhase();
    analyzerRun();
    times.endPhase();
    nivu::List<AnalyzerTagName> found;
    nivu::List<InkRange> foundRanges;
    // After a cancel both lists stay empty, yet fixTags() still runs. It then finds no box covered
    // by text and reports all the boxes as Text.
    if (!mCancelRequested)
        buildTags(found, foundRanges);
    fixTags(found, foundRanges);
    // Must come after the two steps above, which read the lists that this empties.
    clear();
    tags.extend(found);
    ranges.extend(foundRanges);
    if (!Log::isActive(Log::Engines))
        return;
    logTags(*this, found, foundRanges);
    times.endPhase();
    times.log(*this, "analyze", mRunCount, true);
    ++mRunCount;
}

// Only sets a flag, atomic so that another thread can set it during a run. The progress function
// hands it to passProgress(), and analyze() looks at it once more after the run.
bool TRVSEAnalyzer::cancel() {
    InkDebug(Log::Engines) << *this << "cancel request";
    mCancelRequested = true;
    return true;
}

void TRVSEAnalyzer::setProgressCallback(ProgressCallback callback, void* user) {
    mConfig.progressCallback = callback;
    mConfig.progressUserData = user;
}

std::ostream& operator<<(std::ostream& stream, const TRVSEAnalyzer& analyzer) {
    return stream << nivu::logName("Analyzer", analyzer.id);
}

_kxReference* TRVSEAnalyzer::handle() const {
    return mEngine ? mEngine->handle() : nullptr;
}

void TRVSEAnalyzer::buildDocument(const InkField& field) {
    nivu::List<Segment> characters;
    for (const Segment& word : field.normalized(true).segments(Candidate::Word))
        characters.extend(sortCharBoxSegments(word.selectedCandidate().segments()));
    Segment pending;
    for (const InkItem& stroke : field.pendingStrokes())
        pending.append(ItemRange(stroke));
    characters.append(pending);

    nivu::List<Segment> inputs;
    nivu::List<ItemRange> waitingStrokes;
    // Strokes wait until a box or the end of the ink comes. Strokes a and b, a box c and a stroke
    // d give the inputs a, b, c, d, with a and b put in time order between themselves.
    const auto flush = [&] {
        for (const ItemRange& stroke : strokesInTimeOrder(waitingStrokes)) {
            inputs.append(Segment());
            inputs.last().append(stroke);
        }
        waitingStrokes.clear();
    };
    for (const Segment& character : characters) {
        InkRange boxes;
        for (const ItemRange& range : character.inkRange().ranges()) {
            if (range.is(InkItem::CharBox)) {
                flush();
                boxes.append(range);
            } else if (range.is(InkItem::Stroke)) {
                waitingStrokes.append(range);
            }
        }
        if (boxes.isEmpty())
            continue;
        // The copy keeps the candidates, from which addCharacter() takes its label, but its ink is
        // cut down to the boxes. Strokes of the same character go in on their own.
        inputs.append(character);
        inputs.last().setInkRange(boxes);
    }
    flush();
    buildDocumentSub(inputs);
}

void TRVSEAnalyzer::buildDocumentSub(const nivu::List<Segment>& inputs) {
    for (const Segment& input : inputs.sort(strokeWrittenBefore)) {
        if (input.isEmpty()) {
            InkDebug(Log::Engines) << *this << "Argh, inputSeg with no items";
        } else if (input.is(InkItem::CharBox)) {
            addCharacter(input);
        } else {
            // A range may hold several stretches of one stroke. Each is sent as a stroke of its
            // own, so points 0 to 9 and points 20 to 29 can get different tags.
            for (const ItemRange& range : input.inkRange().ranges()) {
                for (const IntegerRange& points : range.ranges())
                    addStroke(range.item(), points, "", ItemRange(range.item(), points));
            }
        }
    }
}

void TRVSEAnalyzer::addStroke(const InkItem& item, const IntegerRange& range,
                              const nivu::String& label, const InkRange& ink) {
    const StrokePoints points(item, range);
    // Ink is noted only for a stroke that the engine took. An entry for a refused one would shift
    // all later units against their ink.
    if (sendStroke<&AnalyzerInputInterface::addStroke>(handle(), mInput.get(), points))
        mInputRanges.append(ink);
    InkDebug(Log::Engines) << *this << points << label << mEngine->errorString();
}

void TRVSEAnalyzer::addCharacter(const Segment& character) {
    const InkRange ink = character.inkRange();
    const nivu::Rect box = ink.boundingRect();
    // For a box 20 wide and 40 high at (100, 50), the middle of the unit square, (0.5, 0.5), lands
    // on (110, 70).
    const InkItem eight = eightStroke().mapped(
        nivu::Transform(box.getWidth(), box.getHeight(), box.getX(), box.getY()));
    nivu::String label;
    if (Log::isActive(Log::Engines))
        label = nivu::String("standing for '%1'").arg(character.selectedCandidate().label());
    addStroke(eight, eight.allPoints(), label, ink);
    // Noted even if the engine refused the eight, so that fixTags() still makes text of the box.
    mCharBoxRanges.append(ink);
}

void TRVSEAnalyzer::clear() {
    call<&AnalyzerInputInterface::clear>(handle(), mInput.get());
    InkDebug(Log::Engines) << *this << "clear" << mEngine->errorString();
    mInputRanges.clear();
    mCharBoxRanges.clear();
}

void TRVSEAnalyzer::analyzerRun() {
    const nivu::TimeStamp start;
    call<&engineapi::AnalyzerInterface::run>(handle(), mAnalyzer.get(), mInput.get(),
                                             notifyAnalyzerProgressFunc, this);
    InkDebug(Log::Runs) << *this << "run;;" << start.elapsed() << ";ms" << mEngine->errorString();
}

bool TRVSEAnalyzer::notifyAnalyzerProgressFunc(uint32_t done, uint32_t total, void* user) {
    const auto& analyzer = *static_cast<const TRVSEAnalyzer*>(user);
    return passProgress(done, total, analyzer.mConfig.progressCallback,
                        analyzer.mConfig.progressUserData, analyzer.mCancelRequested);
}

void TRVSEAnalyzer::buildTags(nivu::List<AnalyzerTagName>& tags,
                              nivu::List<InkRange>& ranges) const {
    const int count = std::min(call<&AnalyzerInputInterface::resultCount>(handle(), mInput.get()),
                               mInputRanges.size());
    for (int unit = 0; unit < count; ++unit) {
        AnalyzerTagName tag =
            transcodeTagName(call<&AnalyzerInputInterface::tag>(handle(), mInput.get(), unit));
        // Text is taken without asking for its confidence. A Shape at 0.75 becomes Text and one at
        // 0.9 stays; NoTag with a low confidence becomes Text too.
        if (tag != Text && call<&AnalyzerInputInterface::confidence>(handle(), mInput.get(), unit) <
                               leastConfidence)
            tag = Text;
        tags.append(tag);
        ranges.append(mInputRanges[unit]);
    }
}

void TRVSEAnalyzer::fixTags(nivu::List<AnalyzerTagName>& tags, nivu::List<InkRange>& ranges) const {
    nivu::List<InkRange> text;
    for (int i = 0; i < tags.size(); ++i) {
        if (tags[i] == Text)
            text.append(ranges[i]);
    }
    // The boxes that no Text entry covers. With box A tagged Text and box B tagged Shape, this is
    // B: the Shape entry loses it and a new Text entry gets it.
    const InkRange mistaken =
        InkRange::unionOf(mCharBoxRanges).substracted(InkRange::unionOf(text));
    if (mistaken.isEmpty())
        return;
    // An entry that loses all its ink stays, with an empty range, so both lists keep the same
    // length.
    for (int i = 0; i < tags.size(); ++i) {
        if (tags[i] != Text)
            ranges[i] = ranges[i].substracted(mistaken);
    }
    InkDebug(Log::Engines) << *this << "Bad Analyser detection fix for" << mistaken;
    tags.append(Text);
    ranges.append(mistaken);
}

Analyzer::AnalyzerTagName TRVSEAnalyzer::transcodeTagName(int code) {
    // The index is the engine's code: 4 gives TableLine and 5 gives Shape, while -1 or 6 lies
    // outside and gives NoTag.
    constexpr AnalyzerTagName names[] = {NoTag, Text, NonText, Underline, TableLine, Shape};
    const bool isKnown = code >= 0 && code < static_cast<int>(std::size(names));
    return isKnown ? names[code] : NoTag;
}

// The analyzer keeps this pointer, so the engine must outlive it. The caller still has to run
// init() on the result.
std::unique_ptr<Analyzer> TRVSEEngine::createAnalyzer() {
    return std::make_unique<TRVSEAnalyzer>(this);
}

}  // namespace kx
