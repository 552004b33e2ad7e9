#include "Look.h"
#include "LuvaraStyle.h"

#include <QAbstractItemView>
#include <QAction>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QGroupBox>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>
#include <QToolButton>
#include <gtest/gtest.h>

namespace {

// The column where the text begins, behind the tick or radio button.
int FindText(QAbstractButton& button)
{
    constexpr int textStart = 16; // at least
    button.resize(button.sizeHint());
    const QImage picture = button.grab().toImage();
    for (int x = textStart; x < picture.width(); ++x)
        for (int y = 0; y < picture.height(); ++y)
            if (picture.pixel(x, y) != picture.pixel(textStart, 0))
                return x;
    return -1;
}

// As with GNOME's theme, which lets Return press whatever has the focus.
template <class Control>
class InGnome : public Control
{
    void keyPressEvent(QKeyEvent* event) override { event->accept(); }
};

} // namespace

// Bars and lists keep their heights with every font of the desktop, for Noto Sans is higher than others.
TEST(LuvaraStyle, KeepsHeightsWithAHighFont)
{
    LuvaraStyle style;
    QFont font;
    font.setPixelSize(15);

    QToolButton layoutSwitch;
    layoutSwitch.setStyle(&style);
    layoutSwitch.setFont(font);
    layoutSwitch.setText("Edit");
    layoutSwitch.setIcon(QPixmap(16, 16));
    layoutSwitch.setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    EXPECT_EQ(layoutSwitch.sizeHint().height(), Look::iconButtonSize);

    QMenu menu;
    menu.setStyle(&style);
    menu.setFont(font);
    EXPECT_EQ(menu.actionGeometry(menu.addAction("Rotate")).height(), Look::listRowHeight);

    QComboBox list;
    list.setStyle(&style);
    list.setFont(font);
    list.addItems({"JPEG", "TIFF"});
    list.showPopup();
    EXPECT_EQ(list.view()->visualRect(list.model()->index(0, 0)).height(), Look::listRowHeight);
    list.hidePopup();
}

// If the list lay on top of the field, the release of a slow click would choose an entry, which may be
// another than the typed text.
TEST(LuvaraStyle, OpensListsBelowFields)
{
    LuvaraStyle style;
    QComboBox zooms;
    zooms.setStyle(&style);
    zooms.setEditable(true);
    zooms.addItems({"Fit", "100 %"});
    zooms.move(100, 100);
    zooms.show();
    zooms.showPopup();
    const QPoint click = zooms.mapToGlobal(zooms.rect().center());
    EXPECT_FALSE(zooms.view()->window()->geometry().contains(click));
    zooms.hidePopup();
}

TEST(LuvaraStyle, LetsReturnPressTheButtonsOfWindows)
{
    QWidget window;
    QPushButton button("Open", &window);
    int clickCount = 0;
    QObject::connect(&button, &QPushButton::clicked, [&] { ++clickCount; });
    window.show();
    QTest::keyClick(&button, Qt::Key_Return);
    EXPECT_EQ(clickCount, 1);
}

TEST(LuvaraStyle, LeavesReturnToTheDefaultButtonOfDialogs)
{
    QDialog dialog;
    InGnome<QCheckBox> tick;
    InGnome<QRadioButton> radio;
    InGnome<QGroupBox> group;
    InGnome<QComboBox> list;
    InGnome<QPushButton> stop;
    stop.setAutoDefault(false);
    InGnome<QComboBox> field;
    field.setEditable(true);
    QPushButton save;
    save.setDefault(true);
    int saveCount = 0;
    QObject::connect(&save, &QPushButton::clicked, [&] { ++saveCount; });
    for (QWidget* control :
         std::initializer_list<QWidget*>{&tick, &radio, &group, &list, &stop, &field, &save})
        control->setParent(&dialog);
    dialog.show();
    for (QWidget* control : std::initializer_list<QWidget*>{&tick, &radio, &group, &list, &stop}) {
        saveCount = 0;
        QTest::keyClick(control, Qt::Key_Return);
        QTest::keyClick(control, Qt::Key_Enter);
        EXPECT_EQ(saveCount, 2) << control->metaObject()->className();
    }
    QTest::keyClick(&field, Qt::Key_Return);
    EXPECT_EQ(saveCount, 2) << "it may mean the typed text";
}

// Ticks and radio buttons may stand one above the other.
TEST(LuvaraStyle, WritesBesideTicksAndRadioButtonsInOneColumn)
{
    LuvaraStyle style;
    QCheckBox tick("Histogram");
    QRadioButton radio("Histogram");
    tick.setStyle(&style);
    radio.setStyle(&style);
    EXPECT_GT(FindText(tick), 0);
    EXPECT_EQ(FindText(tick), FindText(radio));
}
