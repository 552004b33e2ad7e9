#pragma once

#include "XpCriticalSection.h"
#include "XpSharedPtr.h"
#include "XpTypes.h"

#include <vector>

class BfCommand;

// What was done to the picture of one tab, and what was undone. It lives as long as the tab, also while
// another one is live. Any thread may call it; every call is one step under its lock.
class BfCommandHistory
{
public:
    bool CanUndo() const { return GetUndoCount() > 0; }
    bool CanRedo() const { return GetRedoCount() > 0; }
    int GetUndoCount() const;
    int GetRedoCount() const;

    // The next command to undo or redo. Like all that give a command, empty when there is none.
    XpSharedPtr<BfCommand> PeekUndo() const { return GetUndoCommand(0); }
    XpSharedPtr<BfCommand> PeekRedo() const { return GetRedoCommand(0); }
    // Index 0 is the next one, 1 the one after it.
    XpSharedPtr<BfCommand> GetUndoCommand(int index) const;
    XpSharedPtr<BfCommand> GetRedoCommand(int index) const;
    // All commands in the order in which they were done, those to redo last.
    XpSharedPtr<BfCommand> GetCommandAt(int index) const;

    // Forgets what could be redone.
    void Push(const XpSharedPtr<BfCommand>& command);
    void ClearRedo();
    void MoveUndoToRedo();
    void MoveRedoToUndo();
    void Clear();

    // Whether there is something to save. Looking at another version is no change.
    bool IsEdited() const;
    bool HasCommandsForVersion(xpint32 versionId) const;

    // The end of a gesture, as of a drag on a slider: from now on nothing is merged into the command on top.
    void FinishUnfinished();
    // The end of a gesture that has changed nothing. `id` is that of the wrapped command; another one stays.
    void DiscardUnfinished(int id);

private:
    mutable XpCriticalSection m_lock;
    std::vector<XpSharedPtr<BfCommand>> m_undo; // the next one last, in both
    std::vector<XpSharedPtr<BfCommand>> m_redo;
};
