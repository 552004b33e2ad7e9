#include "BmNavigatorPanel.h"

#include "ShownPicture.h"
#include "WaitWithWindows.h"

#include <QTest>
#include <gtest/gtest.h>
#include <sys/resource.h>

namespace {

class NavigatorPanelThreads : public ShownPicture
{
protected:
    NavigatorPanelThreads()
    {
        view.resize(600, 400);
        view.show();
        navigator.setShowStatus(true);
    }

    void Show(const XpRect& visible, int zoomMode = BF_ZOOM_FREE)
    {
        m_settings.SetZoomMode(zoomMode);
        m_settings.SetVisibleRect(visible);
        Post(BF_NOTIFY_DOCUMENT_LOADED, m_document);
        QTest::qWait(0);
    }
    void Drag(const QPoint& from, const QPoint& way)
    {
        QTest::mousePress(&navigator, Qt::LeftButton, {}, from);
        QTest::mouseMove(&navigator, from + way);
        QTest::mouseRelease(&navigator, Qt::LeftButton, {}, from + way);
    }

    QWidget view;
    BmNavigatorPanel& navigator = *new BmNavigatorPanel(&view);
};

} // namespace

TEST_F(NavigatorPanelThreads, IsSeenWhileAPartOfThePictureIsHidden)
{
    const XpRect part(0, 0, 800, 600);
    Show(part);
    EXPECT_TRUE(navigator.isVisible());
    Show(part, BF_ZOOM_FIT);
    EXPECT_FALSE(navigator.isVisible());
    Show({0, 0, 1590, 1190}); // as good as all
    EXPECT_FALSE(navigator.isVisible());
    Show({0, 0, 1600, 600});
    EXPECT_TRUE(navigator.isVisible());
    navigator.setShowStatus(false);
    EXPECT_FALSE(navigator.isVisible());
    navigator.setShowStatus(true);
    EXPECT_TRUE(navigator.isVisible());
    Post(BF_NOTIFY_DOCUMENT_CLOSED, m_document);
    EXPECT_TRUE(WaitWithWindows([&] { return !navigator.isVisible(); }));
}

TEST_F(NavigatorPanelThreads, HasThePictureInTheCornerOfTheView)
{
    struct Case
    {
        XpSize picture;
        QSize navigator;
    };
    for (const Case& c :
         {Case{{1200, 1200}, {120, 120}}, {{1500, 1000}, {120, 80}}, {{1000, 1500}, {80, 120}}}) {
        const XpSharedPtr<BfPixmap> pixmap = ShowPixmap(c.picture.w, c.picture.h, BF_RESOLUTION_FULL);
        for (int y = 0; y < c.picture.h; ++y) // red at the left, green at the right
            for (int x = 0; x < c.picture.w; ++x)
                pixmap->GetXpPixmap()->Row(y)[4 * x + (x < c.picture.w / 2 ? 1 : 0)] = 0;
        Show({0, 0, 500, 500});
        EXPECT_EQ(navigator.size(), c.navigator);
        EXPECT_EQ(navigator.geometry().topRight(), QPoint(579, 20));
        const auto isShown = [&] {
            const QImage image = navigator.grab().toImage();
            const int y = image.height() - 10;
            return image.pixelColor(10, y).green() < 20 && image.pixelColor(10, y).blue() > 50 &&
                   image.pixelColor(image.width() - 10, y).red() < 20;
        };
        EXPECT_TRUE(WaitWithWindows(isShown));
    }
    view.resize(500, 400);
    EXPECT_EQ(navigator.geometry().right(), 479);
}

TEST_F(NavigatorPanelThreads, ShowsAPictureThatIsOnePixelWideWithoutFillingTheMemory)
{
    const auto getPeak = [] { // in KB
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss;
    };
    ShowPixmap(1, 2'000'000, BF_RESOLUTION_FULL);
    const long before = getPeak();
    Show({0, 0, 1, 500});
    EXPECT_TRUE(
        WaitWithWindows([&] { return navigator.grab().toImage().pixelColor(8, 60) != QColor(Qt::black); }));
    EXPECT_LT(getPeak(), before + 500'000);
}

TEST_F(NavigatorPanelThreads, ScrollsTheViewWithItsFrame)
{
    Show({0, 0, 800, 600}); // the upper left quarter: 4 to 60, 4 to 45
    Drag({100, 70}, {-10, -10});
    EXPECT_EQ(m_settings.GetVisibleRect(), XpRect(0, 0, 800, 600));
    Drag({10, 10}, {28, 0}); // of 112 pixels
    EXPECT_EQ(m_settings.GetVisibleRect(), XpRect(400, 0, 1200, 600));
    Drag({40, 10}, {200, 200}); // to the very last pixel
    EXPECT_EQ(m_settings.GetVisibleRect(), XpRect(800, 600, 1600, 1200));
    Drag({100, 70}, {-1000, 0});
    EXPECT_EQ(m_settings.GetVisibleRect(), XpRect(0, 600, 800, 1200));

    // A drag that loses its navigator doesn't keep the frame from following the view.
    QTest::mousePress(&navigator, Qt::LeftButton, {}, {10, 70});
    navigator.setShowStatus(false);
    navigator.setShowStatus(true);
    Show({800, 0, 1600, 600});
    Drag({100, 10}, {0, 82});
    EXPECT_EQ(m_settings.GetVisibleRect(), XpRect(800, 600, 1600, 1200));
}
