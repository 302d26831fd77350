/*
 * Turns the engine's callbacks before and after each ink change into calls of `modified`. A table
 * entry finds the listener through the engine object; `start` opens a change, strokes and tags add
 * to its extent and ids, and the `end` of the same kind closes it and may report it. That state is
 * shared under `changeMutex`, which is not recursive, so the callbacks let go of it before they
 * call a method that locks it. Whatever is to count must be added between `start` and `end`.
 */
#include "document/page/inklistener.h"

#include <cfloat>

#include "core/log.h"

using namespace engineapi;
using nivu::Log;

namespace {

// Inside out, so that the first point replaces all four sides: (3, 5) gives 3, 5, 3, 5. A change
// without points, such as a tag update, is reported with this very extent, so `modified` must cope
// with xMin above xMax.
constexpr _kxExtent noExtent = {FLT_MAX, FLT_MAX, -FLT_MAX, -FLT_MAX};
constexpr int pointsPerChunk = 20;

}  // namespace

/// The entries of the table. Each takes the engine, the listener object and the ink first, then
/// what it reads, then whatever else its entry has.
struct InkListener::Callbacks {
    static void onAdded(Reference, Reference, Reference) {
        Log(Log::Setup) << "InkListener added !";
    }
    static void onRemoved(Reference, Reference, Reference) {
        Log(Log::Setup) << "InkListener removed !";
    }

    // The trailing parameters are deduced from the table entry that it is assigned to, so one
    // template fits entries of different signatures. The other templates here rely on the same.
    template <class... Unread>
    static void ignore(Reference, Reference, Reference, Unread...) {}

    template <Change kind, class... Unread>
    static void begin(Reference engine, Reference object, Reference, Unread...) {
        // The user is null once `onDestroy` has taken it out of the object.
        if (InkListener* listener = get(engine, object))
            listener->start(kind);
    }

    template <Change kind, class... Unread>
    static void finish(Reference engine, Reference object, Reference, bool success, Unread...) {
        if (InkListener* listener = get(engine, object))
            listener->end(kind, success);
    }

    template <Change kind, class... Unread>
    static void beginWithStrokes(Reference engine, Reference object, Reference ink,
                                 Reference strokes, Unread...) {
        // First, because `start` empties the extent and would discard strokes measured before it.
        // For a transformation this gathers where the strokes were; `finishWithStrokes` adds where
        // they are afterwards.
        begin<kind>(engine, object, ink);
        pasteAll(engine, object, strokes);
    }

    template <Change kind, class... Unread>
    static void finishWithStrokes(Reference engine, Reference object, Reference ink, bool success,
                                  Reference strokes, Unread...) {
        // Before `finish`, since `end` takes the extent away. Strokes of a failed change are not
        // measured.
        if (success)
            pasteAll(engine, object, strokes);
        finish<kind>(engine, object, ink, success);
    }

    template <Change kind, class... Unread>
    static void beginWithTag(Reference engine, Reference object, Reference, int64_t id, Unread...) {
        if (InkListener* listener = get(engine, object)) {
            listener->start(kind);
            // Taken only after `start` has returned, as that locks the same mutex. The id is kept
            // for `finishWithTag`, which reads nothing behind `success`. It is stored even when
            // another change is open, so a nested tag update adds its id to the outer change.
            const std::lock_guard lock(listener->changeMutex);
            listener->pendingTagId = id;
        }
    }

    template <Change kind, class... Unread>
    static void finishWithTag(Reference engine, Reference object, Reference ink, bool success,
                              Unread...) {
        if (InkListener* listener = get(engine, object); listener && success) {
            // The block ends before `finish`, whose `end` locks this mutex again and would
            // otherwise hang.
            const std::lock_guard lock(listener->changeMutex);
            listener->ids.push_back(listener->pendingTagId);
        }
        finish<kind>(engine, object, ink, success);
    }

    static void onPostAddStroke(Reference engine, Reference object, Reference ink, bool success,
                                int32_t, int32_t index) {
        // The ink itself serves as the stroke list here. `end` does not report an added stroke by
        // itself, so this extent matters when the stroke is added inside another change, such as
        // an `Unerase`.
        if (InkListener* listener = get(engine, object); listener && success)
            listener->pasteStrokes(engine, ink, index, 1);
        finish<AddStroke>(engine, object, ink, success);
    }

    static void onPreAddStrokeEx(Reference engine, Reference object, Reference, Reference,
                                 const int64_t*, int32_t) {
        if (InkListener* listener = get(engine, object)) {
            const std::lock_guard lock(listener->changeMutex);
            // Nothing resets this: from the first such stroke on, `end` no longer reports tag
            // updates. It opens no change, and its counterpart afterwards is ignored.
            listener->extendedStrokeSeen = true;
        }
    }

    static void onPostAddTag(Reference engine, Reference object, Reference ink, bool success,
                             int64_t id, bool, bool) {
        if (InkListener* listener = get(engine, object); listener && success)
            listener->addTag(id);
        finish<AddTag>(engine, object, ink, success);
    }

    static void pasteAll(Reference engine, Reference object, Reference strokes) {
        if (InkListener* listener = get(engine, object))
            listener->pasteStrokes(engine, strokes, 0,
                                   call<&StrokeListInterface::count>(engine, strokes));
    }
};

// One static table serves all listeners; the entries tell them apart by the engine object.
// Designated initialisers must keep the order in which the interface declares its members.
const InkListenerInterface InkListener::iInkListener = {
    .onAdded = Callbacks::onAdded,
    .onRemoved = Callbacks::onRemoved,
    .onPreAddStroke = Callbacks::begin<AddStroke>,
    .onPostAddStroke = Callbacks::onPostAddStroke,
    .onPreAddStrokeEx = Callbacks::onPreAddStrokeEx,
    .onPostAddStrokeEx = Callbacks::ignore,
    .onPreDeleteStrokes = Callbacks::begin<DeleteStrokes>,
    .onPostDeleteStrokes = Callbacks::finishWithStrokes<DeleteStrokes>,
    .onPreChopStrokes = Callbacks::begin<ChopStrokes>,
    .onPostChopStrokes = Callbacks::finish<ChopStrokes>,
    .onPreTransformStrokes = Callbacks::beginWithStrokes<TransformStrokes>,
    .onPostTransformStrokes = Callbacks::finishWithStrokes<TransformStrokes>,
    .onPreRemoveStroke = Callbacks::ignore,
    .onPostRemoveStroke = Callbacks::ignore,
    .onPreUnerase = Callbacks::beginWithStrokes<Unerase>,
    .onPostUnerase = Callbacks::finish<Unerase>,
    .onPreUnchopStrokes = Callbacks::begin<UnchopStrokes>,
    .onPostUnchopStrokes = Callbacks::finish<UnchopStrokes>,
    .onPreAddTag = Callbacks::begin<AddTag>,
    .onPostAddTag = Callbacks::onPostAddTag,
    .onPreUpdateTag = Callbacks::beginWithTag<UpdateTag>,
    .onPostUpdateTag = Callbacks::finishWithTag<UpdateTag>,
    .onPreDeleteTag = Callbacks::beginWithTag<DeleteTag>,
    .onPostDeleteTag = Callbacks::finishWithTag<DeleteTag>,
    .onStartChangeSet = Callbacks::begin<ChangeSet>,
    .onEndChangeSet = Callbacks::finish<ChangeSet>,
};

InkListener::InkListener() : extent(noExtent) {}

Reference InkListener::create(Reference engine, const _kxUserObjectInitializer& initializer) {
    const Reference object =
        kxCreateObjectEx(engine, type::userObject, &initializer, sizeof initializer);
    call<&UserObjectInterface::setInterface>(engine, object, InkListenerInterface::number,
                                             &iInkListener);
    return object;
}

InkListener* InkListener::get(Reference engine, Reference object) {
    // The cast from an untyped pointer adjusts nothing, so the initialiser's user must have been
    // converted to `InkListener*` before it was stored, not left as a pointer to a derived class.
    return static_cast<InkListener*>(call<&UserObjectInterface::user>(engine, object));
}

void InkListener::onDestroy(Reference engine, Reference object) {
    // The user is swapped for null before the deletion, so the object no longer leads to a
    // listener that is going away.
    delete static_cast<InkListener*>(
        call<&UserObjectInterface::exchangeUser>(engine, object, nullptr));
}

void InkListener::start(int kind) {
    const std::lock_guard lock(changeMutex);
    // The outermost change wins. If an `AddStroke` starts inside an `Unerase`, the kind stays
    // `Unerase` and nothing gathered is cleared; the inner `end` then finds another kind and
    // returns, and the outer one reports both.
    if (currentChange >= 0)
        return;
    currentChange = kind;
    ids.clear();
    extent = noExtent;
}

void InkListener::end(int kind, bool success) {
    Log(Log::Setup) << "InkListener end :" << kind << " !";
    std::unique_lock lock(changeMutex);
    if (currentChange != kind)
        return;
    const bool isReported =
        kind == DeleteStrokes || kind == Unerase || (kind == UpdateTag && !extendedStrokeSeen);
    // Idle before the report, during which the ink may change again.
    currentChange = NoChange;
    // Moved into locals because `modified` may destroy the listener, and its arguments must
    // outlive that. For the same reason no member may be used after the call.
    const _kxExtent changed = std::exchange(extent, noExtent);
    const std::vector<long> changedIds = std::exchange(ids, {});
    // Callbacks that arrive during the report reach `start`, which needs the mutex.
    lock.unlock();
    if (success && isReported)
        modified(changed, changedIds);
}

void InkListener::addPoint(float x, float y) {
    const _kxPoint point = {x, y};
    addPoints(&point, 1);
}

// Grows the extent: 3, 5, 3, 5 with the point (1, 8) becomes 1, 5, 3, 8. The old bound comes first
// in `min` and `max`, so a NaN coordinate compares false and leaves it unchanged. Null points
// change nothing, and points that arrive between changes are dropped by the next `start`.
void InkListener::addPoints(const _kxPoint* points, int count) {
    const std::lock_guard lock(changeMutex);
    _kxExtent grown = extent;
    for (int i = 0; points && i < count; ++i)
        grown = {std::min(grown.xMin, points[i].x), std::min(grown.yMin, points[i].y),
                 std::max(grown.xMax, points[i].x), std::max(grown.yMax, points[i].y)};
    extent = grown;
}

void InkListener::addStroke(Reference engine, Reference stroke) {
    const int32_t count = call<&StrokeInterface::pointCount>(engine, stroke);
    if (count < 1)
        return;
    if (call<&StrokeInterface::isInPlace>(engine, stroke))
        return addPoints(call<&StrokeInterface::points>(engine, stroke), count);
    // Points that cannot be read in place are copied through this buffer on the stack: 45 points
    // go in pieces of 20, 20 and 5. A piece that fails to copy is passed over and the rest still
    // counts.
    _kxPoint chunk[pointsPerChunk];
    for (int32_t first = 0, length = 0; first < count; first += length) {
        length = std::min(pointsPerChunk, count - first);
        if (call<&StrokeInterface::copyPoints>(engine, stroke, first, length, chunk))
            addPoints(chunk, length);
    }
}

void InkListener::pasteStrokes(Reference engine, Reference list, int first, int count) {
    // Each stroke is released before the next is fetched. An entry that comes back null is
    // skipped.
    for (int i = 0; i < count; ++i)
        if (const Object stroke{engine, call<&StrokeListInterface::at>(engine, list, first + i)})
            addStroke(engine, stroke.get());
}

void InkListener::addTag(long id) {
    const std::lock_guard lock(changeMutex);
    ids.push_back(id);
}
