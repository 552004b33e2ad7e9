#pragma once

#include <QTreeView>

// The tree view of the folders. A press beside the rows changes nothing, and keys go elsewhere. Thumbnails of
// the browser can be dropped on a folder; beside the pointer stands what will happen to them.
class BcOutlineView : public QTreeView
{
    Q_OBJECT

public:
    explicit BcOutlineView(QWidget* parent = nullptr);

    // Opens the folder on which the context menu was asked for.
    void expandSelectedItem();

signals:
    // The drag is still going on: the receiver remembers this, and works later.
    void Dropped(const QModelIndex& target, bool isCopy);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index,
                                                         const QEvent* event) const override;
    void rowsAboutToBeRemoved(const QModelIndex& parent, int first, int last) override;

private:
    QPersistentModelIndex m_clickedItem;
};
