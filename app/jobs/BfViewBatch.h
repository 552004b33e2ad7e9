#pragma once

#include "BfJobThread.h"
#include "BfView.h"
#include "XpFile.h"
#include "bfBatchParameters.h"

#include <atomic>

struct bfFileResult;

// Makes new files from many raw files in one run. The batch dialog owns it, until ReleaseViewPeer.
//
// A progress dialog follows the run: BF_NOTIFY_DOCUMENT_LOADED and BF_NOTIFY_FILE_SAVED around each file,
// also around one that was left out, progress notifications with BF_COMMAND_SAVE, BF_NOTIFY_PROGRESS_LOG with
// a line for the user, and BF_NOTIFY_BATCH_COMPLETE at the end. A log file in the target's folder says what
// became of each file. The browser shows the new ones, if they are in its folder.
class BfViewBatch : public BfView
{
public:
    BfViewBatch();

    // Asks and tells the user what stands between the job and its start, and changes the job by the answers.
    // XpOK when it may start. For the main thread.
    static XpResult ValidateParameters(bfBatchParameters& params);
    // Whether new files can go there. Offers to create a folder that doesn't exist. For the main thread.
    static bool CheckFolder(const XpString& folder);
    // New files are made of files, and not of what the edit layout shows. False when the user wants to save
    // there first. For the main thread.
    static bool AskAboutChanges(const std::vector<bfBatchFileName>& files);
    // The name that a new file gets when nothing else has it.
    static XpString MakeTargetName(const bfBatchParameters& params, const bfBatchFileName& file);
    // Finds the names of the new files, no two of them alike, and whether they are free. They replace neither
    // the other files of the job nor those that were chosen with them.
    static void BuildTargetPaths(bfBatchParameters& params, const std::vector<XpString>& leftOut = {});

    // Waits for the run before. This one waits for its progress dialog, for 3 seconds at most.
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
    XpFile m_log; // of the thread
    std::atomic<bool> m_bActive = false;
    BfJobThread m_thread;
};
