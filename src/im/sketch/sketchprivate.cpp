/*
 * Gives the shape recogniser and the oracle pointers to one settings object and builds both anew
 * with a configuration, so a parameter change needs no new configuration. Settling raises a hurry,
 * wakes the worker, waits until it is idle and then records up to which ink the drawing is done.
 */
#include "im/sketch/sketchprivate.h"

#include "hwr/factory.h"
#include "im/sketch/shaperecognizer.h"
#include "im/sketch/sketchoracle.h"

namespace kx {
namespace {

constexpr const char* logPrefix = "SketchPrivate :";

bool isSettled(const InkField& field) {
    return field.pendingStrokes().isEmpty() &&
           field.tagRange(InkTag::Frozen).contains(field.topLevelSegment().inkRange());
}

}  // namespace

SketchPrivate::SketchPrivate(const nivu::String& name, InputMethod* inputMethod)
    : InputMethodPrivate(name, inputMethod) {}

SketchPrivate::~SketchPrivate() {
    // Must happen here: the base destructor runs when the settings and the configuration that the
    // parts point to are already gone.
    deleteComponents();
}

void SketchPrivate::setConfig(const InputMethodConfig& newConfig) {
    setSketchConfig(SketchConfig(newConfig));
}

void SketchPrivate::setSketchConfig(const SketchConfig& newConfig) {
    InputMethodPrivate::setConfig(newConfig);
    if (configurationFailed())
        return;
    sketchConfig = newConfig;
    recognizer = std::make_unique<ShapeRecognizer>(name, &sketchConfig, this, &settings);
    recognizer->init();
    // Only now, so that what the last configuration had loaded is not loaded again.
    engineFactory.releaseUnusedResources();
    completeConfiguration(std::make_unique<SketchOracle>(&config, this, &settings), logPrefix);
}

void SketchPrivate::setGeometryParameters(geometry::GeometryParameters params) {
    settings.setParameters(std::move(params));
}

geometry::GeometryParameters SketchPrivate::geometryParameters() const {
    return settings.parameters();
}

void SketchPrivate::settle() {
    if (!canWaitForWorker())
        return;
    // The hurry comes first, so that a worker woken by the edit below finds it and does not wait
    // anew.
    settings.beginHurry();
    // Putting the field ends every wait of the worker, also one that it is only about to begin.
    if (!isSettled(field()))
        edit([](const InkField& unchanged) { return unchanged; });
    waitIdle();
    const Segment drawing = field().topLevelSegment();
    // An empty drawing gives no time and leaves the settled limit as it was.
    settings.endHurry(drawing.isEmpty() ? std::nullopt : std::optional(drawing.timeStamp()));
}

std::ostream& operator<<(std::ostream& stream, const SketchPrivate&) {
    return stream << logPrefix;
}

}  // namespace kx
