#include "Look.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QCommonStyle>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenuBar>
#include <QToolBar>
#include <QToolTip>
#include <gtest/gtest.h>

#include <memory>

namespace {

// Leaves its colours in the widgets, as that of Plasma does.
class DesktopStyle : public QCommonStyle
{
    void polish(QWidget* widget) override { widget->setPalette(Qt::white); }
    using QCommonStyle::polish;
};

class Window : public QMainWindow
{
public:
    Window()
    {
        menuBar()->addMenu("Edit");
        QToolBar* const tools = addToolBar("Tools");
        tools->addAction("Crop");
        m_zoom->setLineEdit(new QLineEdit);
        m_zoom->addItems({"Fit", "100 %"});
        tools->addWidget(m_zoom);
        setCentralWidget(new QLineEdit("Eggs"));
        resize(300, 100);
        show();
    }

    QImage GetPicture()
    {
        QApplication::processEvents();
        return grab().toImage();
    }

    QImage GetPictureOfZooms()
    {
        m_zoom->showPopup();
        const QImage picture = m_zoom->view()->window()->grab().toImage();
        m_zoom->hidePopup();
        return picture;
    }

private:
    QComboBox* const m_zoom = new QComboBox;
};

QImage GetPictureOfToolTip()
{
    QToolTip::showText({}, "Crop");
    for (QWidget* const widget : QApplication::topLevelWidgets()) {
        if (widget->inherits("QTipLabel")) {
            const std::unique_ptr<QWidget> tip(widget); // or the next one would be the same
            return tip->grab().toImage();
        }
    }
    return {};
}

void ChangeStyle()
{
    QApplication::setStyle(new DesktopStyle);
}

void ChangePalette()
{
    QApplication::setPalette(Qt::white);
}

void ChangeFont()
{
    QApplication::setFont(QFont("Serif", 20));
}

} // namespace

TEST(Look, StaysWhenTheDesktopChangesItsTheme)
{
    const QImage expected = Window().GetPicture();
    const QImage expectedZooms = Window().GetPictureOfZooms();
    const QImage expectedToolTip = GetPictureOfToolTip();
    ASSERT_FALSE(expectedToolTip.isNull());
    for (const auto change : {ChangeStyle, ChangePalette, ChangeFont, ChangeStyle}) {
        Window window;
        change();
        EXPECT_EQ(window.GetPicture(), expected);
        EXPECT_EQ(window.GetPictureOfZooms(), expectedZooms);
        EXPECT_EQ(Window().GetPicture(), expected);
        EXPECT_EQ(GetPictureOfToolTip(), expectedToolTip);
    }
}
