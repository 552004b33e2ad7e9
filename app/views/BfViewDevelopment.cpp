#include "BfViewDevelopment.h"

#include "BfCommandColorMode.h"
#include "BfCommandDevelopment.h"
#include "BfCommandUnfinished.h"
#include "BfCommandVersionAdd.h"
#include "BfCommandVersionChangeCurrent.h"
#include "BfCommandVersionDelete.h"
#include "BfCommandVersionEdit.h"
#include "BfConfiguration.h"
#include "BfDocument.h"
#include "BfStringsManager.h"
#include "XpPathText.h"
#include "XpSingleLock.h"

#include <utility>

namespace {

void ShowError(const XpString& message)
{
    BfPostNotification(BfMakePrompt<BfNotificationError>(nullptr, BF_COMMAND_SAVE_SETTINGS, message));
}

} // namespace

BfViewDevelopment::BfViewDevelopment()
{
    m_histogram.BringChannelToFront(m_toneCurveOrder.front());
    Observe();
}

void BfViewDevelopment::SetDocument(const XpSharedPtr<BfDocument>& document)
{
    BfView::SetDocument(document);
    RefreshParameters(document);
    m_histogram.SetDocument(document);
    m_histogram.Draw();
}

XpSharedPtr<BfDocument> BfViewDevelopment::GetOpenDocument() const
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    return document && document->IsOpen() ? document : nullptr;
}

XpSharedPtr<const BfDevelopmentParameters> BfViewDevelopment::GetParameters() const
{
    const std::lock_guard lock(m_parametersLock);
    return m_parameters;
}

void BfViewDevelopment::RefreshParameters(const XpSharedPtr<BfDocument>& document)
{
    if (!document)
        return;
    // Read with the lock held, so that no older settings replace newer ones.
    const std::lock_guard lock(m_parametersLock);
    m_parameters = document->GetImage(0)->GetDevelopmentParameters().Clone();
}

int BfViewDevelopment::Get(Setting setting) const
{
    const XpSharedPtr<const BfDevelopmentParameters> parameters = GetParameters();
    return parameters ? parameters->GetUserParameter()->*setting : 0;
}

void BfViewDevelopment::Set(Setting setting, int value, bfNotificationCode command, Step step)
{
    Submit(step, [=](BfDevelopmentParameters& parameters) {
        int32_t& current = parameters.GetUserParameter()->*setting;
        return std::exchange(current, value) == value ? 0 : int(command);
    });
}

void BfViewDevelopment::Submit(Step step, const Change& change)
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    if (!document)
        return;
    // Held throughout, or what another thread changes meanwhile would be lost.
    const XpSingleLock operation(document->GetOperationLock());
    const auto parameters = document->GetImage(0)->GetDevelopmentParameters().Clone();
    const int id = change(*parameters);
    if (id == 0)
        return;
    XpSharedPtr<BfCommand> command = std::make_shared<BfCommandDevelopment>(document, id, *parameters);
    if (step == Step::OfGesture)
        command = std::make_shared<BfCommandUnfinished>(command);
    Execute(document, command);
}

void BfViewDevelopment::Execute(const XpSharedPtr<BfDocument>& document,
                                const XpSharedPtr<BfCommand>& command)
{
    BfExecuteCommand(command);
    // At once: the palette that asked for the change shows what the getters return.
    RefreshParameters(document);
}

void BfViewDevelopment::ApplyDevelopment()
{
    if (const XpSharedPtr<BfDocument> document = GetOpenDocument())
        document->GetCommandHistory()->FinishUnfinished();
}

void BfViewDevelopment::SetFlagHueTurnBlock(int value)
{
    Set(&Block::FlagHueTurnBlock, value, BF_COMMAND_DEVELOP_HUE_TURN_BLOCK, Step::AtOnce);
}

void BfViewDevelopment::SetSharpness(int gain, int overShoot, int underShoot, int threshold)
{
    Submit(Step::OfGesture, [=](BfDevelopmentParameters& parameters) {
        Block& settings = *parameters.GetUserParameter();
        bool isChanged = false;
        for (const auto& [setting, value] : {std::pair(&Block::ApConGain, gain),
                                             {&Block::OverShoot, overShoot},
                                             {&Block::UnderShoot, underShoot},
                                             {&Block::Threshold, threshold}})
            isChanged |= std::exchange(settings.*setting, value) != value;
        return isChanged ? int(BF_COMMAND_DEVELOP_APACON_GAIN) : 0;
    });
}

int BfViewDevelopment::GetNrOption() const
{
    const XpSharedPtr<const BfDevelopmentParameters> parameters = GetParameters();
    return parameters ? parameters->GetNrOption() : 0;
}

void BfViewDevelopment::SetNoiseReduction(int option, int gain, int chroma, int edge)
{
    struct Amount
    {
        Setting setting;
        int value;
        int command;
    };
    const Amount amounts[] = {{&Block::nrGain, gain, BF_COMMAND_DEVELOP_NR_GAIN},
                              {&Block::nrChroma, chroma, BF_COMMAND_DEVELOP_NR_CHROMA},
                              {&Block::nrEdge, edge, BF_COMMAND_DEVELOP_NR_EDGE}};
    Submit(Step::OfGesture, [&](BfDevelopmentParameters& parameters) {
        Block& settings = *parameters.GetUserParameter();
        if (option != parameters.GetNrOption()) {
            parameters.SetNrOption(option);
            settings.enableNR = option != 0;
            for (const Amount& amount : amounts)
                settings.*amount.setting = amount.value;
            return int(BF_COMMAND_DEVELOP_NR_ENABLE);
        }
        for (const Amount& amount : amounts)
            if (option != 0 && std::exchange(settings.*amount.setting, amount.value) != amount.value)
                return amount.command;
        return 0;
    });
}

void BfViewDevelopment::GetKVD(int* mode, int* ankle, int* shoulder, int* shadowDetail) const
{
    const XpSharedPtr<const BfDevelopmentParameters> parameters = GetParameters();
    if (!parameters)
        return;
    const Block& settings = *parameters->GetUserParameter();
    *mode = settings.enableKVD;
    *ankle = settings.KVDAnkle;
    *shoulder = settings.KVDShoulder;
    *shadowDetail = settings.KVDShadowDetail;
}

void BfViewDevelopment::SetKVD(int mode, int ankle, int shoulder, int shadowDetail)
{
    Submit(Step::OfGesture, [=](BfDevelopmentParameters& parameters) {
        Block& settings = *parameters.GetUserParameter();
        int command = std::exchange(settings.enableKVD, mode) == mode ? 0 : int(BF_COMMAND_DEVELOP_KVD);
        if (command == 0 && mode != 2)
            return 0;
        const auto change = [&](int32_t& setting, int value, int ownCommand) {
            if (std::exchange(setting, value) != value)
                command = command == 0 ? ownCommand : int(BF_COMMAND_DEVELOP_KVD);
        };
        change(settings.KVDShoulder, shoulder, BF_COMMAND_DEVELOP_KVD_SHOULDER);
        change(settings.KVDAnkle, ankle, BF_COMMAND_DEVELOP_KVD_ANKLE);
        change(settings.KVDShadowDetail, shadowDetail, BF_COMMAND_DEVELOP_KVD_SHADOW_DETAIL);
        return command;
    });
}

void BfViewDevelopment::GetPeripheralIllumination(int* radius, int* centralStrength,
                                                  int* peripheralStrength) const
{
    if (const XpSharedPtr<const BfDevelopmentParameters> parameters = GetParameters())
        parameters->GetPeripheralIllumination(radius, centralStrength, peripheralStrength);
}

void BfViewDevelopment::SetPeripheralIllumination(int radius, int centralStrength, int peripheralStrength)
{
    Submit(Step::OfGesture, [=](BfDevelopmentParameters& parameters) {
        std::array<int, 3> before{};
        parameters.GetPeripheralIllumination(&before[0], &before[1], &before[2]);
        std::array<int, 3> values{radius, centralStrength, peripheralStrength};
        for (size_t i = 0; i < values.size(); ++i)
            if (values[i] == -1)
                values[i] = before[i];
        parameters.SetPeripheralIllumination(values[0], values[1], values[2]);
        return values == before ? 0 : int(BF_COMMAND_DEVELOP_SHADING_RADIUS);
    });
}

std::vector<int> BfViewDevelopment::GetColorModes() const
{
    const XpSharedPtr<const BfDevelopmentParameters> parameters = GetDocument() ? GetParameters() : nullptr;
    return parameters ? parameters->GetColorModes() : std::vector<int>();
}

int BfViewDevelopment::GetColorMode() const
{
    const XpSharedPtr<const BfDevelopmentParameters> parameters = GetDocument() ? GetParameters() : nullptr;
    return parameters ? parameters->GetColorModeByNum() : 0;
}

int BfViewDevelopment::GetColorModeAt(unsigned index) const
{
    const std::vector<int> modes = GetColorModes();
    return index < modes.size() ? modes[index] : 0;
}

void BfViewDevelopment::SetColorMode(int mode)
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    if (mode != document->GetImage(0)->GetDevelopmentParameters().GetColorModeByNum())
        Execute(document, std::make_shared<BfCommandColorMode>(document, mode));
}

void BfViewDevelopment::AddVersion(xpint32 id)
{
    if (const XpSharedPtr<BfDocument> document = GetDocument())
        Execute(document, std::make_shared<BfCommandVersionAdd>(document, id));
}

void BfViewDevelopment::ChangeCurrentVersion(xpint32 id)
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    if (document && id != document->GetVersionStack()->GetCurrentId())
        Execute(document, std::make_shared<BfCommandVersionChangeCurrent>(document, id));
}

void BfViewDevelopment::DeleteVersion(xpint32 id)
{
    if (const XpSharedPtr<BfDocument> document = GetDocument())
        Execute(document, std::make_shared<BfCommandVersionDelete>(document, id));
}

void BfViewDevelopment::EditVersion(xpint32 id)
{
    // A click on the version that is edited already must not cost the user the steps to redo.
    const XpSharedPtr<BfDocument> document = GetDocument();
    if (document && id != document->GetVersionStack()->GetEditedId())
        Execute(document, std::make_shared<BfCommandVersionEdit>(document, id));
}

void BfViewDevelopment::ApplyParameters(const BfDevelopmentParameters& parameters)
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    if (!document)
        return;
    Submit(Step::AtOnce, [&](BfDevelopmentParameters& changed) {
        const int colorMode = changed.GetColorModeByNum();
        changed.CopyAdjustments(parameters);
        if (!document->SupportsFeature(changed.GetColorModeByNum()))
            changed.SetColorModeByNum(colorMode);
        return int(BF_COMMAND_DEVELOP_APPLY_ALL);
    });
}

int BfViewDevelopment::GetParameterPoolCount() const
{
    const BfConfiguration* configuration = BfGetConfiguration();
    return configuration ? configuration->GetParameterPoolCount() : 0;
}

BfDevelopmentParameters* BfViewDevelopment::GetParameterPoolItem(int index) const
{
    return BfGetConfiguration()->GetParameterPoolItem(index);
}

void BfViewDevelopment::ApplyParameterPoolItem(unsigned index)
{
    if (index < unsigned(GetParameterPoolCount()))
        ApplyParameters(*GetParameterPoolItem(int(index)));
}

void BfViewDevelopment::DeleteParameterPoolItem(unsigned index)
{
    if (index >= unsigned(GetParameterPoolCount()))
        return;
    const XpString name = GetParameterPoolItem(int(index))->GetName();
    if (BfGetConfiguration()->RemoveParameterPoolItem(int(index)) != XpOK)
        ShowError(BfFormatString("Errors/DeleteFile/NotMoved/One", name));
}

void BfViewDevelopment::SaveParametersToFile(const XpString& path)
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    if (!document)
        return;
    const auto parameters = document->GetImage(0)->GetDevelopmentParameters().Clone();
    if (const XpResult result = parameters->SaveToFile(path); result != XpOK)
        ShowError(BfGetErrorString(result, XpGetFileName(path)));
    else if (BfConfiguration* configuration = BfGetConfiguration())
        configuration->LoadParameterPool();
}

void BfViewDevelopment::Update(const XpSharedPtr<BfNotification>& notification)
{
    if (notification->GetNotificationType() != BF_TYPE_INTERNAL)
        return;
    const XpSharedPtr<BfDocument> document = notification->GetDocument();
    const bool isOwn = document && document == GetDocument();
    switch (notification->GetCode()) {
    case BF_NOTIFY_DOCUMENT_LOADED:
        if (!document || document != BfDocument::GetCurrent())
            return;
        SetDocument(document);
        PostNotification(notification);
        notification->SetHandled(true);
        break;
    case BF_NOTIFY_DOCUMENT_CLOSED:
        if (!isOwn)
            return;
        SetDocument({});
        break;
    case BF_NOTIFY_COMMAND_HISTORY_CHANGED:
        if (notification->GetData())
            return; // the command has told of its change itself
        break;
    case BF_NOTIFY_DEVELOPMENT_CHANGED:
        if (!isOwn)
            return;
        RefreshParameters(document);
        notification->SetHandled(true);
        break;
    case BF_NOTIFY_VERSION_STACK_CHANGED:
        if (!isOwn)
            return;
        RefreshParameters(document);
        PostNotification(notification);
        notification->SetHandled(true);
        break;
    case BF_NOTIFY_ZOOM_CHANGED:
    case BF_NOTIFY_TOOL_CHANGED:
        if (document)
            EndPicking(*document);
        if (notification->GetCode() == BF_NOTIFY_ZOOM_CHANGED)
            return;
        break; // the palette shows whether a grey point is picked
    case BF_NOTIFY_GRAY_POINT_PICKED: {
        notification->SetHandled(true);
        const XpRect* area = notification->GetValueOf<XpRect>();
        if (!area)
            return;
        UseGrayArea(*area);
        PostNotification(notification);
        break;
    }
    case BF_NOTIFY_HISTOGRAM_UPDATED:
        if (!isOwn)
            return;
        m_histogram.Draw();
        break;
    case BF_NOTIFY_VERSION_THUMBNAIL_UPDATED:
        break;
    default:
        return;
    }
    UpdateUI();
}
