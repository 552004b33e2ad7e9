#pragma once

#include "ViewPeer.h"

#include <QDialog>

class BfDocument;
class BfViewProgress;
class QLabel;
class QProgressBar;
class QPushButton;
class QTreeWidget;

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
// The workers wait for BF_NOTIFY_PROGRESS_START, which exec posts.
class ProgressDialogController : public QDialog, private IUIPlugOwner
{
    Q_OBJECT

public:
    explicit ProgressDialogController(ProgressJob job, int fileCount = 1, QWidget* parent = nullptr);
    ~ProgressDialogController() override;

    // Whose save or print it is. A save may have begun already.
    void _setDocument(const XpSharedPtr<BfDocument>& document);

    // Returns when the work has ended, at once if that is so already. Several pictures that were saved stay
    // on show until the user closes the window.
    int exec() override;
    // The user has stopped the work.
    bool _isAborted() const;

    void reject() override; // Escape and the window's close button: stops the work

private:
    bool PostNotification(XpSharedPtr<BfNotification>* notification) override;
    void UpdateUI() override;
    struct Private;
    std::unique_ptr<Private> m_private;
};
