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
    // The tree becomes its own.
    explicit FolderView(FolderTree* tree, QWidget* parent = nullptr);
    ~FolderView() override;

    // These two choose a folder, which is shown in the tree and by the browser. While it is missing, they
    // take the user's pictures, until the user goes on from there.
    void expandLastCurrentFolder();
    void expandFolder(const XpString& path);
    // Reads all open folders anew, and the pictures.
    void refreshFolder();

    // 268 the folder above, 269 the one below; others are ignored.
    void receiveKeyDown(int code);

    // The thumbnails were let go. What was dropped on a folder is now moved or copied, behind a dialog.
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
    QModelIndex GetSelected() const; // none while the shown folder is missing
    void SelectFoundFolder(const QModelIndex& folder);
    void SelectCollapsedFolder(const QModelIndex& folder);
    void DeselectLostFolder(const QModelIndex& parent, int first, int last);
    void SelectReturnedFolder(const QModelIndex& parent, int first, int last);
    void ReadOpenFolders();
    void TellWhatIsInSight();
    void SelectNeighbour(bool isAbove);

    FolderTree* const m_tree;
    BcOutlineView* const m_outline;
    QPersistentModelIndex m_aboveLost; // the row above the selected folder when that went
    Drop m_drop;
    const std::unique_ptr<BcMoveFiles, decltype(&ReleaseViewPeer)> m_pMoveFiles;
    BcLatestJob m_accessCheck;
    BcLatestJob m_return; // of a missing folder
    QTimer m_sightPause;
};
