#pragma once

#include "BfView.h"
#include "BmParts.h"
#include "ViewPeer.h"

#include <QObject>

class BfDocSummary;
class LaunchFiles;
class ProgressDialogController;

// Saves the document that is shown in the edit layout, and tells whether it has unsaved changes. Saving shows
// its progress in a dialog and returns when it has ended. If it fails, it tells the user why, and the old
// file stays as it was.
class BmDocument : public QObject, private IUIPlugOwner
{
    Q_OBJECT

public:
    enum class AfterSave
    {
        GoOn,
        Close, // the tab is about to go
    };

    BmDocument(const BmParts& parts, LaunchFiles& launchFiles);

    // Empty for none.
    void SetDocument(const XpSharedPtr<BfDocument>& document);

    // Saves the document into its own file. Raw files of older formats are converted, most into a new file
    // beside the old one, if the user agrees.
    XpResult Save(AfterSave after = AfterSave::GoOn);
    // Saves the changes of a tab that isn't shown, and closes it.
    XpResult SaveStored(const XpSharedPtr<BfDocSummary>& file);
    // These ask for the target. After SaveAs, the user goes on with the new file; Export writes a copy.
    void SaveAs() { SaveUnderNewName(false); }
    void Export() { SaveUnderNewName(true); }

    // Has the next saves use this window, which is already open. Null: each has its own again.
    void ShareProgress(ProgressDialogController* progress) { m_sharedProgress = progress; }

    // Whether the changes to the file are already written, although its tab still counts as edited until the
    // progress dialog has closed. The session may end before that.
    bool HasWritten(const XpSharedPtr<BfDocSummary>& file) const;

signals:
    // The document was edited or saved, so its tab must be shown anew.
    void EditedChanged();
    // The document was saved into a new file, with which the user goes on. `version` is the index of the
    // edited version there.
    void Moved(const XpString& path, xpint32 version);
    // The document was saved into its own file. `isInPixels`: its settings are part of the pixels now, so it
    // has to be read again.
    void Saved(bool isInPixels);

private:
    bool PostNotification(XpSharedPtr<BfNotification>* notification) override;
    void UpdateUI() override {}

    enum class Into
    {
        OwnFile,
        NewFile, // in which the picture goes on
        Copy,
    };

    void SaveUnderNewName(bool isExport);
    XpResult Write(const XpSharedPtr<BfDocument>& document, const BmSaveTarget& target, Into into);
    XpResult WriteFile(const XpSharedPtr<BfDocument>& document, const BmSaveTarget& target, Into into);
    void FollowSave(const XpSharedPtr<BfDocument>& document);
    XpResult WaitForEnd(ProgressDialogController& progress, const XpSharedPtr<BfDocument>& document,
                        bool isCopy);
    void GoOn(const XpSharedPtr<BfDocument>& document, const XpString& path, Into into);
    void FinishOwnFile(const XpSharedPtr<BfDocument>& document);

    const BmParts& m_parts;
    LaunchFiles& m_launchFiles;
    XpSharedPtr<BfDocument> m_saving; // the document whose save is shown in a dialog; empty for a copy
    ProgressDialogController* m_sharedProgress = nullptr;
    ViewPeer<BfView> m_view{*this};
};
