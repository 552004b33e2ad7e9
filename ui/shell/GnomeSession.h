#pragma once

#include <QObject>
#include <QString>

#include <functional>

// On Wayland, Qt doesn't hear when the user logs out. With this, GNOME tells the program, and waits until the
// user has been asked for changes that are not saved. Does nothing on other desktops. One object for the
// program.
class GnomeSession : public QObject
{
    Q_OBJECT

public:
    // `settle` asks the user, and tells whether the session may end.
    explicit GnomeSession(std::function<bool()> settle);

private slots:
    void Settle();

private:
    void Follow(const QString& client);
    void Answer(bool mayEnd) const;

    const std::function<bool()> m_settle;
    QString m_client; // what stands for this program there
    bool m_isSettling = false;
};
