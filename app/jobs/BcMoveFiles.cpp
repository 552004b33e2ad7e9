#include "BcMoveFiles.h"

#include "BcLabelInfo.h"
#include "BfDocumentManager.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpFileTransfer.h"
#include "XpPathText.h"

#include <filesystem>

namespace {

// Whatever lies under the name.
bool IsTaken(const XpString& path)
{
    return XpIsLink(path) || XpIsFile(path) || XpIsDirectory(path);
}

bool IsTooLargeFor(const XpString& folder, const XpString& path)
{
    std::error_code unknown;
    const std::filesystem::space_info disk = std::filesystem::space(folder.c_str(), unknown);
    return !unknown && XpFile(path).GetSize() > int64_t(disk.available);
}

} // namespace

BcMoveFiles::BcMoveFiles()
{
    Observe();
}

XpResult BcMoveFiles::Start(const bcMoveFileParameters& job, bool isMove)
{
    m_thread.Join();
    m_isMove = isMove;
    m_targetFolder = job.dstFolder;
    m_files.clear();
    m_movedItems.clear();
    for (size_t i = 0; i < job.filePathList.size(); ++i) {
        File file;
        file.source = job.filePathList[i];
        file.target = XpJoinPath(job.dstFolder, XpGetFileName(file.source));
        if (i < job.thumbnailItemList.size())
            file.item = job.thumbnailItemList[i];
        m_files.push_back(file);
    }
    return m_thread.Start([this](const std::stop_token& cancel) { Run(cancel); });
}

const BcThumbnailItems& BcMoveFiles::GetMovedItems()
{
    m_thread.Join();
    return m_movedItems;
}

void BcMoveFiles::Update(const XpSharedPtr<BfNotification>& notification)
{
    m_thread.Update(*notification, BF_COMMAND_MOVE_FILES);
}

void BcMoveFiles::Run(const std::stop_token& cancel)
{
    BfPostEvent({}, BF_NOTIFY_MOVE_FILES_STARTED);
    BcProblems problems{{BC_PROBLEM_READ_ONLY, {}}};
    if (AreFoldersWritable()) {
        // Before the files: whatever interrupts the job, none is anywhere without its stars and colours.
        HandLabelsOn();
        problems = TransferFiles(cancel);
    }
    if (!cancel.stop_requested())
        BcPostProblemMessage(problems);
    BfPostEvent({}, BF_NOTIFY_PROGRESS_END);
}

// The files come from one folder.
bool BcMoveFiles::AreFoldersWritable() const
{
    return XpIsDirectoryWritable(m_targetFolder) &&
           (!m_isMove || m_files.empty() || XpIsDirectoryWritable(XpGetDirectory(m_files.front().source)));
}

void BcMoveFiles::HandLabelsOn()
{
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    if (!m_files.empty())
        (void)labels.Save(XpGetDirectory(m_files.front().source)); // new stars go into the files themselves
    for (const File& file : m_files)
        if (!IsTaken(file.target))
            labels.HandOn(file.source, file.target);
    (void)labels.Save(m_targetFolder);
}

BcProblems BcMoveFiles::TransferFiles(const std::stop_token& cancel)
{
    BcProblems problems;
    for (size_t i = 0; i < m_files.size() && !cancel.stop_requested(); ++i) {
        const int problem = Transfer(m_files[i]);
        problems[problem].push_back(m_files[i].source);
        // With a full disk or a lost card, each of the next files would fail too, after long copying.
        if (problem == BC_PROBLEM_DISK_FULL || problem == BC_PROBLEM_NOT_COPIED ||
            problem == BC_PROBLEM_NOT_MOVED) {
            while (++i < m_files.size())
                problems[problem].push_back(m_files[i].source);
            break;
        }
        if (problem == BC_PROBLEM_NONE && m_isMove && m_files[i].item)
            m_movedItems.push_back(m_files[i].item);
        BfPostEvent({}, BF_NOTIFY_PROGRESS_STEP_DONE);
        BfPostEvent({}, BF_NOTIFY_MOVE_FILES_FINISHED);
    }
    return problems;
}

// Returns why it was left.
int BcMoveFiles::Transfer(const File& file) const
{
    if (const int obstacle = FindObstacle(file))
        return obstacle;
    if ((m_isMove ? XpMovePath(file.source, file.target) : XpCopyPath(file.source, file.target)) == XpOK)
        return BC_PROBLEM_NONE;
    if (IsTaken(file.target))
        return BC_PROBLEM_NAME_TAKEN;
    if (IsTooLargeFor(m_targetFolder, file.source))
        return BC_PROBLEM_DISK_FULL;
    return m_isMove ? BC_PROBLEM_NOT_MOVED : BC_PROBLEM_NOT_COPIED;
}

int BcMoveFiles::FindObstacle(const File& file) const
{
    if (!XpIsFile(file.source))
        return BC_PROBLEM_MISSING;
    if (!XpIsFileReadable(file.source))
        return BC_PROBLEM_NOT_READABLE;
    if (m_isMove && XpIsImmutable(file.source))
        return BC_PROBLEM_READ_ONLY;
    const BfDocumentManager* manager = BfGetDocumentManager();
    if (m_isMove && manager && manager->FindSummary(file.source))
        return BC_PROBLEM_OPEN_IN_EDIT;
    return IsTaken(file.target) ? BC_PROBLEM_NAME_TAKEN : BC_PROBLEM_NONE;
}
