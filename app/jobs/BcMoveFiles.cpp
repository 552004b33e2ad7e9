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

// About how long the user may wait for the first file, or between two of them, while marks are sent ahead.
constexpr auto longestPause = std::chrono::milliseconds(500);

// Whether anything has this name, even a broken link.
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

// How many copies of files like this one may wait for the disk at the same time. Several small ones take no
// longer than one. Large ones slow each other down: with many, the progress would stand still on a slow
// memory card.
size_t CountWaitingCopies(const XpString& path)
{
    constexpr int64_t mostBytes = 50 << 20;
    return size_t(std::clamp<int64_t>(mostBytes / std::max<int64_t>(XpFile(path).GetSize(), 1), 2, 16));
}

// Reads the whole file, as copying does.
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

// Looks for a problem with one of the two folders. If the files' own folder is gone, each of them is reported
// as missing later.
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

// Saves the marks of the next files in the target folder, before the files go there: whatever interrupts the
// job, no file is anywhere without its marks. Takes as many files as it can look at within longestPause: on a
// fast disk, the label file is then written once for many, and a slow one holds nothing up. Returns the index
// of the first file not taken.
size_t BcMoveFiles::SendMarksAhead(size_t first)
{
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    const auto end = std::chrono::steady_clock::now() + longestPause;
    size_t next = first;
    do {
        File& file = m_files[next++];
        file.obstacle = FindObstacle(file);
        file.areMarksAhead = file.obstacle == BC_PROBLEM_NONE;
        if (file.areMarksAhead) {
            labels.LetGo(file.target); // marks that wait there are another picture's
            labels.SendAhead(file.source, file.target);
        }
    } while (next < m_files.size() && std::chrono::steady_clock::now() < end);
    (void)labels.Save(m_targetFolder);
    return next;
}

// Begins to copy a file, and also the next ones while the disk is still busy with it. If its copy has already
// ended, no other begins: it may have failed, and the next ones would fail too, after long copying. A move
// only begins in Transfer.
void BcMoveFiles::BeginFrom(size_t first, size_t end, const std::stop_token& cancel)
{
    end = std::min(end, first + CountWaitingCopies(m_files[first].source));
    for (size_t i = first; i < end; ++i) {
        File& file = m_files[i];
        const auto hasSameName = [&](const File& other) {
            return other.target.CompareNoCase(file.target) == 0; // as memory cards see it
        };
        if (!file.copy.valid()) {
            if (std::any_of(&m_files[first], &file, hasSameName))
                return; // the first of them gets the name
            // Looks again only if the marks are there: a file whose obstacle has gone meanwhile would go
            // without them.
            if (file.areMarksAhead)
                file.obstacle = FindObstacle(file);
            if (m_isMove || file.obstacle != BC_PROBLEM_NONE)
                return;
            file.copy = XpBeginCopy(file.source, file.target, cancel);
        }
        const bool isOver = file.copy.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        if (isOver || cancel.stop_requested())
            return;
    }
}

BcProblems BcMoveFiles::TransferFiles(const std::stop_token& cancel)
{
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    if (!m_files.empty())
        labels.Follow(XpGetDirectory(m_files.front().source), {}, cancel); // its marks may not be known yet
    labels.LookWhichIsThere(m_targetFolder);
    BcProblems problems;
    int lastProblem = BC_PROBLEM_NONE; // with a full disk or a lost card, the next files would have it too
    size_t readyCount = 0;
    for (size_t i = 0; i < m_files.size(); ++i) {
        File& file = m_files[i];
        const auto mayBegin = [&] { return lastProblem == BC_PROBLEM_NONE && !cancel.stop_requested(); };
        if (i == readyCount && mayBegin())
            readyCount = SendMarksAhead(i); // which may take long
        if (mayBegin()) {
            BeginFrom(i, readyCount, cancel);
        } else if (!file.copy.valid()) {
            problems[lastProblem].push_back(file.source);
            continue;
        }
        const int problem = Transfer(file, cancel);
        problems[problem].push_back(file.source);
        if (problem == BC_PROBLEM_DISK_FULL || problem == BC_PROBLEM_NOT_COPIED ||
            problem == BC_PROBLEM_NOT_MOVED) {
            lastProblem = problem;
            continue;
        }
        if (problem == BC_PROBLEM_NONE && m_isMove && file.item)
            m_movedItems.push_back(file.item);
        BfPostEvent({}, BF_NOTIFY_PROGRESS_STEP_DONE);
        BfPostEvent({}, BF_NOTIFY_MOVE_FILES_FINISHED);
    }
    for (const File& file : m_files) // that weren't copied or moved
        if (file.areMarksAhead)
            labels.LetGo(file.target);
    return problems;
}

// Returns why the file wasn't copied or moved.
int BcMoveFiles::Transfer(File& file, const std::stop_token& cancel)
{
    if (file.obstacle != BC_PROBLEM_NONE)
        return file.obstacle;
    const XpResult result = m_isMove ? XpMovePath(file.source, file.target) : file.copy.get();
    if (result == XpOK) {
        file.areMarksAhead = false;
        BcLabelInfo::GetInstance().Confirm(file.target);
        if (m_isMove && !XpIsFile(file.source)) // another card may have a picture there
            BcLabelInfo::GetInstance().LetGo(file.source);
        return BC_PROBLEM_NONE;
    }
    if (cancel.stop_requested())
        return BC_PROBLEM_NOT_COPIED; // nobody asks why
    if (result == XpErrFileAlreadyOpen)
        return BC_PROBLEM_BEING_WRITTEN;
    if (IsTaken(file.target))
        return BC_PROBLEM_NAME_TAKEN;
    if (IsTooLargeFor(m_targetFolder, file.source))
        return BC_PROBLEM_DISK_FULL;
    if (HasReadError(file.source)) // a bad place on the disk, which the next files needn't have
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
