#include "LightboxView.h"

#include "BcHistogramView.h"
#include "BcLbViewController.h"
#include "BfConfiguration.h"
#include "BfOperationSettings.h"
#include "BrowserCore.h"
#include "Look.h"
#include "NavigatorLbView.h"

#include <QMouseEvent>
#include <QWheelEvent>

namespace {

class LightboxViewThreads : public BrowserCore
{
protected:
    LightboxViewThreads()
    {
        BfChangeViewMode(BF_VIEW_MODE_LIGHTBOX);
        m_view.resize(400, 300);
        m_view.show();
    }

    void ShowPicture(int width = 1000, int height = 800)
    {
        Lightbox().SetCurrentFile(WritePicture("a.JPG", width, height));
        // On a busy computer, a text stands there at first.
        WaitFor([&] {
            const XpSharedPtr<BcLbDocument> document = Lightbox().GetDocument();
            return document && document->GetNavigatorPixmap() && GetColor({200, 150}) != Look::canvas;
        });
    }

    static BcLbViewController& Lightbox() { return *BfGetLightboxViewController(); }
    static BcLbLayout GetLayout() { return Lightbox().GetDocument()->GetLayout(); }
    QColor GetColor(const QPoint& point) { return m_view.grab().toImage().pixelColor(point); }
    // The column of the picture that is painted there.
    int GetColumn(const QPoint& point) { return GetColor(point).green() * GetLayout().imageSize.w / 250; }
    bool ShowsColumn(const QPoint& point, int column) { return std::abs(GetColumn(point) - column) < 12; }

    static void Send(QWidget& widget, QEvent::Type type, const QPointF& point)
    {
        const bool isMove = type == QEvent::MouseMove;
        QMouseEvent event(type, point, widget.mapToGlobal(point), isMove ? Qt::NoButton : Qt::LeftButton,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {});
        QApplication::sendEvent(&widget, &event);
    }
    static void Drag(QWidget& widget, const std::vector<QPointF>& way)
    {
        Send(widget, QEvent::MouseButtonPress, way.front());
        for (const QPointF& point : way)
            Send(widget, QEvent::MouseMove, point);
        Send(widget, QEvent::MouseButtonRelease, way.back());
    }

    LightboxView m_view;
};

} // namespace

TEST_F(LightboxViewThreads, PaintThePartThatIsShown)
{
    EXPECT_EQ(GetColor({200, 150}), Look::canvas);
    ShowPicture();
    EXPECT_EQ(GetColor({5, 150}), Look::canvas); // beside the fitted picture
    QTest::mouseDClick(&m_view, Qt::LeftButton, {}, {200, 150});
    EXPECT_FALSE(GetLayout().fit);
    EXPECT_EQ(GetLayout().zoom, 100);
    WaitFor([&] { return ShowsColumn({10, 150}, 310) && ShowsColumn({390, 150}, 690); });

    // The picture follows the pointer.
    Drag(m_view, {{300, 150}, {200, 140}, {100, 150}});
    EXPECT_EQ(GetLayout().area, XpRect(501, 250, 901, 550));
    WaitFor([&] { return ShowsColumn({10, 150}, 510) && ShowsColumn({390, 150}, 890); });

    Lightbox().SetCurrentFile("");
    WaitFor([&] { return GetColor({200, 150}) == Look::canvas; });
}

TEST_F(LightboxViewThreads, MoveAndZoomWithKeysAndWheel)
{
    ShowPicture();
    Lightbox().ActualPixels();
    const auto turnWheel = [&](const QPoint& angle) {
        QWheelEvent event({200, 150}, m_view.mapToGlobal(QPointF(200, 150)), {}, angle, {}, {},
                          Qt::NoScrollPhase, false);
        QApplication::sendEvent(&m_view, &event);
    };
    const struct
    {
        int key;
        QPoint wheel;
        XpPoint corner; // of the picture's part
    } steps[] = {
        {260, {}, {300, 230}},
        {261, {}, {300, 250}},
        {262, {}, {280, 250}},
        {263, {}, {300, 250}},
        {256, {}, {300, 250}},
        {0, {0, 120}, {300, 230}},
        {0, {0, -120}, {300, 250}},
        {0, {120, 0}, {280, 250}},
        // Turns of less than a pixel add up.
        {0, {0, 4}, {280, 250}},
        {0, {0, 4}, {280, 249}},
    };
    for (const auto& [key, wheel, corner] : steps) {
        if (key)
            m_view.receiveKeyDown(key);
        else
            turnWheel(wheel);
        EXPECT_EQ(XpPoint({GetLayout().area.left, GetLayout().area.top}), corner)
            << key << " " << wheel.x() << " " << wheel.y();
    }
    m_view.receiveKeyDown(271);
    EXPECT_EQ(GetLayout().zoom, 200);
    m_view.receiveKeyDown(270);
    EXPECT_EQ(GetLayout().zoom, 100);
}

TEST_F(LightboxViewThreads, EnlargeWhatIsDoubleClicked)
{
    ShowPicture(); // 375 x 300 in the middle of the pane
    const struct
    {
        QPoint click;
        XpRect area;
    } cases[] = {
        {{200, 150}, {301, 250, 701, 550}},
        {{287, 180}, {446, 300, 846, 600}},
        {{15, 295}, {0, 492, 400, 792}}, // not beyond the left edge
    };
    for (const auto& [click, area] : cases) {
        Send(m_view, QEvent::MouseButtonDblClick, click);
        EXPECT_EQ(GetLayout().zoom, 100);
        EXPECT_EQ(GetLayout().area, area) << click.x();
        Send(m_view, QEvent::MouseButtonRelease, click);
        Send(m_view, QEvent::MouseButtonDblClick, click);
        EXPECT_TRUE(GetLayout().fit);
        Send(m_view, QEvent::MouseButtonRelease, click);
    }
}

TEST_F(LightboxViewThreads, LayAGridOnThePicture)
{
    ShowPicture();
    Lightbox().ActualPixels();
    Lightbox().SetGridMode(2); // 50 pixels, from the middle of the picture
    const auto countLines = [&] {
        const QImage image = m_view.grab().toImage();
        const auto isLine = [&](int x) { return image.pixelColor(x, 137) == Look::gridLine; };
        std::vector<int> lines;
        for (int x = 1; x < image.width() - 1; ++x)
            if (isLine(x) && !isLine(x - 1) && !isLine(x + 1)) // the picture has this grey too, but broader
                lines.push_back(x);
        return lines;
    };
    WaitFor([&] { return countLines() == std::vector<int>{50, 100, 150, 200, 250, 300, 350}; });
    Lightbox().Scroll(10, 0); // they move with it
    WaitFor([&] { return countLines() == std::vector<int>{40, 90, 140, 190, 240, 290, 340, 390}; });
    Lightbox().SetGridMode(0);
    WaitFor([&] { return countLines().empty(); });
}

TEST_F(LightboxViewThreads, MoveThePictureWithTheNavigator)
{
    auto& navigator = *m_view.findChild<NavigatorLbView*>();
    ShowPicture(2000, 3000);
    EXPECT_FALSE(navigator.isVisible()); // the whole picture is seen
    Lightbox().ActualPixels();
    WaitFor([&] { return navigator.isVisible(); });
    EXPECT_EQ(navigator.geometry(), QRect(400 - 20 - 106, 300 - 20 - 160, 106, 160));

    const XpRect before = GetLayout().area;
    Drag(navigator, {{5, 5}, {20, 20}}); // beside the frame
    EXPECT_EQ(GetLayout().area, before);
    Drag(navigator, {{53, 80}, {60, 80}, {63, 70}});
    EXPECT_NEAR(GetLayout().area.left, before.left + 10 * 2000 / 106, 2);
    EXPECT_NEAR(GetLayout().area.top, before.top - 10 * 3000 / 160, 2);
    Drag(navigator, {{63, 70}, {-500, 70}});
    EXPECT_EQ(GetLayout().area.left, 0);

    Lightbox().SetShowNavigator(false);
    WaitFor([&] { return !navigator.isVisible(); });
}

TEST_F(LightboxViewThreads, ShowTheHistogramOfAPicture)
{
    auto& histogram = *m_view.findChild<BcHistogramView*>();
    Lightbox().SetShowHistogram(true);
    QTest::qWait(20);
    EXPECT_FALSE(histogram.isVisible());
    ShowPicture();
    WaitFor([&] { return histogram.isVisible(); });
    EXPECT_EQ(histogram.geometry(), QRect(20, 300 - 20 - 120, 130, 120));
    // Every grey occurs about as often.
    WaitFor([&] { return GetColor({20 + 60, 300 - 20 - 10}).lightness() > 100; });
    Lightbox().SetShowHistogram(false);
    WaitFor([&] { return !histogram.isVisible(); });
}
