#include "BfCommandVersionDelete.h"

#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfNotificationCode.h"

BfCommandVersionDelete::BfCommandVersionDelete(const XpSharedPtr<BfDocument>& document, xpint32 id)
    : BfCommand(document), m_id(id), m_currentIdBefore(document->GetVersionStack()->GetCurrentId()),
      m_editedIdBefore(document->GetVersionStack()->GetEditedId()),
      m_version(document->GetVersionStack()->Find(id))
{
    m_versionId = -1;
}

int BfCommandVersionDelete::GetId() const
{
    return BF_COMMAND_VERSION_DELETE;
}

XpResult BfCommandVersionDelete::Do()
{
    BfGetDocumentController()->DeleteVersion(GetDocument(), m_id);
    return XpOK;
}

XpResult BfCommandVersionDelete::Undo()
{
    BfGetDocumentController()->RestoreVersion(GetDocument(), m_version, m_currentIdBefore, m_editedIdBefore);
    return XpOK;
}
