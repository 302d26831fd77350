// sketchuser STATE WIDTH HEIGHT STROKE...
//
// Restores the state of a drawing of that size, draws the strokes, each given as "x y x y ...", and
// writes the new state into the same file.

#include <fstream>
#include <sstream>

#include "support/sketch/geometrydesk.h"

using geometry::GeometryComponent;

int main(int count, char** arguments) {
    support::GeometryDesk desk;
    desk.component.setFloatValue(GeometryComponent::DrawingWidth, std::stof(arguments[2]));
    desk.component.setFloatValue(GeometryComponent::DrawingHeight, std::stof(arguments[3]));
    std::ifstream before(arguments[1], std::ios::binary);
    desk.restore({std::istreambuf_iterator<char>(before), {}});

    for (int i = 4; i < count; ++i) {
        support::PenStroke stroke;
        std::istringstream numbers(arguments[i]);
        for (float x, y; numbers >> x >> y;)
            stroke.push_back({x, y, 0});
        desk.draw(stroke);
    }
    const support::Bytes state = desk.state();
    std::ofstream after(arguments[1], std::ios::binary);
    std::ranges::copy(state, std::ostreambuf_iterator<char>(after));
}
