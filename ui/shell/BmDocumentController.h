#pragma once

#include "BcLatestJob.h"
#include "BmDocument.h"
#include "LaunchFiles.h"

#include <QStringList>
#include <QTimer>

#include <functional>

class BfDocSummary;

// The files of the edit layout: it opens, shows and closes them, asks for changes that are not saved, and
// takes notice when another program has changed one. One file is chosen; its document is live, unless it
// can't be read.
class BmDocumentController : public QObject, public BfSingleInstance<BmDocumentController>
{
    Q_OBJECT

public:
    using Summary = XpSharedPtr<BfDocSummary>;

    explicit BmDocumentController(const BmParts& parts);

    static XpSharedPtr<BfDocument> current_doc(); // empty when there is none, or none that is open
    BmDocument& GetDocument() { return m_document; }

    std::vector<Summary> GetFiles() const; // in the order of the tabs
    Summary GetChosen() const { return m_chosen; }
    // Why the chosen file can't be shown; else empty.
    const XpString& GetFault() const { return m_fault; }

    void AskForFiles();
    // A tab for each; `shown`, or else the first, is chosen. Launch files give the pictures that they name. A
    // folder is shown in the browser, if there is nothing else. Files that come while the window is busy open
    // right afterwards.
    void OpenFiles(const QStringList& paths, const QString& shown = {});
    void Choose(const Summary& file);
    void Save(); // the chosen one

    // These ask for changes that are not saved. False when the user has cancelled, or when a file could not
    // be saved: then it stays open, with its changes.
    bool Close(const Summary& file);
    bool CloseAll();
    // Closes nothing that isn't saved: it may still be wanted.
    bool SaveEdits(BmDocument::AfterSave after = BmDocument::AfterSave::GoOn);
    void ForgetEdits();

    // To be called when the window comes to the front. Files that have changed are read again a moment later.
    void LookForChanges();

signals:
    // First with none, when the document is about to go or to be read anew.
    void DocumentChanged(const XpSharedPtr<BfDocument>& document);
    void FilesChanged(); // tabs came or went, or look different
    void FolderOpened(const XpString& path);

private:
    struct WantedFile;

    bool HasTab(const Summary& file) const;
    static bool IsLive(const Summary& file);
    static bool IsEdited(const Summary& file);
    WantedFile Examine(const XpString& path);
    static XpString AskForRevision(const Summary& file); // on another thread

    // Whether the chosen picture is still to come. Tabs can be chosen and closed meanwhile.
    static bool IsReading();
    // Nobody waits for it any more: it stops being read, and `next` follows.
    void LeaveReading(std::function<void()> next);
    // The first that can be opened; when none can, any other.
    void ShowOneOf(std::vector<Summary> files);
    bool Show(const Summary& file);
    void SetChosen(const Summary& file, const XpSharedPtr<BfDocument>& document, XpResult result);
    void ReadAgain();
    bool SaveEdits(const Summary& file, BmDocument::AfterSave after);
    void Remove(const Summary& file);
    void ShowNoFile();
    void MoveTo(const XpString& path, xpint32 version);

    LaunchFiles m_launchFiles;
    BmDocument m_document;
    Summary m_chosen;
    XpString m_fault;
    std::function<void()> m_afterReading;
    bool m_isLeaving = false; // for that
    QStringList m_waitingFiles;
    QTimer m_nextLook;  // when the window was busy
    BcLatestJob m_look; // for changes
};

inline BmDocumentController* BmGetDocumentController() // null when there is none
{
    return BmDocumentController::GetInstance();
}
