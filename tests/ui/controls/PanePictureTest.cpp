#include "BfDisplayPixels.h"
#include "BfDocument.h"
#include "BfPixmapCache.h"
#include "BmPanePicture.h"
#include "WaitWithWindows.h"

#include <gtest/gtest.h>

namespace {

// What a pane paints of a small picture whose pixels are all different: red counts columns, green rows.
class PanePictureThreads : public testing::Test
{
protected:
    PanePictureThreads()
    {
        EXPECT_EQ(m_pixmap->Resize(60, 40), XpOK);
        for (int y = 0; y < 40; ++y)
            for (int x = 0; x < 60; ++x) {
                xpint8u* const pixel = m_pixmap->GetXpPixmap()->Row(y) + 4 * x;
                pixel[0] = xpint8u(4 * x);
                pixel[1] = xpint8u(4 * y);
                pixel[2] = 0;
            }
    }

    QImage Make(double scale, const QRect& area)
    {
        return Make({m_document, m_pixmap, {10, 5, 50, 35}, scale, area, {3, 4}});
    }
    QImage Make(const BmPanePictureMaker::Job& job)
    {
        m_isFinished = false;
        m_maker.Make(job);
        EXPECT_TRUE(WaitWithWindows([&] { return m_isFinished.load(); }));
        EXPECT_EQ(m_maker.Get().place, QPoint(3, 4));
        return m_maker.Get().image;
    }

    std::atomic<bool> m_isFinished = false;
    const XpSharedPtr<BfDocument> m_document = BfDocument::Create(std::make_shared<BfDocSummary>("a.PNX"));
    const XpSharedPtr<BfPixmapCache> m_pixmap = std::make_shared<BfPixmapCache>(BF_PIXMAP_DISPLAY);
    BmPanePictureMaker m_maker{[this] { m_isFinished = true; }};
};

TEST_F(PanePictureThreads, ShowsSinglePixelsFromActualSizeOn)
{
    for (const double scale : {1.0, 2.0, 2.5, 4.0}) {
        const QImage image = Make(scale, {7, 9, 30, 20});
        ASSERT_EQ(image.size(), QSize(30, 20));
        for (int y = 0; y < 20; ++y)
            for (int x = 0; x < 30; ++x) {
                const QRgb color = image.pixel(x, y);
                ASSERT_EQ(qRed(color), 4 * (10 + int((7 + x) / scale))) << scale << ": " << x;
                ASSERT_EQ(qGreen(color), 4 * (5 + int((9 + y) / scale))) << scale << ": " << y;
            }
    }
}

TEST_F(PanePictureThreads, AveragesWhatAPixelOfTheScreenCovers)
{
    // The middle of what it covers, because the colours rise evenly.
    for (const double scale : {0.5, 0.3, 0.1}) {
        const QSize size(int(40 * scale), int(30 * scale));
        const QImage image = Make(scale, {{0, 0}, size});
        ASSERT_EQ(image.size(), size);
        for (int x = 0; x < size.width(); ++x)
            EXPECT_NEAR(qRed(image.pixel(x, 0)), 4 * (10 + (x + 0.5) / scale - 0.5), 1.01)
                << scale << ": " << x;
        for (int y = 0; y < size.height(); ++y)
            EXPECT_NEAR(qGreen(image.pixel(0, y)), 4 * (5 + (y + 0.5) / scale - 0.5), 1.01)
                << scale << ": " << y;
        // A picture that is scrolled keeps its pixels.
        const QImage part = Make(scale, {1, 1, size.width() - 1, size.height() - 1});
        EXPECT_EQ(part, image.copy(1, 1, size.width() - 1, size.height() - 1)) << scale;
    }
}

TEST_F(PanePictureThreads, MarksWhatIsClippedAndLeavesThePictureAlone)
{
    std::fill_n(m_pixmap->GetXpPixmap()->Row(0), 60 * 20 * 4, xpint8u{255});
    for (const double scale : {0.5, 1.0, 2.0}) {
        const int side = int(40 * scale);
        const QImage image = Make({m_document,
                                   m_pixmap,
                                   {0, 0, 60, 40},
                                   scale,
                                   {0, 0, side, side},
                                   {3, 4},
                                   {},
                                   BF_WARNING_HIGHLIGHTS,
                                   {10, 0, 60, 40}});
        const auto at = [&](int x, int y) { return image.pixel(int(x * scale), int(y * scale)); };
        EXPECT_EQ(at(20, 10), qRgb(255, 0, 255)) << scale;
        EXPECT_EQ(at(4, 10), qRgb(255, 255, 255)) << scale << ": outside of what is shown as the picture";
        EXPECT_NEAR(qRed(at(20, 30)), 80, 3) << scale;
    }
    EXPECT_EQ(m_pixmap->GetXpPixmap()->Row(10)[20 * 4 + 1], 255) << "for the readout and the histogram";
}

TEST_F(PanePictureThreads, ShowsARoughPictureInThePlaceOfTheFullOneWithoutItsSteps)
{
    const auto full = std::make_shared<BfPixmapCache>(BF_PIXMAP_DISPLAY);
    ASSERT_EQ(full->Resize(240, 160), XpOK);
    ScalePixmapNearest(full->GetXpPixmap(), m_pixmap->GetXpPixmap(), {});
    for (const double scale : {0.7, 0.34, 0.1}) {
        const QRect area(3, 2, int(240 * scale) - 3, int(160 * scale) - 2);
        const QImage expected = Make({m_document, full, {0, 0, 240, 160}, scale, area, {3, 4}});
        const QImage image = Make({.document = nullptr,
                                   .pixmap = nullptr,
                                   .picture = {0, 0, 60, 40},
                                   .scale = scale * 4,
                                   .area = area,
                                   .place = {3, 4},
                                   .rough = m_pixmap->GetXpPixmap()->GetPrivateHandle()});
        ASSERT_EQ(image.size(), area.size());
        for (int y = 0; y < area.height(); ++y)
            for (int x = 0; x < area.width(); ++x) {
                ASSERT_NEAR(qRed(image.pixel(x, y)), qRed(expected.pixel(x, y)), 2) << scale << ": " << x;
                ASSERT_NEAR(qGreen(image.pixel(x, y)), qGreen(expected.pixel(x, y)), 2) << scale << ": " << y;
            }
        for (int x = 1; x < area.width() && scale == 0.7; ++x)
            EXPECT_LE(qRed(image.pixel(x, 0)) - qRed(image.pixel(x - 1, 0)), 2)
                << x; // the next pixel has 4 more
    }
}

TEST_F(PanePictureThreads, ShowsNothingOfAFormerDocument)
{
    for (int i = 0; i < 20; ++i) {
        m_maker.Make({m_document, m_pixmap, {0, 0, 60, 40}, 1, {0, 0, 60, 40}, {}});
        m_maker.Clear();
        EXPECT_TRUE(m_maker.Get().image.isNull());
    }
    // The picture may have been turned since it was asked for.
    m_maker.Make({m_document, m_pixmap, {0, 0, 40, 60}, 1, {0, 0, 40, 60}, {}});
    EXPECT_FALSE(Make(1, {0, 0, 30, 20}).isNull());
}

} // namespace
