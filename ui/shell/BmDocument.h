#pragma once

#include "BfView.h"
#include "BmParts.h"
#include "ViewPeer.h"

#include <QObject>

class BfDocSummary;
class LaunchFiles;
class ProgressDialogController;

// The live document as the user sees it: whether it has changes to save, and how it gets into files. Saving
// shows its progress in a dialog and returns when the file is written, or when the user has read why it
// isn't: then nothing has changed.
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

    // Into its own file. Raw files of older formats are converted, most into a new one beside it, if the user
    // agrees.
    XpResult Save(AfterSave after = AfterSave::GoOn);
    // The same for a tab that isn't shown. Closes it.
    XpResult SaveStored(const XpSharedPtr<BfDocSummary>& file);
    // These ask for the target. A picture saved under another name goes on under that name, an exported one
    // is a copy.
    void SaveAs() { SaveUnderNewName(false); }
    void Export() { SaveUnderNewName(true); }

    // Whether the user has stopped the last save. It may have been too late.
    bool WasStopped() const { return m_wasStopped; }
    // Whether the changes to the file are saved, although its tab is only told when the progress dialog has
    // closed. The session may end before.
    bool HasWritten(const XpSharedPtr<BfDocSummary>& file) const;

signals:
    // The tab shows another state.
    void EditedChanged();
    // The picture goes on in the new file, in the version at this place.
    void Moved(const XpString& path, xpint32 version);
    // It was written into its own file; `isInPixels`: with its settings, so that it has to be read again.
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
    XpSharedPtr<BfDocument> m_saving; // while its progress is shown; empty for a copy
    bool m_wasStopped = false;
    ViewPeer<BfView> m_view{*this};
};
