#include "BfCommandProcessor.h"

#include "BfCommand.h"
#include "BfCommandHistory.h"
#include "BfDocument.h"
#include "BfNotificationManager.h"
#include "XpSingleLock.h"

namespace {

bool MergeIntoTop(const BfCommandHistory& history, const XpSharedPtr<BfCommand>& command)
{
    const XpSharedPtr<BfCommand> top = history.PeekUndo();
    return top && top->GetId() == BF_COMMAND_UNFINISHED && command->GetId() == BF_COMMAND_UNFINISHED &&
           top->Merge(command) == XpOK;
}

// Undo or redo: the command's own step, and the history's.
XpResult Replay(const XpSharedPtr<BfCommand>& command, XpResult (BfCommand::*step)(),
                void (BfCommandHistory::*move)())
{
    const XpSharedPtr<BfDocument> document = command ? command->GetDocument() : nullptr;
    if (!document)
        return XpErrGeneric;
    const XpSingleLock lock(document->GetOperationLock());
    if (const XpResult result = (*command.*step)(); result != XpOK)
        return result;
    (document->GetCommandHistory()->*move)();
    BfPostEvent(document, BF_NOTIFY_COMMAND_HISTORY_CHANGED, command);
    return XpOK;
}

} // namespace

XpResult BfCommandProcessor::Execute(const XpSharedPtr<BfCommand>& command)
{
    // Looked up once: the change belongs to this document's history, whatever becomes current meanwhile.
    const XpSharedPtr<BfDocument> document = command ? command->GetDocument() : nullptr;
    if (!document)
        return XpErrGeneric;
    const XpSingleLock lock(document->GetOperationLock());
    if (const XpResult result = command->Do(); result != XpOK)
        return result;
    BfCommandHistory& history = *document->GetCommandHistory();
    if (MergeIntoTop(history, command))
        history.ClearRedo(); // a redo would bring back the settings from before this change
    else
        history.Push(command);
    BfPostEvent(document, BF_NOTIFY_COMMAND_HISTORY_CHANGED, command);
    return XpOK;
}

XpResult BfCommandProcessor::Undo(const XpSharedPtr<BfCommand>& command)
{
    return Replay(command, &BfCommand::Undo, &BfCommandHistory::MoveUndoToRedo);
}

XpResult BfCommandProcessor::Redo(const XpSharedPtr<BfCommand>& command)
{
    return Replay(command, &BfCommand::Redo, &BfCommandHistory::MoveRedoToUndo);
}
