/*
 * Keeps the points of a pen stroke in a resampler and moves them between paths, lists and engine
 * items. The resampler serves as a store here and is not sent, so the points stay as they were
 * given, apart from repeated positions. Points from a path, from lists or from the engine go
 * through `add`. Writing to the engine creates a builder and then needs start, one addPoint for
 * each point, and finish, in that order.
 */
#include "document/storable/stroke.h"

#include "document/inkqueries.h"
#include "hwr/documentengine.h"

namespace nivu {

using namespace engineapi;

namespace {

constexpr float resamplingStep = 0.1f;
// The place of "W", counted from 0, in the order in which newStrokeBuilder adds the channels.
constexpr int32_t widthChannel = 2;

// The channel order must match the x, y, width layout of the resampler's store, because
// createEngineInkStroke passes those values to addPoint just as they lie there.
Object newStrokeBuilder(Reference engine) {
    const Object format(engine, kxCreateObject(engine, type::strokeFormat));
    for (const char* channel : {"X", "Y", "W"}) {
        const _kxString name = terminatedText(channel);
        if (!call<&StrokeFormatInterface::addChannel>(engine, format.get(), nullptr, &name)) {
            Log(Log::StrokeLoss) << "Failed to create strokeBuilder"
                                 << " (" << EngineFactory::instance()->errorString() << ")";
            break;
        }
    }
    const Object source(engine,
                        call<&StrokeFormatInterface::builderInitializer>(engine, format.get()));
    // Holds a bare reference, so `source` has to live until the builder has been created.
    const _kxObjectInitializer initializer = {source.get()};
    return {engine,
            kxCreateObjectEx(engine, type::strokeBuilder, &initializer, sizeof initializer)};
}

}  // namespace

// Null stands for a new, empty resampler. The other constructors delegate here with null and can
// then rely on `store` being set.
StrokePrivate::StrokePrivate(Resampler* resampler)
    : IInkStorablePrivate(-1), store(resampler ? resampler : new Resampler(resamplingStep)) {}

StrokePrivate::StrokePrivate(const Path& path, float width) : StrokePrivate(nullptr) {
    store->reserve(path.elementCount());
    for (const Point& point : path.points())
        add(point.x(), point.y(), width);
}

StrokePrivate::StrokePrivate(const List<float>& xs, const List<float>& ys,
                             const List<float>& widths)
    : StrokePrivate(nullptr) {
    if (xs.size() != ys.size() || xs.size() != widths.size())
        return;
    for (int i = 0; i < xs.size(); ++i)
        add(xs[i], ys[i], widths[i]);
}

StrokePrivate::StrokePrivate(Reference engine, Reference item) : StrokePrivate(nullptr) {
    const int32_t count = call<&StrokeInterface::pointCount>(engine, item);
    // Must come before the reservation, which takes an unsigned count: a negative one would turn
    // into a huge number.
    if (count <= 0)
        return;
    store->reserve(count);

    const _kxPoint* points = nullptr;
    const float* widths = nullptr;
    // Declared outside the branch because `points` and `widths` may point into these vectors until
    // the last loop is done.
    std::vector<_kxPoint> copiedPoints;
    std::vector<float> copiedWidths;
    // In-place strokes are read straight from the pointers that the engine gives. Otherwise points
    // and widths are copied separately, and a copy that fails leaves its pointer null.
    if (call<&StrokeInterface::isInPlace>(engine, item)) {
        points = call<&StrokeInterface::points>(engine, item);
        widths = call<&StrokeInterface::channel>(engine, item, widthChannel);
    } else {
        copiedPoints.resize(count);
        copiedWidths.resize(count);
        if (call<&StrokeInterface::copyPoints>(engine, item, 0, count, copiedPoints.data()))
            points = copiedPoints.data();
        if (call<&StrokeInterface::copyChannel>(engine, item, widthChannel, 0, count,
                                                copiedWidths.data(), int32_t{sizeof(float)}))
            widths = copiedWidths.data();
    }
    // Without points the stroke stays empty; without widths each point gets the default of 10.
    for (int32_t i = 0; points && i < count; ++i)
        add(points[i].x, points[i].y, widths ? widths[i] : defaultWidth);
}

Reference StrokePrivate::createEngineInkStroke(Reference engine) const {
    const Object builder = newStrokeBuilder(engine);
    // Fetched once, not for each point.
    const auto* operations = static_cast<const StrokeBuilderInterface*>(
        kxGetInterface(engine, StrokeBuilderInterface::number));
    if (!operations || !operations->start(engine, builder.get()))
        return nullptr;
    const std::vector<float>& values = store->points();
    // Each step hands over the address of three neighbouring floats. A refused point gives up the
    // whole stroke, so no shortened one is returned.
    for (size_t i = 0; i < values.size(); i += Resampler::valuesPerPoint)
        if (!operations->addPoint(engine, builder.get(), &values[i], Resampler::valuesPerPoint))
            return nullptr;
    return operations->finish(engine, builder.get());
}

Path StrokePrivate::path() const {
    const std::vector<float>& values = store->points();
    std::vector<Point> points;
    // Three stored values make one point: 12 values give 4 points. The widths are left out.
    points.reserve(values.size() / Resampler::valuesPerPoint);
    for (size_t i = 0; i < values.size(); i += Resampler::valuesPerPoint)
        points.emplace_back(values[i], values[i + 1]);
    return Path(std::move(points));
}

// The first point has to open the stroke, since `lineTo` throws while the resampler is empty.
void StrokePrivate::add(float x, float y, float width) {
    if (store->points().empty())
        store->moveTo(x, y, width);
    else
        store->lineTo(x, y, width);
}

Stroke::Stroke(const Path& path, float width) : IInkStorable(new StrokePrivate(path, width)) {}

// Copies the resampler with its points and step, but not its connection. The new private part
// starts with id -1.
Stroke::Stroke(const Stroke& other)
    : IInkStorable(new StrokePrivate(new Resampler(other.part<StrokePrivate>().resampler()))) {}

Path Stroke::path(int) const {
    return part<StrokePrivate>().path();
}

}  // namespace nivu
