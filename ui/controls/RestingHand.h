#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>

#include <functional>
#include <vector>

// For lists that also change by themselves: a click or a drop must reach what the user has seen. It holds
// changes back while he keeps a mouse button down, and while he has just moved the pointer, but then for no
// more than 3 s.
class RestingHand : public QObject
{
public:
    RestingHand();

    // Makes the change now, or after those before it as soon as the hand rests.
    void Await(std::function<void()> change);

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    void MakeChanges();

    std::vector<std::function<void()>> m_changes;
    QElapsedTimer m_waiting; // since the first of them came
    QElapsedTimer m_moved;
    bool m_isHolding = false;
    QTimer m_pause;
};
