#include "SingleInstance.h"

#include "MainThread.h"

#include <QDataStream>
#include <QGuiApplication>
#include <QLocalSocket>
#include <QStandardPaths>

namespace {

constexpr int patience = 2000; // milliseconds
constexpr char answer = '!';

QString GetSocketPath()
{
    const QByteArray wayland = qgetenv("WAYLAND_DISPLAY");
    const QByteArray display = wayland.isEmpty() ? qgetenv("DISPLAY") : wayland;
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + QStringLiteral("/luvara-") +
           QString::fromLatin1(display.toHex());
}

// The desktop gives it to the program that the user starts.
QByteArray TakeActivationToken()
{
    for (const char* variable : {"XDG_ACTIVATION_TOKEN", "DESKTOP_STARTUP_ID"})
        if (const QByteArray token = qgetenv(variable); !token.isEmpty())
            return token;
    return {};
}

} // namespace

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

SingleInstance::SingleInstance(QObject* parent) : QObject(parent)
{
    m_server.setSocketOptions(QLocalServer::UserAccessOption);
    connect(&m_server, &QLocalServer::newConnection, this, &SingleInstance::Accept);
    if (!m_server.listen(GetSocketPath())) {
        // A program that was killed has left it behind: one that lives would have taken the files.
        QLocalServer::removeServer(GetSocketPath());
        m_server.listen(GetSocketPath());
    }
}

void SingleInstance::Accept()
{
    while (QLocalSocket* const socket = m_server.nextPendingConnection()) {
        connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        connect(socket, &QLocalSocket::readyRead, this, [this, socket] {
            QStringList paths;
            QByteArray token;
            QDataStream stream(socket);
            stream.startTransaction();
            stream >> paths >> token;
            if (!stream.commitTransaction())
                return; // there is more to come
            socket->putChar(answer);
            socket->flush();
            // Later: opening may ask the user, and the socket goes meanwhile.
            CallOnMainThread(this, [this, paths, token] { emit FilesReceived(paths, token); });
        });
    }
}
