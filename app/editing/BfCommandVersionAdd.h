#pragma once

#include "BfCommand.h"

// Adds a copy of a version, which becomes the edited one.
class BfCommandVersionAdd : public BfCommand
{
public:
    BfCommandVersionAdd(const XpSharedPtr<BfDocument>& document, xpint32 sourceId);

    int GetId() const override;
    XpResult Do() override;
    XpResult Undo() override;

private:
    xpint32 m_sourceId;
    xpint32 m_addedId = -1; // set anew each time the command is done
    xpint32 m_currentIdBefore;
    xpint32 m_editedIdBefore;
};
