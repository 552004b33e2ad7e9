#pragma once

#include "MainThread.h"
#include "ProgressWindow.h"
#include "ViewPeer.h"

#include <thread>

class BfDocument;
class BfViewProgress;
class QListWidget;
class QListWidgetItem;

// The long operations of which the user sees how far they are.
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
// The workers wait for BF_NOTIFY_PROGRESS_START, which exec posts. The window shows no progress of its own as
// long as there is a dialog.
class ProgressDialogController : public ProgressWindow, private IUIPlugOwner
{
    Q_OBJECT

public:
    explicit ProgressDialogController(ProgressJob job, int fileCount = 1, QWidget* parent = nullptr);
    ~ProgressDialogController() override;

    // Whose save or print it is. A save may have begun already.
    void _setDocument(const XpSharedPtr<BfDocument>& document);

    // Returns when the work has ended, at once if that is so already. When several pictures were saved, the
    // window stays until the user closes it, also with those that a stop has left out.
    int exec() override;
    // What is printed is made, and goes to the printer or into the file. From any thread.
    void ShowPrinting();
    // The user has stopped the work.
    bool _isAborted() const;

    // Escape and the window's close button, too: stops the work, which then tells its end.
    void reject() override;

    bool HasEnded() const { return m_hasEnded; }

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
    int m_savedCount = 0; // those of a batch
    bool m_isPrinting = false;
    bool m_hasEnded = false;

    QListWidget* m_log = nullptr;
    QListWidgetItem* m_firstProblem = nullptr; // in the log
    QPushButton* const m_buttonClose;

    QueuedRefresh m_refresh{this, [this] { ShowJob(); }};
    std::jthread m_saveEnd; // waits for the document's writer
    ViewPeer<BfViewProgress> m_view;
};
