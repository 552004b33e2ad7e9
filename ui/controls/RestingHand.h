#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>

#include <functional>
#include <vector>

// Holds back changes of a list until the user's hand rests and no menu is open. For lists that also change by
// themselves: a click, a drop or what is chosen from a menu must reach what the user has seen.
class RestingHand : public QObject
{
public:
    enum Rest
    {
        Released, // no mouse button is down
        Still,    // nor has the mouse moved for a second, or less if changes have waited long
    };
    // `work` is called at each mouse move, click and menu that opens, in any window.
    explicit RestingHand(Rest rest, std::function<void()> work = {});

    // Makes the change now if the hand rests, or else as soon as it does, after the changes before it.
    void Await(std::function<void()> change);

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    void MakeChanges();

    const Rest m_rest;
    const std::function<void()> m_work;
    std::vector<std::function<void()>> m_changes;
    QElapsedTimer m_waiting; // since the first of m_changes came
    QElapsedTimer m_moved;
    bool m_isHolding = false;
    QTimer m_pause;
};
