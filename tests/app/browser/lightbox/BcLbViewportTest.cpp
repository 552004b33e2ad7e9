#include "BcLbViewport.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

BcLbViewport MakeViewport(const XpSize& image, const XpSize& pane)
{
    BcLbViewport viewport;
    (void)viewport.SetImageSize(image);
    (void)viewport.SetPaneSize(pane);
    return viewport;
}

} // namespace

TEST(BcLbViewport, ShowsThePartThatHasItsPlaceInThePane)
{
    struct Case
    {
        const char* name;
        XpSize image;
        int stepsIn;
        XpRect draw;
        XpRect area;
        int zoom;
    };
    const Case cases[] = {
        {"fitted", {6000, 4000}, 0, {125, 0, 1475, 900}, {0, 0, 6000, 4000}, 22},
        {"as high as the pane", {6000, 4000}, 1, {50, 0, 1550, 900}, {0, 200, 6000, 3800}, 25},
        {"all pixels", {6000, 4000}, 4, {0, 0, 1600, 900}, {2200, 1550, 3800, 2450}, 100},
        {"enlarged", {6000, 4000}, 6, {0, 0, 1600, 900}, {2800, 1887, 3200, 2112}, 400},
        {"small, fitted", {400, 300}, 0, {600, 300, 1000, 600}, {0, 0, 400, 300}, 100},
        {"small, enlarged", {400, 300}, 1, {400, 150, 1200, 750}, {0, 0, 400, 300}, 200},
        {"a line", {60000, 1}, 0, {0, 449, 1600, 450}, {0, 0, 60000, 1}, 2},
    };
    for (const Case& c : cases) {
        BcLbViewport viewport = MakeViewport(c.image, {1600, 900});
        for (int i = 0; i < c.stepsIn; ++i)
            EXPECT_TRUE(viewport.ZoomIn()) << c.name;
        const BcLbLayout& layout = viewport.GetLayout();
        EXPECT_EQ(layout.draw, c.draw) << c.name;
        EXPECT_EQ(layout.area, c.area) << c.name;
        EXPECT_EQ(layout.zoom, c.zoom) << c.name;
        EXPECT_EQ(layout.fit, c.stepsIn == 0) << c.name;
    }
}

TEST(BcLbViewport, StopsAtTheFirstAndTheLastStep)
{
    BcLbViewport viewport = MakeViewport({6000, 4000}, {1600, 900});
    EXPECT_FALSE(viewport.ZoomOut());
    EXPECT_FALSE(viewport.FitToWindow());
    for (const int zoom : {25, 33, 50, 100, 200, 400}) {
        EXPECT_TRUE(viewport.ZoomIn());
        EXPECT_EQ(viewport.GetLayout().zoom, zoom);
    }
    EXPECT_FALSE(viewport.ZoomIn());
    for (const int zoom : {200, 100, 50, 33, 25, 22}) {
        EXPECT_TRUE(viewport.ZoomOut());
        EXPECT_EQ(viewport.GetLayout().zoom, zoom);
    }
    EXPECT_TRUE(viewport.GetLayout().fit);

    BcLbViewport empty = MakeViewport({}, {1600, 900});
    EXPECT_FALSE(empty.ZoomIn() || empty.ZoomOut() || empty.ActualPixels() || empty.Scroll(5, 5));
}

TEST(BcLbViewport, MovesByFractionsOfAPixelAndStaysInsideThePicture)
{
    BcLbViewport viewport = MakeViewport({6000, 4000}, {1600, 900});
    EXPECT_FALSE(viewport.Scroll(100, 100));
    while (viewport.ZoomIn()) {
    }
    int movedCount = 0;
    for (int i = 0; i < 40; ++i)
        movedCount += viewport.Scroll(1, 0);
    EXPECT_EQ(movedCount, 10);
    EXPECT_EQ(viewport.GetLayout().area.left, 2810);

    EXPECT_TRUE(viewport.Scroll(1000000, -1000000));
    EXPECT_EQ(viewport.GetLayout().area, XpRect(5600, 0, 6000, 225));
    EXPECT_TRUE(viewport.Scroll(-4, 4)); // and comes back at once
}

TEST(BcLbViewport, KeepsItsMiddle)
{
    BcLbViewport viewport = MakeViewport({6000, 4000}, {1600, 900});
    EXPECT_TRUE(viewport.ActualPixels());
    EXPECT_TRUE(viewport.Scroll(-1000, 500));
    const auto middle = [&] {
        const XpRect area = viewport.GetLayout().area;
        return XpPoint{(area.left + area.right) / 2, (area.top + area.bottom) / 2};
    };
    EXPECT_EQ(middle(), (XpPoint{2000, 2500}));
    EXPECT_TRUE(viewport.ZoomIn());
    EXPECT_EQ(middle(), (XpPoint{2000, 2500}));
    EXPECT_TRUE(viewport.SetPaneSize({800, 600}));
    EXPECT_EQ(middle(), (XpPoint{2000, 2500}));
    EXPECT_TRUE(viewport.SetImageSize({3000, 2000}));
    EXPECT_EQ(middle(), (XpPoint{1000, 1250}));
}

TEST(BcLbViewport, HasAGridThatMovesWithThePicture)
{
    BcLbViewport viewport = MakeViewport({6000, 4000}, {1600, 900});
    while (viewport.GetLayout().zoom < 50)
        (void)viewport.ZoomIn();
    constexpr int spacing = 100;
    for (int i = 0; i < 30; ++i) {
        const BcLbLayout& layout = viewport.GetLayout();
        const auto origin = layout.ComputeImageOrigin();
        const auto start = layout.ComputeGridStart(spacing);
        // The grid starts with a crossing in sight, if only at the edge, and has one in the middle of the
        // picture.
        XpRect pane = layout.draw;
        pane.InflateRect(1, 1);
        EXPECT_TRUE(pane.PtInRect(xpint32(origin.x + start.x), xpint32(origin.y + start.y))) << i;
        EXPECT_EQ(std::fmod(start.x * 2 - 3000, spacing), 0) << i;
        EXPECT_EQ(std::fmod(start.y * 2 - 2000, spacing), 0) << i;
        (void)viewport.Scroll(37, -29);
    }
}
