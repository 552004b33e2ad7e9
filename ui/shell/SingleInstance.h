#pragma once

#include <QLocalServer>
#include <QStringList>

// There is one program for each user and display: a second start hands its files to the first one and ends.
//
//     if (SingleInstance::HandOver(paths))
//         return 0;
//     SingleInstance instance;
//     connect(&instance, &SingleInstance::FilesReceived, ...);
class SingleInstance : public QObject
{
    Q_OBJECT

public:
    // True when a running program has taken the absolute paths, of which there may be none. One that does not
    // answer within 2 seconds is left alone.
    static bool HandOver(const QStringList& paths);

    // From here on this program receives what later starts bring.
    explicit SingleInstance(QObject* parent = nullptr);

signals:
    // The window comes to the front; `activationToken`, which may be empty, is the desktop's leave to do so.
    void FilesReceived(const QStringList& paths, const QByteArray& activationToken);

private:
    void Accept();

    QLocalServer m_server;
};
