#include "BfCommandHistory.h"

#include "BfCommandUnfinished.h"
#include "BfNotificationCode.h"
#include "XpSingleLock.h"

#include <algorithm>

namespace {

using Stack = std::vector<XpSharedPtr<BfCommand>>;

XpSharedPtr<BfCommand> FromTop(const Stack& stack, int index)
{
    return index >= 0 && index < int(stack.size()) ? stack[stack.size() - 1 - size_t(index)] : nullptr;
}

void MoveTop(Stack& from, Stack& to)
{
    if (from.empty())
        return;
    to.push_back(from.back());
    from.pop_back();
}

// The command that an unfinished one on top wraps.
XpSharedPtr<BfCommand> UnfinishedTop(const Stack& stack)
{
    if (stack.empty() || stack.back()->GetId() != BF_COMMAND_UNFINISHED)
        return {};
    return static_cast<const BfCommandUnfinished&>(*stack.back()).GetCommand();
}

} // namespace

int BfCommandHistory::GetUndoCount() const
{
    const XpSingleLock lock(&m_lock);
    return int(m_undo.size());
}

int BfCommandHistory::GetRedoCount() const
{
    const XpSingleLock lock(&m_lock);
    return int(m_redo.size());
}

XpSharedPtr<BfCommand> BfCommandHistory::GetUndoCommand(int index) const
{
    const XpSingleLock lock(&m_lock);
    return FromTop(m_undo, index);
}

XpSharedPtr<BfCommand> BfCommandHistory::GetRedoCommand(int index) const
{
    const XpSingleLock lock(&m_lock);
    return FromTop(m_redo, index);
}

XpSharedPtr<BfCommand> BfCommandHistory::GetCommandAt(int index) const
{
    const XpSingleLock lock(&m_lock);
    const int undoCount = int(m_undo.size());
    return index < undoCount ? FromTop(m_undo, undoCount - 1 - index) : FromTop(m_redo, index - undoCount);
}

void BfCommandHistory::Push(const XpSharedPtr<BfCommand>& command)
{
    const XpSingleLock lock(&m_lock);
    ClearRedo();
    m_undo.push_back(command);
}

void BfCommandHistory::ClearRedo()
{
    const XpSingleLock lock(&m_lock);
    m_redo.clear();
}

void BfCommandHistory::MoveUndoToRedo()
{
    const XpSingleLock lock(&m_lock);
    MoveTop(m_undo, m_redo);
}

void BfCommandHistory::MoveRedoToUndo()
{
    const XpSingleLock lock(&m_lock);
    MoveTop(m_redo, m_undo);
}

void BfCommandHistory::Clear()
{
    const XpSingleLock lock(&m_lock);
    m_undo.clear();
    m_redo.clear();
}

bool BfCommandHistory::IsEdited() const
{
    const XpSingleLock lock(&m_lock);
    return std::ranges::any_of(
        m_undo, [](const auto& command) { return command->GetId() != BF_COMMAND_VERSION_EDIT; });
}

bool BfCommandHistory::HasCommandsForVersion(xpint32 versionId) const
{
    const XpSingleLock lock(&m_lock);
    return IsEdited() && std::ranges::any_of(m_undo, [versionId](const auto& command) {
               return command->GetVersionId() == versionId;
           });
}

void BfCommandHistory::FinishUnfinished()
{
    const XpSingleLock lock(&m_lock);
    if (const XpSharedPtr<BfCommand> command = UnfinishedTop(m_undo))
        m_undo.back() = command;
}

void BfCommandHistory::DiscardUnfinished(int id)
{
    const XpSingleLock lock(&m_lock);
    if (const XpSharedPtr<BfCommand> command = UnfinishedTop(m_undo); command && command->GetId() == id)
        m_undo.pop_back();
}
