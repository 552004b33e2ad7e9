#include "BfPixmapCache.h"
#include "Pixels.h"

#include <gtest/gtest.h>

TEST(BfPixmap, TurnsPixelsAndTilesTogether)
{
    struct Case
    {
        int from;
        int to;
        XpPoint corner; // where the pixel at (69, 0) goes, and with it the only tile
    };
    // 70 x 40 pixels, so that a turn takes several steps.
    const Case cases[] = {
        {0, 1, {0, 0}}, {0, 2, {0, 39}}, {0, 3, {39, 69}}, {3, 1, {0, 39}}, {2, 1, {39, 69}}};
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << c.from << " to " << c.to);
        const XpSharedPtr<XpPixmapNSImageRGBA8> before = MakeColourful(70, 40);
        BfPixmapCache pixmap(before);
        pixmap.SetRotateDirection(c.from);
        pixmap.GetTileArray()->SetTiles({BfTile({69, 0, 70, 1})});
        pixmap.GetTileArray()->ValidateAll();
        pixmap.Rotate(c.to);
        const auto* after = pixmap.GetXpPixmap();
        EXPECT_EQ(PixelAt(*after, c.corner.x, c.corner.y), PixelAt(*before, 69, 0));
        const BfTile tile = pixmap.GetTileArray()->GetTiles().at(0);
        EXPECT_EQ(tile.GetRect(), XpRect(c.corner, {1, 1}));
        EXPECT_TRUE(tile.IsValid());

        // Every pixel is there again after the way back.
        pixmap.Rotate(c.from);
        EXPECT_EQ(PixelsOf(*pixmap.GetXpPixmap()), PixelsOf(*before));
    }
}

TEST(BfPixmap, GivesACopyPixelsOfItsOwn)
{
    BfPixmapCache pixmap(MakeColourful(4, 3));
    pixmap.SetRotateDirection(2);
    pixmap.GetXpPixmap()->GetPrivateHandle()->SetProfile(XpDisplayProfile::WorkingSpace);
    pixmap.GetTileArray()->SetTiles({BfTile({0, 0, 4, 3})});
    pixmap.GetTileArray()->ValidateAll();
    const auto copy = pixmap.Clone();
    EXPECT_EQ(PixelsOf(*copy->GetXpPixmap()), PixelsOf(*pixmap.GetXpPixmap()));
    EXPECT_EQ(copy->GetXpPixmap()->GetPrivateHandle()->GetProfile(), XpDisplayProfile::WorkingSpace);
    EXPECT_EQ(copy->GetRotateDirection(), 2);
    EXPECT_FALSE(copy->GetTileArray()->AreAllValid());
    PixelAt(*copy->GetXpPixmap(), 0, 0) ^= 1;
    EXPECT_NE(PixelsOf(*copy->GetXpPixmap()), PixelsOf(*pixmap.GetXpPixmap()));
}

TEST(BfPixmap, IsCoveredByTiles)
{
    struct Case
    {
        XpSize size;
        int margin;
        size_t count;
        XpRect first;
        XpRect last;
    };
    const Case cases[] = {
        {{1000, 600}, 0, 12, {0, 0, 256, 256}, {768, 512, 1000, 600}},
        {{1000, 600}, 8, 12, {8, 8, 256, 256}, {768, 512, 992, 592}},
        {{512, 512}, 0, 4, {0, 0, 256, 256}, {256, 256, 512, 512}},
        {{512, 512}, 256, 4, {}, {}},
    };
    for (const Case& c : cases) {
        const auto pixmap = std::make_shared<BfPixmapCache>(BF_PIXMAP_DISPLAY);
        ASSERT_EQ(pixmap->Resize(c.size.w, c.size.h), XpOK);
        ASSERT_EQ(BuildTileGrid(pixmap, {256, 256}, *pixmap->GetTileArray(), c.margin), XpOK);
        const auto tiles = pixmap->GetTileArray()->GetTiles();
        ASSERT_EQ(tiles.size(), c.count);
        EXPECT_EQ(tiles.front().GetRect(), c.first);
        EXPECT_EQ(tiles.back().GetRect(), c.last);
        EXPECT_FALSE(tiles.front().IsValid());
    }
    BfTileArray tiles;
    EXPECT_EQ(BuildTileGrid(nullptr, {256, 256}, tiles, 0), XpErrNoObject);
}
