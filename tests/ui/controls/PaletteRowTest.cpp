#include "PaletteRow.h"

#include "IconButton.h"
#include "NumberField.h"
#include "PaletteSlider.h"
#include "WaitWithWindows.h"

#include <QComboBox>
#include <QDialog>
#include <QScrollArea>
#include <QStyleOption>
#include <QTest>
#include <gtest/gtest.h>

#include <utility>

namespace {

// A row that writes down what it tells its palette.
class PaletteRowTest : public testing::Test
{
protected:
    PaletteRowTest()
    {
        QObject::connect(&row, &PaletteRow::Changed,
                         [this](int value) { told += QString::number(value) + ' '; });
        QObject::connect(&row, &PaletteRow::Finished, [this] { told += "finished "; });
        row.show();
    }

    // Where the knob stands for a value.
    QPoint At(int value) const
    {
        const int length = row.slider->width() - 8;
        return {4 + (value - row.slider->minimum()) * length /
                        (row.slider->maximum() - row.slider->minimum()),
                11};
    }
    QString TakeTold() { return std::exchange(told, {}); }

    PaletteRow row{{.minimum = -80, .maximum = 80, .step = 10}};
    QString told;
};

} // namespace

TEST_F(PaletteRowTest, MakesOneStepOfADrag)
{
    QTest::mousePress(row.slider, Qt::LeftButton, {}, At(40));
    EXPECT_EQ(TakeTold(), "40 ");
    QTest::mouseMove(row.slider, At(20));
    QTest::mouseMove(row.slider, At(-20));
    row.ShowValue(70); // a refresh
    EXPECT_EQ(row.GetValue(), -20);
    EXPECT_EQ(row.field->text(), "-20");
    EXPECT_EQ(TakeTold(), "");
    QTest::mouseRelease(row.slider, Qt::LeftButton, {}, At(-20));
    EXPECT_EQ(TakeTold(), "-20 finished ");
    row.ShowValue(70);
    EXPECT_EQ(row.GetValue(), 70);
    EXPECT_EQ(row.field->text(), "70");
    EXPECT_EQ(TakeTold(), "");
}

TEST_F(PaletteRowTest, HoldsTheKnobWhereItWasGripped)
{
    const QPoint edge(3, 0);
    QTest::mousePress(row.slider, Qt::LeftButton, {}, At(0) + edge);
    QTest::mouseRelease(row.slider, Qt::LeftButton, {}, At(0) + edge);
    EXPECT_EQ(TakeTold(), ""); // a mere click changes no picture

    QTest::mousePress(row.slider, Qt::LeftButton, {}, At(0) + edge);
    QTest::mouseMove(row.slider, At(40) + edge);
    QTest::mouseRelease(row.slider, Qt::LeftButton, {}, At(40) + edge);
    EXPECT_EQ(TakeTold(), "40 finished ");
}

TEST_F(PaletteRowTest, EndsADragThatIsTakenAway)
{
    QTest::mousePress(row.slider, Qt::LeftButton, {}, At(40));
    QTest::mouseMove(row.slider, At(60));
    TakeTold();
    row.setEnabled(false); // the version as shot is edited now: it must not get the value
    EXPECT_EQ(TakeTold(), "finished ");
    row.ShowValue(0);
    EXPECT_EQ(row.GetValue(), 0);
}

// The dialog gets the release of the button.
TEST_F(PaletteRowTest, EndsADragWhenADialogOpens)
{
    QTest::mousePress(row.slider, Qt::LeftButton, {}, At(40));
    QTest::mouseMove(row.slider, At(60));
    TakeTold();
    QDialog dialog;
    dialog.setModal(true);
    dialog.show();
    EXPECT_EQ(TakeTold(), "60 finished ");
    row.ShowValue(0);
    EXPECT_EQ(row.GetValue(), 0);
}

TEST_F(PaletteRowTest, GoesFromLeftToRightWithTheTabKey)
{
    int x = -1;
    for (QWidget* control = row.minus; control != &row; control = control->nextInFocusChain()) {
        EXPECT_GT(control->x(), x);
        x = control->x();
    }
    EXPECT_EQ(x, row.reset->x());
}

// Otherwise the text scrolls while it is painted, and the field shows parts of two texts.
TEST(PaletteRow, HasRoomForItsLongestNumbers)
{
    PaletteRow row({.minimum = -600, .maximum = 600, .format = "%+.2fEV", .unit = 300});
    row.show();
    QStyleOptionFrame frame;
    frame.initFrom(row.field);
    frame.lineWidth = 1;
    const QRect room = row.style()->subElementRect(QStyle::SE_LineEditContents, &frame, row.field);
    constexpr int marginOfQt = 2;
    EXPECT_GT(room.width() - 2 * marginOfQt, row.field->fontMetrics().horizontalAdvance("+1.00EV"));
}

TEST_F(PaletteRowTest, MakesOneStepOfEachKeyAndNumber)
{
    QTest::keyClick(row.slider, Qt::Key_Right);
    EXPECT_EQ(TakeTold(), "1 finished ");
    QTest::keyClick(row.slider, Qt::Key_PageUp);
    EXPECT_EQ(TakeTold(), "11 finished ");
    row.field->selectAll();
    QTest::keyClicks(row.field, "200");
    row.ShowValue(11); // a refresh leaves what is being typed
    QTest::keyClick(row.field, Qt::Key_Return);
    EXPECT_EQ(TakeTold(), "80 finished ");
    EXPECT_EQ(row.field->text(), "80");
    QTest::keyClick(row.field, Qt::Key_Return);
    EXPECT_EQ(TakeTold(), "");

    row.field->selectAll();
    QTest::keyClicks(row.field, "5");
    QTest::keyClick(row.field, Qt::Key_Escape);
    QTest::keyClick(row.field, Qt::Key_Return);
    EXPECT_EQ(TakeTold(), "");
    EXPECT_EQ(row.field->text(), "80");
}

TEST(PaletteRow, StepsAlongItsGrid)
{
    struct Case
    {
        int minimum, maximum, step, value, less, more;
    };
    for (const Case& c : {Case{-600, 600, 60, 0, -60, 60}, Case{-600, 600, 60, -30, -60, 0},
                          Case{-600, 600, 60, -600, -600, -540}, Case{-600, 600, 60, 600, 540, 600},
                          Case{0, 4, 1, 0, 0, 1}, Case{0, 9, 0, 5, 5, 5}}) {
        PaletteRow row({.minimum = c.minimum, .maximum = c.maximum, .step = c.step});
        row.ShowValue(c.value);
        row.minus->click();
        EXPECT_EQ(row.GetValue(), c.less) << c.value << " of " << c.maximum;
        row.ShowValue(c.value);
        row.plus->click();
        EXPECT_EQ(row.GetValue(), c.more) << c.value << " of " << c.maximum;
    }
}

TEST(PaletteRow, ShowsAndReadsTheUsersUnit)
{
    PaletteRow row({.minimum = -600, .maximum = 600, .format = "%+.2fEV", .unit = 300});
    row.ShowValue(-600);
    EXPECT_EQ(row.field->text(), "-2.00EV");
    for (const auto& [typed, value] : {std::pair("1.5", 450), {"0.29EV", 87}, {"-0.333", -99}, {"9", 600}}) {
        row.field->selectAll();
        QTest::keyClicks(row.field, typed);
        QTest::keyClick(row.field, Qt::Key_Return);
        EXPECT_EQ(row.GetValue(), value) << typed;
    }
    EXPECT_EQ(row.field->text(), "+2.00EV");
}

// Whoever turns the wheel in a palette wants to see what lies below, whatever was used last.
TEST(PaletteRow, LeavesTheWheelToPalettes)
{
    QScrollArea column;
    column.setWidget(new QWidget);
    column.widget()->setFixedSize(300, 2000);
    QWidget floating(nullptr, Qt::Tool);
    QDialog dialog;
    const auto change = [](QWidget& control, auto getValue) {
        QTest::qWait(1);
        control.window()->activateWindow();
        control.setFocus();
        EXPECT_TRUE(WaitWithWindows([&] { return control.hasFocus(); }));
        const int before = getValue();
        QWheelEvent event(QPointF(5, 5), control.mapToGlobal(QPointF(5, 5)), {}, {0, -120}, Qt::NoButton,
                          Qt::NoModifier, Qt::NoScrollPhase, false);
        QApplication::sendEvent(&control, &event);
        return getValue() != before;
    };
    const struct
    {
        QWidget* parent;
        bool isChanged;
    } cases[] = {{column.widget(), false}, {&floating, false}, {&dialog, true}};
    for (const auto& [parent, isChanged] : cases) {
        SCOPED_TRACE(parent->window()->metaObject()->className());
        PaletteSlider slider(parent);
        slider.setValue(50);
        QComboBox menu(parent);
        menu.addItems({"one", "two"});
        parent->window()->show();
        EXPECT_EQ(change(slider, [&] { return slider.value(); }), isChanged);
        EXPECT_EQ(change(menu, [&] { return menu.currentIndex(); }), isChanged);
    }
}

TEST_F(PaletteRowTest, LeavesRedoToThePictureThatWasUndoneLast)
{
    QTest::keyClicks(row.field, "5");
    QTest::keyClick(row.field, Qt::Key_Z, Qt::ControlModifier);
    EXPECT_TRUE(row.field->isRedoAvailable());
    row.ShowValue(row.GetValue());
    EXPECT_FALSE(row.field->isRedoAvailable());
    EXPECT_EQ(row.field->text(), "0");
}
