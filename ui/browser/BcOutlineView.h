#pragma once

#include "BcThumbnailItem.h"

#include <QTimer>
#include <QTreeView>

// The tree view of the folders. It gets the keyboard focus only with Tab: the arrow keys then choose, open
// and close folders. A click beside the rows does nothing.
//
// Pictures of the browser can be dropped on a folder, and a tool tip says whether they will be moved or
// copied. Nobody reacts at once to what has changed on the screen: so when rows move by themselves, or Ctrl
// or Shift is released, the former target or action still counts for a moment.
class BcOutlineView : public QTreeView
{
    Q_OBJECT

public:
    explicit BcOutlineView(QWidget* parent = nullptr);

    // Selects and opens the folder whose context menu was shown last.
    void expandSelectedItem();

    QModelIndexList GetFoldersInSight() const;

    // Called before and after folders come or go: unless the tree is at its top, the first one in sight
    // stays.
    void HoldPlace();
    void ReturnToPlace();

signals:
    // Sent when the user clicks the folder that is already selected.
    void ClickedAgain();
    // Sent while the drag is still going on: the receiver must only remember it, and do the work later.
    void Dropped(const BcThumbnailItems& pictures, const QModelIndex& folder, bool isCopy);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void rowsInserted(const QModelIndex& parent, int first, int last) override;
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option,
                 const QModelIndex& index) const override;
    void drawBranches(QPainter* painter, const QRect& rect, const QModelIndex& index) const override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index,
                                                         const QEvent* event) const override;

private:
    void HoldDropTarget();
    void SeeAnew();
    void FindDropTarget();
    void SetDropTarget(const QModelIndex& folder);

    QList<QPersistentModelIndex> m_heldFolders; // in sight before a change, from the top
    QPersistentModelIndex m_pressedItem;
    QPersistentModelIndex m_clickedItem; // whose context menu was shown last
    BcThumbnailItems m_acceptItems;      // the pictures that are being dragged over the view
    QPoint m_dragPosition;
    QTimer m_openingPause;                      // until the folder under the resting drag opens
    QTimer m_reaction;                          // until the user can have seen that rows have moved
    QList<QPersistentModelIndex> m_seenFolders; // the folder that a drop on each visible row means
    bool m_isCopy = false;
    QTimer m_copyEnd; // until m_isCopy ends, after Ctrl or Shift was released
    QPersistentModelIndex m_dropTarget;
    bool m_isDropAccepted = false; // what the toolkit was told last: it only asks when the pointer moves
};
