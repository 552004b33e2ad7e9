#include "BfCommandVersionChangeCurrent.h"

#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfNotificationCode.h"

BfCommandVersionChangeCurrent::BfCommandVersionChangeCurrent(const XpSharedPtr<BfDocument>& document,
                                                             xpint32 id)
    : BfCommand(document), m_oldId(document->GetVersionStack()->GetCurrentId()), m_newId(id)
{
    m_versionId = -1;
}

int BfCommandVersionChangeCurrent::GetId() const
{
    return BF_COMMAND_VERSION_CHANGE_CURRENT;
}

XpResult BfCommandVersionChangeCurrent::Do()
{
    ResetPicking();
    BfGetDocumentController()->SetCurrentVersion(GetDocument(), m_newId);
    return XpOK;
}

XpResult BfCommandVersionChangeCurrent::Undo()
{
    BfGetDocumentController()->SetCurrentVersion(GetDocument(), m_oldId);
    return XpOK;
}
