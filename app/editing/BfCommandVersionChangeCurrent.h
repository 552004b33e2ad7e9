#pragma once

#include "BfCommand.h"

// Makes a version the one that the file names as its current one.
class BfCommandVersionChangeCurrent : public BfCommand
{
public:
    BfCommandVersionChangeCurrent(const XpSharedPtr<BfDocument>& document, xpint32 id);

    int GetId() const override;
    XpResult Do() override;
    XpResult Undo() override;

private:
    xpint32 m_oldId;
    xpint32 m_newId;
};
