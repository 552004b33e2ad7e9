#include "GnomeSession.h"

#include "Texts.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QGuiApplication>
#include <QTimer>

#include <chrono>
#include <utility>

namespace {

constexpr char service[] = "org.gnome.SessionManager";
constexpr char clientInterface[] = "org.gnome.SessionManager.ClientPrivate";

// GNOME waits for a second, and then tells the user that the program doesn't respond.
constexpr std::chrono::milliseconds patience(500);

} // namespace

GnomeSession::GnomeSession(std::function<bool()> settle) : m_settle(std::move(settle))
{
    if (!qApp->sessionId().isEmpty())
        return; // Qt follows the session
    QDBusMessage call =
        QDBusMessage::createMethodCall(service, "/org/gnome/SessionManager", service, "RegisterClient");
    call.setArguments({QGuiApplication::desktopFileName(), QString()});
    call.setAutoStartService(false);
    auto* const answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(call), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
        const QDBusPendingReply<QDBusObjectPath> client = *answer;
        if (client.isValid())
            Follow(client.value().path());
        answer->deleteLater();
    });
}

void GnomeSession::Follow(const QString& client)
{
    m_client = client;
    QDBusConnection bus = QDBusConnection::sessionBus();
    bus.connect(service, m_client, clientInterface, "QueryEndSession", this, SLOT(Settle()));
    // GNOME goes on when the program has ended, or when the question that keeps it is answered.
    for (const char* const end : {"EndSession", "Stop"})
        bus.connect(service, m_client, clientInterface, end, qApp, SLOT(quit()));
}

void GnomeSession::Settle()
{
    if (std::exchange(m_isSettling, true))
        return Answer(false); // the questions of an earlier logout are still open
    QTimer question;
    question.setSingleShot(true);
    connect(&question, &QTimer::timeout, this, [this] { Answer(false); });
    question.start(patience);
    const bool mayEnd = m_settle();
    m_isSettling = false;
    // A user who cancels may have told GNOME to log out all the same: any further answer would let it do so.
    if (mayEnd || question.isActive())
        Answer(mayEnd);
}

void GnomeSession::Answer(bool mayEnd) const
{
    QDBusMessage answer =
        QDBusMessage::createMethodCall(service, m_client, clientInterface, "EndSessionResponse");
    answer.setArguments({mayEnd, mayEnd ? QString() : GetText("Messages/SessionEnd")});
    QDBusConnection::sessionBus().send(answer);
}
