#include "BfCommandDevelopment.h"

#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfNotificationManager.h"

namespace {

bfDevelopmentEffectFlags EffectOf(int id)
{
    switch (id) {
    case BF_COMMAND_DEVELOP_APACON_GAIN:
    case BF_COMMAND_DEVELOP_OVERSHOOT:
    case BF_COMMAND_DEVELOP_UNDERSHOOT:
    case BF_COMMAND_DEVELOP_THRESHOLD:
    case BF_COMMAND_DEVELOP_NR_GAIN:
    case BF_COMMAND_DEVELOP_NR_EDGE:
    case BF_COMMAND_DEVELOP_NR_CHROMA:
    case BF_COMMAND_DEVELOP_NR_ENABLE:
        return BF_EFFECT_DETAIL;
    case BF_COMMAND_DEVELOP_TONE_CURVE:
    case BF_COMMAND_DEVELOP_SHADING_RADIUS:
    case BF_COMMAND_DEVELOP_SHADING_CENTRAL:
    case BF_COMMAND_DEVELOP_SHADING_PERIPHERAL:
        return BF_EFFECT_DISPLAY_TILES;
    default:
        return BF_EFFECT_PICTURE;
    }
}

} // namespace

BfCommandDevelopment::BfCommandDevelopment(const XpSharedPtr<BfDocument>& document, int id,
                                           const BfDevelopmentParameters& parameters)
    : BfCommand(document), m_id(id), m_oldParameters(document->GetImage(0)->GetDevelopmentParameters()),
      m_newParameters(parameters)
{
}

XpResult BfCommandDevelopment::Do()
{
    if (m_id == BF_COMMAND_DEVELOP_SYNC) {
        BfPostEvent(GetDocument(), BF_NOTIFY_DEVELOPMENT_CHANGED, BfMakeData(BF_EFFECT_NONE));
        return XpOK;
    }
    // The user may go on picking until the grey looks right.
    if (m_id != BF_COMMAND_DEVELOP_WB_GRAY_POINT)
        ResetPicking();
    return Apply(m_newParameters, BF_EFFECT_ALL_TILES);
}

XpResult BfCommandDevelopment::Undo()
{
    return Apply(m_oldParameters, EffectOf(m_id));
}

XpResult BfCommandDevelopment::Redo()
{
    return Apply(m_newParameters, EffectOf(m_id));
}

XpResult BfCommandDevelopment::Merge(const XpSharedPtr<BfCommand>& later)
{
    if (later->GetId() != m_id)
        return XpErrGeneric;
    m_newParameters = static_cast<const BfCommandDevelopment&>(*later).m_newParameters;
    return XpOK;
}

XpResult BfCommandDevelopment::Apply(const BfDevelopmentParameters& parameters,
                                     bfDevelopmentEffectFlags effect) const
{
    BfGetDocumentController()->ApplyDevelopmentParameters(GetDocument(), parameters, effect, true);
    return XpOK;
}
