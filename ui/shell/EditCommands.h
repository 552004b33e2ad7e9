#pragma once

class QMenu;
class QString;

// What the commands of the edit layout do to the open document, and when they can be used.
namespace EditCommands {

bool HasFile(); // perhaps one that can't be read
bool HasDocument();
bool HasChanges();
bool IsRaw();
bool CanDevelop(); // not the version as shot, whose settings are fixed

bool CanSaveAs();
bool CanPrint();
void Print(int);

bool CanUndo();
void Undo(int);
QString GetUndoText();
bool CanRedo();
void Redo(int);
QString GetRedoText();
// The steps that can be undone or redone, to choose several at once.
void FillUndoSteps(QMenu* menu);
void FillRedoSteps(QMenu* menu);
void Rotate(int direction); // 1 counter-clockwise, 3 clockwise

bool CanZoomIn();
void ZoomIn(int);
bool CanZoomOut();
void ZoomOut(int);
void Fit(int);
void ShowActualPixels(int);
bool IsZoomMode(int mode); // bfViewZoomMode

void ToggleWarning(int warning); // bfDisplayWarningFlags
bool IsWarning(int warning);
bool HasRecordedArea();
void ToggleWholeArea(int);
bool IsWholeAreaShown(int);
void ShowColorSpace(int colorSpace);
bool IsColorSpace(int colorSpace);

void ToggleCompareView(int);
bool IsComparing(int = 0);
bool CanTakeFromRight();
void SyncPanes(int isFromRight);

void UseTool(int tool);
bool IsTool(int tool);

} // namespace EditCommands
