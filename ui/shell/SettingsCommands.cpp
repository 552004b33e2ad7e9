#include "SettingsCommands.h"

#include "ApplySettingsToFiles.h"
#include "BfDocument.h"
#include "BfOperationSettings.h"
#include "BfViewDevelopment.h"
#include "BmApplication.h"
#include "BmDocumentController.h"
#include "BmWindowController.h"
#include "BrowserCommands.h"
#include "CBcThumbnailBrowser.h"
#include "EditCommands.h"
#include "IBmBrowserView.h"
#include "ParametersViewController.h"
#include "RunSettingsFilePanel.h"
#include "SettingsClipboard.h"
#include "SettingsTransfer.h"
#include "XpPathText.h"

namespace {

bool IsInEditLayout()
{
    return BfGetViewMode() == BF_VIEW_MODE_EDIT;
}

// Returns the files that are selected in the browser; none in the edit layout.
std::vector<XpChosenFile> GetSelectedFiles()
{
    std::vector<XpChosenFile> files;
    if (IsInEditLayout())
        return files;
    BmGetWindow().GetBrowser()->ShowCurrentPicture();
    for (const XpSharedPtr<BcThumbnailItem>& item : BfGetThumbnailBrowser()->GetSelectedItems())
        files.push_back(item->GetFile());
    return files;
}

void Apply(const std::optional<BfDevelopmentParameters>& settings, const std::vector<XpChosenFile>& files)
{
    if (settings && IsInEditLayout())
        BmApplication::Get().getBfViewDevelopment()->ApplyParameters(*settings);
    else if (settings && !files.empty())
        ApplySettingsToFiles(BmApplication::Get().GetSettingsWriter(), files, *settings, &BmGetWindow());
}

} // namespace

namespace SettingsCommands {

bool CanCopy()
{
    return IsInEditLayout() ? EditCommands::IsRaw() : BrowserCommands::HasRawPicture();
}

void Copy(int)
{
    std::optional<BfDevelopmentParameters> settings;
    if (IsInEditLayout())
        settings = BmDocumentController::current_doc()->GetImage(0)->GetDevelopmentParameters();
    else if (const XpSharedPtr<BcThumbnailItem> picture = BfGetThumbnailBrowser()->GetCurrentItem())
        settings = ReadStoredSettings(picture->GetPath());
    if (settings)
        (void)CopySettings(*settings);
}

bool CanApply()
{
    return IsInEditLayout() ? EditCommands::CanDevelop() : BrowserCommands::HasRawSelection();
}

bool CanPaste()
{
    return CanApply() && HasCopiedSettings();
}

void Paste(int)
{
    Apply(GetCopiedSettings(), GetSelectedFiles());
}

void ApplyFile(int)
{
    const std::vector<XpChosenFile> files = GetSelectedFiles(); // others may be selected after the dialog
    XpString path;
    if (RunSettingsFilePanel(&path, false, "", &BmGetWindow()))
        Apply(LoadSettingsFile(path), files);
}

void SaveFile(int)
{
    XpString path;
    const XpString name = XpGetFileTitle(BmDocumentController::current_doc()->GetSourcePath());
    if (RunSettingsFilePanel(&path, true, name, &BmGetWindow()))
        BmApplication::Get().getBfViewDevelopment()->SaveParametersToFile(path);
}

void ShowFile(int)
{
    XpString path;
    if (!RunSettingsFilePanel(&path, false, "", &BmGetWindow()))
        return;
    if (const std::optional<BfDevelopmentParameters> settings = LoadSettingsFile(path)) {
        ParametersViewController viewer(&BmGetWindow());
        viewer.setDataSet(*settings);
        viewer.exec();
    }
}

} // namespace SettingsCommands
