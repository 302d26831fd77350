// Somebody sketches a rectangle, a triangle and a circle, and gives one side a length and a name.
// The page is drawn into two SVG files: as it was sketched, and as it is afterwards.

#include <cmath>
#include <fstream>
#include <iostream>

#include "component/geometry/geometrycomponentlistener.h"
#include "document/document.h"
#include "support/page/svgdelegate.h"
#include "support/sketch/sketchpen.h"
#include "utils/archive.h"

namespace {

using geometry::GeometryComponent;

/// Is told what a tap selects.
struct Selection : geometry::GeometryComponentListener {
    void selected(GeometryComponent*, nivu::Point, long itemID,
                  GeometryComponent::GeometryItemType) override {
        id = itemID;
    }
    long id = -1;
};

void draw(GeometryComponent& sketch, const support::PenStroke& stroke) {
    sketch.penDown(stroke.front().x, stroke.front().y);
    for (const support::PenPoint& point : stroke)
        sketch.penMove(point.x, point.y);
    sketch.penUp(stroke.back().x, stroke.back().y);
}

/// A draw that is under way may have begun too early: the one after it shows the page as it is.
support::Picture look(GeometryComponent& sketch, const support::SvgDelegate& view) {
    support::Picture picture;
    for (int i = 0; i < 2; ++i) {
        const int draws = view.draws();
        sketch.drawFrame();
        picture = view.waitForDraws(draws + 1);
    }
    return picture;
}

int count(const support::Picture& picture, support::DrawnItem::Kind kind) {
    return static_cast<int>(std::ranges::count(picture.items(), kind, &support::DrawnItem::kind));
}

bool save(const support::Picture& picture, const char* path) {
    std::ofstream file(path);
    return static_cast<bool>(file << picture.svg() << std::flush);
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 3) {
        std::cerr << "usage: sketchpage BEFORE.svg AFTER.svg\n";
        return 2;
    }
    nivu::Document document;
    document.addPage();
    nivu::Page page = document.page(0);
    page.setWidth(page.height());  // square: in a frame of 1024 pixels these are its units

    support::SvgDelegate view;
    Selection selection;
    GeometryComponent sketch;
    sketch.setPage(&page);
    sketch.setFrame(0, 0, 1024, 1024);
    sketch.setComponentListener(&selection);
    sketch.setRendererDelegate(&view);
    sketch.initialize();
    sketch.setBrushColor(nivu::Color(20, 40, 90, 255));
    sketch.setBrushWidth(4);
    sketch.setBooleanValue(GeometryComponent::ShowAllAppliedConstraints, true);
    sketch.enableExplicitDisplay(GeometryComponent::LengthValue);

    kx::InputMethodConfig config;
    config.addResource(ENGINE_RESOURCES "/shape.res");
    config.setFreezeTimeout(10000);  // ms: for so long the strokes stay as they were drawn
    sketch.setConfig(config);
    if (sketch.failed()) {
        std::cerr << sketch.errorString().string() << "\n";
        return 1;
    }

    support::SketchPen pen(1.2f);
    draw(sketch, pen.through({{120, 130}, {520, 118}, {531, 380}, {112, 371}, {117, 141}}));
    draw(sketch, pen.through({{150, 880}, {560, 868}, {352, 522}, {143, 871}}));
    draw(sketch, pen.arc({780, 420, 150, 138, 20}, -80, 366));
    const support::Picture before = look(sketch, view);
    std::cout << "Sketched: " << count(before, support::DrawnItem::Stroke) << " strokes\n";

    sketch.currentState();  // lets the strokes settle now
    sketch.penDown(355, 874);
    sketch.penUp(355, 874);
    std::cout << "A tap selects the triangle's base, "
              << std::lround(sketch.getItemLength(selection.id).getValue()) << " long\n";
    sketch.setItemLength(selection.id, {360, "mm"});
    sketch.setItemInfo(selection.id, {"AB", true});
    sketch.currentState();

    const support::Picture after = look(sketch, view);
    const int lines = count(after, support::DrawnItem::Line);
    const int circles = count(after, support::DrawnItem::Arc);
    const long length = std::lround(sketch.getItemLength(selection.id).getValue());
    const nivu::String label = sketch.getItemInfo(selection.id).getLabel();
    std::cout << "Afterwards: " << lines << " lines, " << circles << " circle, "
              << count(after, support::DrawnItem::Stroke) << " marks; " << label.string() << " = "
              << length << std::endl;
    const bool isRight = lines == 7 && circles == 1 && length == 360 && label == "AB";
    return save(before, argv[1]) && save(after, argv[2]) && isRight ? 0 : 1;
}
