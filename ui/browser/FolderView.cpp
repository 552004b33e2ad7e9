#include "FolderView.h"

#include "BcFolderViewController.h"
#include "BcOutlineView.h"
#include "BfConfiguration.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "CBcThumbnailBrowser.h"
#include "FolderTree.h"
#include "Look.h"
#include "MainThread.h"
#include "ProgressDialogController.h"
#include "XpFileQueries.h"
#include "XpFolderWatch.h"
#include "XpStandardFolders.h"

#include <QApplication>
#include <QScrollBar>
#include <QSignalBlocker>
#include <QVBoxLayout>

namespace {

enum Key
{
    FolderAbove = 268,
    FolderBelow = 269,
};

constexpr int topMargin = 4;
constexpr int sightDelay = 100; // ms without scrolling

void ShowWarning(const char* key)
{
    BfPostNotification(
        BfMakePrompt<BfNotificationWarning>(nullptr, BF_COMMAND_OPEN, BfGetString(key), BF_PROMPT_YES));
}

} // namespace

FolderView::FolderView(FolderTree* tree, QWidget* parent)
    : QWidget(parent), m_tree(tree), m_outline(new BcOutlineView),
      m_pMoveFiles(new BcMoveFiles, ReleaseViewPeer)
{
    m_tree->setParent(this);
    connect(m_tree, &FolderTree::rowsAboutToBeInserted, m_outline, &BcOutlineView::HoldPlace);
    connect(m_tree, &FolderTree::rowsAboutToBeRemoved, m_outline, &BcOutlineView::HoldPlace);
    connect(m_tree, &FolderTree::rowsAboutToBeRemoved, this, &FolderView::DeselectLostFolder);
    m_outline->setModel(m_tree); // after that connection, or the view would first select the next folder
    connect(m_tree, &FolderTree::layoutChanged, m_outline, &BcOutlineView::ReturnToPlace);
    QPalette colors = m_outline->palette();
    colors.setColor(QPalette::Base, Look::panel);
    m_outline->setPalette(colors);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, topMargin, 0, 0);
    layout->addWidget(m_outline);

    connect(m_tree, &FolderTree::FolderChosen, this, &FolderView::ShowFolder);
    connect(m_tree, &FolderTree::FolderFound, this, &FolderView::SelectFoundFolder);
    connect(m_tree, &FolderTree::rowsInserted, this, &FolderView::SelectReturnedFolder);
    connect(m_outline->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            [this](const QItemSelection& selected) {
                if (!selected.isEmpty()) // empty when folders above come or go, or none is selected now
                    ShowSelectedFolder();
            });
    connect(m_outline, &BcOutlineView::ClickedAgain, this, [] {
        if (CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser())
            browser->LookAgain();
    });
    connect(m_outline, &QTreeView::collapsed, this, &FolderView::SelectCollapsedFolder);
    connect(m_outline, &QTreeView::expanded, m_tree, &FolderTree::ReadAgain);
    connect(m_outline, &QTreeView::clicked, this, [this](const QModelIndex& folder) {
        if (m_tree->rowCount(folder) == 0) // perhaps its network was away when it was opened
            m_tree->ReadAgain(folder);
    });
    m_sightPause.setSingleShot(true);
    m_sightPause.setInterval(sightDelay);
    connect(&m_sightPause, &QTimer::timeout, this, &FolderView::TellWhatIsInSight);
    const auto wait = qOverload<>(&QTimer::start);
    connect(m_tree, &FolderTree::layoutChanged, &m_sightPause, wait);
    connect(m_outline, &QTreeView::expanded, &m_sightPause, wait);
    connect(m_outline->verticalScrollBar(), &QScrollBar::valueChanged, &m_sightPause, wait);
    connect(m_outline->verticalScrollBar(), &QScrollBar::rangeChanged, &m_sightPause, wait);
    connect(m_outline, &BcOutlineView::Dropped, this,
            [this](const BcThumbnailItems& pictures, const QModelIndex& folder, bool isCopy) {
                m_drop = {pictures, m_tree->GetPath(folder), isCopy};
            });
}

FolderView::~FolderView() = default;

// The chosen folder

void FolderView::expandLastCurrentFolder()
{
    expandFolder(BfGetConfiguration()->GetCurrentFolder());
}

void FolderView::expandFolder(const XpString& path)
{
    m_tree->Reveal({path, XpGetSpecialFolder(XpSpecialFolderPictures, false),
                    XpGetSpecialFolder(XpSpecialFolderHome, false)});
    if (path.IsEmpty())
        return;
    m_return.Start([this, path](const std::stop_token& stop) {
        XpFolderWatch watch(path);
        if (XpIsDirectory(path) || !watch.Wait(stop))
            return;
        CallOnMainThread(this, [this, path, stop] {
            const CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser();
            // A picture that returned from the edit layout is in use, too.
            const bool isUsed = browser && (browser->HasUserChosen() || browser->GetCurrentIndex() > 0);
            if (!stop.stop_requested() && !isUsed)
                expandFolder(path);
        });
    });
}

void FolderView::refreshFolder()
{
    ReadOpenFolders();
    m_tree->ReadVolumes();
    const XpString folder = BfGetFolderViewController()->GetFolder();
    if (folder.IsEmpty()) // the first one is still looked for
        return expandLastCurrentFolder();
    // A missing folder stays chosen: the browser says that it is missing, and it may come back.
    m_tree->Reveal({folder});
}

void FolderView::ShowFolder(const XpString& path)
{
    BfGetFolderViewController()->RequestFolder(path);
    BfGetConfiguration()->SetCurrentFolder(path);
    m_accessCheck.Start([this, path](const std::stop_token& stop) {
        if (!XpIsDirectory(path) || XpIsReadablePath(path))
            return;
        CallOnMainThread(this, [stop] {
            if (stop.stop_requested())
                return;
            ShowWarning("Errors/File/FolderAccess");
            BfGetConfiguration()->SetCurrentFolder(""); // or the next start would begin with this warning
        });
    });
    emit FolderChosen();
}

// Called when the selection has changed: either the tree follows the folder that is shown already, or the
// user has chosen another one.
void FolderView::ShowSelectedFolder()
{
    const QModelIndex selected = GetSelected();
    if (!selected.isValid() || m_tree->GetPath(selected) == BfGetFolderViewController()->GetFolder())
        return;
    m_tree->StopRevealing();
    m_return.Stop();
    ShowFolder(m_tree->GetPath(selected));
}

QModelIndex FolderView::GetSelected() const
{
    const QModelIndexList selected = m_outline->selectionModel()->selectedIndexes();
    return selected.isEmpty() ? QModelIndex() : selected.front();
}

void FolderView::SelectFoundFolder(const QModelIndex& folder)
{
    const QSignalBlocker quiet(m_outline); // the folders that open here have just been read
    for (int row = 0; row < m_tree->rowCount(); ++row)
        m_outline->expand(m_tree->index(row, 0));
    if (!folder.isValid())
        return m_outline->selectionModel()->clear();
    if (!folder.parent().parent().isValid()) // a whole disk, or all that a user has
        m_outline->expand(folder);
    m_outline->setCurrentIndex(folder);
    m_outline->scrollTo(folder);
}

// Closing a folder hides those below it. If the selected one is among them, the closed one is selected
// instead.
void FolderView::SelectCollapsedFolder(const QModelIndex& folder)
{
    const QModelIndex selected = GetSelected();
    if (selected.isValid() && IsInFolder(m_tree->GetPath(selected), m_tree->GetPath(folder)))
        m_outline->setCurrentIndex(folder);
}

// The selected folder may disappear together with one above it. Keys then go on from the place where it was.
void FolderView::DeselectLostFolder(const QModelIndex& parent, int first, int last)
{
    QModelIndex lost = GetSelected();
    while (lost.isValid() && lost.parent() != parent)
        lost = lost.parent();
    if (!lost.isValid() || lost.row() < first || lost.row() > last)
        return;
    m_aboveLost = m_outline->indexAbove(lost.siblingAtRow(first));
    m_outline->selectionModel()->clear();
}

// Selects the shown folder again when it comes back, perhaps with its card or with a folder above it. Its
// pictures come back by themselves.
void FolderView::SelectReturnedFolder(const QModelIndex& parent, int first, int last)
{
    const XpString folder = BfGetFolderViewController()->GetFolder();
    for (int row = first; row <= last; ++row)
        if (!folder.IsEmpty() && IsInFolder(folder, m_tree->GetPath(m_tree->index(row, 0, parent))))
            QTimer::singleShot(0, this, [this, folder] { // later, as the tree may be about to find it anyway
                if (!GetSelected().isValid())
                    m_tree->Find(folder);
            });
}

// The user comes back, perhaps from a program in which folders were made or removed.
bool FolderView::event(QEvent* event)
{
    if (event->type() == QEvent::WindowActivate)
        ReadOpenFolders();
    return QWidget::event(event);
}

void FolderView::ReadOpenFolders()
{
    for (QModelIndex folder = m_tree->index(0, 0); folder.isValid(); folder = m_outline->indexBelow(folder))
        if (m_outline->isExpanded(folder))
            m_tree->ReadAgain(folder);
}

void FolderView::TellWhatIsInSight()
{
    m_tree->SetInSight(m_outline->GetFoldersInSight());
}

void FolderView::SelectNeighbour(bool isAbove)
{
    const auto advance = [&](const QModelIndex& from) {
        return isAbove ? m_outline->indexAbove(from) : m_outline->indexBelow(from);
    };
    QModelIndex folder = GetSelected();
    while (folder.isValid() && m_outline->visualRect(folder).isEmpty()) // a heading above it is closed
        folder = folder.parent();
    if (folder.isValid())
        folder = advance(folder);
    else if (isAbove)
        folder = m_aboveLost;
    else
        folder = m_aboveLost.isValid() ? advance(m_aboveLost) : m_tree->index(0, 0);
    while (folder.isValid() && !(folder.flags() & Qt::ItemIsSelectable))
        folder = advance(folder);
    if (folder.isValid())
        m_outline->setCurrentIndex(folder);
}

void FolderView::receiveKeyDown(int code)
{
    if (QApplication::activeModalWidget())
        return;
    if (code == FolderAbove || code == FolderBelow)
        SelectNeighbour(code == FolderAbove);
}

// Drops

void FolderView::FinishDrag()
{
    const Drop drop = std::exchange(m_drop, {});
    if (drop.pictures.empty())
        return;
    bool isSameFolder = false;
    BfRunSlowWork(BfGetString(drop.isCopy ? "Messages/CopyFiles/Name" : "Messages/MoveFiles/Name"), [&] {
        isSameFolder = XpIsSamePath(drop.folder, BfGetFolderViewController()->GetFolder());
    });
    if (isSameFolder)
        return ShowWarning("Errors/File/CopyAFile");

    bcMoveFileParameters job;
    job.dstFolder = drop.folder;
    job.thumbnailItemList = drop.pictures;
    for (const XpSharedPtr<BcThumbnailItem>& picture : drop.pictures)
        job.filePathList.push_back(picture->GetFile());
    ProgressDialogController progress(drop.isCopy ? ProgressJob::CopyFiles : ProgressJob::MoveFiles,
                                      int(drop.pictures.size()), window());
    const XpResult result = drop.isCopy ? m_pMoveFiles->CopyFiles(job) : m_pMoveFiles->MoveFiles(job);
    if (result != XpOK)
        return;
    progress.exec();
    if (drop.isCopy)
        return;
    BfGetThumbnailBrowser()->RemoveItems(m_pMoveFiles->GetMovedItems());
    emit PicturesMoved();
}
