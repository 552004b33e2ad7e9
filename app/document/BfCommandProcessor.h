#pragma once

#include "XpResult.h"
#include "XpSharedPtr.h"

class BfCommand;

// Runs the commands of a document and keeps its history in step. What succeeded is announced with
// BF_NOTIFY_COMMAND_HISTORY_CHANGED, which carries the command; what failed leaves the history alone. Holds
// the document's operation lock throughout, so commands may come from any thread.
class BfCommandProcessor
{
public:
    // Does the command. An unfinished one is merged into the command on top of the history if possible.
    XpResult Execute(const XpSharedPtr<BfCommand>& command);
    // `command` is the one on top of the undo or the redo stack.
    XpResult Undo(const XpSharedPtr<BfCommand>& command);
    XpResult Redo(const XpSharedPtr<BfCommand>& command);
};
