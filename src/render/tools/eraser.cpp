/*
 * Builds the eraser on the selector: the trail selects ink, and pen up has the engine erase what
 * was selected. The mode only changes the style of the trail's brush, from which the pressure
 * simulator makes the widths.
 */
#include "render/tools/eraser.h"

#include "render/tools/selectorprivate.h"

namespace nivu {

namespace {

class EraserPrivate : public SelectorPrivate {
public:
    EraserPrivate(Page* page, ISelectorListener* listener) : SelectorPrivate(page, listener) {
        brush.configureBrush(Brush::BrushType::Eraser, brush.width());
        brush.setBrushColor(Color::White);
        // The pipeline works with its own copy of the brush, so it has to be given the changed
        // one.
        pipeline.setBrush(brush);
        gesture = NIVU_SELECTION_TOOL::Circles;
        mode = NIVU_SELECTION_MODE::Erasing;
    }

    NIVUTool type() const override { return NIVUTool::Eraser; }

    void penUp(const pt3& point) override {
        selectByStroke(point);
        // A trail that selected nothing leaves the ink alone.
        if (selection)
            engineapi::call<&engineapi::InkInterface::erase>(engine, ink.get(),
                                                             inkQueryOf(selection).get());
        show(nullptr);  // takes the trail off the screen
    }

    void setEraserMode(NIVU_ERASURE_MODE newMode) {
        eraserMode = newMode;
        Brush preset = brush.brush();
        // The simulator has no case for this style, so points after the first get full pressure
        // whatever the speed.
        if (newMode == NIVU_ERASURE_MODE::ConstantWidth)
            preset.setStyle(Brush::Style::Pencil);
        else if (newMode == NIVU_ERASURE_MODE::WidthBySpeed)
            preset.setStyle(Brush::Style::Eraser);
        // The style was changed in a local copy, which must be put back to count.
        brush.setBrush(preset);
        configureRenderer();
    }

    NIVU_ERASURE_MODE eraserMode = NIVU_ERASURE_MODE::WidthBySpeed;
};

}  // namespace

Eraser::Eraser(Page* page, ISelectorListener* listener)
    : ToolHandle(std::make_shared<EraserPrivate>(page, listener)) {}

void Eraser::setEraserMode(NIVU_ERASURE_MODE mode) {
    as<EraserPrivate>().setEraserMode(mode);
}

NIVU_ERASURE_MODE Eraser::eraserMode() const {
    return as<EraserPrivate>().eraserMode;
}

}  // namespace nivu
