/*
 * Stores the stroke's points with a pressure worked out as each one arrives, and turns the
 * pressures into widths only in `send`. `setWidth` and `init` derive the constants that both
 * stages read, so the style has to be set before them. A point's width depends on its neighbours,
 * which is why the whole stroke is kept and replayed.
 */
#include "render/stroke/pressuresimulator.h"

#include <algorithm>
#include <cmath>

#include "core/point.h"

namespace nivu {

namespace {

using Style = Brush::Style;

constexpr int levels = 1024;
constexpr float startBlob = 1.3f;
constexpr float lightestEraserPressure = 0.1875f;

/// An eraser presses harder the faster it goes.
float eraserPressure(double distance) {
    // The two branches meet without a jump, as 15 / 80 is 0.1875, the lightest pressure. A step of
    // 40 gives 0.5, and from 80 on the pressure is full.
    constexpr double slowStep = 15, fastStep = 80;
    if (distance < slowStep)
        return lightestEraserPressure;
    return distance < fastStep ? static_cast<float>(distance / fastStep) : 1.0f;
}

}  // namespace

PressureSimulator::PressureSimulator() {
    init();
}

PressureSimulator::PressureSimulator(const ParameterizedBrush& brush)
    : style(brush.brush().getStyle()) {
    // Runs `init`, which reads the style, so the style is set in the initializer list before it.
    setWidth(brush.width(), brush.brush().getZoomMultiplier());
}

void PressureSimulator::setWidth(float newWidth, float zoom) {
    width = newWidth;
    scaledWidth = newWidth * zoom;
    init();
}

void PressureSimulator::init() {
    // This is about 0.59 times the scaled width: a scaled width of 10 gives the root of 35, about
    // 5.92.
    referenceDistance = std::sqrt(scaledWidth * (scaledWidth * 35) / 100);
    startA = startB = 1;
    gain = 0;
    minLevel = 0;
    switch (style) {
        case Style::Plain:
        case Style::Qalam:
            startA = 0.9f;
            startB = 0.95f;
            gain = 1120 / referenceDistance;
            minLevel = levels / 2;
            break;
        case Style::Calligraphic:
            gain = 560 / referenceDistance;
            // The floor grows with the width, from a quarter of the levels up to all of them. A
            // scaled width of 40 gives 200 + 256 = 456. The cap of 768 keeps it from passing
            // `levels`, which the clamp in `pressureAfterStep` needs.
            minLevel = std::min(toInt(scaledWidth * 10 * 0.5f), levels - levels / 4) + levels / 4;
            break;
        case Style::Soft:
            startA = 0.390625f;
            startB = 0.76171875f;
            break;
        case Style::Eraser:
            startA = startB = lightestEraserPressure;
            break;
        default:
            break;
    }
}

void PressureSimulator::reserve(unsigned int pointCount) {
    samples.reserve(pointCount);
}

void PressureSimulator::cancel(unsigned int pointCount) {
    // The count is unsigned, so it is stopped at zero; taking off more than it holds would wrap
    // round to a huge number.
    count -= std::min<std::uint64_t>(count, pointCount);
    samples.resize(count + 1);
    if (next)
        next->cancel(pointCount);
}

void PressureSimulator::clear() {
    samples.clear();
    last = {};
    count = 0;
}

void PressureSimulator::moveTo(float x, float y, float pressure) {
    last = {x, y, pressure};
    samples.assign(1, last);
    count = 1;
}

void PressureSimulator::lineTo(float x, float y, float pressure) {
    if (count == 0 || samples.empty())
        return moveTo(x, y, pressure);

    switch (style) {
        case Style::Plain:
        case Style::Calligraphic:
        case Style::Qalam: {
            const float dx = x - last.x, dy = y - last.y;
            pressure = pressureAfterStep(std::sqrt(dx * dx + dy * dy));
            break;
        }
        case Style::Eraser: {
            // `moveTo` stored the pressure it was given. It is replaced once a second point shows
            // that this is more than a dot.
            if (count == 1)
                samples.front().pressure = startA;
            // In doubles the squares of even the largest float differences do not overflow.
            const double dx = double{x} - samples.back().x, dy = double{y} - samples.back().y;
            pressure = eraserPressure(std::sqrt(dx * dx + dy * dy));
            break;
        }
        case Style::Soft:
            // Each point repeats the one before, so the pressure that began the stroke lasts to
            // its end.
            pressure = last.pressure;
            break;
        default:
            pressure = 1;
    }
    last = {x, y, pressure};
    samples.push_back(last);
    ++count;
}

void PressureSimulator::send() {
    if (!next)
        return;
    next->reserve(static_cast<unsigned int>(samples.size()));
    // An empty stroke ends here, and the next element gets no `send`.
    if (samples.empty())
        return;
    next->moveTo(samples[0].x, samples[0].y, widthAt(0));
    for (std::size_t i = 1; i < samples.size(); ++i)
        next->lineTo(samples[i].x, samples[i].y, widthAt(i));
    next->send();
}

/// Short steps raise the pressure, long ones lower it.
float PressureSimulator::pressureAfterStep(float distance) const {
    const float deviation = distance - referenceDistance;
    const float change = deviation * deviation * gain;
    float level = last.pressure * levels;
    if (std::isnan(change))  // 0 times infinity, at the ends of the floats
        return last.pressure;
    // Steps within 5% of the reference leave the pressure alone. With a scaled width of 10 in the
    // plain style, the gain is about 189, and a step of 5 adds 0.916² * 189, about 159 levels: a
    // pressure of 0.5 becomes about 0.655.
    if (distance < 0.95f * referenceDistance)
        level += change;
    else if (distance > 1.05f * referenceDistance)
        level -= change;
    return std::clamp(level, static_cast<float>(minLevel), static_cast<float>(levels)) / levels;
}

/// The weighted mean of the pressures around the point; at the start the style stands in for them.
float PressureSimulator::widthAt(std::size_t index) const {
    const float pressure = samples[index].pressure;
    // In the plain style a first pressure of 1 gives 0.65 * (0.9 + 0.475 + 0.5), about 1.22
    // widths, so the stroke starts thicker than it goes on.
    if (index == 0)
        return 0.5f * startBlob * width * (startA + 0.5f * startB + 0.5f * pressure);
    // Tested before the end of the stroke, so a stroke of two points ends with this width too.
    if (index == 1)
        return 0.5f * width * (startA + startB + 0.5f * pressure);
    const float before = samples[index - 1].pressure;
    if (index + 1 == samples.size())
        return 0.5f * width * (before + pressure);
    // The weights are a quarter, a half and a quarter. Pressures of 0.5, 0.75 and 1 at width 4
    // give 2 * (0.25 + 0.75 + 0.5) = 3.
    return 0.5f * width * (0.5f * before + pressure + 0.5f * samples[index + 1].pressure);
}

}  // namespace nivu
