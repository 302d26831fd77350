// The way of a stroke from the pen onto the page and into the sketch.

#include "component/geometry/geometrycomponentprivate.h"
#include "component/geometry/geometrylog.h"
#include "render/pagerenderer.h"
#include "sketch/items/planegeometry.h"
#include "utils/itfwriter.h"

namespace geometry {

namespace {

// The third coordinate is a constant 1, in the same form that extendStroke hands to the zoom.
nivu::pt3 weighted(const nivu::Point& point) {
    return {point.x(), point.y(), 1};
}

/// Whichever tool has shown the stroke, and whatever that pen has seen. Gives the item id, or -1.
long store(nivu::Pen& pen, const nivu::Path& path) {
    const std::vector<nivu::Point>& points = path.points();
    // The last point is held back because penUp below brings it: of five points the pen takes four
    // here and the fifth there. A stroke of one point is taken whole, since nothing would be left
    // of it otherwise. The path must have a point, which penUp of the component checks before
    // commit.
    pen.takeStroke(points.size() > 1 ? nivu::Path({points.begin(), points.end() - 1}) : path);
    long itemID = GeometryUserParams::noItemID;
    pen.startCommit();
    pen.penUp(weighted(points.back()), itemID, true, {}, contentLayer);
    pen.endCommit();
    return itemID;
}

}  // namespace

// Without a page no path is begun, so the moves and the pen-up that follow find none and do
// nothing. A path left from an earlier pen-down is replaced.
void GeometryComponentPrivate::penDown(float x, float y) {
    const StateLock state(mStateMutex);
    if (!mPage)
        return;
    PageInputDispatcher::penDown(x, y);
    mPenDownTime = nivu::TimeStamp();
    mPath.emplace();
    extendStroke(x, y);
}

void GeometryComponentPrivate::penMove(float x, float y) {
    const StateLock state(mStateMutex);
    if (!mPath)
        return;
    PageInputDispatcher::penMove(x, y);
    extendStroke(x, y);
}

void GeometryComponentPrivate::penAbort() {
    const StateLock state(mStateMutex);
    // The exchange tests for a path and drops it in one step, so a later penMove or penUp returns
    // at once.
    if (!std::exchange(mPath, std::nullopt))
        return;
    abortStroke();
    renderer()->notifyPageModified();
}

void GeometryComponentPrivate::penUp(float x, float y) {
    penUp(x, y, nullptr, nullptr);
}

void GeometryComponentPrivate::penUp(float x, float y,
                                     nivu::SharedPtr<kx::InkItemUserParams> userParams,
                                     kx::InkItemUserParamsListener* listener) {
    std::unique_lock state(mStateMutex);
    if (!mPath)
        return;
    extendStroke(x, y);
    const nivu::Path path = *std::exchange(mPath, std::nullopt);
    const nivu::TimeStamp penDownTime = mPenDownTime;
    // The lock is given up because commit takes the page first and this lock second. Held from
    // here on, it would turn that order round and could deadlock with a thread that is in
    // showField.
    state.unlock();
    // This happens when no point of the stroke was finite, as extendStroke drops the others.
    if (path.isEmpty())
        return;

    if (isSingleTap(path, penDownTime)) {
        select(weighted(path.lastElement()));
    } else {
        deselect();
        commit(path, penDownTime, userParams ? userParams : std::make_shared<GeometryUserParams>(),
               listener ? listener : ownUserParamsListener());
    }
    renderer()->notifyPageModified();
}

// The strokes are copied under the lock and written after it is released, so pen input does not
// wait for the file.
void GeometryComponentPrivate::saveStrokeAsITF(const nivu::String& path) const {
    kx::InkField field;
    {
        const StateLock state(mStateMutex);
        field.setPendingStrokes(mStrokes);
    }
    kx::ItfWriter writer;
    writer.disableProperty(kx::ItfWriter::FullResourcePaths);
    writer.setConfig(sketchConfig());
    writer.setField(field);
    writer.write(path);
}

// Callers hold the state lock and have made sure that there is a path. A point that the zoom maps
// to NaN or infinity is left out, and the line goes on from the last good one.
void GeometryComponentPrivate::extendStroke(float x, float y) {
    const nivu::pt3 mapped = zoom()->normalizeInput({x, y, 1});
    if (const nivu::Point point(mapped.x, mapped.y); nivu::isFinite(point))
        mPath->lineTo(point);
}

bool GeometryComponentPrivate::isSingleTap(const nivu::Path& path,
                                           const nivu::TimeStamp& penDownTime) const {
    const GeometryParameters limits = parameters();
    // Both sides of the box must stay below half the stroke size. With a size of 14 the limit is
    // 7: a quick 6 by 6 is a tap, 7 by 2 is a stroke.
    const float largest = 0.5f * limits.value(GeometryKeys::MinStrokeSize);
    const nivu::Rect box = path.boundingRect();
    return box.getWidth() < largest && box.getHeight() < largest &&
           static_cast<float>(penDownTime.elapsed()) <
               limits.value(GeometryKeys::SingleTapMaxDuration);
}

/// A stroke that the page refuses still goes to the sketch, and comes with the next rewrite.
void GeometryComponentPrivate::commit(const nivu::Path& path, const nivu::TimeStamp& penDownTime,
                                      const nivu::SharedPtr<kx::InkItemUserParams>& userParams,
                                      kx::InkItemUserParamsListener* listener) {
    const LockedPage page(*this);
    if (!page)
        return;
    std::unique_lock state(mStateMutex);
    const long itemID = store(*pen(), path);
    const nivu::ParameterizedBrush brush = pen()->currentBrush();
    mStrokes.push_back(kx::InkItem::createStroke(path, penDownTime));
    // The rewrite that this stroke brings becomes a new undo step and does not replace the current
    // one.
    mSkipUndoStep = false;
    // With this set, nextStepFor goes on even if the field's tree ends up as it was last written,
    // so the stored stroke is still replaced by a rewrite.
    mRewriteIsDue = true;
    state.unlock();

    if (const auto data = std::dynamic_pointer_cast<GeometryUserParams>(userParams)) {
        // Brush and type are set before associate, which may tell the listener, so that it sees
        // them filled in.
        data->setBrush(brush);
        data->setType(GeometryUserParams::ContentItem);
        PageWriter::associate(*data, itemID, listener);
        driverAssertion(data->getItemID() == itemID, 2);
        mWriter.noteStroke(data, itemID);
    }
    const nivu::TimeStamp now;
    kx::InkItem stroke = kx::InkItem::createStroke(path, now, now);
    stroke.setUserParams(userParams, listener);
    // The sketch gets the stroke last, while the page is still locked: showField on another thread
    // has to wait for that lock and so finds the flags and the noted id in place.
    mSketch.addStroke(stroke);
}

}  // namespace geometry
