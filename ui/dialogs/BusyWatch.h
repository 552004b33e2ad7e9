#pragma once

#include <QObject>

// Knows when a function on the main thread waits for a dialog, or for work on another thread. Until that
// function goes on, no other command may begin: it could change, close or replace the picture that the
// function is about to use.
//
// Qt keeps the mouse from the windows behind a dialog, but not their shortcuts. Nor does it stop what the
// user does right after the dialog has closed, while its event loop still brings events. This stops both.
class BusyWatch : public QObject
{
    Q_OBJECT

public:
    static BusyWatch& Get();

    bool IsBusy() const;

    // Exists while the main thread waits for another thread.
    struct Work
    {
        Work() { ++Get().m_workCount; }
        ~Work() { --Get().m_workCount; }
        Work(const Work&) = delete;
        Work& operator=(const Work&) = delete;
    };

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    BusyWatch();

    bool IsStray(const QObject* receiver, const QEvent& event) const;

    // While the event loop of a closed dialog still runs, the level of the loop from which the dialog was
    // opened; else INT_MAX.
    int m_caller;
    int m_workCount = 0;
};

inline bool IsWindowBusy()
{
    return BusyWatch::Get().IsBusy();
}
