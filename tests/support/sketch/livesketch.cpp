/*
 * Runs a sketch input method with a host that beautifies its field once the ink is complete. put()
 * hands in strokes and waits until idle; meanwhile update() checks whether the field is ripe and
 * edits it in place.
 */
#include "support/sketch/livesketch.h"

#include "ink/beautification/formatter.h"
#include "support/inkbuilders.h"

namespace support {
namespace {

// A field without strokes is not ripe, so one whose strokes were all replaced by shapes is left
// alone on later updates.
bool isRipe(const kx::InkField& field) {
    const kx::InkRange ink = field.topLevelSegment().inkRange();
    return field.pendingStrokes().isEmpty() && ink.has(kx::InkItem::Stroke) &&
           field.tagRange(kx::InkTag::Frozen).contains(ink);
}

}  // namespace

kx::SketchConfig sketchConfig() {
    kx::SketchConfig config;
    config.addResource(ENGINE_RESOURCES "/shape.res");
    config.setFreezeTimeout(250);
    return config;
}

void SketchHost::update(kx::InputMethod* inputMethod) {
    RecordingListener::update(inputMethod);
    if (!beautifies || !isRipe(inputMethod->field()))
        return;
    const auto params = static_cast<kx::SketchInputMethod*>(inputMethod)->geometryParameters();
    inputMethod->editField([&params](const kx::InkField& field) {
        // Tested again on the field being edited, which may have changed since the first look; an
        // unripe one goes back as it is.
        return isRipe(field) ? kx::Formatter::fontifyShapesField(field, params) : field;
    });
}

std::string SketchHost::gestures() const {
    std::string names;
    for (const std::string& call : calls()) {
        // Leaves out the notes that are no gestures.
        if (call != "update" && !call.starts_with("configured") && !call.starts_with("flowSync"))
            names += (names.empty() ? "" : " ") + call;
    }
    return names;
}

LiveSketch::LiveSketch(SketchPen givenPen) : pen(givenPen) {
    constexpr int64_t dayMs = 24 * 3600 * 1000;
    pen.wait(nivu::TimeStamp().milliseconds() - dayMs);
    inputMethod.setListener(&host);
    inputMethod.setConfig(sketchConfig());
}

void LiveSketch::put(const PenInk& ink) {
    inputMethod.addStrokes(strokes(told(ink, device)));
    inputMethod.waitIdle();
    pen.wait(2000);
}

}  // namespace support
