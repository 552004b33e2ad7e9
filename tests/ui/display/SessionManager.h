#pragma once

#include "WaitWithWindows.h"

#include <QLocalServer>
#include <QLocalSocket>
#include <QtEndian>
#include <gtest/gtest.h>

#include <functional>

// What most desktops on X11 have: it asks a program whether the session may end. This one has one program,
// and speaks as libSM does.
class SessionManager
{
public:
    explicit SessionManager(const QString& path)
    {
        EXPECT_TRUE(m_server.listen(path));
        QObject::connect(&m_server, &QLocalServer::newConnection, [this] {
            m_program = m_server.nextPendingConnection();
            Tell(BYTE_ORDER_IS);
            QObject::connect(m_program, &QLocalSocket::readyRead, [this] { Listen(); });
        });
    }

    // Asks whether the session may end. Returns all answers of the program: true when the session should go
    // on. `answer` is called until the program is done.
    QList<bool> Ask(const std::function<void()>& answer)
    {
        m_isDone = false;
        m_answers.clear();
        Tell(SAVE_YOURSELF, QByteArray("\0\1\2\0\0\0\0\0", 8)); // as the session ends; dialogs may open
        EXPECT_TRUE(WaitWithWindows([&] {
            answer();
            return m_isDone;
        }));
        return m_answers;
    }
    void GoOn() { Tell(SHUTDOWN_CANCELLED); }
    void End() { Tell(DIE); }

    bool m_hasProgram = false;

private:
    // The protocol in the upper byte, the message in the lower one.
    enum Message : uint16_t
    {
        BYTE_ORDER_IS = 0x0001,
        CONNECTION_SETUP = 0x0002,
        CONNECTION_REPLY = 0x0006,
        PROTOCOL_SETUP = 0x0007,
        PROTOCOL_REPLY = 0x0008,
        REGISTER_CLIENT = 0x0101,
        REGISTER_CLIENT_REPLY = 0x0102,
        SAVE_YOURSELF = 0x0103,
        INTERACT_REQUEST = 0x0105,
        INTERACT = 0x0106,
        INTERACT_DONE = 0x0107,
        SAVE_YOURSELF_DONE = 0x0108,
        DIE = 0x0109,
        SHUTDOWN_CANCELLED = 0x010A,
    };

    void Tell(Message message, const QByteArray& content = {}, char protocol = 0)
    {
        const char head[] = {
            char(message >> 8), char(message), 0, protocol, char(content.size() / 8), 0, 0, 0};
        m_program->write(QByteArray(head, sizeof head) + content);
    }

    void Listen()
    {
        for (;;) {
            const QByteArray head = m_program->peek(8);
            if (head.size() < 8)
                return;
            const qint64 size = 8 + 8 * qint64(qFromLittleEndian<uint32_t>(head.data() + 4));
            if (m_program->bytesAvailable() < size)
                return;
            m_program->read(size);
            const QByteArray noNames(8, 0);
            switch (qFromBigEndian<uint16_t>(head.data())) {
            case CONNECTION_SETUP:
                Tell(CONNECTION_REPLY, noNames);
                break;
            case PROTOCOL_SETUP:
                Tell(PROTOCOL_REPLY, noNames, 1);
                break;
            case REGISTER_CLIENT:
                Tell(REGISTER_CLIENT_REPLY, QByteArray("\1\0\0\0A\0\0\0", 8));
                m_hasProgram = true;
                break;
            case INTERACT_REQUEST:
                Tell(INTERACT);
                break;
            case INTERACT_DONE:
                m_answers << bool(head[2]);
                break;
            case SAVE_YOURSELF_DONE:
                m_isDone = true;
                break;
            }
        }
    }

    QLocalServer m_server;
    QLocalSocket* m_program = nullptr;
    QList<bool> m_answers;
    bool m_isDone = false;
};
