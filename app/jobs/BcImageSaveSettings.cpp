#include "BcImageSaveSettings.h"

#include "BcPostProblemMessage.h"
#include "BfDocument.h"
#include "BfDocumentManager.h"
#include "BfViewBatchFileStrategyRAW.h"
#include "CBcThumbnailBrowser.h"
#include "XpFileQueries.h"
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
    int problem = BC_PROBLEM_NONE;
    std::vector<XpString> leftOut;
    for (const XpString& path : m_files) {
        if (cancel.stop_requested())
            break;
        const auto document = BfDocument::Create(std::make_shared<BfDocSummary>(path));
        BfPostEvent(document, BF_NOTIFY_DOCUMENT_LOADED);
        const bool isSaved = SaveFile(path, document, cancel, problem);
        if (!isSaved)
            leftOut.push_back(path);
        BfPostEvent(document, isSaved ? BF_NOTIFY_FILE_SAVED : BF_NOTIFY_PROGRESS_PASS_COMPLETE);
    }
    if (CBcThumbnailBrowser* browser = BfGetThumbnailBrowser())
        browser->ClearSelectionThumbnails();
    if (!cancel.stop_requested())
        BcPostProblemMessage(problem, leftOut);
    BfPostEvent({}, BF_NOTIFY_BATCH_COMPLETE);
}

bool BcImageSaveSettings::SaveFile(const XpString& path, const XpSharedPtr<BfDocument>& document,
                                   const std::stop_token& cancel, int& problem) const
{
    const BfDocumentManager* manager = BfGetDocumentManager();
    const int obstacle = manager && manager->FindSummary(path)         ? BC_PROBLEM_OPEN_IN_EDIT
                         : document->GetFileKind() != BF_FILE_KIND_RAW ? BC_PROBLEM_NOT_SUPPORTED
                                                                       : BC_PROBLEM_NONE;
    if (obstacle == BC_PROBLEM_NONE)
        return BfViewBatchFileStrategyRAW(m_job, path, path, 0).Run(document, cancel, problem);
    if (problem == BC_PROBLEM_NONE)
        problem = obstacle;
    return false;
}
