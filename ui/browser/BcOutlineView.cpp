#include "BcOutlineView.h"

#include "BfDocSummary.h"
#include "BfStringsManager.h"
#include "CBcThumbnailBrowser.h"
#include "FocusFrame.h"
#include "ImageAndTextCell.h"
#include "Look.h"
#include "Texts.h"
#include "ThumbnailView.h"

#include <QDragMoveEvent>
#include <QMenu>
#include <QPainter>
#include <QScrollBar>
#include <QTextDocument>
#include <QToolTip>

#include <algorithm>

namespace {

constexpr int openingDelay = 700; // ms that a drag rests on a folder
constexpr int reactionTime = 250; // ms
constexpr int scrollMargin = 8;   // less than half a row, so that a drag can rest on the first and the last
constexpr int levelIndentation = 16;
constexpr int chevronMargin = 4;

// Returns the pictures of a drag from our own grid, which are the selected ones. Drags from other programs
// are refused.
BcThumbnailItems FindDraggedPictures(const QDropEvent& event)
{
    const CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser();
    if (!browser || !qobject_cast<const ThumbnailView*>(event.source()))
        return {};
    BcThumbnailItems pictures = browser->GetSelectedItems();
    std::erase_if(pictures, [](const auto& item) { return BfGetFileKind(item->GetPath()) == 0; });
    return pictures;
}

bool IsCopy(Qt::KeyboardModifiers keys)
{
    return keys & (Qt::ShiftModifier | Qt::ControlModifier);
}

} // namespace

BcOutlineView::BcOutlineView(QWidget* parent) : QTreeView(parent)
{
    setFrameShape(NoFrame);
    setAccessibleName(GetText("Menu/View/Folders"));
    setFocusPolicy(Qt::TabFocus);
    setHeaderHidden(true);
    setIndentation(levelIndentation);
    setUniformRowHeights(true);
    setTextElideMode(Qt::ElideRight);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setItemDelegate(new ImageAndTextCell(this));
    setAcceptDrops(true);
    setDropIndicatorShown(false); // the row itself shows it
    setAutoScrollMargin(scrollMargin);
    m_openingPause.setSingleShot(true);
    m_openingPause.setInterval(openingDelay);
    // Not setAutoExpandDelay, which also closes open folders.
    connect(&m_openingPause, &QTimer::timeout, this, [this] {
        if (!m_acceptItems.empty())
            expand(indexAt(m_dragPosition));
    });
    m_reaction.setSingleShot(true);
    m_reaction.setInterval(reactionTime);
    connect(&m_reaction, &QTimer::timeout, this, &BcOutlineView::SeeAnew);
    m_copyEnd.setSingleShot(true);
    m_copyEnd.setInterval(reactionTime);
    connect(&m_copyEnd, &QTimer::timeout, this, [this] {
        m_isCopy = false;
        if (m_isDropAccepted)
            FindDropTarget();
    });
    connect(this, &QTreeView::expanded, &m_reaction, qOverload<>(&QTimer::start));
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this, &BcOutlineView::HoldDropTarget);
    new FocusFrame(this);
}

void BcOutlineView::expandSelectedItem()
{
    if (m_clickedItem.flags() & Qt::ItemIsSelectable)
        setCurrentIndex(m_clickedItem);
    expand(m_clickedItem);
    m_clickedItem = QModelIndex();
}

QModelIndexList BcOutlineView::GetFoldersInSight() const
{
    QModelIndexList folders;
    for (QModelIndex folder = indexAt({});
         folder.isValid() && visualRect(folder).top() < viewport()->height(); folder = indexBelow(folder))
        folders << folder;
    return folders;
}

void BcOutlineView::HoldPlace()
{
    if (m_heldFolders.isEmpty() && verticalScrollBar()->value() > 0)
        for (const QModelIndex& folder : GetFoldersInSight())
            m_heldFolders << folder;
}

void BcOutlineView::ReturnToPlace()
{
    const QList<QPersistentModelIndex> folders = std::exchange(m_heldFolders, {});
    const auto kept = std::ranges::find_if(folders, &QPersistentModelIndex::isValid);
    if (kept == folders.end())
        return;
    scrollTo(*kept, PositionAtTop);
    verticalScrollBar()->setValue(verticalScrollBar()->value() - int(kept - folders.begin()));
}

void BcOutlineView::mousePressEvent(QMouseEvent* event)
{
    const QModelIndex folder = indexAt(event->position().toPoint());
    m_pressedItem = folder;
    if (event->button() != Qt::LeftButton || !folder.isValid())
        return;
    const bool wasSelected = selectionModel()->isSelected(folder);
    QTreeView::mousePressEvent(event);
    if (wasSelected)
        emit ClickedAgain();
}

// The second click means the folder of the first, though another may have come to its place.
void BcOutlineView::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (!m_pressedItem.isValid())
        return;
    const QPointF place(event->position().x(), visualRect(m_pressedItem).center().y());
    QMouseEvent atFolder(event->type(), place, event->globalPosition(), event->button(), event->buttons(),
                         event->modifiers());
    QTreeView::mouseDoubleClickEvent(&atFolder);
}

void BcOutlineView::contextMenuEvent(QContextMenuEvent* event)
{
    m_clickedItem = indexAt(event->pos());
    if (!m_clickedItem.isValid())
        return;
    auto* const menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(GetText("MenuThumbnail/Folder/Open"), this, &BcOutlineView::expandSelectedItem);
    menu->popup(event->globalPos());
}

void BcOutlineView::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_Left:
    case Qt::Key_Right:
        return QTreeView::keyPressEvent(event);
    default:
        event->ignore();
    }
}

// Headings can't be selected, and leave the selection as it is. Ctrl has no effect: with it, the toolkit
// would deselect the folder.
QItemSelectionModel::SelectionFlags BcOutlineView::selectionCommand(const QModelIndex& index,
                                                                    const QEvent*) const
{
    return index.flags() & Qt::ItemIsSelectable
               ? QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows
               : QItemSelectionModel::NoUpdate;
}

// Drops

void BcOutlineView::dragEnterEvent(QDragEnterEvent* event)
{
    m_acceptItems = FindDraggedPictures(*event);
    if (m_acceptItems.empty())
        return event->ignore();
    setState(DraggingState); // so that it goes on scrolling while the pointer rests near an edge
    m_isCopy = false;
    SeeAnew();
    event->acceptProposedAction();
}

void BcOutlineView::dragMoveEvent(QDragMoveEvent* event)
{
    QTreeView::dragMoveEvent(event); // scrolls
    m_dragPosition = event->position().toPoint();
    if (IsCopy(event->modifiers())) {
        m_isCopy = true;
        m_copyEnd.stop();
    } else if (m_isCopy && !m_copyEnd.isActive())
        m_copyEnd.start();
    FindDropTarget();
    m_isDropAccepted = m_dropTarget.isValid() || m_reaction.isActive();
    event->setAccepted(m_isDropAccepted);
}

void BcOutlineView::rowsInserted(const QModelIndex& parent, int first, int last)
{
    QTreeView::rowsInserted(parent, first, last);
    m_reaction.start();
}

// While the rows scroll below a resting pointer, the drop target stays the same folder, until that is out of
// sight: then there is none. On all other rows, a drop means the folder that is there now.
void BcOutlineView::HoldDropTarget()
{
    m_reaction.start();
    const QModelIndexList folders = GetFoldersInSight();
    m_seenFolders = QList<QPersistentModelIndex>(folders.begin(), folders.end());
    const QPersistentModelIndex held =
        folders.contains(m_dropTarget) ? m_dropTarget : QPersistentModelIndex();
    std::ranges::replace(m_seenFolders, QPersistentModelIndex(indexAt(m_dragPosition)), held);
    if (m_isDropAccepted)
        FindDropTarget();
}

void BcOutlineView::SeeAnew()
{
    const QModelIndexList folders = GetFoldersInSight();
    m_seenFolders = QList<QPersistentModelIndex>(folders.begin(), folders.end());
    if (m_isDropAccepted)
        FindDropTarget();
}

void BcOutlineView::FindDropTarget()
{
    m_openingPause.start();
    const QModelIndex folder = m_seenFolders.value(m_dragPosition.y() / rowHeight(model()->index(0, 0)));
    const bool isPossible = !m_acceptItems.empty() && folder.flags() & Qt::ItemIsDropEnabled;
    SetDropTarget(isPossible ? folder : QModelIndex());
    // A tool tip says what will happen: the originals are moved without a question, and the dragged picture
    // hides the names of the folders.
    QString action;
    if (isPossible)
        action = Qt::convertFromPlainText(ToQString(BfFormatString(
            m_isCopy ? "FolderTree/CopyTo" : "FolderTree/MoveTo", ToXpString(folder.data().toString()))));
    const QRect pointer(m_dragPosition, QSize(1, 1)); // the tool tip follows it, also along a row
    QToolTip::showText(viewport()->mapToGlobal(m_dragPosition), action, this, pointer);
}

void BcOutlineView::dragLeaveEvent(QDragLeaveEvent* event)
{
    QTreeView::dragLeaveEvent(event);
    m_isDropAccepted = false;
    SetDropTarget({});
    m_acceptItems.clear();
    QToolTip::hideText();
}

void BcOutlineView::dropEvent(QDropEvent* event)
{
    const QModelIndex folder = m_dropTarget;
    const BcThumbnailItems pictures = std::exchange(m_acceptItems, {});
    m_isDropAccepted = false;
    SetDropTarget({});
    QToolTip::hideText();
    stopAutoScroll();
    setState(NoState);
    if (!folder.isValid() || pictures.empty())
        return event->ignore();
    event->acceptProposedAction();
    emit Dropped(pictures, folder, m_isCopy || IsCopy(event->modifiers()));
}

void BcOutlineView::SetDropTarget(const QModelIndex& folder)
{
    if (m_dropTarget == folder)
        return;
    m_dropTarget = folder;
    viewport()->update();
}

void BcOutlineView::drawRow(QPainter* painter, const QStyleOptionViewItem& option,
                            const QModelIndex& index) const
{
    if (m_dropTarget.isValid() && m_dropTarget == index)
        painter->fillRect(option.rect, Look::hover);
    QTreeView::drawRow(painter, option, index);
}

void BcOutlineView::drawBranches(QPainter* painter, const QRect& rect, const QModelIndex& index) const
{
    QTreeView::drawBranches(painter, rect.translated(chevronMargin, 0), index);
}
