#pragma once

#include <atomic>
#include <string>

#include "im/sketch/sketchinputmethod.h"
#include "support/device.h"
#include "support/scriptedinputmethod.h"
#include "support/sketch/sketchpen.h"

namespace support {

/// With the engine's shape knowledge, and the least freeze time-out: 250 ms.
kx::SketchConfig sketchConfig();

/// Beautifies each wholly frozen field that holds strokes, and puts it back.
class SketchHost : public RecordingListener {
public:
    void update(kx::InputMethod* inputMethod) override;

    /// The gestures that it was told of, as "length length erase".
    std::string gestures() const;

    std::atomic<bool> beautifies = true;
};

/// A sketch input method that reads with the engine library on its own thread, its host, and
/// somebody who draws.
///
/// The pen's clock is a day late, so that no test waits for shapes to grow old.
class LiveSketch {
public:
    explicit LiveSketch(SketchPen pen = SketchPen());

    /// Hands the strokes in together, and returns when they are beautified and nothing is left to
    /// do. The pen then rests long enough for a mark to follow.
    void put(const PenInk& ink);
    void put(const PenStroke& stroke) { put(PenInk{stroke}); }
    kx::InkField field() const { return inputMethod.field(); }

    SketchPen pen;
    Device device = Device::Ideal;
    SketchHost host;
    kx::SketchInputMethod inputMethod{"live"};
};

}  // namespace support
