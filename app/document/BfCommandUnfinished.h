#pragma once

#include "BfCommand.h"

// Wraps a command of a gesture that still goes on, such as a drag on a slider: the next one of the same kind
// is merged into it, so that the whole gesture is one step of the history.
class BfCommandUnfinished : public BfCommand
{
public:
    explicit BfCommandUnfinished(const XpSharedPtr<BfCommand>& command);

    const XpSharedPtr<BfCommand>& GetCommand() const { return m_command; }

    int GetId() const override;
    XpResult Do() override { return m_command->Do(); }
    XpResult Undo() override { return m_command->Undo(); }
    XpResult Redo() override { return m_command->Redo(); }
    XpResult Merge(const XpSharedPtr<BfCommand>& later) override;

private:
    XpSharedPtr<BfCommand> m_command;
};
