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
    // Returns nothing when a running program has taken the absolute paths, even if the list is empty.
    static std::unique_ptr<SingleInstance> Begin(const QStringList& paths);
    // Hands the paths to the running program. Returns false when there is none, or when it doesn't answer
    // within 10 seconds.
    static bool HandOver(const QStringList& paths);

    // From here on, later starts find this program, and wait up to 10 seconds for TakeFiles.
    SingleInstance();
    // Begins to receive the files of later starts.
    void TakeFiles();

signals:
    // Sent for each later start, also without files: the window must come to the front. `activationToken` is
    // the desktop's permission for that; it may be empty.
    void FilesReceived(const QStringList& paths, const QByteArray& activationToken);

private:
    void Accept();

    QLocalServer m_server;
};
