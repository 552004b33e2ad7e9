#include "BfHistogramImage.h"

#include <gtest/gtest.h>

namespace {

using Pixel = std::array<int, 3>;

constexpr Pixel ground{0x26, 0x26, 0x26};

// Has one column for each value, and 100 rows.
class Histogram : public testing::Test
{
protected:
    Histogram()
    {
        EXPECT_EQ(m_picture.Create(100, 2), XpOK);
        EXPECT_EQ(m_image.Resize(258, 100), XpOK);
        m_image.SetChannelVisible(3, false);
    }

    void Fill(int fromX, int toX, Pixel color)
    {
        for (int y = 0; y < 2; ++y)
            for (int x = fromX; x < toX; ++x)
                for (int i = 0; i < 3; ++i)
                    m_picture.Row(y)[4 * x + i] = xpint8u(color[size_t(i)]);
    }
    void Count(const XpRect& area = {0, 0, 100, 2})
    {
        EXPECT_EQ(m_image.ComputeHistograms(&m_picture, area), XpOK);
        m_image.Draw();
    }
    // At the column of a value.
    Pixel At(int value, int row) const
    {
        const xpint8u* pixel = m_image.GetPixmapCache()->GetXpPixmap()->Row(row) + 4 * (value + 1);
        return {pixel[0], pixel[1], pixel[2]};
    }

    XpPixmapNSImageRGBA8 m_picture;
    BfHistogramImage m_image{BfHistogramImage::Style::Colored};
};

} // namespace

TEST_F(Histogram, ShowsHowOftenEachValueOccurs)
{
    Fill(0, 80, {200, 50, 60});
    Fill(80, 100, {10, 50, 60}); // a quarter as often
    Count();
    EXPECT_EQ(At(200, 1), At(200, 98));
    EXPECT_NE(At(200, 1), ground);
    EXPECT_EQ(At(10, 70), ground);
    EXPECT_NE(At(10, 80), ground);
    EXPECT_EQ(At(12, 98), ground);

    // Only a part, whatever the caller believes the size to be.
    Count({80, 0, 200, 50});
    EXPECT_EQ(At(200, 50), ground);
    EXPECT_NE(At(10, 50), ground);
}

TEST_F(Histogram, MixesEqualPartsToGrey)
{
    for (int i = 0; i < 50; ++i) {
        const int tone = i % 10;
        Fill(i, i + 1, {30 + tone, 30 + tone, 30 + tone});
        Fill(50 + i, 51 + i, {90 + tone, 90 + tone, 30 + tone});
    }
    Count();
    const Pixel grey = At(35, 50);
    EXPECT_EQ(grey[0], grey[1]);
    EXPECT_EQ(grey[1], grey[2]);
    const Pixel yellow = At(95, 50);
    EXPECT_EQ(yellow[0], yellow[1]);
    EXPECT_GT(yellow[1], yellow[2]);
}

TEST_F(Histogram, ShowsTheChosenChannels)
{
    Fill(0, 100, {100, 100, 100});
    Count();
    m_image.SetChannelVisible(0, false);
    m_image.SetChannelVisible(2, false);
    m_image.SetChannelVisible(7, false);
    const XpSharedPtr<BfPixmap> before = m_image.GetPixmapCache();
    const std::vector<xpint8u> painted(before->GetXpPixmap()->buffer,
                                       before->GetXpPixmap()->buffer + before->GetXpPixmap()->bytes);
    m_image.Draw();
    EXPECT_GT(At(100, 50)[1], At(100, 50)[0]);

    // The line of the channel in front lies above the others.
    m_image.SetChannelVisible(0, true);
    m_image.BringChannelToFront(0);
    m_image.Draw();
    const Pixel red = At(100, 0);
    m_image.BringChannelToFront(1);
    m_image.Draw();
    EXPECT_GT(red[0], red[1]);
    EXPECT_GT(At(100, 0)[1], At(100, 0)[0]);

    // Whoever still paints the first one is not disturbed.
    EXPECT_TRUE(std::equal(painted.begin(), painted.end(), before->GetXpPixmap()->buffer));
}
