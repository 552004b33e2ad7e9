#include "EditCommands.h"

#include "BfCommandRotate.h"
#include "BfCommandUnfinished.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfOperationSettings.h"
#include "BfStringsManager.h"
#include "BmDocumentController.h"
#include "BmWindowController.h"
#include "PendingInput.h"
#include "Texts.h"

#include <QMenu>

namespace {

XpSharedPtr<BfDocument> Live()
{
    return BmDocumentController::current_doc();
}

BfDocumentController& Controller()
{
    return *BfGetDocumentController();
}

QString GetStepName(const XpSharedPtr<BfCommand>& command)
{
    constexpr int firstCode = 10000;
    const auto* const unfinished = dynamic_cast<const BfCommandUnfinished*>(command.get());
    const int id = unfinished ? unfinished->GetCommand()->GetId() : command->GetId();
    return GetText("Commands", id - firstCode);
}

QString GetStepText(const char* withStep, const char* withoutStep, const XpSharedPtr<BfCommand>& command)
{
    return command ? ToQString(BfFormatString(withStep, ToXpString(GetStepName(command))))
                   : GetMenuText(withoutStep);
}

// Adds steps until there is none left, rather than counting them first: a grey point may be picked meanwhile,
// which clears the list of "Redo".
void AddSteps(QMenu* menu, XpSharedPtr<BfCommand> (BfCommandHistory::*get)(int) const,
              XpResult (BfDocumentController::*take)(const XpSharedPtr<BfDocument>&, int))
{
    const XpSharedPtr<BfDocument> document = Live();
    if (!document)
        return;
    for (int i = 0; const XpSharedPtr<BfCommand> step = (document->GetCommandHistory()->*get)(i); ++i)
        menu->addAction(GetStepName(step), menu, [=] { (void)(Controller().*take)(Live(), i + 1); });
}

} // namespace

namespace EditCommands {

bool HasFile()
{
    return BmGetDocumentController()->GetChosen() != nullptr;
}

bool HasDocument()
{
    return Live() != nullptr;
}

bool HasChanges()
{
    return Live() && (Live()->GetCommandHistory()->IsEdited() || HasPendingChange());
}

bool IsRaw()
{
    return Live() && Live()->GetFileKind() == BF_FILE_KIND_RAW;
}

bool CanDevelop()
{
    return IsRaw() && Live()->GetVersionStack()->GetEditedId() != BfVersionStack::AsShotVersionId();
}

bool CanSaveAs()
{
    return HasDocument() && BmGetWindow().GetParts().askForTarget;
}

bool CanPrint()
{
    return HasDocument() && BmGetWindow().GetParts().printDocument;
}

void Print(int)
{
    BmGetWindow().GetParts().printDocument(Live(), &BmGetWindow());
}

bool CanUndo()
{
    return Live() && (Live()->GetCommandHistory()->CanUndo() || HasPendingChange());
}

void Undo(int)
{
    (void)Controller().Undo(Live());
}

QString GetUndoText()
{
    return GetStepText("Menu/Edit/UndoStep", "Menu/Edit/Undo",
                       Live() ? Live()->GetCommandHistory()->PeekUndo() : nullptr);
}

bool CanRedo()
{
    return Live() && Live()->GetCommandHistory()->CanRedo();
}

void Redo(int)
{
    (void)Controller().Redo(Live());
}

QString GetRedoText()
{
    return GetStepText("Menu/Edit/RedoStep", "Menu/Edit/Redo",
                       Live() ? Live()->GetCommandHistory()->PeekRedo() : nullptr);
}

void FillUndoSteps(QMenu* menu)
{
    AddSteps(menu, &BfCommandHistory::GetUndoCommand, &BfDocumentController::MultiUndo);
}

void FillRedoSteps(QMenu* menu)
{
    AddSteps(menu, &BfCommandHistory::GetRedoCommand, &BfDocumentController::MultiRedo);
}

void Rotate(int direction)
{
    if (direction == 1)
        BfExecuteCommand(std::make_shared<BfCommandRotateLeft90>(Live()));
    else
        BfExecuteCommand(std::make_shared<BfCommandRotateRight90>(Live()));
}

bool CanZoomIn()
{
    return Live() && Live()->GetViewSettings()->CanZoomIn();
}

void ZoomIn(int)
{
    Controller().ZoomIn(Live());
}

bool CanZoomOut()
{
    return Live() && Live()->GetViewSettings()->CanZoomOut();
}

void ZoomOut(int)
{
    Controller().ZoomOut(Live());
}

void Fit(int)
{
    Controller().ZoomToFit(Live());
}

void ShowActualPixels(int)
{
    Controller().ZoomTo100(Live());
}

bool IsZoomMode(int mode)
{
    return Live() && Live()->GetViewSettings()->GetZoomMode() == mode;
}

void ToggleWarning(int warning)
{
    Controller().ToggleDisplayWarning(Live(), warning);
}

bool IsWarning(int warning)
{
    return Live() && Live()->GetViewSettings()->GetDisplayWarnings() & warning;
}

bool HasRecordedArea()
{
    return IsRaw() && Live()->GetImageInformation()->CanBeFramed();
}

void ToggleWholeArea(int)
{
    Controller().ToggleWholeArea(Live());
}

bool IsWholeAreaShown(int)
{
    return IsRaw() && !IsFramed(Live()->GetImageInformation()->GetAspectMode());
}

void ShowColorSpace(int colorSpace)
{
    Controller().SetDisplayColorSpace(Live(), XpColorSpace(colorSpace));
}

bool IsColorSpace(int colorSpace)
{
    return Live() && Live()->GetImageInformation()->GetDisplayColorSpace() == colorSpace;
}

void ToggleCompareView(int)
{
    (void)(IsComparing() ? Controller().LeaveTwoPane(Live()) : Controller().EnterTwoPane(Live()));
}

bool IsComparing(int)
{
    return Live() && Live()->GetViewSettings()->IsTwoPane();
}

bool CanTakeFromRight()
{
    return IsComparing() && (!IsRaw() || CanDevelop());
}

void SyncPanes(int isFromRight)
{
    (void)Controller().SyncPanes(Live(), isFromRight);
}

void UseTool(int tool)
{
    Controller().SetTool(tool);
}

bool IsTool(int tool)
{
    const XpSharedPtr<BfDocument> document = Live();
    const bool isPicking = document && document->GetViewSettings()->GetPickMode() >= BF_PICK_GRAY_POINT;
    return document && !isPicking && BfGetOperationSettings()->GetTool() == tool;
}

} // namespace EditCommands
