#include "RunSettingsFilePanel.h"

#include "NewFilePanel.h"
#include "Texts.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

#include <QFileDialog>

namespace {

XpString RunOpenPanel(const QString& filter, QWidget* parent)
{
    QFileDialog panel(parent, GetText("Strings/SettingsFile/OpenTitle"), ToQString(XpGetSettingsFolder()),
                      filter);
    panel.setFileMode(QFileDialog::ExistingFile);
    panel.setDefaultSuffix(QStringLiteral("xml")); // the user has saved it without
    return panel.exec() == QDialog::Accepted ? ToXpString(panel.selectedFiles().constFirst()) : XpString();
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
