#include "RunSettingsFilePanel.h"

#include "NewFilePanel.h"
#include "Texts.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

#include <QFileDialog>

bool RunSettingsFilePanel(XpString* path, bool save, const XpString& name, QWidget* parent)
{
    const XpString folder = XpGetSettingsFolder();
    const QString filter = GetText("Strings/FileFilter/Settings") + QStringLiteral(" (*.xml)");
    const XpString chosen =
        save ? RunNewFilePanel(GetText("Strings/SettingsFile/SaveTitle"), XpJoinPath(folder, name), filter,
                               ".xml", parent)
             : ToXpString(QFileDialog::getOpenFileName(parent, GetText("Strings/SettingsFile/OpenTitle"),
                                                       ToQString(folder), filter));
    if (chosen.IsEmpty())
        return false;
    *path = chosen;
    return true;
}
