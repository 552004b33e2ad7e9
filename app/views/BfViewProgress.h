#pragma once

#include "BfView.h"

#include <vector>

// How far a long operation is: the progress dialog shows it, and the operation's notifications move it. An
// operation has stages, and passes through them as often as there are files.
//
// The main thread sets it up, starts it before the work begins, and reads it whenever UpdateUI comes. The
// owner also gets these, which are about the whole operation:
// BF_NOTIFY_PROGRESS_STEP           a stage has ended, and the next one begins
// BF_NOTIFY_PROGRESS_PASS_DONE      the same for a pass, but not while several pictures are printed
// BF_NOTIFY_PROGRESS_FINISHED       the last pass has ended
// BF_NOTIFY_PROGRESS_ERROR, _WARNING  with the prompt that is shown to the user
// BF_NOTIFY_PROGRESS_LOG            with a line for the user
// BF_NOTIFY_SAVE_FINISHED           a save has failed, or was cancelled
// BF_NOTIFY_BATCH_COMPLETE, _PROGRESS_END  the end of the work on many files
// BF_NOTIFY_PRINT_FINISHED          the end of a print
// and BF_NOTIFY_DOCUMENT_LOADED, _MOVE_FILES_STARTED, _PRINT_PROGRESS and _PRINT_ITEM_STARTED as they are
// posted.
class BfViewProgress : public BfView
{
public:
    struct ProgressPattern
    {
        bfNotificationCode progressCode;   // of the notifications that tell how far the stage is
        bfNotificationCode completionCode; // of the event that ends it
        double weight;                     // its share of a pass
    };

    BfViewProgress();

    // The command whose errors and warnings belong to the operation, and which an abort names.
    void SetOperationCode(bfNotificationCode code);
    void SetProgressPattern(const std::vector<ProgressPattern>& stages);
    void SetLoopCount(int passes);

    // These start the progress, by the kind of work: saving or printing one picture; saving many files, or
    // applying settings to them; moving and copying files; printing several pictures. Workers that wait for
    // their dialog begin then.
    void StartProgress() { Start(Mode::OneDocument); }
    void StartBatch() { Start(Mode::Documents); }
    void StartMovingFiles() { Start(Mode::Files); }
    void StartPluralPrint() { Start(Mode::PluralPrint); }
    void StopProgress();
    // Asks the workers to stop. The operation still reports its end.
    void Abort();

    double GetProgress() const; // 0 to 100
    int GetStage() const;
    // The progress code of a stage, under which its text is found; -1 outside the list.
    int GetStageLabel(int stage) const;
    bool IsAborted() const;
    bool HasError() const;

    // Called when the operation has ended a stage, or with `endPass` all stages of a pass.
    void AdvanceStage(bool endPass);

    void Update(const XpSharedPtr<BfNotification>& notification) override;

private:
    enum class Mode
    {
        OneDocument,
        Documents, // one after the other, each from its loading to its end
        Files,
        PluralPrint
    };

    struct State
    {
        std::vector<ProgressPattern> stages;
        int passCount = 1;
        int pass = 0;
        int stage = 0;
        double progress = 0;
        Mode mode = Mode::OneDocument;
        bool isRunning = false;
        bool isAborted = false;
        bool hasError = false;
        bfNotificationCode operationCode{-1}; // none

        void SetProgress(double partOfStage);
    };

    void Start(Mode mode);
    State GetState() const;
    void TellOwner(bfNotificationCode code, const XpSharedPtr<BfObject>& data = {}) const;
    void FollowDocuments(const XpSharedPtr<BfNotification>& notification);
    void FollowFiles(const XpSharedPtr<BfNotification>& notification);
    void FollowPrint(const XpSharedPtr<BfNotification>& notification);
    void FollowStages(const XpSharedPtr<BfNotification>& notification);
    void ShowProgress(BfNotification& notification);

    State m_state; // guarded by the view lock
};
