#include "GnomeSession.h"
#include "ScratchFolder.h"
#include "WaitWithWindows.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusVirtualObject>
#include <QProcess>
#include <gtest/gtest.h>

namespace {

constexpr char service[] = "org.gnome.SessionManager";
constexpr char client[] = "/org/gnome/SessionManager/Client1";

// GNOME's session manager with one program, whose answers it notes.
class SessionManager : public QDBusVirtualObject
{
public:
    explicit SessionManager(const QString& bus) : m_bus(QDBusConnection::connectToBus(bus, "manager"))
    {
        EXPECT_TRUE(m_bus.registerVirtualObject("/org/gnome/SessionManager", this, QDBusConnection::SubPath));
        EXPECT_TRUE(m_bus.registerService(service));
    }
    ~SessionManager() override { QDBusConnection::disconnectFromBus("manager"); }

    void Tell(const char* signal)
    {
        QDBusMessage message =
            QDBusMessage::createSignal(client, "org.gnome.SessionManager.ClientPrivate", signal);
        message.setArguments({0U});
        m_bus.send(message);
    }

    QList<bool> m_answers;

private:
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override
    {
        if (message.member() == "RegisterClient")
            return bus.send(message.createReply(QVariant::fromValue(QDBusObjectPath(client))));
        if (message.member() != "EndSessionResponse" || message.path() != client)
            return false;
        m_answers << message.arguments().front().toBool();
        return true;
    }

    QDBusConnection m_bus;
};

} // namespace

TEST(GnomeSession, EndsWhenTheUserHasAnswered)
{
    const ScratchFolder folder;
    const QString address = QString("unix:path=") + (folder / "bus").c_str();
    // The settings of a bus that starts no services.
    const XpString settings =
        folder.Write("bus.conf", "<busconfig><listen>" + address.toStdString() +
                                     "</listen><policy context='default'><allow own='*'/>"
                                     "<allow send_destination='*' eavesdrop='true'/>"
                                     "<allow eavesdrop='true'/></policy></busconfig>");
    QProcess bus;
    bus.start("dbus-daemon", {"--nofork", "--print-address", QString("--config-file=") + settings.c_str()});
    if (!bus.waitForStarted())
        GTEST_SKIP() << "there is no dbus-daemon";
    ASSERT_TRUE(bus.waitForReadyRead());
    qputenv("DBUS_SESSION_BUS_ADDRESS", address.toUtf8());
    SessionManager manager(address);

    bool mayEnd = false;
    const GnomeSession session([&] {
        manager.m_answers.clear();
        EXPECT_TRUE(WaitWithWindows([&] { return manager.m_answers == QList{false}; }))
            << "GNOME doesn't wait for the user";
        manager.Tell("QueryEndSession");
        EXPECT_TRUE(WaitWithWindows([&] {
            return manager.m_answers == QList{false, false};
        })) << "is asked for again, but doesn't ask twice";
        return std::exchange(mayEnd, true);
    });
    ASSERT_TRUE(WaitWithWindows([&] { return session.children().isEmpty(); })) << "is not known yet";
    manager.Tell("QueryEndSession");
    ASSERT_TRUE(WaitWithWindows([&] { return mayEnd; }));
    QTest::qWait(50);
    EXPECT_EQ(manager.m_answers.size(), 2) << "GNOME would end the session although the user has cancelled";
    manager.Tell("QueryEndSession");
    EXPECT_TRUE(WaitWithWindows([&] { return manager.m_answers == QList{false, false, true}; }));
    bus.terminate();
    bus.waitForFinished();
}
