#pragma once

#include "BfCommand.h"

// Makes a version the one that the palettes change. It leaves nothing to save.
class BfCommandVersionEdit : public BfCommand
{
public:
    BfCommandVersionEdit(const XpSharedPtr<BfDocument>& document, xpint32 id);

    int GetId() const override;
    XpResult Do() override;
    XpResult Undo() override;

private:
    xpint32 m_oldId;
    xpint32 m_newId;
};
