#pragma once

#include "BfJobThread.h"
#include "BfView.h"
#include "XpFile.h"
#include "bfBatchParameters.h"

#include <atomic>

struct bfFileResult;

// Makes new files from many raw files in one run. The batch dialog owns it, until ReleaseViewPeer.
//
// A progress dialog follows the run: BF_NOTIFY_DOCUMENT_LOADED and BF_NOTIFY_FILE_SAVED around each file that
// is begun, even if it can't be written, progress notifications with BF_COMMAND_SAVE, BF_NOTIFY_PROGRESS_LOG
// with a line for the user, and BF_NOTIFY_BATCH_COMPLETE at the end. A log file in the target's folder says
// what became of these files. The browser shows the new files, if they are in its folder.
class BfViewBatch : public BfView
{
public:
    BfViewBatch();

    // Checks a job before it starts: tells the user what is wrong, asks what to replace, and changes the job
    // accordingly. XpOK when it may start. For the main thread.
    static XpResult ValidateParameters(bfBatchParameters& params);
    // Whether the folder exists. If it doesn't, offers to create it first. For the main thread.
    static bool CheckFolder(const XpString& folder);
    // Warns the user of changes in the edit layout that aren't saved, because the new files won't have them.
    // False when the user wants to save them first. For the main thread.
    static bool AskAboutChanges(const std::vector<bfBatchFileName>& files);
    // The name that a new file gets when nothing else has it.
    static XpString MakeTargetName(const bfBatchParameters& params, const bfBatchFileName& file);
    // Finds a name of its own for each new file, and whether it is free. No new file replaces another source
    // of the job, or one of `leftOut`: these were chosen, too, but aren't developed.
    static void BuildTargetPaths(bfBatchParameters& params, const std::vector<XpString>& leftOut = {});

    // Waits for the previous run. The new one begins when the progress dialog is open, or after 3 seconds.
    XpResult StartBatch(const bfBatchParameters& params);

    void Update(const XpSharedPtr<BfNotification>& notification) override;

private:
    void RunBatch(const std::stop_token& cancel);
    XpString GetTarget(const bfFileResult& file) const;
    // On any thread, for several files at once.
    void Save(bfFileResult& file, const std::stop_token& cancel) const;
    void Write(bfFileResult& file, const XpChosenFile& target, const std::stop_token& cancel) const;
    void Tell(const bfFileResult& file);
    void CreateLog();
    void AppendToLog(const XpString& line);

    bfBatchParameters m_params;
    XpFile m_log; // only used by the job's thread
    std::atomic<bool> m_bActive = false;
    BfJobThread m_thread;
};
