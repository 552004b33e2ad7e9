#include "BrowserCommands.h"

#include "BcFolderViewController.h"
#include "BcLbViewController.h"
#include "BfConfiguration.h"
#include "BfDocSummary.h"
#include "BfOperationSettings.h"
#include "BfStringsManager.h"
#include "BmDocumentController.h"
#include "BmWindowController.h"
#include "CBcThumbnailBrowser.h"
#include "IBmBrowserView.h"
#include "IBmFilterBar.h"
#include "MessageDialogController.h"
#include "SendToApplication.h"
#include "Texts.h"

#include <QMenu>

namespace {

constexpr size_t mostToOpen = 20;

// Only called when there is one: see HasBrowser.
CBcThumbnailBrowser& Browser()
{
    return *BfGetThumbnailBrowser();
}

// For commands that change pictures: first brings the current one into view.
CBcThumbnailBrowser& BrowserInSight()
{
    BmGetWindow().GetBrowser()->ShowCurrentPicture();
    return Browser();
}

// Returns the current picture. Call this once and keep the answer: filters and the disk can take the picture
// away at any time.
XpSharedPtr<BcThumbnailItem> Current()
{
    return BrowserCommands::HasSelection() ? Browser().GetCurrentItem() : nullptr;
}

// Returns the selected pictures in the order of the grid, in whichever order they were clicked: new names are
// numbered, and pages printed, like this.
BcThumbnailItems GetSelectionAsShown()
{
    std::vector<std::pair<int, XpSharedPtr<BcThumbnailItem>>> places;
    for (const XpSharedPtr<BcThumbnailItem>& item : Browser().GetSelectedItems())
        places.emplace_back(item->m_displayIndex, item);
    std::ranges::sort(places);
    BcThumbnailItems items;
    for (const auto& [place, item] : places)
        items.push_back(item);
    return items;
}

// Returns the selected pictures to open elsewhere. If they are too many, tells the user and returns none.
BcThumbnailItems GetSelectionToOpen()
{
    const BcThumbnailItems items = GetSelectionAsShown();
    if (items.size() <= mostToOpen)
        return items;
    const XpString message = BfFormatString("Warnings/FileBrowser/TooManyToOpen", int(mostToOpen));
    MessageDialogController(ToQString(message), BF_PROMPT_OK | BF_PROMPT_ICON_WARNING)._doModal();
    return {};
}

IBmFilterBar* FilterBar()
{
    IBmBrowserView* const view = BmGetWindow().GetBrowser();
    return view ? view->getFilterBar() : nullptr;
}

BcLbViewController& Lightbox()
{
    return *BfGetLightboxViewController();
}

BcLbLayout PreviewLayout()
{
    const XpSharedPtr<BcLbDocument> document = Lightbox().GetDocument();
    return document ? document->GetLayout() : BcLbLayout();
}

void AddFilter(QMenu* menu, const QString& text, bool isChosen, std::function<void()> choose)
{
    QAction* const action = menu->addAction(QString(text).replace("&", "&&"), menu, std::move(choose));
    action->setCheckable(true);
    action->setChecked(isChosen);
}

// Adds an entry for pictures without a camera or lens name, and then one for each name.
void FillNameFilters(QMenu* menu, int section, int filterCode, const char* withoutName,
                     const std::vector<XpString>& names)
{
    int chosenSection = 0;
    int chosenIndex = -1;
    FilterBar()->validateFilter(&chosenSection, &chosenIndex);
    const auto add = [&](const XpString& shown, const XpString& wanted, int index) {
        AddFilter(menu, ToQString(shown), chosenSection == section && chosenIndex == index,
                  [filterCode, shown, wanted] {
                      Browser().SetFilter(filterCode, wanted);
                      FilterBar()->selectFilterName(filterCode, shown);
                  });
    };
    add(BfGetString(withoutName), {}, 0);
    menu->addSeparator();
    for (int index = 1; const XpString& name : names)
        add(name, name, index++);
}

} // namespace

namespace BrowserCommands {

bool HasBrowser()
{
    return BfGetThumbnailBrowser() && BmGetWindow().GetBrowser();
}

bool HasPictures()
{
    return HasBrowser() && Browser().GetItemCount() > 0;
}

bool HasList()
{
    const bool isStripHidden =
        BfGetViewMode() == BF_VIEW_MODE_LIGHTBOX && BfGetFolderViewController()->m_bThumbnailViewHidden;
    return HasBrowser() && !isStripHidden && Browser().GetFolderStatus().total > 0;
}

bool HasSelection()
{
    return HasBrowser() && Browser().GetLastSelectedItem();
}

bool HasRawSelection()
{
    return HasSelection() && Browser().IsRawSelected();
}

bool HasRawPicture()
{
    const XpSharedPtr<BcThumbnailItem> picture = Current();
    return picture && BfGetFileKind(picture->GetPath()) == BF_FILE_KIND_RAW;
}

void Open(int)
{
    const XpSharedPtr<BcThumbnailItem> picture = Browser().ChooseCurrentItem();
    QStringList paths;
    for (const XpSharedPtr<BcThumbnailItem>& item : GetSelectionToOpen())
        paths << ToQString(item->GetPath());
    if (!paths.isEmpty())
        BmGetDocumentController()->OpenFiles(paths, picture ? ToQString(picture->GetPath()) : QString());
}

void SendTo(const BfExportParameters& application)
{
    std::vector<XpChosenFile> pictures;
    for (const XpSharedPtr<BcThumbnailItem>& item : GetSelectionToOpen())
        pictures.push_back(item->GetFile());
    if (!pictures.empty())
        SendToApplication(pictures, application, &BmGetWindow());
}

bool CanSaveSeveral()
{
    return HasRawSelection() && BmGetWindow().GetParts().saveSeveral;
}

void SaveSeveral(int)
{
    if (const BcThumbnailItems pictures = GetSelectionAsShown(); !pictures.empty())
        BmGetWindow().GetParts().saveSeveral(pictures, &BmGetWindow());
}

bool CanPrint()
{
    return HasSelection() && BmGetWindow().GetParts().printPictures;
}

void Print(int)
{
    if (const BcThumbnailItems pictures = GetSelectionAsShown(); !pictures.empty())
        BmGetWindow().GetParts().printPictures(pictures, &BmGetWindow());
}

bool CanPrintIndex()
{
    return HasPictures() && BmGetWindow().GetParts().printIndex;
}

void PrintIndex(int)
{
    const BcThumbnailItems selected = GetSelectionAsShown();
    BmGetWindow().GetParts().printIndex(selected.size() > 1 ? selected : *Browser().GetDisplayedItems(),
                                        &BmGetWindow());
}

void CopyFiles(int)
{
    BmGetWindow().GetBrowser()->CopySelectedFiles();
}

void RefreshFolders(int)
{
    BmGetWindow().GetBrowser()->RefreshFolders();
}

bool CanRotate()
{
    return HasSelection() && !Browser().IsRotating();
}

void Rotate(int direction)
{
    BrowserInSight().RotateSelectedItems(direction);
}

void MoveToTrash(int)
{
    Browser().SetDeleteWithoutPrompt(false);
    BrowserInSight().DeleteFiles(true);
}

void Rate(int rating)
{
    BrowserInSight().ApplyRatingToSelection(rating);
}

bool IsRated(int rating)
{
    const XpSharedPtr<BcThumbnailItem> picture = Current();
    return picture && picture->GetRating() == rating;
}

void Label(int label)
{
    BrowserInSight().ToggleLabelOnSelection(label);
}

bool IsLabelled(int label)
{
    const XpSharedPtr<BcThumbnailItem> picture = Current();
    const BcMarks marks = picture ? picture->GetMarks() : BcMarks();
    return label == BC_LABEL_NONE ? picture && !marks.labels : marks.HasLabel(label);
}

void SortBy(int key)
{
    Browser().SetSortKey(key);
}

bool IsSortedBy(int key)
{
    return HasBrowser() && Browser().GetSortKey() == key;
}

void SetAscending(int isAscending)
{
    Browser().SetSortAscending(isAscending);
}

bool IsAscending(int isAscending)
{
    return HasBrowser() && Browser().IsSortAscending() == bool(isAscending);
}

void FillRatingFilters(QMenu* menu)
{
    for (const auto& [text, filterCode, isChosen] : FilterBar()->GetRatingFilters())
        AddFilter(menu, text, isChosen, [filterCode = filterCode] {
            Browser().SetFilter(filterCode);
            FilterBar()->selectFilterValue(filterCode);
        });
}

void FillModelFilters(QMenu* menu)
{
    FillNameFilters(menu, 1, FILTER_MODEL_NAME, "MenuThumbnail/Tool/FindNoModelName",
                    Browser().GetModelNames());
}

void FillLensFilters(QMenu* menu)
{
    FillNameFilters(menu, 2, FILTER_LENS_NAME, "MenuThumbnail/Tool/FindNoLensName", Browser().GetLensNames());
}

void ToggleLabelFilter(int label)
{
    const bool isOn = !FilterBar()->buttonState(label);
    FilterBar()->updateControl(2 + label);
    Browser().SetFilter(isOn ? FILTER_LABEL_RED + label : FILTER_LABEL_RED_OFF - label);
}

bool IsLabelFilter(int label)
{
    return FilterBar() && FilterBar()->buttonState(label);
}

void ClearFilter(int)
{
    FilterBar()->btClearPressed();
}

void ToggleRawOnly(int)
{
    FilterBar()->setShowRawOnly(!FilterBar()->isShowRawOnly());
}

bool IsRawOnly(int)
{
    return FilterBar() && FilterBar()->isShowRawOnly();
}

void ToggleFolders(int)
{
    std::atomic<bool>& isHidden = BfGetFolderViewController()->m_bFolderViewHidden;
    isHidden = !isHidden;
    BmGetWindow().GetBrowser()->updateView();
}

bool AreFoldersShown(int)
{
    return !BfGetFolderViewController()->m_bFolderViewHidden;
}

void ToggleStrip(int)
{
    std::atomic<bool>& isHidden = BfGetFolderViewController()->m_bThumbnailViewHidden;
    isHidden = !isHidden;
    BmGetWindow().GetBrowser()->updateView();
}

bool IsStripShown(int)
{
    return !BfGetFolderViewController()->m_bThumbnailViewHidden;
}

bool HasPreview()
{
    return PreviewLayout().imageSize.w > 0;
}

void ZoomIn(int)
{
    Lightbox().ZoomIn();
}

void ZoomOut(int)
{
    Lightbox().ZoomOut();
}

void Fit(int)
{
    Lightbox().FitToWindow();
}

bool IsFitting(int)
{
    return HasPreview() && PreviewLayout().fit;
}

void ShowActualPixels(int)
{
    Lightbox().ActualPixels();
}

bool IsAtActualPixels(int)
{
    return HasPreview() && !PreviewLayout().fit && PreviewLayout().zoom == 100;
}

void ShowGrid(int mode)
{
    Lightbox().SetGridMode(mode);
}

bool IsGrid(int mode)
{
    return BfGetConfiguration()->GetGridMode() == mode;
}

void ToggleNavigator(int)
{
    Lightbox().SetShowNavigator(!IsNavigatorShown(0));
}

bool IsNavigatorShown(int)
{
    return BfGetConfiguration()->GetShowNavigator();
}

void ToggleHistogram(int)
{
    Lightbox().SetShowHistogram(!IsHistogramShown(0));
}

bool IsHistogramShown(int)
{
    return BfGetConfiguration()->GetShowHistogram();
}

void ToggleSettings(int)
{
    Lightbox().SetShowParameters(!AreSettingsShown(0));
}

bool AreSettingsShown(int)
{
    return Lightbox().GetShowParameters();
}

void TogglePalettes(int)
{
    const bool isShown = !IsAnyPaletteShown(0);
    Lightbox().SetShowNavigator(isShown);
    Lightbox().SetShowHistogram(isShown);
    Lightbox().SetShowParameters(isShown);
    if (BmGetWindow().IsInformationShown() != isShown)
        BmGetWindow()._toggleInformationVisible();
}

bool IsAnyPaletteShown(int)
{
    return IsNavigatorShown(0) || IsHistogramShown(0) || AreSettingsShown(0) ||
           BmGetWindow().IsInformationShown();
}

} // namespace BrowserCommands
