#pragma once

#include "BcThumbnailItem.h"

#include <QTimer>
#include <QTreeView>

// The tree view of the folders. A press beside the rows changes nothing. It has the keys only after Tab:
// arrows then choose, open and close folders. Pictures of the browser can be dropped on a folder; beside the
// pointer stands what will happen to them. That still holds for a moment when folders move by themselves or a
// key is let go: nobody answers at once to what he sees.
class BcOutlineView : public QTreeView
{
    Q_OBJECT

public:
    explicit BcOutlineView(QWidget* parent = nullptr);

    // Shows and opens the folder on which the context menu was asked for.
    void expandSelectedItem();

    QModelIndexList GetFoldersInSight() const;

signals:
    // On the folder that was selected before.
    void ClickedAgain();
    // Comes while the drag is still going on: the receiver remembers it, and works later.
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

    QPersistentModelIndex m_pressedItem;
    QPersistentModelIndex m_clickedItem; // by the last right click
    BcThumbnailItems m_acceptItems;      // that are being dragged
    QPoint m_dragPosition;
    QTimer m_openingPause;                      // until the folder there opens
    QTimer m_reaction;                          // until the user means what he sees now
    QList<QPersistentModelIndex> m_seenFolders; // that he means until then, row by row
    bool m_isCopy = false;
    QTimer m_copyEnd; // after the key was let go
    QPersistentModelIndex m_dropTarget;
    bool m_isDropAccepted = false; // what the toolkit was told, which asks only when the pointer moves
};
