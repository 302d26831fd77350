#pragma once

#include <string>

#include "im/inputmethod.h"
#include "support/device.h"
#include "support/inkbuilders.h"
#include "support/pen.h"
#include "support/scriptedinputmethod.h"

namespace support {

/// An input method that reads with the engine library on its own threads, and somebody who writes.
///
/// The writer's clock is a minute late, so that no test waits for words to grow old.
template <class Method>
class LiveWriting {
public:
    /// Of an alphabet such as "en_US-ak-cur"; that of mathematics goes with a grammar.
    explicit LiveWriting(const std::string& alphabet, const std::string& grammar = {})
        : writer(Writer::Hand{.alphabet = alphabet}) {
        writer.wait(nivu::TimeStamp().milliseconds() - 60000);
        kx::InputMethodConfig config;
        config.addResource(ENGINE_RESOURCES "/" + alphabet + ".res");
        if (!grammar.empty())
            config.addResource(ENGINE_RESOURCES "/" + grammar + ".res");
        config.setFreezeTimeout(250);  // the least: tests wait for it
        inputMethod.setListener(&listener);
        inputMethod.setConfig(config);
    }

    /// Hands strokes in one by one, and returns when there is nothing left to do.
    void put(const PenInk& ink) {
        for (const kx::InkItem& stroke : strokes(told(ink, device)))
            inputMethod.addStroke(stroke);
        inputMethod.waitIdle();
    }

    /// The same with all strokes in one call.
    void putTogether(const PenInk& ink) {
        inputMethod.addStrokes(strokes(told(ink, device)));
        inputMethod.waitIdle();
    }

    /// Moves the pen now, as fast as it goes, and does not wait.
    void draw(const PenInk& ink) {
        for (const PenStroke& stroke : told(ink, device)) {
            inputMethod.penDown();
            for (const PenPoint& point : stroke)
                inputMethod.penMove(nivu::Point(point.x, point.y));
            inputMethod.penUp();
        }
    }

    Writer writer;
    Device device = Device::Ideal;
    RecordingListener listener;
    Method inputMethod{"live"};
};

}  // namespace support
