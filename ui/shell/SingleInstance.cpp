#include "SingleInstance.h"

#include "MainThread.h"
#include "XpProcessLock.h"

#include <QDataStream>
#include <QGuiApplication>
#include <QLocalSocket>
#include <QPointer>
#include <QStandardPaths>

namespace {

constexpr int patience = 10000; // milliseconds: the other one may still be starting
constexpr char answer = '!';

QString GetSocketPath()
{
    const QByteArray wayland = qgetenv("WAYLAND_DISPLAY");
    const QByteArray display = wayland.isEmpty() ? qgetenv("DISPLAY") : wayland;
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + QStringLiteral("/luvara-") +
           QString::fromLatin1(display.toHex());
}

// Returns the token that the desktop gives to a program when the user starts it.
QByteArray TakeActivationToken()
{
    for (const char* variable : {"XDG_ACTIVATION_TOKEN", "DESKTOP_STARTUP_ID"})
        if (const QByteArray token = qgetenv(variable); !token.isEmpty())
            return token;
    return {};
}

} // namespace

std::unique_ptr<SingleInstance> SingleInstance::Begin(const QStringList& paths)
{
    // Of two that start in the same moment, the second one looks when the first can be found.
    XpProcessLock lock("Start");
    (void)lock.Lock(true);
    return HandOver(paths) ? nullptr : std::make_unique<SingleInstance>();
}

bool SingleInstance::HandOver(const QStringList& paths)
{
    QLocalSocket socket;
    socket.connectToServer(GetSocketPath());
    if (!socket.waitForConnected(patience))
        return false;
    QDataStream stream(&socket);
    stream << paths << TakeActivationToken();
    char received = 0;
    return socket.waitForReadyRead(patience) && socket.getChar(&received) && received == answer;
}

SingleInstance::SingleInstance()
{
    m_server.setSocketOptions(QLocalServer::UserAccessOption);
    if (!m_server.listen(GetSocketPath())) {
        // A program that was killed or hangs has left its socket there: any other would have taken the files.
        QLocalServer::removeServer(GetSocketPath());
        m_server.listen(GetSocketPath());
    }
}

void SingleInstance::TakeFiles()
{
    connect(&m_server, &QLocalServer::newConnection, this, &SingleInstance::Accept);
    Accept();
}

void SingleInstance::Accept()
{
    while (QLocalSocket* const socket = m_server.nextPendingConnection()) {
        connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        const auto read = [this, socket] {
            QStringList paths;
            QByteArray token;
            QDataStream stream(socket);
            stream.startTransaction();
            stream >> paths >> token;
            if (!stream.commitTransaction())
                return; // there is more to come
            // Not within this call: opening may ask the user, and the socket is deleted meanwhile. A start
            // that gets no answer, because this program ends first or is too slow, opens the files itself.
            CallOnMainThread(this, [this, paths, token, socket = QPointer(socket)] {
                if (socket && socket->putChar(answer) && socket->flush())
                    emit FilesReceived(paths, token);
            });
        };
        connect(socket, &QLocalSocket::readyRead, this, read);
        read(); // what came before
    }
}
