#include "PXPixmapT.h"
#include "PreviewJpeg.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

using PNXWriter::PXPixmapT;

namespace {

PXPixmapT Strip(const std::vector<uint8_t>& greys)
{
    PXPixmapT picture(static_cast<int>(greys.size()), 1);
    for (size_t i = 0; i < greys.size(); ++i)
        std::fill_n(picture.GetRow(0) + 4 * i, 3, greys[i]);
    return picture;
}

std::vector<uint8_t> GreensOf(const PXPixmapT& picture)
{
    std::vector<uint8_t> greens(picture.GetWidth());
    for (int x = 0; x < picture.GetWidth(); ++x)
        greens[x] = picture.GetRow(0)[4 * x + 1];
    return greens;
}

} // namespace

TEST(PXPixmapT, Resizes)
{
    struct Case
    {
        std::vector<uint8_t> from;
        std::vector<uint8_t> to;
    };
    const Case cases[] = {
        {{0, 100, 200, 255}, {50, 227}},
        {{0, 100, 200, 255, 9}, {50, 227}},
        {{0, 101, 200}, {0, 50, 101, 150, 200}},
        {{10, 20, 30, 40, 50, 61, 71}, {15, 35, 55}},
        {{10, 30}, {20}},
    };
    for (const Case& c : cases) {
        PXPixmapT picture = Strip(c.from);
        picture.Resize(static_cast<int>(c.to.size()), 1);
        EXPECT_EQ(GreensOf(picture), c.to);
    }
}

TEST(PXPixmapT, CentresThumbnailsBetweenBlackBars)
{
    struct Case
    {
        int width;
        int height;
        int left;
        int top;
    };
    for (const Case& c : {Case{1616, 1080, 0, 7}, {1080, 1080, 20, 0}, {160, 120, 0, 0}}) {
        PXPixmapT picture(c.width, c.height);
        std::fill_n(picture.GetRow(0), 4 * c.width * c.height, 255);
        picture.FitInto(160, 120);
        ASSERT_EQ(picture.GetHeight(), 120);
        const auto grey = [&picture](int x, int y) { return picture.GetRow(y)[4 * x]; };
        EXPECT_EQ(grey(c.left, c.top), 255);
        EXPECT_EQ(grey(159 - c.left, 119 - c.top), 255);
        EXPECT_TRUE(c.left == 0 || grey(c.left - 1, 60) == 0);
        EXPECT_TRUE(c.top == 0 || grey(80, c.top - 1) == 0);
    }
}

TEST(PreviewJpeg, TakesTheBestQualityThatFits)
{
    PXPixmapT picture(160, 120);
    for (int y = 0; y < 120; ++y)
        for (int i = 0; i < 4 * 160; ++i)
            picture.GetRow(y)[i] =
                static_cast<uint8_t>(128 + 100 * std::sin((i / 4 + i % 4 * 20) / 17.0) * std::cos(y / 13.0));
    std::vector<uint8_t> at60;
    std::vector<uint8_t> better;
    ASSERT_EQ(PNXWriter::EncodeJpeg(picture, 60, at60), 0);
    ASSERT_EQ(PNXWriter::EncodeJpeg(picture, 70, better, true), 0);

    // Code tables that are made for the picture save room for a better quality.
    std::vector<uint8_t> jpeg;
    EXPECT_EQ(PNXWriter::EncodeJpegFitting(picture, at60.size(), jpeg), 0);
    EXPECT_EQ(jpeg, better);
    EXPECT_EQ(PNXWriter::EncodeJpegFitting(picture, 500, jpeg), 0);
    EXPECT_TRUE(jpeg.empty());
}
