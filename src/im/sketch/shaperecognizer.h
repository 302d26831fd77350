#pragma once

#include "im/inputmethodrecognizer.h"
#include "im/sketch/sketchconfig.h"
#include "im/sketch/sketchsettings.h"

namespace kx {

/// The sketch input method's use of the engine's shape recogniser.
class ShapeRecognizer : public InputMethodRecognizer {
public:
    /// All three outlive the recogniser. It goes by the configuration until the parameters in the
    /// settings are set the next time.
    ShapeRecognizer(const nivu::String& name, const SketchConfig* config,
                    InputMethodRecognizerListener* listener, const SketchSettings* settings);

    /// Needs no alphabet knowledge.
    bool init() override;
    /// The field itself when cancelled or without an engine.
    InkField recognize(const InkField& field) override;
    /// What was recognised, with the tags of both fields.
    InkField merge(const InkField& previous, const InkField& recognised) const override;

    /// Not while another thread recognises.
    void setGeometryParameters(const geometry::GeometryParameters& params);

private:
    /// The detail goes with an error.
    InputMethod::Error setUp(nivu::String& detail);
    void setShapeSettings(float minStrokeSize, float ellipseRatio, bool dotRecognition);

    const SketchConfig* sketchConfig;
    const SketchSettings* settings;
    std::uint64_t knownRevision;  ///< of the settings
};

}  // namespace kx
