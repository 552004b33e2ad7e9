#include "SettingsClipboard.h"

#include "SettingsTransfer.h"
#include "Texts.h"
#include "XpPasteboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

#include <optional>

namespace {

constexpr qsizetype largestData = 1 << 20; // other programs may put anything there

void Put(const XpString& type, XpMemoryFile& data)
{
    auto* content = new QMimeData; // which the clipboard then owns
    content->setData(ToQString(type), QByteArray(data.GetBuffer(), qsizetype(data.GetSize())));
    QGuiApplication::clipboard()->setMimeData(content);
}

bool Get(const XpString& type, XpMemoryFile& data)
{
    const QMimeData* const content = QGuiApplication::clipboard()->mimeData();
    const QByteArray bytes = content ? content->data(ToQString(type)) : QByteArray();
    return !bytes.isEmpty() && bytes.size() <= largestData &&
           data.Write(bytes.constData(), bytes.size()) == XpOK && data.Seek(0) == XpOK;
}

} // namespace

void InstallSettingsClipboard()
{
    XpGetPasteboard() = {Put, Get};
}

// The clipboard is only asked once for each content: every key and click wants to know, and the program that
// owns the content may be busy.
bool HasCopiedSettings()
{
    static std::optional<bool> hasSettings;
    QClipboard* const clipboard = QGuiApplication::clipboard();
    [[maybe_unused]] static const auto changes =
        QObject::connect(clipboard, &QClipboard::dataChanged, [] { hasSettings.reset(); });
    if (!hasSettings) {
        const QMimeData* const content = clipboard->mimeData();
        hasSettings = content && content->hasFormat(QLatin1String(settingsClipboardType));
    }
    return *hasSettings;
}
