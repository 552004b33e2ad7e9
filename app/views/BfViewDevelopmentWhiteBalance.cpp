#include "BfDocument.h"
#include "BfOperationSettings.h"
#include "BfViewDevelopment.h"

#include <algorithm>
#include <utility>

namespace {

// Modes of the white balance; those from the first preset on are presets.
enum : int
{
    CameraMode = 1,
    TemperatureMode = 2,
    GrayPointMode = 3,
    FirstPreset = 4,
    LastPreset = 13
};

} // namespace

int BfViewDevelopment::GetWhiteBalanceType() const
{
    const int mode = Get(&Block::WhiteBalanceMode);
    if (mode >= FirstPreset && mode <= LastPreset)
        return BF_WHITE_BALANCE_PRESET;
    return mode >= CameraMode && mode <= GrayPointMode ? mode - CameraMode : BF_WHITE_BALANCE_NONE;
}

void BfViewDevelopment::SetWhiteBalanceType(int type)
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    if (!document)
        return;
    switch (type) {
    case BF_WHITE_BALANCE_CAMERA:
        Submit(Step::OfGesture, [&](BfDevelopmentParameters& parameters) {
            Block& settings = *parameters.GetUserParameter();
            if (std::exchange(settings.WhiteBalanceMode, CameraMode) == CameraMode)
                return 0;
            if (const XpSharedPtr<BfVersionData> asShot = document->GetVersionStack()->GetAt(0))
                settings.TemperatureAdjust = asShot->GetParameters()->GetUserParameter()->TemperatureAdjust;
            return int(BF_COMMAND_DEVELOP_WB_MODE);
        });
        break;
    case BF_WHITE_BALANCE_TEMPERATURE:
        Set(&Block::WhiteBalanceMode, TemperatureMode, BF_COMMAND_DEVELOP_WB_MODE);
        break;
    case BF_WHITE_BALANCE_GRAY_POINT:
        document->GetViewSettings()->SetPickMode(BF_PICK_DONE);
        break;
    case BF_WHITE_BALANCE_PRESET:
        SetWhiteBalancePreset(m_lastPreset);
        break;
    default:
        break;
    }
}

int BfViewDevelopment::GetWhiteBalancePreset() const
{
    if (!GetParameters())
        return FirstPreset;
    return GetWhiteBalanceType() == BF_WHITE_BALANCE_PRESET ? Get(&Block::WhiteBalanceMode) : m_lastPreset;
}

void BfViewDevelopment::SetWhiteBalancePreset(int mode)
{
    m_lastPreset = std::max<int>(mode, FirstPreset);
    Set(&Block::WhiteBalanceMode, m_lastPreset, BF_COMMAND_DEVELOP_WB_MODE, Step::AtOnce);
}

void BfViewDevelopment::SetColorTemperature(int kelvin)
{
    Submit(Step::OfGesture, [=](BfDevelopmentParameters& parameters) {
        Block& settings = *parameters.GetUserParameter();
        if (std::exchange(settings.ColorTemperature, kelvin) == kelvin)
            return 0;
        settings.WhiteBalanceMode = TemperatureMode;
        return int(BF_COMMAND_DEVELOP_WB_MODE);
    });
}

int BfViewDevelopment::GetGrayPickMode() const
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    return document ? document->GetViewSettings()->GetPickMode() : int(BF_PICK_NONE);
}

void BfViewDevelopment::StartGrayPick(bool area)
{
    if (const XpSharedPtr<BfDocument> document = GetDocument())
        document->GetViewSettings()->SetPickMode(area ? BF_PICK_GRAY_AREA : BF_PICK_GRAY_POINT);
}

void BfViewDevelopment::EndGrayPick()
{
    if (const XpSharedPtr<BfDocument> document = GetDocument())
        document->GetViewSettings()->SetPickMode(BF_PICK_NONE);
}

void BfViewDevelopment::UseGrayArea(const XpRect& area)
{
    if (!GetOpenDocument() || area.IsRectEmpty())
        return;
    Submit(Step::AtOnce, [&](BfDevelopmentParameters& parameters) {
        Block& settings = *parameters.GetUserParameter();
        settings.WhiteBalanceMode = GrayPointMode;
        settings.GrayPointX0 = area.left;
        settings.GrayPointY0 = area.top;
        settings.GrayPointX1 = area.right - 1;
        settings.GrayPointY1 = area.bottom - 1;
        return int(BF_COMMAND_DEVELOP_WB_GRAY_POINT);
    });
}

void BfViewDevelopment::EndPicking(BfDocument& document)
{
    if (document.GetViewSettings()->GetPickMode() == BF_PICK_NONE)
        return;
    document.GetViewSettings()->SetPickMode(BF_PICK_NONE);
    NotifyToolChanged();
}
