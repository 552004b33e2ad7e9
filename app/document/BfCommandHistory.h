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

    // The next command to undo or redo; empty when there is none, as in the functions below.
    XpSharedPtr<BfCommand> PeekUndo() const { return GetUndoCommand(0); }
    XpSharedPtr<BfCommand> PeekRedo() const { return GetRedoCommand(0); }
    // Index 0 is the next one, 1 the one after it.
    XpSharedPtr<BfCommand> GetUndoCommand(int index) const;
    XpSharedPtr<BfCommand> GetRedoCommand(int index) const;
    // All commands in the order in which they were done, those to redo last.
    XpSharedPtr<BfCommand> GetCommandAt(int index) const;

    // Adds a command that was done. What could be redone is forgotten.
    void Push(const XpSharedPtr<BfCommand>& command);
    void ClearRedo();
    void MoveUndoToRedo();
    void MoveRedoToUndo();
    void Clear();

    // Whether there is something to save. Looking at another version is no change.
    bool IsEdited() const;
    bool HasCommandsForVersion(xpint32 versionId) const;

    // Ends a gesture, such as a drag on a slider: nothing more is merged into the command on top.
    void FinishUnfinished();
    // Ends a gesture that changed nothing: removes an unfinished command on top if it wraps one with this id.
    void DiscardUnfinished(int id);

private:
    mutable XpCriticalSection m_lock;
    std::vector<XpSharedPtr<BfCommand>> m_undo; // in both stacks, the last command is the next to take
    std::vector<XpSharedPtr<BfCommand>> m_redo;
};
