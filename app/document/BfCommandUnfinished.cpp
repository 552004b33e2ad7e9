#include "BfCommandUnfinished.h"

#include "BfNotificationCode.h"

BfCommandUnfinished::BfCommandUnfinished(const XpSharedPtr<BfCommand>& command)
    : BfCommand(command->GetDocument()), m_command(command)
{
}

int BfCommandUnfinished::GetId() const
{
    return BF_COMMAND_UNFINISHED;
}

XpResult BfCommandUnfinished::Merge(const XpSharedPtr<BfCommand>& later)
{
    if (later->GetId() != BF_COMMAND_UNFINISHED)
        return XpErrGeneric;
    return m_command->Merge(static_cast<const BfCommandUnfinished&>(*later).GetCommand());
}
