#include "InputHandover.h"
#include "WaitWithWindows.h"

#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>
#include <gtest/gtest.h>

namespace {

// A question, and what lies behind it or comes next. Both begin with a button.
class TwoWindows : public testing::Test
{
protected:
    TwoWindows()
    {
        for (auto* const window : {&m_next, &m_question}) {
            auto* const button = new QPushButton;
            (new QVBoxLayout(window))->addWidget(button);
            window->show();
        }
        m_next.layout()->addWidget(&m_field);
        QObject::connect(GetButton(m_question), &QPushButton::clicked, &m_question, &QWidget::close);
        QObject::connect(GetButton(m_next), &QPushButton::clicked, [this] { ++m_clickCount; });
    }

    static QPushButton* GetButton(const QWidget& window) { return window.findChild<QPushButton*>(); }

    // The time is in milliseconds.
    static void Click(const QWidget& window, int time)
    {
        const QPoint place = GetButton(window)->geometry().center();
        const QPoint onScreen = window.mapToGlobal(place);
        qt_handleMouseEvent(window.windowHandle(), place, onScreen, Qt::LeftButton, Qt::LeftButton,
                            QEvent::MouseButtonPress, {}, time);
        qt_handleMouseEvent(window.windowHandle(), place, onScreen, {}, Qt::LeftButton,
                            QEvent::MouseButtonRelease, {}, time + 50);
        QCoreApplication::processEvents();
    }

    // Qt sees that a key is held, or only that it is released and pressed in the same moment.
    static void Hold(const QWidget& window, Qt::Key key, const QString& text = {})
    {
        for (const bool isSeen : {true, false}) {
            for (const auto type : {QEvent::KeyRelease, QEvent::KeyPress}) {
                QKeyEvent event(type, key, {}, text, isSeen);
                event.setTimestamp(10'000);
                QCoreApplication::sendEvent(window.windowHandle(), &event);
            }
        }
    }

    InputHandover m_input;
    QWidget m_next;
    QLineEdit m_field;
    QWidget m_question;
    int m_clickCount = 0;
};

} // namespace

TEST_F(TwoWindows, KeepASecondClickFromWhatComesNext)
{
    Click(m_question, 10'000);
    EXPECT_FALSE(m_question.isVisible());
    for (const int time : {10'150, 10'300, 10'450})
        Click(m_next, time);
    EXPECT_EQ(m_clickCount, 0);
    Click(m_next, 12'000);
    Click(m_next, 12'150); // on purpose: both were meant for it
    EXPECT_EQ(m_clickCount, 2);
}

// The menu has opened below the pointer.
TEST_F(TwoWindows, KeepASecondClickInAMenuFromWhatLiesBehindIt)
{
    const QPoint place = GetButton(m_next)->geometry().center();
    const QPoint onScreen = m_next.mapToGlobal(place);
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
        qt_handleMouseEvent(m_next.windowHandle(), place, onScreen,
                            type == QEvent::MouseButtonPress ? Qt::RightButton : Qt::NoButton,
                            Qt::RightButton, type, {}, 10'000);
    QCoreApplication::processEvents();
    QWidget menu(nullptr, Qt::Popup);
    auto* const choice = new QPushButton;
    (new QVBoxLayout(&menu))->addWidget(choice);
    QObject::connect(choice, &QPushButton::clicked, &menu, &QWidget::close);
    menu.show();
    menu.move(onScreen - choice->geometry().center());
    QCoreApplication::processEvents();
    Click(menu, 10'300);
    EXPECT_FALSE(menu.isVisible());
    Click(m_next, 10'450);
    EXPECT_EQ(m_clickCount, 0);
}

TEST_F(TwoWindows, AreNotAnsweredByKeysThatAreHeld)
{
    m_next.activateWindow();
    GetButton(m_next)->setAutoDefault(true);
    GetButton(m_next)->setFocus();
    ASSERT_TRUE(WaitWithWindows([&] { return GetButton(m_next)->hasFocus(); }));
    Hold(m_next, Qt::Key_Return, "\r");
    EXPECT_EQ(m_clickCount, 0);
    // Another program has got the release, and Qt takes the next press for held.
    QKeyEvent press(QEvent::KeyPress, Qt::Key_Return, {}, "\r", true);
    press.setTimestamp(12'000);
    QCoreApplication::sendEvent(m_next.windowHandle(), &press);
    EXPECT_EQ(m_clickCount, 1);
    m_field.setFocus();
    Hold(m_next, Qt::Key_5, "5");
    Hold(m_next, Qt::Key_Left);
    EXPECT_EQ(m_field.text(), "55");
    EXPECT_EQ(m_field.cursorPosition(), 0);
}
