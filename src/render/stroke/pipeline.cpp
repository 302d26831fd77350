/*
 * Builds the chain of elements for one brush and runs a stroke through it. Points enter at `head`
 * and wait there until `replay` clears the result and sends them down the chain. The elements are
 * joined by plain pointers while the pipeline owns them, so `init` makes them in a fixed order and
 * `initResampler` ties the last links.
 */
#include "render/stroke/pipeline.h"

#include "document/storable/stroke.h"
#include "render/stroke/interpolatorsmoothers.h"
#include "render/stroke/pressuresimulator.h"
#include "render/stroke/smoother.h"

namespace nivu {

namespace {

constexpr float pressureZoom = 0.5f;
/// In widths, for a saturation of 1.
constexpr float baseSpacing = 0.1f;

// Derives from the accessor to reach `storablePrivate`. The cast relies on a stroke's private part
// being a `StrokePrivate`, as `takePreStorageResult` makes it.
struct StoredPoints : IInkStorablePrivateAccessor {
    static const Resampler& of(const Stroke& stroke) {
        return static_cast<const StrokePrivate&>(*storablePrivate(stroke)).resampler();
    }
};

}  // namespace

Pipeline::Pipeline(Type type, ParameterizedBrush brush) : type(type), brush(std::move(brush)) {
    init();
}

// Defined here because the header only declares the resampler and the simulator, and their owners
// need the full types to delete them.
Pipeline::~Pipeline() = default;

void Pipeline::setBrush(const ParameterizedBrush& newBrush) {
    brush = newBrush;
    init();
}

void Pipeline::moveTo(float x, float y, float pressure) {
    head().moveTo(x, y, pressure);
}

void Pipeline::lineTo(float x, float y, float pressure) {
    // Only a chain that begins with the resampler needs this; the simulator turns a line without a
    // start into a start by itself.
    if (!pressureSimulator && resampler->points().empty())
        return moveTo(x, y, pressure);
    head().lineTo(x, y, pressure);
}

void Pipeline::replay() {
    if (resultPath)
        resultPath->clear();
    head().send();
}

SharedPtr<Stroke> Pipeline::takePreStorageResult() {
    std::unique_ptr<Resampler> taken = std::move(resampler);
    // The stroke may outlive this pipeline, so its resampler must not go on pointing at the result
    // path.
    taken->connectTo(nullptr);
    // The element before still points at the resampler just given away, so a new one has to take
    // its place.
    initResampler();
    return std::make_shared<Stroke>(new StrokePrivate(taken.release()));
}

void Pipeline::send(const Stroke& stroke) {
    if (!resultPath)
        return;
    resultPath->clear();
    // The copy resamples with this brush's step, whatever step the stroke was stored with.
    Resampler copy(StoredPoints::of(stroke));
    copy.setStep(resamplingStep());
    copy.connectTo(resultPath.get());
    copy.send();
}

void Pipeline::init() {
    if (type != Type::PreStorage)
        resultPath = std::make_unique<GraphicPath>();
    if (type != Type::PostStorage) {
        initPressureSimulator();
        initSmoother();
        pressureSimulator->connectTo(smoother.get());
    }
    initResampler();
}

void Pipeline::initPressureSimulator() {
    const Brush preset = brush.brush();
    pressureSimulator = std::make_unique<PressureSimulator>(brush);
    // Replaces the width set by the constructor. With a brush width of 4 and both multipliers 1,
    // the simulator gets width 4 and a scaled width of 2.
    pressureSimulator->setWidth(brush.width() * preset.getWidthMultiplier(),
                                pressureZoom * preset.getZoomMultiplier());
}

void Pipeline::initSmoother() {
    switch (brush.smoothing()) {
        case ParameterizedBrush::Smoothing::Quad:
            smoother = std::make_unique<QuadSmoother>();
            break;
        case ParameterizedBrush::Smoothing::CatmullRom:
            smoother = std::make_unique<CatmullRomSmoother>();
            break;
        case ParameterizedBrush::Smoothing::Full: {
            auto spline = std::make_unique<Smoother>();
            // Each `send` fits the whole spline again; the one that ends the simulator's replay is
            // enough.
            spline->setSendsAfterEachPoint(false);
            smoother = std::move(spline);
            break;
        }
        default:
            // A brush set earlier may have left a smoother, and `initResampler` joins the
            // simulator straight to the resampler only when there is none.
            smoother.reset();
    }
}

/// Puts an empty resampler into the chain.
void Pipeline::initResampler() {
    resampler = std::make_unique<Resampler>(resamplingStep());
    resampler->connectTo(resultPath.get());
    if (smoother)
        smoother->connectTo(resampler.get());
    else if (pressureSimulator)
        pressureSimulator->connectTo(resampler.get());
}

float Pipeline::resamplingStep() const {
    // A saturation multiplier of 2 halves the step to 0.05 widths.
    return baseSpacing / brush.brush().getSaturationMultiplier();
}

IPipelineElement& Pipeline::head() {
    if (pressureSimulator)
        return *pressureSimulator;
    return *resampler;
}

std::ostream& operator<<(std::ostream& stream, const Pipeline&) {
    return stream << "Pipeline :";
}

}  // namespace nivu
