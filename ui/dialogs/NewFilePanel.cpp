#include "NewFilePanel.h"

#include "BfStringsManager.h"
#include "MessageDialogController.h"
#include "Texts.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

#include <QFileDialog>

XpString RunNewFilePanel(const QString& title, const XpString& proposal, const QString& filter,
                         const char* extension, QWidget* parent)
{
    QFileDialog panel(parent, title, ToQString(XpGetDirectory(proposal)), filter);
    panel.setAcceptMode(QFileDialog::AcceptSave);
    panel.setFileMode(QFileDialog::AnyFile);
    // It would ask about the name without the extension.
    panel.setOption(QFileDialog::DontConfirmOverwrite);
    panel.selectFile(ToQString(XpGetFileName(proposal)));
    while (panel.exec() == QDialog::Accepted) {
        XpString path = ToXpString(panel.selectedFiles().constFirst());
        if (XpGetExtension(path).CompareNoCase(extension) != 0)
            path += extension;
        if (MayReplaceFile(path))
            return path;
    }
    return {};
}

bool MayReplaceFile(const XpString& path)
{
    if (!XpIsFile(path))
        return true;
    MessageDialogController question(
        ToQString(BfFormatString("Messages/Batch/OverWrite", XpGetFileName(path))),
        BF_PROMPT_OK | BF_PROMPT_CANCEL | BF_PROMPT_ICON_WARNING);
    return question._doModal() == BF_PROMPT_OK;
}
