#pragma once

#include "BfCommand.h"

class BfVersionData;

// Takes a version out of the document's stack, and puts it back when undone.
class BfCommandVersionDelete : public BfCommand
{
public:
    BfCommandVersionDelete(const XpSharedPtr<BfDocument>& document, xpint32 id);

    int GetId() const override;
    XpResult Do() override;
    XpResult Undo() override;

private:
    xpint32 m_id;
    xpint32 m_currentIdBefore;
    xpint32 m_editedIdBefore;
    XpSharedPtr<BfVersionData> m_version; // empty when there is no such version
};
