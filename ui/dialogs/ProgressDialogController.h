#pragma once

#include "MainThread.h"
#include "ProgressWindow.h"
#include "ViewPeer.h"

#include <thread>

class BfDocument;
class BfViewProgress;
class QListWidget;
class QListWidgetItem;

// The long operations that show their progress.
enum class ProgressJob
{
    Save, // or export one document
    SaveSeveral,
    ApplySettings, // to several files
    CopyFiles,
    MoveFiles,
    Print, // one picture or an index
    PrintSeveral,
};

// Shows how far an operation is, and stops it when the user wants that. It is made before the work, so that
// it misses nothing, and shown when the work has started:
//
//     ProgressDialogController progress(ProgressJob::CopyFiles, fileCount, this);
//     if (m_moveFiles->CopyFiles(job) == XpOK)
//         progress.exec();
//
// Work on several files (BfJobThread) waits for BF_NOTIFY_PROGRESS_START, which exec posts. While there is
// such a dialog, the main window shows no progress of its own.
//
// For ProgressJob::Save with several files, show comes first, and exec is called for each. The dialog stays
// open until it is destroyed: one after another would take the keys from other programs, and leave no time to
// press "Stop".
class ProgressDialogController : public ProgressWindow, private IUIPlugOwner
{
    Q_OBJECT

public:
    explicit ProgressDialogController(ProgressJob job, int fileCount = 1, QWidget* parent = nullptr);
    ~ProgressDialogController() override;

    // Sets the document that is saved or printed. A save may have begun already.
    void _setDocument(const XpSharedPtr<BfDocument>& document);

    // Returns when the work has ended, at once if it already has. A save of several pictures then lists what
    // became of each, also of those that a stop has left out, until the user closes the window.
    int exec() override;
    // Called when all pages are made, and go to the printer or into the file. For any thread.
    void ShowPrinting();
    // Whether the user has stopped the work.
    bool _isAborted() const;

    // Stops the work, as do Escape and the window's close button. The dialog stays until the work has ended.
    void reject() override;

    bool HasEnded() const { return m_hasEnded; }

signals:
    void FileEnded(); // while the dialog stays open

private:
    struct Job;

    bool PostNotification(XpSharedPtr<BfNotification>* notification) override;
    void UpdateUI() override { m_refresh.Request(); }

    void Receive(const BfNotification& notification);
    void AddLogLine(const XpString& line);
    void ShowJob();
    QString GetStageText() const;
    void End();

    const Job& m_job;
    const int m_fileCount;
    XpString m_fileName; // of the file in work
    int m_passedCount = 0;
    int m_savedCount = 0; // the saved files of a batch
    bool m_isPrinting = false;
    bool m_hasEnded = false;

    QListWidget* m_log = nullptr;
    QListWidgetItem* m_firstProblem = nullptr; // in the log
    QPushButton* const m_buttonClose;

    QueuedRefresh m_refresh{this, [this] { ShowJob(); }};
    std::jthread m_saveEnd; // waits for the document's writer
    ViewPeer<BfViewProgress> m_view;
};
