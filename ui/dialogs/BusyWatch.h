#pragma once

#include <QObject>

// Knows when somebody on the main thread waits: for a dialog, or for work that another thread does. Until he
// goes on, nothing else may begin: it could change, close or replace the picture that he is about to use.
//
// Qt keeps the mouse from the windows behind a dialog, but neither their shortcuts, nor what the user does in
// the moment after the dialog has closed, while its event loop still brings events. This keeps both from
// them.
class BusyWatch : public QObject
{
    Q_OBJECT

public:
    static BusyWatch& Get();

    bool IsBusy() const;

    // Lives while the main thread waits for another one.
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

    int m_caller; // the level of the event loop that waits for a dialog which has closed already
    int m_workCount = 0;
};

inline bool IsWindowBusy()
{
    return BusyWatch::Get().IsBusy();
}
