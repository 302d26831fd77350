#pragma once

// Pen ink as a storable.

#include <memory>

#include "document/storable/inkstorable.h"
#include "document/storable/resampler.h"

namespace nivu {

class StrokePrivate : public IInkStorablePrivate {
public:
    static constexpr float defaultWidth = 10;

    /// Takes the resampler over, with its points.
    explicit StrokePrivate(Resampler* resampler);
    StrokePrivate(const Path& path, float width);
    /// Without points unless the lists have one length.
    StrokePrivate(const List<float>& xs, const List<float>& ys, const List<float>& widths);
    /// From a stroke of the engine; its id is not read.
    StrokePrivate(_kxReference* engine, _kxReference* item);

    String type() const override { return "Stroke"; }
    _kxReference* createEngineInkStroke(_kxReference* engine) const override;

    Path path() const;
    /// Holds the points with their widths.
    const Resampler& resampler() const { return *store; }

private:
    void add(float x, float y, float width);

    std::unique_ptr<Resampler> store;
};

/// A pen stroke: points that each have a width. A point that repeats the one before is left out.
class Stroke : public IInkStorable {
public:
    explicit Stroke(const Path& path, float width = StrokePrivate::defaultWidth);
    explicit Stroke(StrokePrivate* part) : IInkStorable(part) {}
    /// Copies the points, and not the item id. An assignment shares both.
    Stroke(const Stroke& other);
    Stroke& operator=(const Stroke&) = default;

    Path path(int samples = -1) const override;
    long itemID() const { return part<StrokePrivate>().itemID(); }
};

}  // namespace nivu
