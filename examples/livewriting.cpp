// Somebody writes three words with a pen, and strikes one out.

#include <iostream>

#include "im/cursive/cursiveinputmethod.h"
#include "im/inputmethodlistener.h"
#include "support/pen.h"

namespace {

/// Is told of every change, on the input method's own thread.
class Page : public kx::InputMethodListener {
    void configured(kx::InputMethod* writing, kx::InputMethod::Error) override {
        if (writing->failed())
            std::cerr << writing->errorString().string() << "\n";
    }
    void update(kx::InputMethod* writing) override {
        const kx::InkField field = writing->field();
        std::cout << "  \"" << field.selectedLabel().string() << "\"";
        if (!field.pendingStrokes().isEmpty())
            std::cout << " and " << field.pendingStrokes().size() << " strokes to read";
        std::cout << std::endl;
    }
    // A gesture does its usual edit unless its callback does something else.
    void eraseGesture(kx::InputMethod* writing, const kx::InkRange& range) override {
        std::cout << "Struck out " << range.rangeCount() << " strokes" << std::endl;
        InputMethodListener::eraseGesture(writing, range);
    }
};

void draw(kx::InputMethod& writing, const support::PenInk& ink) {
    for (const support::PenStroke& stroke : ink) {
        writing.penDown();
        for (const support::PenPoint& point : stroke)
            writing.penMove({point.x, point.y});
        writing.penUp();
    }
}

}  // namespace

int main() {
    Page page;
    kx::CursiveInputMethod writing("example");
    writing.setListener(&page);

    kx::InputMethodConfig config;
    config.addResourceDir(ENGINE_RESOURCES);
    config.addResource("en_US-ak-cur.res");
    config.setFreezeTimeout(250);  // ms: after that the words are settled, and it is idle
    writing.setConfig(config);
    if (writing.failed())
        return 1;

    support::Writer pen;
    draw(writing, pen.write("hello "));
    writing.waitIdle();
    const support::PenInk dear = pen.write("dear ");
    draw(writing, dear);
    writing.waitIdle();
    draw(writing, pen.write("world"));
    writing.waitIdle();

    draw(writing, {pen.strikeThrough(dear)});
    writing.waitIdle();

    const nivu::String text = writing.field().selectedLabel();
    std::cout << "What stays: " << text.string() << std::endl;
    return text == "hello world" ? 0 : 1;
}
