#pragma once

class BfExportParameters;
class QMenu;

// What the commands of the thumbnail and lightbox layouts do, and when they can be used. Most work on the
// selected pictures.
namespace BrowserCommands {

bool HasBrowser();
bool HasPictures(); // that are shown
bool HasList();     // also counts those that the filter hides; false while the lightbox's strip is hidden
bool HasSelection();
bool HasRawSelection();
bool HasRawPicture(); // the current one

void Open(int);
void SendTo(const BfExportParameters& application);
bool CanSaveSeveral();
void SaveSeveral(int);
bool CanPrint();
void Print(int);
bool CanPrintIndex();
void PrintIndex(int); // of the selected pictures, or of all unless several are selected
void CopyFiles(int);
void RefreshFolders(int);
bool CanRotate();
void Rotate(int direction); // 1 counter-clockwise, 3 clockwise
void MoveToTrash(int);

void Rate(int rating);
bool IsRated(int rating);
void Label(int label); // 0 red, 1 green, 2 blue, 4 none
bool IsLabelled(int label);
void SortBy(int key); // bcSortKey
bool IsSortedBy(int key);
void SetAscending(int isAscending);
bool IsAscending(int isAscending);

// The filter bar shows what the menus have chosen.
void FillRatingFilters(QMenu* menu);
void FillModelFilters(QMenu* menu);
void FillLensFilters(QMenu* menu);
void ToggleLabelFilter(int label);
bool IsLabelFilter(int label);
void ClearFilter(int);
void ToggleRawOnly(int);
bool IsRawOnly(int);

void ToggleFolders(int);
bool AreFoldersShown(int);
void ToggleStrip(int);
bool IsStripShown(int);

// The large preview
bool HasPreview();
void ZoomIn(int);
void ZoomOut(int);
void Fit(int);
bool IsFitting(int);
void ShowActualPixels(int);
bool IsAtActualPixels(int);
void ShowGrid(int mode);
bool IsGrid(int mode);
void ToggleNavigator(int);
bool IsNavigatorShown(int);
void ToggleHistogram(int);
bool IsHistogramShown(int);
void ToggleSettings(int);
bool AreSettingsShown(int);
void TogglePalettes(int); // all of these, and the picture information
bool IsAnyPaletteShown(int);

} // namespace BrowserCommands
