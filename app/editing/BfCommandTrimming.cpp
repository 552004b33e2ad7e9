#include "BfCommandTrimming.h"

#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfNotificationCode.h"
#include "BfPixmap.h"

BfCommandTrimming::BfCommandTrimming(const XpSharedPtr<BfDocument>& document, const XpRect& rect)
    : BfCommand(document), m_oldRect(document->GetImage(0)->GetImageRect(BF_RESOLUTION_FULL)), m_newRect(rect)
{
    if (const auto pixmap = document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL))
        m_newRect.RotateQuadrantInverse(pixmap->GetRotateDirection(), pixmap->GetWidth(),
                                        pixmap->GetHeight());
}

int BfCommandTrimming::GetId() const
{
    return BF_COMMAND_TRIMMING;
}

XpResult BfCommandTrimming::Do()
{
    return BfGetDocumentController()->OnTrimmingChanged(GetDocument(), m_newRect);
}

XpResult BfCommandTrimming::Undo()
{
    return BfGetDocumentController()->OnTrimmingChanged(GetDocument(), m_oldRect);
}

XpResult BfCommandTrimming::Merge(const XpSharedPtr<BfCommand>& later)
{
    if (later->GetId() != GetId())
        return XpErrGeneric;
    m_newRect = static_cast<const BfCommandTrimming&>(*later).m_newRect;
    return XpOK;
}
