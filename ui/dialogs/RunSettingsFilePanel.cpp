#include "RunSettingsFilePanel.h"

#include "BfStringsManager.h"
#include "MessageDialogController.h"
#include "Texts.h"
#include "XpFileQueries.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

#include <QFileDialog>

namespace {

constexpr char extension[] = ".xml";

bool MayReplace(const XpString& path)
{
    const XpString question = BfFormatString("Messages/Batch/OverWrite", XpGetFileName(path));
    return !XpIsFile(path) || MessageDialogController(ToQString(question), BF_PROMPT_OK | BF_PROMPT_CANCEL |
                                                                               BF_PROMPT_ICON_WARNING)
                                      ._doModal() == BF_PROMPT_OK;
}

} // namespace

bool RunSettingsFilePanel(XpString* path, bool save, const XpString& name, QWidget* parent)
{
    const QString title = GetText(save ? "Strings/SettingsFile/SaveTitle" : "Strings/SettingsFile/OpenTitle");
    const QString filter = GetText("Strings/FileFilter/Settings") + QStringLiteral(" (*.xml)");
    QFileDialog panel(parent, title, ToQString(XpGetSettingsFolder()), filter);
    panel.setAcceptMode(save ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    panel.setFileMode(save ? QFileDialog::AnyFile : QFileDialog::ExistingFile);
    // It would ask about the name without the extension.
    panel.setOption(QFileDialog::DontConfirmOverwrite);
    if (save)
        panel.selectFile(ToQString(name));
    while (panel.exec() == QDialog::Accepted) {
        XpString chosen = ToXpString(panel.selectedFiles().constFirst());
        if (save && XpGetExtension(chosen).CompareNoCase(extension) != 0)
            chosen += extension;
        if (!save || MayReplace(chosen)) {
            *path = chosen;
            return true;
        }
    }
    return false;
}
