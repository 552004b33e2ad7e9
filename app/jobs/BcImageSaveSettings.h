#pragma once

#include "BfJobThread.h"
#include "BfView.h"
#include "bfBatchParameters.h"

struct bfFileResult;

struct bcImageSaveParameters
{
    std::vector<XpChosenFile> filePathList;
    BfDevelopmentParameters developParams;
};

// Stores one set of development settings in many raw files, as a new version of each: the user goes back by
// choosing the version before. Files that are open in the edit layout are left out.
//
// For the progress dialog: BF_NOTIFY_DOCUMENT_LOADED for each file that is begun, and then
// BF_NOTIFY_FILE_SAVED or, for one that was left out, BF_NOTIFY_PROGRESS_PASS_COMPLETE; progress
// notifications with BF_COMMAND_SAVE, and always BF_NOTIFY_BATCH_COMPLETE. Unless the job is cancelled, the
// user is told why files were left out.
//
// The shell owns it, until ReleaseViewPeer.
class BcImageSaveSettings : public BfView
{
public:
    BcImageSaveSettings();

    // For the main thread. Waits for the previous job. XpErrSync when no thread can be started.
    XpResult SaveSettings(const bcImageSaveParameters& job);

    void Update(const XpSharedPtr<BfNotification>& notification) override;

private:
    void Run(const std::stop_token& cancel);
    void Save(bfFileResult& file, const std::stop_token& cancel) const; // on any thread, several at once

    std::vector<XpChosenFile> m_files;
    bfBatchParameters m_job;
    BfJobThread m_thread;
};
