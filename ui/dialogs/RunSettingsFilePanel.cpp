#include "RunSettingsFilePanel.h"

#include "FilePanel.h"
#include "NewFilePanel.h"
#include "Texts.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

namespace {

XpString RunOpenPanel(const QString& filter, QWidget* parent)
{
    FilePanel panel(parent, GetText("Strings/SettingsFile/OpenTitle"), ToQString(XpGetSettingsFolder()),
                    filter);
    panel.setDefaultSuffix(QStringLiteral("xml")); // the user has saved it without
    return ToXpString(panel.Run().value(0));
}

} // namespace

bool RunSettingsFilePanel(XpString* path, bool save, const XpString& name, QWidget* parent)
{
    const QString filter = GetText("Strings/FileFilter/Settings") + QStringLiteral(" (*.xml)");
    const XpString chosen =
        save ? RunNewFilePanel(GetText("Strings/SettingsFile/SaveTitle"),
                               XpJoinPath(XpGetSettingsFolder(), name), filter, ".xml", parent)
             : RunOpenPanel(filter, parent);
    if (chosen.IsEmpty())
        return false;
    *path = chosen;
    return true;
}
