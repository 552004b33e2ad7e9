#include "BfCommandColorMode.h"

#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfNotificationCode.h"

BfCommandColorMode::BfCommandColorMode(const XpSharedPtr<BfDocument>& document, int colorMode)
    : BfCommand(document), m_oldParameters(document->GetImage(0)->GetDevelopmentParameters()),
      m_newMode(colorMode)
{
}

int BfCommandColorMode::GetId() const
{
    return BF_COMMAND_COLOR_MODE;
}

XpResult BfCommandColorMode::Do()
{
    ResetPicking();
    BfGetDocumentController()->ApplyColorMode(GetDocument(), m_newMode, BF_EFFECT_PICTURE, nullptr);
    return XpOK;
}

XpResult BfCommandColorMode::Undo()
{
    BfGetDocumentController()->ApplyColorMode(GetDocument(), m_oldParameters.GetColorModeByNum(),
                                              BF_EFFECT_PICTURE, &m_oldParameters);
    return XpOK;
}

XpResult BfCommandColorMode::Merge(const XpSharedPtr<BfCommand>& later)
{
    if (later->GetId() != GetId())
        return XpErrGeneric;
    m_newMode = static_cast<const BfCommandColorMode&>(*later).m_newMode;
    return XpOK;
}
