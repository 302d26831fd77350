#pragma once

#include <cstdint>
#include <vector>

#include "brush/parameterizedbrush.h"
#include "document/storable/pipelineelement.h"

namespace nivu {

/// The first element of a pipeline. Pens come without pressure: it makes one up from the distance
/// between points, as the brush's style has it, and sends the stroke on with a width at each point.
class PressureSimulator : public IPipelineElement {
public:
    PressureSimulator();
    explicit PressureSimulator(const ParameterizedBrush& brush);

    void setWidth(float newWidth, float zoom);
    /// The style's constants follow at the next `setWidth` or `init`.
    void setPenStyle(const Brush::Style& newStyle) { style = newStyle; }
    void init();

    void reserve(unsigned int pointCount) override;
    /// Keeps one point more than it counts, so the first always stays.
    void cancel(unsigned int pointCount) override;
    void clear() override;
    void moveTo(float x, float y, float pressure) override;
    /// The pressure counts only when this begins the stroke.
    void lineTo(float x, float y, float pressure) override;
    /// Replays the whole stroke.
    void send() override;

private:
    struct Sample {
        float x = 0, y = 0, pressure = 0;
    };

    float pressureAfterStep(float distance) const;
    float widthAt(std::size_t index) const;

    Brush::Style style = Brush::Style::Plain;
    float width = 1;
    float scaledWidth = 1;

    float startA = 1, startB = 1;  ///< shape the first two widths
    float referenceDistance = 0;   ///< a step of this length leaves the pressure as it is
    float gain = 0;                ///< levels for each squared unit that a step differs from it
    int minLevel = 0;

    std::vector<Sample> samples;
    Sample last;
    std::uint64_t count = 0;
};

}  // namespace nivu
