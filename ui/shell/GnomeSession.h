#pragma once

#include <QObject>
#include <QString>

#include <functional>

// On Wayland, Qt doesn't hear when the user logs out. With this, GNOME tells the program, and waits until the
// user has been asked about unsaved changes. Does nothing on other desktops. One object for the program.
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
    QString m_client; // the D-Bus object that stands for this program in GNOME
    bool m_isSettling = false;
};
