#include "HistogramView.h"

#include "ShownPicture.h"

#include <QMenu>
#include <QPushButton>
#include <QTest>
#include <QToolButton>
#include <gtest/gtest.h>

namespace {

class HistogramPaletteThreads : public ShownPicture
{
protected:
    HistogramPaletteThreads()
    {
        // Red, green and blue each have a place of their own.
        const XpSharedPtr<BfPixmap> pixmap = ShowPixmap(300, 300, BF_RESOLUTION_FULL);
        for (int y = 0; y < 300; ++y)
            for (int x = 0; x < 300; ++x) {
                xpint8u* const pixel = pixmap->GetXpPixmap()->Row(y) + ptrdiff_t{4} * x;
                pixel[0] = xpint8u(40 + x % 20);
                pixel[1] = xpint8u(120 + x % 20);
                pixel[2] = xpint8u(200 + x % 20);
            }
        m_document->GetImage(0)->ComputeHistograms(pixmap->GetXpPixmap());
        view.resize(324, view.height());
        view.show();
    }

    // How many pixels of the drawing are mainly red, green and blue.
    std::array<int, 3> CountColors()
    {
        const QImage drawing = view.grab(QRect(12, 24, 258, 100)).toImage();
        std::array<int, 3> counts{};
        for (int y = 0; y < drawing.height(); ++y)
            for (int x = 0; x < drawing.width(); ++x) {
                const QColor color = drawing.pixelColor(x, y);
                const int values[] = {color.red(), color.green(), color.blue()};
                for (size_t i = 0; i < 3; ++i)
                    counts[i] += values[i] > values[(i + 1) % 3] + 30 && values[i] > values[(i + 2) % 3] + 30;
            }
        return counts;
    }
    std::vector<bool> GetEnabled() const
    {
        std::vector<bool> enabled;
        for (const QPushButton* button : view.findChildren<QPushButton*>())
            enabled.push_back(button->isEnabled());
        return enabled;
    }
    void Choose(int entry) { view.findChild<QMenu*>()->actions()[entry]->trigger(); }

    HistogramView view;
};

} // namespace

TEST_F(HistogramPaletteThreads, ShowsTheChannelsOfTheMenu)
{
    EXPECT_EQ(CountColors(), (std::array<int, 3>{}));
    Post(BF_NOTIFY_DOCUMENT_LOADED, m_document);
    for (const int count : CountColors())
        EXPECT_GT(count, 100);
    EXPECT_EQ(GetEnabled(), std::vector<bool>(4, true));

    Choose(2);
    EXPECT_EQ(view.findChild<QToolButton*>()->text(), "Brightness");
    EXPECT_EQ(CountColors(), (std::array<int, 3>{}));
    EXPECT_EQ(GetEnabled(), (std::vector<bool>{false, false, false, true}));
    Choose(1);
    EXPECT_GT(CountColors()[0], 100);
    EXPECT_EQ(GetEnabled(), (std::vector<bool>{true, true, true, false}));
}

TEST_F(HistogramPaletteThreads, BringsAChannelToTheFront)
{
    Post(BF_NOTIFY_DOCUMENT_LOADED, m_document);
    const QImage before = view.grab().toImage();
    QPushButton* const green = view.findChildren<QPushButton*>()[1];
    green->click();
    EXPECT_NE(view.grab().toImage(), before);
    EXPECT_TRUE(green->isChecked()); // as all that are shown
    view.findChildren<QPushButton*>()[3]->click();
    EXPECT_EQ(view.grab().toImage(), before);
}
