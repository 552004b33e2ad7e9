#pragma once

#include "BcLatestJob.h"
#include "BcMoveFiles.h"

#include <QWidget>

class BcOutlineView;
class FolderTree;

// The folders at the left of the browser. It has the browser show the chosen one, and moves or copies the
// pictures that are dropped on a folder.
class FolderView : public QWidget
{
    Q_OBJECT

public:
    explicit FolderView(QWidget* parent = nullptr);
    // For a tree that begins elsewhere. It belongs to the view.
    FolderView(FolderTree* tree, QWidget* parent);
    ~FolderView() override;

    // These choose a folder, which is shown in the tree and by the browser. Instead of a missing one they
    // take the user's pictures.
    void expandLastCurrentFolder();
    void expandFolder(const XpString& path);
    // Reads all folders anew, and the pictures.
    void refreshFolder();

    // 268 the folder above, 269 the one below, 274 refresh; others are ignored.
    void receiveKeyDown(int code);

    // The thumbnails were let go. What was dropped here is now moved or copied, with a dialog.
    void FinishDrag();

signals:
    void FolderChosen();
    // Pictures have gone to another folder.
    void PicturesMoved();

private:
    struct Drop
    {
        BcThumbnailItems items;
        XpString folder;
        bool isCopy = false;
    };

    void ShowFolder(const XpString& path);
    void ShowSelectedFolder();
    void SelectFolder(const QModelIndex& index);
    void SelectCollapsedFolder(const QModelIndex& index);
    void FollowVolumes(const std::vector<XpString>& changed);
    void Transfer(const Drop& drop);

    FolderTree* m_tree;
    BcOutlineView* m_outline;
    Drop m_drop;
    BcLatestJob m_accessCheck;
    const std::unique_ptr<BcMoveFiles, decltype(&ReleaseViewPeer)> m_pMoveFiles;
};
