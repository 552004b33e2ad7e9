#pragma once

#include <QObject>
#include <QPointF>
#include <QPointer>

#include <optional>

class QMouseEvent;

// Keeps input that was meant for one window from the window that follows it, which nobody has read yet. The
// second click of a double click does nothing there, nor does a held *answer key*: Return, Enter, Escape, or
// Ctrl+Shift+V, which pastes settings. All other keys go to the new window at once, but not those that the
// user types in another program.
class InputHandover : public QObject
{
public:
    InputHandover();

    // For calls that are no events here, such as a logout.
    void SetCalled(bool isCalled) { m_isCalled = isCalled; }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    bool IsNextClickElsewhere(QObject* receiver, const QEvent& event);
    bool IsNextClick(const QMouseEvent& click);
    bool IsHeldAnswer(const QEvent& event);

    // Whether the user has started the program, dropped files on it or closed its window from outside, and it
    // hasn't had the keyboard since. The next dialog is the answer, and gets the keyboard.
    bool m_isCalled = true;
    quint64 m_answerReleased = 0;               // when an answer key was released last, as event timestamp
    std::optional<QPointer<QObject>> m_clicked; // the window where the last quick clicks began
    quint64 m_clickTime = 0;                    // of the last click, as event timestamp
    QPointF m_clickPlace;                       // of the last click, on the screen
};
