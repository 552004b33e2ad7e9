#include "ScreenProfile.h"

#include "Texts.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusVariant>

namespace {

constexpr char service[] = "org.freedesktop.ColorManager";
constexpr int patience = 500; // ms

QVariant Call(const QString& object, const char* interface, const char* method, const QVariantList& arguments)
{
    QDBusMessage call = QDBusMessage::createMethodCall(service, object, interface, method);
    call.setArguments(arguments);
    const QDBusMessage answer = QDBusConnection::systemBus().call(call, QDBus::Block, patience);
    return answer.type() == QDBusMessage::ReplyMessage ? answer.arguments().value(0) : QVariant();
}

QVariant GetProperty(const QString& object, const char* interface, const char* property)
{
    const QVariant value = Call(object, "org.freedesktop.DBus.Properties", "Get", {interface, property});
    return value.value<QDBusVariant>().variant();
}

QStringList GetPaths(const QVariant& value)
{
    QStringList paths;
    for (const auto& path : qdbus_cast<QList<QDBusObjectPath>>(value))
        paths << path.path();
    return paths;
}

} // namespace

XpString FindScreenProfile()
{
    if (!QDBusConnection::systemBus().isConnected())
        return {};
    const QVariant screens = Call("/org/freedesktop/ColorManager", service, "GetDevicesByKind", {"display"});
    for (const QString& screen : GetPaths(screens)) {
        // Of the profiles for a screen, the first one is in use.
        const QStringList profiles =
            GetPaths(GetProperty(screen, "org.freedesktop.ColorManager.Device", "Profiles"));
        if (!profiles.isEmpty())
            return ToXpString(
                GetProperty(profiles.front(), "org.freedesktop.ColorManager.Profile", "Filename").toString());
    }
    return {};
}
