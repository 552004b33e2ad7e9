#include "BcImageSaveSettings.h"

#include "BcLabelInfo.h"
#include "BfDocument.h"
#include "BfDocumentManager.h"
#include "BfViewBatchFileStrategyRAW.h"
#include "BfWorkOnFiles.h"
#include "CBcThumbnailBrowser.h"
#include "XpPathText.h"
#include "bfBatchParameters.h"

BcImageSaveSettings::BcImageSaveSettings()
{
    Observe();
}

XpResult BcImageSaveSettings::SaveSettings(const bcImageSaveParameters& job)
{
    m_thread.Join();
    m_files = job.filePathList;
    m_job.useDevelopParams = true;
    m_job.developParams = job.developParams;
    return m_thread.Start([this](const std::stop_token& cancel) { Run(cancel); });
}

void BcImageSaveSettings::Update(const XpSharedPtr<BfNotification>& notification)
{
    m_thread.Update(*notification, BF_COMMAND_SAVE);
}

void BcImageSaveSettings::Run(const std::stop_token& cancel)
{
    BcProblems problems;
    const std::vector<XpString> paths(m_files.begin(), m_files.end());
    if (!paths.empty()) // they may have been renamed right before
        BcLabelInfo::GetInstance().Follow(XpGetDirectory(paths.front()), {}, cancel);
    (void)BfWorkOnFiles(
        paths, cancel, [&](bfFileResult& file) { Save(file, cancel); },
        [&](const bfFileResult& file) {
            if (file.isWritten)
                BcLabelInfo::GetInstance().Confirm(paths[file.index]);
            problems[file.problem].push_back(paths[file.index]);
            BfPostEvent(file.document,
                        file.isWritten ? BF_NOTIFY_FILE_SAVED : BF_NOTIFY_PROGRESS_PASS_COMPLETE);
        });
    if (CBcThumbnailBrowser* browser = BfGetThumbnailBrowser())
        browser->ClearSelectionThumbnails();
    if (!cancel.stop_requested())
        BcPostProblemMessage(problems);
    BfPostEvent({}, BF_NOTIFY_BATCH_COMPLETE);
}

void BcImageSaveSettings::Save(bfFileResult& file, const std::stop_token& cancel) const
{
    const XpChosenFile& path = m_files[file.index];
    const BfDocumentManager* const manager = BfGetDocumentManager();
    if (manager && manager->FindSummary(path))
        file.problem = BC_PROBLEM_OPEN_IN_EDIT;
    else if (file.document->GetFileKind() != BF_FILE_KIND_RAW)
        file.problem = BC_PROBLEM_NOT_RAW;
    else
        BfViewBatchFileStrategyRAW(m_job, path, path, 0).Run(file, cancel);
}
