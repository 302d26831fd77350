/*
 * Drives the engine's shape recogniser for sketching. Configuration goes through setUp, whose
 * outcome init reports to the listener. After that, recognize first brings in changed settings,
 * then runs the engine and merges the tags of the old field into the result. The configuration and
 * later parameters both reach the engine through setShapeSettings.
 */
#include "im/sketch/shaperecognizer.h"

#include "hwr/factory.h"
#include "hwr/trvse/trvseshape.h"

namespace kx {

using geometry::GeometryKeys;

ShapeRecognizer::ShapeRecognizer(const nivu::String& name, const SketchConfig* config,
                                 InputMethodRecognizerListener* listener,
                                 const SketchSettings* settings)
    : InputMethodRecognizer(name, Cursive, config, listener),
      sketchConfig(config),
      settings(settings),
      knownRevision(settings->revision()) {
    if (joinedEngine)
        engineRecognizer = engineFactory.engine()->createShapeRecognizer();
}

bool ShapeRecognizer::init() {
    nivu::String detail;
    const InputMethod::Error error = setUp(detail);
    listener->recognizerConfigured(this, error, detail);
    return error == InputMethod::Error::None;
}

InkField ShapeRecognizer::recognize(const InkField& field) {
    if (!engineRecognizer)
        return field;
    // Changed parameters are applied here, before the engine runs, because they must not change
    // during recognition. The constructor notes the revision it finds, so only a later change gets
    // through.
    if (const std::uint64_t revision = settings->revision(); revision != knownRevision) {
        knownRevision = revision;
        setGeometryParameters(settings->parameters());
    }
    return merge(field, engineRecognizer->recognize(field));
}

InkField ShapeRecognizer::merge(const InkField& previous, const InkField& recognised) const {
    // An empty result must not replace the ink that is already there.
    if (recognised.isEmpty())
        return previous;
    InkField merged = recognised;
    for (const InkTag& tag : previous.tags())
        merged = merged.taggedWith(tag, true);
    return merged;
}

void ShapeRecognizer::setGeometryParameters(const geometry::GeometryParameters& params) {
    setShapeSettings(params.value(GeometryKeys::MinStrokeSize),
                     params.value(GeometryKeys::EllipseRatio),
                     params.value(GeometryKeys::DotRecognition));
}

InputMethod::Error ShapeRecognizer::setUp(nivu::String& detail) {
    if (!engineRecognizer)
        return InputMethod::Error::ThreadNotStarted;
    engineRecognizer->setId(name);
    engineRecognizer->setCoordinateResolution(config->coordinateResolution());
    setShapeSettings(sketchConfig->minStrokeSize, sketchConfig->ellipseRatio,
                     sketchConfig->dotRecognition);
    if (!engineRecognizer->init())
        return InputMethod::Error::EngineNotInitialized;
    // The first resource that fails ends the set-up with its path as the detail; later ones are
    // not tried, and no lexicon is attached.
    for (const nivu::String& path : config->resources()) {
        if (!loadAndAttach(path)) {
            detail = path;
            return InputMethod::Error::ResourceNotLoaded;
        }
    }
    attachLexicon();
    engineRecognizer->setProgressCallback(progressCallback, listener);
    return InputMethod::Error::None;
}

void ShapeRecognizer::setShapeSettings(float minStrokeSize, float ellipseRatio,
                                       bool dotRecognition) {
    auto* const shapes = dynamic_cast<TRVSEShape*>(engineRecognizer.get());
    // A recogniser of another type is left as it is, and the caller is not told.
    if (!shapes)
        return;
    shapes->setMinStrokeSize(minStrokeSize);
    shapes->setEllipseRatio(ellipseRatio);
    shapes->setDotRecognition(dotRecognition);
}

}  // namespace kx
