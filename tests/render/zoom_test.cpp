/*
 * Takes Zoom through fits, frames, zooms about a point and values it has to refuse, and checks
 * which notifications came, in what order, and which page point lies under a pixel. Page points
 * are in units of which the longer side of the page has 1024. The last test goes the whole way
 * round: it writes ink at given pixels and looks for it at the same pixels of the drawn picture.
 */
#include "render/zoom.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "support/page/drawingdesk.h"
#include "support/page/svgdelegate.h"

using namespace nivu;
using support::DrawingDesk;

namespace {

struct HeardChanges : IZoomListener {
    void notifyFitChanged(glm::mat4, float width, float) override {
        heard += "fit(" + std::to_string(toInt(width)) + ") ";
    }
    void notifyZoomChanged(glm::mat4) override { heard += "zoom "; }
    void notifyFrameChanged(float, float, float, float) override { heard += "frame "; }
    // Empties the record while handing it out, so that a comparison sees only what came since the
    // one before.
    std::string take() { return std::exchange(heard, {}); }

    std::string heard;
};

void expectUnder(const Zoom& zoom, Point pixel, Point expected) {
    const pt3 point = zoom.normalizeInput({pixel.x(), pixel.y(), 1});
    EXPECT_NEAR(point.x, expected.x(), 0.01);
    EXPECT_NEAR(point.y, expected.y(), 0.01);
    EXPECT_EQ(point.w, -1);
}

}  // namespace

TEST(Zoom, FitsAnUprightPageAndTellsEveryStep) {
    DrawingDesk desk(nullptr);
    desk.page.setWidth(210);
    HeardChanges listener;
    Zoom zoom(&desk.page, 1024, &listener);
    zoom.setFitToWidth();
    EXPECT_EQ(listener.take(), "fit(210) ");

    zoom.setFrame(7, 7, 1080, 1920);
    EXPECT_EQ(listener.take(), "frame fit(210) zoom zoom zoom zoom ");
    // The page is 210 / 297 * 1024 = 724.04 units wide, so 1080 pixels give 1.4916 pixels a unit.
    // Zoom 1 shows the full 1024 units in 1920 pixels, which is 1.875, and 1.4916 / 1.875 =
    // 0.7955.
    EXPECT_NEAR(zoom.getZoom(), 0.7955, 1e-4);
    expectUnder(zoom, {0, 0}, {0, 0});

    zoom.setBestFit();
    EXPECT_EQ(listener.take(), "zoom ");
    // At 1.875 pixels a unit the middle of the frame shows the middle of the page, x = 724.04 / 2.
    // Pixel 0 then lies 540 / 1.875 = 288 units further left, at 74.02.
    expectUnder(zoom, {540, 960}, {362.02f, 512});
    expectUnder(zoom, {0, 0}, {74.02f, 0});

    zoom.zoomAt(0, 0, 3);
    expectUnder(zoom, {0, 0}, {74.02f, 0});
    const pt3 centre = zoom.normalizeInput({540, 960, 1});
    zoom.setZoom(2);
    expectUnder(zoom, {540, 960}, {centre.x, centre.y});

    // The width 52.5 is a quarter of the page's 210, hence the 4 in the sizes below.
    zoom.zoomToRect(30, 40, 52.5f, 1);
    EXPECT_NEAR(zoom.getVisibleRectX(), 30, 0.01);
    EXPECT_NEAR(zoom.getVisibleRectY(), 40, 0.01);
    EXPECT_NEAR(zoom.getVisibleRectWidth(), 1080 / 4, 0.01);
    EXPECT_NEAR(zoom.getVisibleRectHeight(), 1920 / 4, 0.01);

    zoom.setPage(nullptr);
    EXPECT_EQ(zoom.getZoom(), 4);
}

TEST(Zoom, ALandscapePageLiesAtTheBottomOfItsSquare) {
    DrawingDesk desk(nullptr);
    desk.page.setWidth(400);
    desk.page.setHeight(200);
    desk.zoom().setFitToHeight();
    desk.zoom().setFrame(0, 0, 800, 600);
    // A page of 400 by 200 takes 1024 by 512 units and fills the lower half of the square, y from
    // 512 to 1024. Fitted to the height, 600 pixels show 512 units.
    expectUnder(desk.zoom(), {0, 0}, {0, 512});
    expectUnder(desk.zoom(), {600, 600}, {512, 1024});
}

TEST(Zoom, WhatWouldLoseTheMappingChangesNothing) {
    const std::function<void(Zoom&)> calls[] = {
        [](Zoom& z) { z.setZoom(0); },
        [](Zoom& z) { z.setZoom(1e30f); },
        [](Zoom& z) { z.zoomAt(1, 1, 0); },
        [](Zoom& z) { z.zoomAt(NAN, 1, 2); },
        [](Zoom& z) { z.zoomToRect(0, 0, 0, 0); },
        [](Zoom& z) { z.setContentOffset(0, INFINITY); },
        [](Zoom& z) { z.setFrame(0, 0, 100, 0); },
        [](Zoom& z) { z.setFrame(0, 0, NAN, 100); },
    };
    HeardChanges listener;
    Zoom zoom(nullptr, 1024, &listener);
    zoom.setFrame(0, 0, 512, 512);
    EXPECT_EQ(listener.take(), "frame fit(0) zoom zoom zoom zoom ");
    for (const auto& call : calls) {
        call(zoom);
        // One Zoom serves all the calls, so a change that slips through also spoils the later
        // cases. The mapping shows 1024 units in 512 pixels, two a pixel.
        EXPECT_EQ(listener.take(), "") << &call - calls;
        expectUnder(zoom, {10, 20}, {20, 40});
    }
}

TEST(Zoom, InkLiesInThePictureWhereItWasWritten) {
    const Point pageSizes[] = {{210, 297}, {297, 210}, {100, 100}, {0, 0}};
    const std::function<void(Zoom&)> views[] = {
        [](Zoom& z) { z.setFitToWidth(); },
        [](Zoom& z) { z.setFitToHeight(); },
        [](Zoom& z) { z.zoomAt(100, 700, 2.5f); },
        [](Zoom& z) { z.setContentOffset(-35, 120); },
    };
    for (const Point& size : pageSizes) {
        support::SvgDelegate view;
        DrawingDesk desk(&view);
        desk.page.setWidth(size.x());
        desk.page.setHeight(size.y());
        desk.zoom().setFrame(0, 0, 600, 900);
        // The views follow one another on the same desk, so each starts from the state that the
        // last one left.
        for (const auto& change : views) {
            change(desk.zoom());
            desk.write({{123, 456}, {500, 80}});
            const support::Picture picture = view.redraw(desk.renderer());
            // Earlier strokes stay in the picture; the one just written is the last item.
            const std::vector<pt3> ink = picture.items().back().points;
            EXPECT_TRUE(picture.pixelOf(ink[0].x, ink[0].y).almostEquals({123, 456}));
            EXPECT_TRUE(picture.pixelOf(ink.back().x, ink.back().y).almostEquals({500, 80}));
        }
    }
}
