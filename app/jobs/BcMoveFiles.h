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

// Copies or moves pictures to another folder, with their stars and colour labels. No file there is ever
// replaced, and whatever interrupts the job, each picture is whole in one of the two folders at least. So
// dragging the files back undoes a move. A copy only counts when it is on the disk, because the user may
// erase the memory card next.
//
// For the progress dialog: BF_NOTIFY_MOVE_FILES_STARTED, then BF_NOTIFY_PROGRESS_STEP_DONE and
// BF_NOTIFY_MOVE_FILES_FINISHED for each file, unless the job breaks off before, and always
// BF_NOTIFY_PROGRESS_END. Unless the job is cancelled, the user is told why files were left out.
//
// The folder tree owns it, until ReleaseViewPeer. All methods but Update belong to the main thread.
class BcMoveFiles : public BfView
{
public:
    BcMoveFiles();

    // Both wait for the previous job. XpErrSync when no thread can be started.
    XpResult CopyFiles(const bcMoveFileParameters& job) { return Start(job, false); }
    XpResult MoveFiles(const bcMoveFileParameters& job) { return Start(job, true); }
    // Waits for the job, and returns the items of the files that were moved.
    const BcThumbnailItems& GetMovedItems();

    void Update(const XpSharedPtr<BfNotification>& notification) override;

private:
    struct File
    {
        XpChosenFile source;
        XpString target;
        XpSharedPtr<BcThumbnailItem> item; // may be empty
        bool areMarksAhead = false;        // whether its stars and labels wait for it in the target folder
        int obstacle = 0;                  // the bcProblem found before it is copied or moved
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
