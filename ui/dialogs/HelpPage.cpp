#include "HelpPage.h"

#include "BfStringsManager.h"
#include "MessageDialogController.h"
#include "Texts.h"
#include "XpStandardFolders.h"

#include <QDesktopServices>
#include <QUrl>

void ShowHelpPage()
{
    const XpString page = XpGetResourcePath("QMXv4_Help.html");
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(ToQString(page))))
        MessageDialogController(ToQString(BfFormatString("Errors/Help/NotOpened", page)),
                                BF_PROMPT_OK | BF_PROMPT_ICON_ERROR)
            ._doModal();
}
