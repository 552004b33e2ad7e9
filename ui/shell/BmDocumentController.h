#pragma once

#include "BcLatestJob.h"
#include "BmDocument.h"
#include "LaunchFiles.h"

#include <QStringList>
#include <QTimer>

#include <functional>

class BfDocSummary;

// The files of the edit layout: it opens, shows and closes them, asks about unsaved changes, and notices when
// another program has changed one. The *chosen* file is the one whose tab is in front. Its document is *live*
// once it has been read.
class BmDocumentController : public QObject, public BfSingleInstance<BmDocumentController>
{
    Q_OBJECT

public:
    using Summary = XpSharedPtr<BfDocSummary>;

    explicit BmDocumentController(const BmParts& parts);

    static XpSharedPtr<BfDocument> current_doc(); // the live document; empty when there is none
    BmDocument& GetDocument() { return m_document; }

    std::vector<Summary> GetFiles() const; // in the order of the tabs
    Summary GetChosen() const { return m_chosen; }
    // Why the chosen file can't be shown; else empty.
    const XpString& GetFault() const { return m_fault; }

    void AskForFiles();
    // Opens a tab for each picture, and chooses `shown`, or else the first. A launch file stands for the
    // picture that it names. Without pictures, a folder is shown in the browser. Files that come while the
    // window is busy open right afterwards.
    void OpenFiles(const QStringList& paths, const QString& shown = {});
    void Choose(const Summary& file);
    void Save(); // the chosen one

    // These ask about unsaved changes. They return false when the user has cancelled, or when a file could
    // not be saved: then it stays open, with its changes. Close also returns false when it has to wait for a
    // picture that is being read: then it goes on by itself.
    bool Close(const Summary& file);
    bool CloseAll();
    // Asks and saves in the same way, but keeps changes that the user doesn't save: they may still be wanted.
    // Tabs in the back are closed when they are saved.
    bool SaveEdits(BmDocument::AfterSave after = BmDocument::AfterSave::GoOn);
    void ForgetEdits();

    // To be called when the window comes to the front. If another program has changed the chosen file, it is
    // read again a moment later, unless it has unsaved changes. If it was missing, such as with its memory
    // card out, it is shown when it is back.
    void LookForChanges();

signals:
    // Sent without a document first, when the old one is about to be closed or read again.
    void DocumentChanged(const XpSharedPtr<BfDocument>& document);
    void FilesChanged(); // tabs came or went, or look different
    void FolderOpened(const XpString& path);

private:
    struct WantedFile;

    bool HasTab(const Summary& file) const;
    static bool IsLive(const Summary& file);
    static bool IsEdited(const Summary& file);
    WantedFile Examine(const XpString& path);
    static XpString AskForRevision(const Summary& file); // waits for another thread, which asks the disk

    // Whether the chosen picture is still being read. Tabs can be chosen and closed meanwhile.
    static bool IsReading();
    // Stops reading the chosen picture, and calls `next` when that has ended.
    void LeaveReading(std::function<void()> next);
    // Shows the first of these files that still has a tab, or else any other file.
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
    bool m_isMissing = false;             // whether the chosen file wasn't there when its tab was last shown
    std::function<void()> m_afterReading; // what waits until the chosen picture is read, or left
    bool m_isLeaving = false;             // while m_afterReading is called
    QStringList m_waitingFiles;
    QTimer m_nextLook;  // calls LookForChanges again after the window was busy
    BcLatestJob m_look; // asks the disk for changes to the chosen file
};

inline BmDocumentController* BmGetDocumentController() // null when there is none
{
    return BmDocumentController::GetInstance();
}
