#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>

#include <functional>
#include <vector>

// For lists that also change by themselves: a click, a drop or what is chosen from a menu must reach what the
// user has seen. It holds changes back until his hand rests and no menu is open.
class RestingHand : public QObject
{
public:
    enum Rest
    {
        Released, // no mouse button is down
        Still,    // nor has the mouse moved for a second; for less, the longer changes wait
    };
    // Tells at each move, click and menu that the hand is at work, in any window.
    explicit RestingHand(Rest rest, std::function<void()> work = {});

    // Makes the change now, or after those before it as soon as the hand rests.
    void Await(std::function<void()> change);

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    void MakeChanges();

    const Rest m_rest;
    const std::function<void()> m_work;
    std::vector<std::function<void()>> m_changes;
    QElapsedTimer m_waiting; // since the first of them came
    QElapsedTimer m_moved;
    bool m_isHolding = false;
    QTimer m_pause;
};
