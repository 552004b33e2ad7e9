#include "BfImage.h"
#include "BfPixmapCache.h"
#include "Pixels.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

XpSharedPtr<BfPixmap> MakePixmap(int width, int height, bfPixmapType type = BF_PIXMAP_DISPLAY)
{
    const auto pixmap = std::make_shared<BfPixmapCache>(type);
    EXPECT_EQ(pixmap->Resize(width, height), XpOK);
    return pixmap;
}

} // namespace

TEST(BfImage, TakesTheSizeOfAResolutionFromItsPrimaryPixmap)
{
    BfImage image;
    const auto primary = MakePixmap(400, 300, BF_PIXMAP_RAW);
    image.SetPixmap(primary, BF_RESOLUTION_FULL);
    image.SetImageRect(BF_RESOLUTION_FULL, {10, 20, 110, 70});
    const auto derived = MakePixmap(300, 400);
    derived->SetConvertSource(primary);
    derived->SetRotateDirection(1);
    image.SetPixmap(derived, BF_RESOLUTION_FULL);
    EXPECT_EQ(image.GetImageRect(BF_RESOLUTION_FULL), XpRect(10, 20, 110, 70));
    EXPECT_EQ(image.GetPixmapRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL), XpRect(20, 290, 70, 390));
    EXPECT_EQ(image.GetPixmapRect(BF_PIXMAP_RGB8, BF_RESOLUTION_FULL), XpRect(10, 20, 110, 70));
    EXPECT_EQ(image.GetSourcePixmap(BF_RESOLUTION_FULL), primary);

    image.SetAspectRect(BF_RESOLUTION_FULL, BF_ASPECT_1_1, {50, 0, 350, 300});
    EXPECT_EQ(image.GetPixmapAspectRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL, BF_ASPECT_1_1),
              XpRect(0, 50, 300, 350));
    EXPECT_EQ(image.GetPixmapAspectRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL, BF_ASPECT_4_3), XpRect());
}

TEST(BfImage, CountsWhatThePreviewShows)
{
    BfImage image;
    const auto pixmap = MakePixmap(300, 200); // white
    PixelAt(*pixmap->GetXpPixmap(), 7, 150) = 0xFF0000FF;
    image.SetPixmap(pixmap, BF_RESOLUTION_FULL);
    EXPECT_EQ(image.GetHistogram(0)[255], 0U);
    image.SetPixmap(pixmap, BF_RESOLUTION_PREVIEW);
    EXPECT_EQ(image.GetHistogram(0)[255], 60000U);
    EXPECT_EQ(image.GetHistogram(1)[255], 59999U);
    EXPECT_EQ(image.GetHistogram(2)[0], 1U);
    EXPECT_EQ(image.GetHistogram(3)[254], 59999U);
    EXPECT_EQ(image.GetHistogram(3)[76], 1U);
}

TEST(BfImage, MarksWhatWasMadeFromOutdatedTiles)
{
    BfImage image;
    const auto raw = MakePixmap(8, 8, BF_PIXMAP_RAW);
    const auto rgb = MakePixmap(8, 8, BF_PIXMAP_RGB8);
    const auto display = MakePixmap(8, 8);
    rgb->SetConvertSource(raw);
    display->SetConvertSource(rgb);
    const auto validate = [&] {
        for (const auto& pixmap : {raw, rgb, display}) {
            image.SetPixmap(pixmap, BF_RESOLUTION_FULL);
            pixmap->GetTileArray()->SetTiles({BfTile({0, 0, 8, 8})});
            pixmap->GetTileArray()->ValidateAll();
        }
    };
    const auto areValid = [&] {
        return std::vector{raw->GetTileArray()->AreAllValid(), rgb->GetTileArray()->AreAllValid(),
                           display->GetTileArray()->AreAllValid()};
    };
    validate();
    image.InvalidatePixmapType(BF_PIXMAP_DISPLAY);
    EXPECT_EQ(areValid(), (std::vector{true, true, false}));
    validate();
    image.InvalidatePixmapType(BF_PIXMAP_RAW);
    EXPECT_EQ(areValid(), (std::vector{false, false, false}));
    validate();
    image.InvalidateDerivedPixmaps();
    EXPECT_EQ(areValid(), (std::vector{true, false, false}));
}

TEST(BfImage, MapsPointsBetweenResolutions)
{
    BfImage image;
    image.SetPixmap(MakePixmap(400, 300), BF_RESOLUTION_PREVIEW);
    image.SetPixmap(MakePixmap(1600, 1200), BF_RESOLUTION_FULL);
    XpPoint point{100, 75};
    EXPECT_TRUE(image.MapPoint(point, BF_PIXMAP_DISPLAY, BF_RESOLUTION_PREVIEW, BF_RESOLUTION_FULL));
    EXPECT_EQ(point, (XpPoint{400, 300}));
    EXPECT_FALSE(image.MapPoint(point, BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL, BF_RESOLUTION_SMALL));
    EXPECT_EQ(point, (XpPoint{400, 300}));
}

TEST(BfImage, KeepsACloneAsItWas)
{
    BfImage image;
    image.SetPixmap(MakePixmap(8, 8), BF_RESOLUTION_FULL);
    image.GetDevelopmentParameters().GetUserParameter()->Exposure = 300;
    BfImage clone;
    ASSERT_EQ(image.CloneTo(clone), XpOK);
    PixelAt(*image.GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL)->GetXpPixmap(), 3, 3) = 0;
    const auto kept = clone.GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
    EXPECT_EQ(PixelAt(*kept->GetXpPixmap(), 3, 3), 0xFFFFFFFF);
    EXPECT_EQ(clone.GetDevelopmentParameters().GetUserParameter()->Exposure, 300);
}

TEST(BfImageThreads, StoresPixmapsWhileOthersLookForThem)
{
    BfImage image;
    std::atomic<bool> isDone = false;
    std::thread engine([&] {
        for (int i = 0; i < 300; ++i) {
            const auto pixmap = MakePixmap(20 + i % 5, 20);
            image.SetPixmap(pixmap, BF_RESOLUTION_PREVIEW);
            image.SetPixmap(pixmap, BF_RESOLUTION_SMALL);
        }
        isDone = true;
    });
    while (!isDone) {
        const auto pixmap = image.GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_SMALL);
        EXPECT_TRUE(!pixmap || pixmap->GetWidth() >= 20);
        image.InvalidatePixmapType(BF_PIXMAP_DISPLAY);
        EXPECT_LE(image.GetHistogram(0)[255], 480U);
        image.Clear();
    }
    engine.join();
}
