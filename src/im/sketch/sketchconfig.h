#pragma once

#include "im/inputmethodconfig.h"

namespace kx {

/// The settings of a sketch input method. Sizes are in the unit of the ink.
class SketchConfig : public InputMethodConfig {
public:
    SketchConfig() = default;
    /// The settings below get their defaults, whatever kind of configuration `base` is.
    explicit SketchConfig(const InputMethodConfig& base) : InputMethodConfig(base) {}

    /// `lengthProximity` at the coordinate resolution, if one is set.
    float lengthProximityPixels() const {
        constexpr float unitResolution = 254;
        return coordinateResolution() > 0
                   ? lengthProximity * coordinateResolution() / unitResolution
                   : lengthProximity;
    }

    float lengthProximity = 10;
    float reservedFloat = 3;
    float ellipseRatio = 1.5f;  ///< an ellipse whose radii have a smaller ratio is a circle
    float minStrokeSize = 28;   ///< a stroke that is smaller both ways is a dot
    bool dotRecognition = true;
};

}  // namespace kx
