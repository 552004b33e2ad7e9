#include "BfCommandRotate.h"

#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfNotificationCode.h"

BfCommandRotate::BfCommandRotate(const XpSharedPtr<BfDocument>& document, int turnsToTheLeft)
    : BfCommand(document), m_oldOrientation(document->GetImageInformation()->GetOrientation()),
      m_newOrientation((m_oldOrientation + turnsToTheLeft) % 4)
{
}

int BfCommandRotate::GetId() const
{
    return BF_COMMAND_ROTATE;
}

XpResult BfCommandRotate::Do()
{
    ResetPicking();
    BfGetDocumentController()->Rotate(GetDocument(), m_newOrientation);
    return XpOK;
}

XpResult BfCommandRotate::Undo()
{
    BfGetDocumentController()->Rotate(GetDocument(), m_oldOrientation);
    return XpOK;
}

XpResult BfCommandRotate::Merge(const XpSharedPtr<BfCommand>& later)
{
    if (later->GetId() != GetId())
        return XpErrGeneric;
    m_newOrientation = static_cast<const BfCommandRotate&>(*later).m_newOrientation;
    return XpOK;
}
