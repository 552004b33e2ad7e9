#include "BfViewProgress.h"

#include "BfDocument.h"
#include "XpSingleLock.h"

#include <algorithm>

namespace {

int GetPercent(const BfNotification& notification)
{
    const auto* progress = dynamic_cast<const BfNotificationProgress*>(&notification);
    return progress ? progress->GetValue() : 0;
}

} // namespace

BfViewProgress::BfViewProgress()
{
    Observe();
}

void BfViewProgress::State::SetProgress(double partOfStage)
{
    double total = 0;
    double done = 0;
    for (int i = 0; i < int(stages.size()); ++i) {
        const double weight = stages[size_t(i)].weight;
        total += weight;
        done += i < stage ? weight : i == stage ? weight * partOfStage : 0;
    }
    const double passes = pass + (total > 0 ? done / total : 0);
    // Several threads tell how far they are, and not in order.
    progress = std::max(progress, std::min(100.0, 100 * passes / std::max(passCount, 1)));
}

BfViewProgress::State BfViewProgress::GetState() const
{
    const XpSingleLock lock(&m_viewLock);
    return m_state;
}

void BfViewProgress::SetOperationCode(bfNotificationCode code)
{
    const XpSingleLock lock(&m_viewLock);
    m_state.operationCode = code;
}

void BfViewProgress::SetProgressPattern(const std::vector<ProgressPattern>& stages)
{
    const XpSingleLock lock(&m_viewLock);
    m_state.stages = stages;
}

void BfViewProgress::SetLoopCount(int passes)
{
    const XpSingleLock lock(&m_viewLock);
    m_state.passCount = passes;
}

void BfViewProgress::Start(Mode mode)
{
    {
        const XpSingleLock lock(&m_viewLock);
        m_state.mode = mode;
        m_state.isRunning = true;
    }
    BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
}

void BfViewProgress::StopProgress()
{
    const XpSingleLock lock(&m_viewLock);
    m_state.isRunning = false;
}

void BfViewProgress::Abort()
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    const State before = GetState();
    // A save stops its development itself, once it knows of the abort: else it would report a failure.
    if (document && before.operationCode != BF_COMMAND_SAVE)
        document->StopOutput();
    if (before.isAborted)
        return;
    {
        const XpSingleLock lock(&m_viewLock);
        m_state.isRunning = false;
        m_state.isAborted = true;
    }
    BfPostEvent(document, BF_NOTIFY_PROGRESS_ABORT, BfMakeData(before.operationCode));
}

double BfViewProgress::GetProgress() const
{
    return GetState().progress;
}

int BfViewProgress::GetStage() const
{
    return GetState().stage;
}

int BfViewProgress::GetStageLabel(int stage) const
{
    const State state = GetState();
    return stage >= 0 && stage < int(state.stages.size()) ? state.stages[size_t(stage)].progressCode : -1;
}

bool BfViewProgress::IsAborted() const
{
    return GetState().isAborted;
}

bool BfViewProgress::HasError() const
{
    return GetState().hasError;
}

void BfViewProgress::AdvanceStage(bool endPass)
{
    bfNotificationCode code = BF_NOTIFY_PROGRESS_STEP;
    Mode mode{};
    {
        const XpSingleLock lock(&m_viewLock);
        ++m_state.stage;
        if (endPass || m_state.stage >= int(m_state.stages.size())) {
            m_state.stage = 0;
            ++m_state.pass;
            code =
                m_state.pass < m_state.passCount ? BF_NOTIFY_PROGRESS_PASS_DONE : BF_NOTIFY_PROGRESS_FINISHED;
        }
        if (code == BF_NOTIFY_PROGRESS_FINISHED)
            m_state.isRunning = false;
        m_state.SetProgress(0);
        mode = m_state.mode;
    }
    if (code == BF_NOTIFY_PROGRESS_PASS_DONE && mode == Mode::PluralPrint)
        return;
    TellOwner(code);
    if (code == BF_NOTIFY_PROGRESS_FINISHED)
        BfPostEvent(GetDocument(), code);
}

void BfViewProgress::TellOwner(bfNotificationCode code, const XpSharedPtr<BfObject>& data) const
{
    PostNotification(std::make_shared<BfNotificationInternal>(GetDocument(), code, data, false, true));
}

void BfViewProgress::Update(const XpSharedPtr<BfNotification>& notification)
{
    const Mode mode = GetState().mode;
    switch (mode) {
    case Mode::OneDocument:
        break; // other documents may close meanwhile, and don't count
    case Mode::Documents:
        FollowDocuments(notification);
        break;
    case Mode::Files:
        FollowFiles(notification);
        break;
    case Mode::PluralPrint:
        FollowPrint(notification);
        break;
    }

    const XpSharedPtr<BfDocument> document = GetDocument();
    if (mode == Mode::PluralPrint || (document && document == notification->GetDocument()))
        FollowStages(notification);

    if (notification->GetCode() == BF_NOTIFY_PROGRESS_LOG) {
        PostNotification(notification);
        notification->SetHandled(true);
    } else if (notification->GetCode() == BF_NOTIFY_PRINT_RENDERING_PROGRESS && mode != Mode::PluralPrint) {
        ShowProgress(*notification);
        if (GetPercent(*notification) == 100)
            PostNotification(std::make_shared<BfLightboxNotification>(nullptr, BF_NOTIFY_PRINT_FINISHED,
                                                                      nullptr, false, true));
        notification->SetHandled(true);
    }
}

void BfViewProgress::FollowDocuments(const XpSharedPtr<BfNotification>& notification)
{
    switch (notification->GetCode()) {
    case BF_NOTIFY_DOCUMENT_LOADED:
        SetDocument(notification->GetDocument());
        PostNotification(notification);
        break;
    case BF_NOTIFY_DOCUMENT_CLOSED:
        SetDocument({});
        break;
    case BF_NOTIFY_PROGRESS_PASS_COMPLETE:
        AdvanceStage(true);
        break;
    case BF_NOTIFY_BATCH_COMPLETE:
        TellOwner(BF_NOTIFY_BATCH_COMPLETE);
        break;
    default:
        break;
    }
}

void BfViewProgress::FollowFiles(const XpSharedPtr<BfNotification>& notification)
{
    switch (notification->GetCode()) {
    case BF_NOTIFY_MOVE_FILES_STARTED:
        SetDocument(notification->GetDocument());
        PostNotification(notification);
        break;
    case BF_NOTIFY_PROGRESS_STEP_DONE:
        AdvanceStage(false);
        break;
    case BF_NOTIFY_PROGRESS_END:
        TellOwner(BF_NOTIFY_PROGRESS_END);
        break;
    default:
        break;
    }
}

void BfViewProgress::FollowPrint(const XpSharedPtr<BfNotification>& notification)
{
    switch (notification->GetCode()) {
    case BF_NOTIFY_PRINT_PROGRESS:
        AdvanceStage(true);
        PostNotification(notification);
        break;
    case BF_NOTIFY_PRINT_FINISHED:
    case BF_NOTIFY_PRINT_ITEM_STARTED:
        PostNotification(notification);
        break;
    default:
        break;
    }
}

void BfViewProgress::FollowStages(const XpSharedPtr<BfNotification>& notification)
{
    const bfNotificationType type = notification->GetNotificationType();
    const bfNotificationCode code = notification->GetCode();
    const State state = GetState();
    if (type == BF_TYPE_PROGRESS) {
        if (code == GetStageLabel(state.stage))
            ShowProgress(*notification);
        notification->SetHandled(true);
        return;
    }
    if (code == state.operationCode) {
        // Not handled: the prompt itself is shown by the application.
        if (type == BF_TYPE_ERROR) {
            {
                const XpSingleLock lock(&m_viewLock);
                m_state.hasError = true;
            }
            TellOwner(BF_NOTIFY_PROGRESS_ERROR, notification);
        } else if (type == BF_TYPE_WARNING) {
            TellOwner(BF_NOTIFY_PROGRESS_WARNING, notification);
        }
        return;
    }

    const auto endsStage = [code](const ProgressPattern& stage) { return stage.completionCode == code; };
    if (state.stage < int(state.stages.size()) && endsStage(state.stages[size_t(state.stage)]))
        AdvanceStage(false);
    else if (!state.stages.empty() && endsStage(state.stages.back()))
        AdvanceStage(true);
    else if (code == BF_NOTIFY_SAVE_FINISHED)
        PostNotification(notification);
    else
        return;
    notification->SetHandled(true);
}

void BfViewProgress::ShowProgress(BfNotification& notification)
{
    {
        const XpSingleLock lock(&m_viewLock);
        if (m_state.isAborted)
            notification.Cancel();
        if (!m_state.isRunning)
            return;
        m_state.SetProgress(GetPercent(notification) * 0.01);
    }
    UpdateUI();
}
