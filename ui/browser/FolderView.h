#pragma once

#include "BcLatestJob.h"
#include "BcMoveFiles.h"

#include <QPersistentModelIndex>
#include <QTimer>
#include <QWidget>

#include <memory>

class BcOutlineView;
class FolderTree;
class QModelIndex;

// The folders at the left of the browser. It has the browser show the chosen one, and moves or copies the
// pictures that are dropped on a folder.
class FolderView : public QWidget
{
    Q_OBJECT

public:
    // Takes ownership of the tree.
    explicit FolderView(FolderTree* tree, QWidget* parent = nullptr);
    ~FolderView() override;

    // These two show a folder in the tree and in the browser. If it is missing, the user's folder for
    // pictures, or else the home folder, is shown until it comes back, or for good if the user has begun to
    // work there.
    void expandLastCurrentFolder();
    void expandFolder(const XpString& path);
    // Reads all open folders anew, and the pictures.
    void refreshFolder();

    // Chooses the folder above (268) or below (269); other codes are ignored.
    void receiveKeyDown(int code);

    // Called when a drag of thumbnails has ended. Moves or copies those that were dropped on a folder, while
    // a dialog shows the progress.
    void FinishDrag();

signals:
    void FolderChosen();
    void PicturesMoved(); // to another folder

protected:
    bool event(QEvent* event) override;

private:
    struct Drop
    {
        BcThumbnailItems pictures; // none when nothing was dropped
        XpString folder;
        bool isCopy = false;
    };

    void ShowFolder(const XpString& path);
    void ShowSelectedFolder();
    QModelIndex GetSelected() const; // invalid while the tree doesn't have the shown folder
    void SelectFoundFolder(const QModelIndex& folder);
    void SelectCollapsedFolder(const QModelIndex& folder);
    void DeselectLostFolder(const QModelIndex& parent, int first, int last);
    void SelectReturnedFolder(const QModelIndex& parent, int first, int last);
    void ReadOpenFolders();
    void TellWhatIsInSight();
    void SelectNeighbour(bool isAbove);

    FolderTree* const m_tree;
    BcOutlineView* const m_outline;
    QPersistentModelIndex m_aboveLost; // the row above the selected folder when that disappeared
    Drop m_drop;
    const std::unique_ptr<BcMoveFiles, decltype(&ReleaseViewPeer)> m_pMoveFiles;
    BcLatestJob m_accessCheck;
    BcLatestJob m_return; // waits until a missing folder comes back
    QTimer m_sightPause;
};
