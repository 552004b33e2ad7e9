#include "BfCommandVersionEdit.h"

#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfNotificationCode.h"

BfCommandVersionEdit::BfCommandVersionEdit(const XpSharedPtr<BfDocument>& document, xpint32 id)
    : BfCommand(document), m_oldId(document->GetVersionStack()->GetEditedId()), m_newId(id)
{
    m_versionId = -1;
}

int BfCommandVersionEdit::GetId() const
{
    return BF_COMMAND_VERSION_EDIT;
}

XpResult BfCommandVersionEdit::Do()
{
    BfGetDocumentController()->EditVersion(GetDocument(), m_newId);
    return XpOK;
}

XpResult BfCommandVersionEdit::Undo()
{
    BfGetDocumentController()->EditVersion(GetDocument(), m_oldId);
    return XpOK;
}
