#include "RunSettingsFilePanel.h"

#include "Texts.h"
#include "XpStandardFolders.h"

#include <QFileDialog>

bool RunSettingsFilePanel(XpString* path, bool save, const XpString& name, QWidget* parent)
{
    QFileDialog panel(parent,
                      GetText(save ? "Strings/SettingsFile/SaveTitle" : "Strings/SettingsFile/OpenTitle"),
                      ToQString(XpGetSettingsFolder()),
                      GetText("Strings/FileFilter/Settings") + QStringLiteral(" (*.xml)"));
    panel.setAcceptMode(save ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    panel.setFileMode(save ? QFileDialog::AnyFile : QFileDialog::ExistingFile);
    panel.setDefaultSuffix(QStringLiteral("xml"));
    if (save)
        panel.selectFile(ToQString(name));
    if (panel.exec() != QDialog::Accepted)
        return false;
    *path = ToXpString(panel.selectedFiles().constFirst());
    return true;
}
