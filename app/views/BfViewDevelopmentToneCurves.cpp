#include "BfCommandUnfinished.h"
#include "BfDocument.h"
#include "BfNotificationManager.h"
#include "BfViewDevelopment.h"
#include "XpSingleLock.h"

#include <algorithm>

using quor_velmic::VmToneCurve;

int BfViewDevelopment::GetToneCurveChannelCount() const
{
    return GetOpenDocument() ? int(m_toneCurveOrder.size()) : 0;
}

VmToneCurve BfViewDevelopment::GetToneCurveAt(int position) const
{
    const XpSharedPtr<const BfDevelopmentParameters> parameters = GetParameters();
    return parameters ? *parameters->GetToneCurve(GetToneCurveChannelAt(position)) : VmToneCurve();
}

std::optional<VmToneCurve> BfViewDevelopment::GetActiveToneCurve() const
{
    if (!GetOpenDocument())
        return {};
    return GetToneCurveAt(0);
}

void BfViewDevelopment::SelectToneCurveChannel(int channel)
{
    const auto found = std::ranges::find(m_toneCurveOrder, channel);
    if (found == m_toneCurveOrder.end())
        return;
    std::rotate(m_toneCurveOrder.begin(), found, found + 1);
    m_histogram.BringChannelToFront(channel);
    m_histogram.Draw();
}

bool BfViewDevelopment::CanAddToneCurvePoint() const
{
    constexpr int mostPoints = 9;
    const std::optional<VmToneCurve> curve = GetActiveToneCurve();
    return curve && curve->GetPointCount() < mostPoints;
}

void BfViewDevelopment::SetToneCurves(const std::function<void(ToneCurves&)>& change)
{
    if (!GetOpenDocument())
        return;
    Submit(Step::OfGesture, [&](BfDevelopmentParameters& parameters) {
        ToneCurves& curves = parameters.GetUserParameter()->toneCurves;
        const ToneCurves before = curves;
        change(curves);
        const bool isSame =
            std::ranges::equal(curves, before, {}, &VmToneCurve::GetPoints, &VmToneCurve::GetPoints);
        return isSame ? 0 : int(BF_COMMAND_DEVELOP_TONE_CURVE);
    });
}

void BfViewDevelopment::UpdateToneCurves(const VmToneCurve& activeCurve)
{
    SetToneCurves([&](ToneCurves& curves) { curves[size_t(m_toneCurveOrder.front())] = activeCurve; });
}

void BfViewDevelopment::CommitToneCurves(const VmToneCurve& activeCurve)
{
    UpdateToneCurves(activeCurve);
    ApplyDevelopment();
}

void BfViewDevelopment::ResetActiveToneCurve()
{
    CommitToneCurves(VmToneCurve());
}

void BfViewDevelopment::ResetAllToneCurves()
{
    SetToneCurves([](ToneCurves& curves) { curves = ToneCurves(); });
    ApplyDevelopment();
}

void BfViewDevelopment::DiscardToneCurveEdit()
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    const BfVersionStack& versions = *document->GetVersionStack();
    if (const XpSharedPtr<BfVersionData> version = versions.Find(versions.GetEditedId()))
        version->SetModified(XpDateTime::GetCurrentTime());

    BfCommandHistory& history = *document->GetCommandHistory();
    const auto edit = std::dynamic_pointer_cast<BfCommandUnfinished>(history.PeekUndo());
    if (!edit || edit->GetCommand()->GetId() != BF_COMMAND_DEVELOP_TONE_CURVE)
        return;
    // The picture may still have a curve from the middle of the drag.
    (void)edit->Undo();
    history.DiscardUnfinished(BF_COMMAND_DEVELOP_TONE_CURVE);
    RefreshParameters(document);
    BfPostEvent(document, BF_NOTIFY_COMMAND_HISTORY_CHANGED);
}

void BfViewDevelopment::CreateHistogramImage(int width, int height)
{
    (void)m_histogram.Resize(width, height);
}
