#include "BfCommandVersionAdd.h"

#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfNotificationCode.h"

BfCommandVersionAdd::BfCommandVersionAdd(const XpSharedPtr<BfDocument>& document, xpint32 sourceId)
    : BfCommand(document), m_sourceId(sourceId),
      m_currentIdBefore(document->GetVersionStack()->GetCurrentId()),
      m_editedIdBefore(document->GetVersionStack()->GetEditedId())
{
    m_versionId = -1;
}

int BfCommandVersionAdd::GetId() const
{
    return BF_COMMAND_VERSION_ADD;
}

XpResult BfCommandVersionAdd::Do()
{
    BfGetDocumentController()->AddVersion(GetDocument(), m_sourceId, m_addedId);
    return XpOK;
}

XpResult BfCommandVersionAdd::Undo()
{
    BfGetDocumentController()->RemoveAddedVersion(GetDocument(), m_addedId, m_currentIdBefore,
                                                  m_editedIdBefore);
    return XpOK;
}
