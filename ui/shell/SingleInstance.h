#pragma once

#include <QLocalServer>
#include <QStringList>

#include <memory>

// There is one program for each user and display: a second start hands its files to the first one and ends.
//
//     std::unique_ptr<SingleInstance> instance = SingleInstance::Begin(paths);
//     if (!instance)
//         return 0;
//     ... // what takes long
//     connect(instance.get(), &SingleInstance::FilesReceived, ...);
//     instance->TakeFiles();
class SingleInstance : public QObject
{
    Q_OBJECT

public:
    // Nothing when a running program has taken the absolute paths, of which there may be none.
    static std::unique_ptr<SingleInstance> Begin(const QStringList& paths);
    // Whether a running program has taken them. One that does not answer within 10 seconds is left alone.
    static bool HandOver(const QStringList& paths);

    // From here on later starts find this program, and wait.
    SingleInstance();
    // Receives what they bring.
    void TakeFiles();

signals:
    // The window comes to the front; `activationToken`, which may be empty, is the desktop's leave to do so.
    void FilesReceived(const QStringList& paths, const QByteArray& activationToken);

private:
    void Accept();

    QLocalServer m_server;
};
