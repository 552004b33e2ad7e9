#pragma once

#include "BcPostProblemMessage.h"
#include "BcThumbnailItem.h"
#include "BfJobThread.h"
#include "BfView.h"

#include <future>

struct bcMoveFileParameters
{
    std::vector<XpChosenFile> filePathList;
    BcThumbnailItems thumbnailItemList; // of the files, in the same order
    XpString dstFolder;
};

// Copies or moves pictures to another folder, with their stars and colour labels. What stands there is never
// replaced, and whatever interrupts it, each file is whole in one of the two folders at least. So dragging
// the files back undoes it. A copy is done when the disk has it: whoever copies a memory card then erases it.
//
// For the progress dialog: BF_NOTIFY_MOVE_FILES_STARTED, for each file BF_NOTIFY_PROGRESS_STEP_DONE and
// BF_NOTIFY_MOVE_FILES_FINISHED, and always BF_NOTIFY_PROGRESS_END. The user is told why files were
// left.
//
// The folder tree owns it, until ReleaseViewPeer. All methods but Update belong to the main thread.
class BcMoveFiles : public BfView
{
public:
    BcMoveFiles();

    // They wait for the job before. XpErrSync when there is no thread to be had.
    XpResult CopyFiles(const bcMoveFileParameters& job) { return Start(job, false); }
    XpResult MoveFiles(const bcMoveFileParameters& job) { return Start(job, true); }
    // Waits for the job. The items of the files that were moved.
    const BcThumbnailItems& GetMovedItems();

    void Update(const XpSharedPtr<BfNotification>& notification) override;

private:
    struct File
    {
        XpChosenFile source;
        XpString target;
        XpSharedPtr<BcThumbnailItem> item; // may be empty
        bool areMarksAhead = false;        // they wait for the file where it goes
        int obstacle = 0;                  // found before its marks go, or when its turn comes
        std::future<XpResult> copy;        // while it is under way
    };

    XpResult Start(const bcMoveFileParameters& job, bool isMove);
    void Run(const std::stop_token& cancel);
    BcProblems FindFolderProblem() const;
    BcProblems TransferFiles(const std::stop_token& cancel);
    size_t SendMarksAhead(size_t first);
    void BeginFrom(size_t first, size_t end, const std::stop_token& cancel);
    int Transfer(File& file, const std::stop_token& cancel);
    int FindObstacle(const File& file) const;

    std::vector<File> m_files;
    XpString m_targetFolder;
    bool m_isMove = false;
    BcThumbnailItems m_movedItems;
    BfJobThread m_thread;
};
