#include "BcMoveFiles.h"

#include "BcLabelInfo.h"
#include "BfDocumentManager.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpFileTransfer.h"
#include "XpPathText.h"

#include <algorithm>
#include <chrono>
#include <filesystem>

namespace {

// Until the first file goes, and between two of them.
constexpr auto longestPause = std::chrono::milliseconds(500);

// Whatever lies under the name.
bool IsTaken(const XpString& path)
{
    std::error_code unknown;
    return std::filesystem::exists(std::filesystem::symlink_status(path.c_str(), unknown));
}

bool IsTooLargeFor(const XpString& folder, const XpString& path)
{
    std::error_code unknown;
    const std::filesystem::space_info disk = std::filesystem::space(folder.c_str(), unknown);
    return !unknown && XpFile(path).GetSize() > int64_t(disk.available);
}

// How many copies of files like this one may wait for the disk at the same time. Several small ones take it
// no longer than one; of large ones, a slow memory card still has to take some after the user has stopped the
// job.
size_t CountWaitingCopies(const XpString& path)
{
    constexpr int64_t mostBytes = 200 << 20;
    return size_t(std::clamp<int64_t>(mostBytes / std::max<int64_t>(XpFile(path).GetSize(), 1), 2, 16));
}

// Looks at all of the file, as copying does.
bool HasReadError(const XpString& path)
{
    XpFile file(path);
    std::vector<char> part(1 << 20);
    int64_t count = 1;
    if (file.Open(XpOpenRead, XpNoLock) == XpOK)
        while (count > 0 && file.Read(part.data(), int64_t(part.size()), &count) == XpOK) {
        }
    return file.HasReadError();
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
    m_readyCount = 0;
    m_begunCount = 0;
    m_turn = std::make_shared<XpFileCopy::Turn>(); // a copy may hang in its own
    m_movedItems.clear();
    for (size_t i = 0; i < job.filePathList.size(); ++i) {
        File file;
        file.source = job.filePathList[i];
        file.target = XpJoinPath(job.dstFolder, XpGetFileName(file.source));
        if (i < job.thumbnailItemList.size())
            file.item = job.thumbnailItemList[i];
        m_files.push_back(std::move(file));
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
    BcProblems problems = FindFolderProblem();
    if (problems.empty())
        problems = TransferFiles(cancel);
    if (!cancel.stop_requested())
        BcPostProblemMessage(problems);
    BfPostEvent({}, BF_NOTIFY_PROGRESS_END);
}

// The files come from one folder. When that is gone, so are they.
BcProblems BcMoveFiles::FindFolderProblem() const
{
    if (!XpIsDirectory(m_targetFolder))
        return {{BC_PROBLEM_MISSING, {m_targetFolder}}};
    if (XpIsDirectoryProtected(m_targetFolder))
        return {{BC_PROBLEM_FOLDER_READ_ONLY, {m_targetFolder}}};
    const XpString folder = m_isMove && !m_files.empty() ? XpGetDirectory(m_files.front().source) : "";
    if (XpIsDirectoryProtected(folder))
        return {{BC_PROBLEM_ONLY_COPIES, {folder}}};
    return {};
}

// Marks arrive before their files: whatever interrupts the job, none is anywhere without them. Those of as
// many files as can be looked at in a moment: a fast disk writes the labels once, and a slow one holds
// nothing up.
void BcMoveFiles::SendMarksAhead()
{
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    const auto end = std::chrono::steady_clock::now() + longestPause;
    do {
        File& file = m_files[m_readyCount++];
        file.areMarksAhead = FindObstacle(file) == BC_PROBLEM_NONE;
        if (file.areMarksAhead) {
            labels.LetGo(file.target); // what waits there is another picture's
            labels.SendAhead(file.source, file.target);
        }
    } while (m_readyCount < m_files.size() && std::chrono::steady_clock::now() < end);
    (void)labels.Save(m_targetFolder);
}

// Begins with a file, and with the next ones while the disk still has to take it. The latest may have failed
// when it doesn't wait for the disk: then they would too, after long copying.
void BcMoveFiles::BeginFrom(size_t first, const std::stop_token& cancel)
{
    const auto isWaiting = [&](size_t i) { return m_files[i].copy && !m_files[i].copy->GetResult(); };
    const size_t end = std::min(m_files.size(), first + CountWaitingCopies(m_files[first].source));
    while (m_begunCount < end &&
           (m_begunCount == first || (isWaiting(first) && isWaiting(m_begunCount - 1)))) {
        if (m_begunCount == m_readyCount && !cancel.stop_requested())
            SendMarksAhead();
        if (cancel.stop_requested())
            return;
        File& file = m_files[m_begunCount++];
        file.obstacle = FindObstacle(file);
        if (!m_isMove && file.obstacle == BC_PROBLEM_NONE)
            file.copy = std::make_unique<XpFileCopy>(file.source, file.target, m_turn, cancel);
    }
}

BcProblems BcMoveFiles::TransferFiles(const std::stop_token& cancel)
{
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    if (!m_files.empty())
        labels.Follow(XpGetDirectory(m_files.front().source), {}, cancel); // nobody may have been there
    BcProblems problems;
    int lastProblem = BC_PROBLEM_NONE; // with a full disk or a lost card, the next files would have it too
    for (size_t i = 0; i < m_files.size(); ++i) {
        if (lastProblem == BC_PROBLEM_NONE)
            BeginFrom(i, cancel);
        if (i == m_begunCount && cancel.stop_requested())
            break;
        const int problem = i < m_begunCount ? Transfer(m_files[i], cancel) : lastProblem;
        problems[problem].push_back(m_files[i].source);
        if (problem == BC_PROBLEM_DISK_FULL || problem == BC_PROBLEM_NOT_COPIED ||
            problem == BC_PROBLEM_NOT_MOVED) {
            lastProblem = problem;
            continue;
        }
        if (problem == BC_PROBLEM_NONE && m_isMove && m_files[i].item)
            m_movedItems.push_back(m_files[i].item);
        BfPostEvent({}, BF_NOTIFY_PROGRESS_STEP_DONE);
        BfPostEvent({}, BF_NOTIFY_MOVE_FILES_FINISHED);
    }
    for (const File& file : m_files) // that have not gone
        if (file.areMarksAhead)
            labels.LetGo(file.target);
    return problems;
}

// Returns why it was left.
int BcMoveFiles::Transfer(File& file, const std::stop_token& cancel)
{
    if (file.obstacle != BC_PROBLEM_NONE)
        return file.obstacle;
    const XpResult result = file.copy ? file.copy->Wait() : XpMovePath(file.source, file.target);
    if (file.copy && cancel.stop_requested())
        m_leftCopies.push_back(std::move(file.copy)); // nobody waits for a disk that hangs
    file.copy.reset();
    if (result == XpOK) {
        file.areMarksAhead = false;
        BcLabelInfo::GetInstance().Confirm(file.target);
        if (m_isMove)
            BcLabelInfo::GetInstance().LetGo(file.source);
        return BC_PROBLEM_NONE;
    }
    if (cancel.stop_requested())
        return BC_PROBLEM_NOT_COPIED; // nobody asks why
    if (IsTaken(file.target))
        return BC_PROBLEM_NAME_TAKEN;
    if (IsTooLargeFor(m_targetFolder, file.source))
        return BC_PROBLEM_DISK_FULL;
    if (HasReadError(file.source)) // a bad place on the disk, and none of the next file's
        return BC_PROBLEM_NOT_READABLE;
    return m_isMove ? BC_PROBLEM_NOT_MOVED : BC_PROBLEM_NOT_COPIED;
}

int BcMoveFiles::FindObstacle(const File& file) const
{
    if (!file.source.IsThere())
        return BC_PROBLEM_MISSING;
    if (!XpIsFileReadable(file.source))
        return BC_PROBLEM_NOT_READABLE;
    if (m_isMove && XpIsImmutable(file.source))
        return BC_PROBLEM_READ_ONLY;
    const BfDocumentManager* const manager = BfGetDocumentManager();
    if (m_isMove && manager && manager->FindSummary(file.source))
        return BC_PROBLEM_OPEN_IN_EDIT;
    if (IsTaken(file.target))
        return BC_PROBLEM_NAME_TAKEN;
    return XpCanHoldName(file.target) ? BC_PROBLEM_NONE : BC_PROBLEM_NAME_REFUSED;
}
