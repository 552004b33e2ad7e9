#include "BmCommandTable.h"

#include "AboutBox.h"
#include "ApplicationController.h"
#include "BfConfiguration.h"
#include "BfDisplayPixels.h"
#include "BfOperationSettings.h"
#include "BfViewSettings.h"
#include "BmDocumentController.h"
#include "BmWindowController.h"
#include "BrowserCommands.h"
#include "CBcThumbnailBrowser.h"
#include "EditCommands.h"
#include "HelpPage.h"
#include "SendToApplication.h"
#include "SettingsCommands.h"
#include "SettingsDialogController.h"
#include "Texts.h"

#include <QMenu>

namespace {

using enum BmCommand;
namespace Browse = BrowserCommands;
namespace Edit = EditCommands;
namespace Settings = SettingsCommands;

BmDocumentController& Files()
{
    return *BmGetDocumentController();
}

bool CanSend()
{
    const bool hasPicture =
        BfGetViewMode() == BF_VIEW_MODE_EDIT ? Edit::HasDocument() : Browse::HasSelection();
    return hasPicture && BfGetConfiguration()->GetRegisteredApplicationCount() > 0;
}

// An entry for each registered application.
void FillSendToMenu(QMenu* menu)
{
    for (int i = 0; i < BfGetConfiguration()->GetRegisteredApplicationCount(); ++i) {
        const BfExportParameters application = *BfGetConfiguration()->GetRegisteredApplication(i);
        menu->addAction(ToQString(application.GetName()).replace("&", "&&"), menu, [application] {
            if (!CanSend())
                return; // the picture was closed while the menu was open
            if (BfGetViewMode() == BF_VIEW_MODE_EDIT)
                SendToApplication(BmDocumentController::current_doc(), application, &BmGetWindow());
            else
                Browse::SendTo(application);
        });
    }
}

void ShowLayout(int viewMode)
{
    BmGetWindow().changeViewMode(viewMode, false);
}

bool IsLayout(int viewMode)
{
    return BfGetViewMode() == viewMode;
}

constexpr BmCommandRow Menu(const char* text)
{
    return {.text = text, .kind = BmCommandRow::Menu};
}

// Its entries may be known only when it opens: then `fill` adds them.
constexpr BmCommandRow Submenu(BmCommand command, const char* text, const char* icon, int layouts,
                               bool (*isEnabled)(), void (*fill)(QMenu*) = nullptr)
{
    return {.command = command,
            .text = text,
            .icon = icon,
            .layouts = layouts,
            .isEnabled = isEnabled,
            .kind = BmCommandRow::Submenu,
            .fill = fill};
}

constexpr BmCommandRow End = {.kind = BmCommandRow::End};
constexpr BmCommandRow Line = {.kind = BmCommandRow::Line};
constexpr auto Always = nullptr;

// clang-format off
const BmCommandRow table[] = {
    // command, text, icon, shortcuts, layouts, enabled, calls, ticked, value
    Menu("Menu/File"),
    {Open, "Menu/File/Open", "open", "Ctrl+O", BmAll, Always, [](int) { Files().AskForFiles(); }},
    {OpenInEditLayout, "MenuThumbnail/Edit/FileTop", {}, "Return Enter", BmBrowser, Browse::HasSelection, Browse::Open},
    {Close, "Menu/File/Close", {}, "Ctrl+W", BmEdit, Edit::HasFile, [](int) { Files().Close(Files().GetChosen()); }},
    {CloseAll, "Menu/File/CloseAll", {}, "Ctrl+Shift+W", BmEdit, Edit::HasFile, [](int) { Files().CloseAll(); }},
    Line,
    {Save, "Menu/File/Save", "save", "Ctrl+S", BmEdit, Edit::HasChanges, [](int) { Files().Save(); }},
    {SaveAs, "Menu/File/SaveAs", {}, "Ctrl+Shift+S", BmEdit, Edit::CanSaveAs, [](int) { Files().GetDocument().SaveAs(); }},
    {Export, "Menu/File/Export", "save-as", "Ctrl+Shift+E", BmEdit, Edit::CanSaveAs, [](int) { Files().GetDocument().Export(); }},
    {SaveSeveral, "MenuThumbnail/File/Output", "batch", "Ctrl+Shift+S", BmBrowser, Browse::CanSaveSeveral, Browse::SaveSeveral},
    Submenu(SendToMenu, "Menu/File/SendTo", "send-to", BmAll, CanSend, FillSendToMenu),
    End,
    Line,
    {Print, "Menu/File/Print", "print", "Ctrl+P", BmBrowser, Browse::CanPrint, Browse::Print},
    {Print, {}, {}, {}, BmEdit, Edit::CanPrint, Edit::Print},
    {PrintIndex, "Menu/File/PrintIndex", {}, "Ctrl+Shift+P", BmBrowser, Browse::CanPrintIndex, Browse::PrintIndex},
    Line,
    {Quit, "Menu/File/Quit", {}, "Ctrl+Q", BmAll, Always, [](int) { ApplicationController::Get().terminate(); }},
    End,

    Menu("Menu/Edit"),
    {Undo, "Menu/Edit/Undo", "undo", "Ctrl+Z", BmEdit, Edit::CanUndo, Edit::Undo, {}, 0, BmCommandRow::Command, Edit::GetUndoText},
    {Redo, "Menu/Edit/Redo", "redo", "Ctrl+Shift+Z Ctrl+Y", BmEdit, Edit::CanRedo, Edit::Redo, {}, 0, BmCommandRow::Command, Edit::GetRedoText},
    Line,
    {Copy, "Menu/Edit/Copy", {}, "Ctrl+C", BmBrowser, Browse::HasSelection, Browse::CopyFiles},
    {CopySettings, "Menu/Edit/CopySettings", "copy-settings", "Ctrl+Shift+C", BmAll, Settings::CanCopy, Settings::Copy},
    {PasteSettings, "Menu/Edit/PasteSettings", "paste-settings", "Ctrl+Shift+V", BmAll, Settings::CanPaste, Settings::Paste},
    {ApplySettingsFile, "MenuThumbnail/Edit/ApplySetting", "paste-settings", {}, BmAll, Settings::CanApply, Settings::ApplyFile},
    {SaveSettingsFile, "Menu/Edit/SaveSettings", {}, {}, BmEdit, Edit::IsRaw, Settings::SaveFile},
    {ShowSettingsFile, "Menu/Edit/ShowSettings", {}, {}, BmEdit, Always, Settings::ShowFile},
    Line,
    {RotateRight, "MenuThumbnail/Edit/RotateRight", "rotate-right", "Ctrl+] Ctrl+Shift+Right", BmBrowser, Browse::CanRotate, Browse::Rotate, {}, 3},
    {RotateRight, {}, {}, {}, BmEdit, Edit::HasDocument, Edit::Rotate, {}, 3},
    {RotateLeft, "MenuThumbnail/Edit/RotateLeft", "rotate-left", "Ctrl+[ Ctrl+Shift+Left", BmBrowser, Browse::CanRotate, Browse::Rotate, {}, 1},
    {RotateLeft, {}, {}, {}, BmEdit, Edit::HasDocument, Edit::Rotate, {}, 1},
    Line,
    {MoveToTrash, "MenuThumbnail/Edit/Delete", "trash", "Delete Ctrl+Delete", BmBrowser, Browse::HasSelection, Browse::MoveToTrash},
    Line,
    {Preferences, "Menu/Edit/Preferences", "preferences", "Ctrl+,", BmAll, Always, [](int) { SettingsDialogController(&BmGetWindow()).exec(); }},
    End,

    Menu("Menu/View"),
    {LayoutThumbnails, "Menu/View/Thumbnails", "layout-thumbnails", "F6", BmAll, Always, ShowLayout, IsLayout, BF_VIEW_MODE_THUMBNAIL},
    {LayoutLightbox, "Menu/View/Lightbox", "layout-lightbox", "F7", BmAll, Always, ShowLayout, IsLayout, BF_VIEW_MODE_LIGHTBOX},
    {LayoutEdit, "Menu/View/Edit", "layout-edit", "F8", BmAll, Always, ShowLayout, IsLayout, BF_VIEW_MODE_EDIT},
    Line,
    {Folders, "Menu/View/Folders", {}, "F9", BmBrowser, Browse::HasBrowser, Browse::ToggleFolders, Browse::AreFoldersShown},
    {ThumbnailStrip, "Menu/View/ThumbnailStrip", {}, "Shift+F9", BmLightbox, Browse::HasBrowser, Browse::ToggleStrip, Browse::IsStripShown},
    {RefreshFolders, "Menu/View/RefreshFolders", "refresh", "F5 Ctrl+R", BmBrowser, Browse::HasBrowser, Browse::RefreshFolders},
    {RawFilesOnly, "MenuThumbnail/View/RawFileFilter", {}, {}, BmBrowser, Browse::HasList, Browse::ToggleRawOnly, Browse::IsRawOnly},
    Line,
    {ZoomIn, "MenuThumbnail/View/ZoomIn", "zoom-in", "Ctrl++ Ctrl+=", BmLightbox, Browse::HasPreview, Browse::ZoomIn},
    {ZoomIn, {}, {}, {}, BmEdit, Edit::CanZoomIn, Edit::ZoomIn},
    {ZoomOut, "MenuThumbnail/View/ZoomOut", "zoom-out", "Ctrl+-", BmLightbox, Browse::HasPreview, Browse::ZoomOut},
    {ZoomOut, {}, {}, {}, BmEdit, Edit::CanZoomOut, Edit::ZoomOut},
    {ZoomFit, "MenuThumbnail/View/WindowFit", "zoom-fit", "Ctrl+0", BmLightbox, Browse::HasPreview, Browse::Fit, Browse::IsFitting},
    {ZoomFit, {}, {}, {}, BmEdit, Edit::HasDocument, Edit::Fit, Edit::IsZoomMode, BF_ZOOM_FIT},
    {ActualPixels, "MenuThumbnail/View/ActualPixels", "zoom-actual", "Ctrl+1", BmLightbox, Browse::HasPreview, Browse::ShowActualPixels, Browse::IsAtActualPixels},
    {ActualPixels, {}, {}, {}, BmEdit, Edit::HasDocument, Edit::ShowActualPixels, Edit::IsZoomMode, BF_ZOOM_ACTUAL_PIXELS},
    Line,
    Submenu(GridMenu, "MenuThumbnail/View/Grid", "grid-lines", BmLightbox, Always),
    {GridNone, "MenuThumbnail/View/HideGrid", {}, {}, BmLightbox, Always, Browse::ShowGrid, Browse::IsGrid, 0},
    {GridSmall, "MenuThumbnail/View/SmallGrid", {}, {}, BmLightbox, Always, Browse::ShowGrid, Browse::IsGrid, 1},
    {GridMedium, "MenuThumbnail/View/MediumGrid", {}, {}, BmLightbox, Always, Browse::ShowGrid, Browse::IsGrid, 2},
    {GridLarge, "MenuThumbnail/View/LargeGrid", {}, {}, BmLightbox, Always, Browse::ShowGrid, Browse::IsGrid, 3},
    End,
    {Navigator, "MenuThumbnail/View/NavigationPalette", "navigator", {}, BmLightbox, Always, Browse::ToggleNavigator, Browse::IsNavigatorShown},
    {Navigator, {}, {}, {}, BmEdit, [] { return BmGetWindow().HasNavigator(); }, [](int) { BmGetWindow().ToggleNavigator(); }, [](int) { return BmGetWindow().IsNavigatorWanted(); }},
    {PictureInformation, "MenuThumbnail/View/ImageInfoPalette", "information", "Ctrl+I", BmAll, [] { return BmGetWindow().HasSidePanel(); }, [](int) { BmGetWindow()._toggleInformationVisible(); }, [](int) { return BmGetWindow().IsInformationShown(); }},
    {DevelopmentSettings, "MenuThumbnail/View/DevelopmentInfoPalette", "settings-list", {}, BmLightbox, Browse::HasRawPicture, Browse::ToggleSettings, Browse::AreSettingsShown},
    {Histogram, "MenuThumbnail/View/HistogramPalette", "histogram", {}, BmLightbox, Always, Browse::ToggleHistogram, Browse::IsHistogramShown},
    {AllPalettes, "MenuThumbnail/View/ShowHideAllPalettes", {}, {}, BmLightbox, Always, Browse::TogglePalettes, Browse::IsAnyPaletteShown},
    {AllPalettes, {}, {}, "F9", BmEdit, [] { return BmGetWindow().HasSidePanel(); }, [](int) { BmGetWindow()._setHidePalettes(!BmGetWindow()._hiddenPalettesStatus()); }, [](int) { return !BmGetWindow()._hiddenPalettesStatus(); }},
    {ResetPalettes, "Menu/View/ResetPalettes", {}, {}, BmEdit, [] { return BmGetWindow().HasSidePanel(); }, [](int) { BmGetWindow()._resetPalettes(); }},
    {StoredSettings, "Menu/View/StoredSettings", {}, {}, BmEdit, [] { return BmGetWindow().HasStoredSettings(); }, [](int) { BmGetWindow().ToggleStoredSettings(); }, [](int) { return BmGetWindow().AreStoredSettingsShown(); }},
    Line,
    {WarnHighlights, "Strings/PaletteFixedString/WhiteOver", "warn-highlights", {}, BmEdit, Edit::HasDocument, Edit::ToggleWarning, Edit::IsWarning, BF_WARNING_HIGHLIGHTS},
    {WarnShadows, "Strings/PaletteFixedString/BlackUnder", "warn-shadows", {}, BmEdit, Edit::HasDocument, Edit::ToggleWarning, Edit::IsWarning, BF_WARNING_SHADOWS},
    {WarnGamut, "Strings/PaletteFixedString/OutOfBounds", "warn-gamut", {}, BmEdit, Edit::HasDocument, Edit::ToggleWarning, Edit::IsWarning, BF_WARNING_OUT_OF_GAMUT},
    {WholeRecordedArea, "Strings/PaletteFixedString/AspectMask", "aspect-mask", {}, BmEdit, Edit::HasRecordedArea, Edit::ToggleWholeArea, Edit::IsWholeAreaShown},
    Submenu(DisplayColorsMenu, "Menu/View/DisplayColors", {}, BmEdit, Edit::HasDocument),
    {DisplaySrgb, "Menu/View/DisplaySrgb", {}, {}, BmEdit, Edit::HasDocument, Edit::ShowColorSpace, Edit::IsColorSpace, XpColorSpaceSrgb},
    {DisplayAdobeRgb, "Menu/View/DisplayAdobeRgb", {}, {}, BmEdit, Edit::HasDocument, Edit::ShowColorSpace, Edit::IsColorSpace, XpColorSpaceAdobeRgb},
    {DisplayWideGamut, "Menu/View/DisplayWideGamut", {}, {}, BmEdit, Edit::HasDocument, Edit::ShowColorSpace, Edit::IsColorSpace, XpColorSpaceWideGamut},
    End,
    Line,
    {Compare, "Menu/View/Compare", "compare", {}, BmEdit, Edit::HasDocument, Edit::ToggleCompareView, Edit::IsComparing},
    {TakeSettingsFromRight, "Menu/View/TakeFromRight", {}, {}, BmEdit, Edit::CanTakeFromRight, Edit::SyncPanes, {}, true},
    {RenewRightSide, "Menu/View/RenewRight", {}, {}, BmEdit, [] { return Edit::IsComparing(); }, Edit::SyncPanes, {}, false},
    End,

    Menu("Menu/Tools"),
    {Hand, "Menu/Tools/Hand", "tool-hand", {}, BmEdit, Edit::HasDocument, Edit::UseTool, Edit::IsTool, BF_TOOL_HAND},
    {Magnifier, "Menu/Tools/Magnifier", "tool-magnifier", {}, BmEdit, Edit::HasDocument, Edit::UseTool, Edit::IsTool, BF_TOOL_ZOOM},
    Line,
    Submenu(RatingMenu, "MenuThumbnail/Tool/Rating", {}, BmBrowser, Browse::HasSelection),
    {Unrated, "MenuThumbnail/Tool/Unrated", {}, "0", BmBrowser, Browse::HasSelection, Browse::Rate, Browse::IsRated, 0},
    Line,
    {OneStar, "MenuThumbnail/Tool/RateOneStar", {}, "1", BmBrowser, Browse::HasSelection, Browse::Rate, Browse::IsRated, 1},
    {TwoStars, "MenuThumbnail/Tool/RateTwoStar", {}, "2", BmBrowser, Browse::HasSelection, Browse::Rate, Browse::IsRated, 2},
    {ThreeStars, "MenuThumbnail/Tool/RateThreeStar", {}, "3", BmBrowser, Browse::HasSelection, Browse::Rate, Browse::IsRated, 3},
    {FourStars, "MenuThumbnail/Tool/RateFourStar", {}, "4", BmBrowser, Browse::HasSelection, Browse::Rate, Browse::IsRated, 4},
    {FiveStars, "MenuThumbnail/Tool/RateFiveStar", {}, "5", BmBrowser, Browse::HasSelection, Browse::Rate, Browse::IsRated, 5},
    End,
    Submenu(LabelMenu, "MenuThumbnail/Tool/ColorLabel", {}, BmBrowser, Browse::HasSelection),
    {NoLabel, "MenuThumbnail/Tool/ClearColorLabel", {}, {}, BmBrowser, Browse::HasSelection, Browse::Label, Browse::IsLabelled, BC_LABEL_NONE},
    Line,
    {RedLabel, "MenuThumbnail/Tool/RedLabel", {}, "6", BmBrowser, Browse::HasSelection, Browse::Label, Browse::IsLabelled, BC_LABEL_RED},
    {GreenLabel, "MenuThumbnail/Tool/GreenLabel", {}, "7", BmBrowser, Browse::HasSelection, Browse::Label, Browse::IsLabelled, BC_LABEL_GREEN},
    {BlueLabel, "MenuThumbnail/Tool/BlueLabel", {}, "8", BmBrowser, Browse::HasSelection, Browse::Label, Browse::IsLabelled, BC_LABEL_BLUE},
    End,
    Submenu(FilterMenu, "MenuThumbnail/Tool/Filter", {}, BmBrowser, Browse::HasList),
    Submenu(FilterRatingMenu, "MenuThumbnail/Tool/FindByRate", {}, BmBrowser, Browse::HasList, Browse::FillRatingFilters),
    End,
    Submenu(FilterModelMenu, "MenuThumbnail/Tool/FindByModel", {}, BmBrowser, Browse::HasList, Browse::FillModelFilters),
    End,
    Submenu(FilterLensMenu, "MenuThumbnail/Tool/FindByLens", {}, BmBrowser, Browse::HasList, Browse::FillLensFilters),
    End,
    Line,
    {FilterRed, "MenuThumbnail/Tool/FindColorLabelRed", {}, {}, BmBrowser, Browse::HasList, Browse::ToggleLabelFilter, Browse::IsLabelFilter, BC_LABEL_RED},
    {FilterGreen, "MenuThumbnail/Tool/FindColorLabelGreen", {}, {}, BmBrowser, Browse::HasList, Browse::ToggleLabelFilter, Browse::IsLabelFilter, BC_LABEL_GREEN},
    {FilterBlue, "MenuThumbnail/Tool/FindColorLabelBlue", {}, {}, BmBrowser, Browse::HasList, Browse::ToggleLabelFilter, Browse::IsLabelFilter, BC_LABEL_BLUE},
    Line,
    {ClearFilter, "MenuThumbnail/Tool/Clear", {}, {}, BmBrowser, Browse::HasList, Browse::ClearFilter},
    End,
    Submenu(SortMenu, "MenuThumbnail/Tool/Sort", "sort-ascending", BmBrowser, Browse::HasList),
    {SortByFolderOrder, "MenuThumbnail/Tool/SortByRegisteredOrder", {}, {}, BmBrowser, Browse::HasList, Browse::SortBy, Browse::IsSortedBy, SORT_BY_FOLDER},
    {SortByName, "MenuThumbnail/Tool/SortByFilename", {}, {}, BmBrowser, Browse::HasList, Browse::SortBy, Browse::IsSortedBy, SORT_BY_NAME},
    {SortByDateTaken, "MenuThumbnail/Tool/SortByDateAndTimeTaken", {}, {}, BmBrowser, Browse::HasList, Browse::SortBy, Browse::IsSortedBy, SORT_BY_DATE_TAKEN},
    {SortByCamera, "MenuThumbnail/Tool/SortByModelName", {}, {}, BmBrowser, Browse::HasList, Browse::SortBy, Browse::IsSortedBy, SORT_BY_MODEL},
    {SortByLens, "MenuThumbnail/Tool/SortByLensName", {}, {}, BmBrowser, Browse::HasList, Browse::SortBy, Browse::IsSortedBy, SORT_BY_LENS},
    {SortByRating, "MenuThumbnail/Tool/SortByRating", {}, {}, BmBrowser, Browse::HasList, Browse::SortBy, Browse::IsSortedBy, SORT_BY_RATING},
    Line,
    {SortAscending, "MenuThumbnail/Tool/AscendingSort", {}, {}, BmBrowser, Browse::HasList, Browse::SetAscending, Browse::IsAscending, true},
    {SortDescending, "MenuThumbnail/Tool/DescendingSort", {}, {}, BmBrowser, Browse::HasList, Browse::SetAscending, Browse::IsAscending, false},
    End,
    End,

    Menu("Menu/Help"),
    {Help, "Menu/Help/Contents", {}, "F1", BmAll, Always, [](int) { ShowHelpPage(); }},
    {About, "Menu/Help/About", {}, {}, BmAll, Always, [](int) { AboutBox(&BmGetWindow()).exec(); }},
    End,
};
// clang-format on

} // namespace

std::span<const BmCommandRow> BmGetCommandTable()
{
    return table;
}
