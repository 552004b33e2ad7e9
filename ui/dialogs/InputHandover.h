#pragma once

#include <QObject>
#include <QPointF>
#include <QPointer>

#include <optional>

class QMouseEvent;

// When one window follows another, nobody has read the new one yet: quick clicks and a held key stay with the
// window where they began. The keyboard goes on to the new one.
class InputHandover : public QObject
{
public:
    InputHandover();

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    bool IsNextClickElsewhere(QObject* receiver, const QEvent& event);
    bool IsNextClick(const QMouseEvent& click);
    bool IsHeldAnswer(const QEvent& event);

    quint64 m_answerReleased = 0;               // when such a key was, by the clock of all events
    std::optional<QPointer<QObject>> m_clicked; // the window of the last first click
    quint64 m_clickTime = 0;                    // of the last one
    QPointF m_clickPlace;                       // on the screen
};
