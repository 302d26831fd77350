// Somebody writes on a page with several brushes and erases a word. The document is saved and
// opened again, and its page is drawn into an SVG file.

#include <fstream>
#include <iostream>

#include "document/document.h"
#include "document/page/pagemutex.h"
#include "render/pagerenderer.h"
#include "render/tools/pageinputdispatcher.h"
#include "support/page/svgdelegate.h"
#include "support/pen.h"

namespace {

using Smoothing = nivu::ParameterizedBrush::Smoothing;

/// A page in a window of 600 x 850 pixels, which the pen's positions count in too.
struct View {
    explicit View(nivu::Document& document)
        : page(document.page(0)), input(&page, new nivu::PageRenderer(&page)) {
        input.zoom()->setFrame(0, 0, 600, 850);
        input.renderer()->setRendererDelegate(&delegate);
        input.renderer()->notifyCanInitalize();
    }

    // The stroke needs at least one point. The first is sent twice, as the pen's landing and as
    // its first move. Lifting is left to the caller, since pen and eraser do it differently.
    void trace(const support::PenStroke& stroke) {
        input.penDown(stroke[0].x, stroke[0].y);
        for (const support::PenPoint& point : stroke)
            input.penMove(point.x, point.y);
    }

    void write(const support::PenInk& ink) {
        input.setCurrentTool(nivu::NIVUTool::Pen);
        for (const support::PenStroke& stroke : ink) {
            trace(stroke);
            // The pen is lifted directly and not through the dispatcher, so the window position
            // has to be converted here first.
            const nivu::pt3 end =
                input.zoom()->normalizeInput({stroke.back().x, stroke.back().y, 1});
            long itemID = -1;
            const nivu::PageMutex lock(page);  // the renderer reads the page on its own thread
            input.pen()->penUp(end, itemID, true, {}, "Default");
        }
    }

    void erase(const support::PenStroke& trail) {
        input.setCurrentTool(nivu::NIVUTool::Eraser);
        trace(trail);
        // Held for the lifting alone, as in `write`. The dispatcher takes window positions, so
        // nothing is converted here.
        const nivu::PageMutex lock(page);
        input.penUp(trail.back().x, trail.back().y);
    }

    // The order matters: `input` takes the address of `page`, and its renderer is given that of
    // `delegate`, so both are made before it and outlive it.
    nivu::Page page;
    support::SvgDelegate delegate;
    nivu::PageInputDispatcher input;
};

/// Gives the number of strokes that should be on the page.
std::size_t writePage(View& view) {
    const struct {
        const char *words, *brush;
        float width;
        nivu::Color color;
        Smoothing smoothing;
    } lines[] = {
        {"fountain pen", "FountainPen", 4, nivu::Color(20, 40, 160, 255), Smoothing::Quad},
        {"quill", "CalligraphicQuill", 3, nivu::Color::Black, Smoothing::CatmullRom},
        {"pencil", "DrawingPencil", 2, nivu::Color(90, 90, 90, 255), Smoothing::None},
        {"dashes", "FeltPen;Dash", 2, nivu::Color::Red, Smoothing::Full},
        {"felt pen ", "FeltPen", 7, nivu::Color(0, 140, 70, 255), Smoothing::Quad},
    };
    // Each text starts with a line break, so the baselines run from 130 to 650, inside the
    // window's 850.
    support::Writer hand({.x = 40, .baseline = 0, .xHeight = 36, .lineGap = 130});
    std::size_t strokes = 0;
    for (const auto& line : lines) {
        // A new brush for each line, so no setting carries over from the one before.
        nivu::ParameterizedBrush brush;
        brush.configureBrush(line.brush, 0);
        brush.setWidth(line.width);
        brush.setBrushColor(line.color);
        brush.setSmoothingType(line.smoothing);
        view.input.pen()->setParameterizedBrush(brush);
        const support::PenInk ink = hand.write(std::string("\n") + line.words);
        view.write(ink);
        strokes += ink.size();
    }
    // Without a line break it follows "felt pen " on the same line. Its strokes are left out of
    // `strokes`, because they are to be erased.
    const support::PenInk mistake = hand.write("oops");
    view.write(mistake);
    std::cout << "Written: " << view.page.strokeCount() << " strokes" << std::endl;
    view.erase(hand.strikeThrough(mistake));
    std::cout << "After the eraser: " << view.page.strokeCount() << std::endl;
    return strokes;
}

}  // namespace

// Exits with 2 for a wrong call, 1 for a failure, and 0 when the picture has as many strokes as
// were meant to stay.
int main(int argc, char** argv) {
    if (argc != 2) {
        std::cerr << "usage: drawpage PICTURE.svg\n";
        return 2;
    }
    const std::string picturePath = argv[1], documentPath = picturePath + ".document";

    std::size_t written = 0;
    {
        // The scope ends this document and its view before the same path is opened again, so the
        // second view starts from what was saved.
        nivu::Document document(documentPath);
        // A document left at this path may already have pages; it is refused, not added to.
        if (document.numberOfPages() > 0 || !document.addPage()) {
            std::cerr << "Can't make a new document " << documentPath << "\n";
            return 1;
        }
        View view(document);
        written = writePage(view);
        if (!document.save(false))
            return 1;
        document.closeDocument();
    }

    nivu::Document document(documentPath);
    View view(document);
    const support::Picture picture = view.delegate.redraw(*view.input.renderer());
    // The picture is already taken, so the document can go, whether or not the SVG gets written.
    document.remove();

    std::ofstream file(picturePath);
    // Flushed before the test, so that a failed write shows here and not after the check.
    if (!(file << picture.svg() << std::flush))
        return 1;
    std::cout << "Saved, opened again and drawn: " << picture.items().size() << " strokes in "
              << picturePath << std::endl;
    return picture.items().size() == written ? 0 : 1;
}
