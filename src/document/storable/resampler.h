#pragma once

#include <cstddef>
#include <vector>

#include "document/storable/pipelineelement.h"

/// Keeps the points of one stroke, and sends them on at a spacing of `step` times the width.
///
/// A segment gives at most 100,000 points; after 1,000,000 in all, each gives only its end.
class Resampler : public IPipelineElement {
public:
    static constexpr std::size_t valuesPerPoint = 3;

    explicit Resampler(float step) : spacingFactor(step) {}
    /// The copy is not connected.
    Resampler(const Resampler& other)
        : IPipelineElement(), store(other.store), spacingFactor(other.spacingFactor) {}
    Resampler& operator=(const Resampler&) = delete;

    void reserve(unsigned int pointCount) override;
    /// Clears the next element.
    void cancel(unsigned int pointCount) override;
    void clear() override;
    void moveTo(float x, float y, float w) override;
    /// Drops a point that lies where the last one does. Throws std::out_of_range before a `moveTo`.
    void lineTo(float x, float y, float w) override;
    void send() override;

    /// x, y and width of each point.
    const std::vector<float>& points() const { return store; }
    float step() const { return spacingFactor; }
    void setStep(float step) { spacingFactor = step; }

private:
    std::vector<float> store;
    float spacingFactor;
};
