#include "LightboxViewController.h"

#include "BcFolderViewController.h"
#include "BfOperationSettings.h"
#include "EmptyView.h"
#include "FilterBarView.h"
#include "FolderTree.h"
#include "FolderView.h"
#include "Icons.h"
#include "LightboxInforBar.h"
#include "LightboxSpliterBar.h"
#include "LightboxView.h"
#include "Look.h"
#include "NoticeLine.h"
#include "ThumbnailBrowserScrollView.h"
#include "ThumbnailView.h"

#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QVBoxLayout>

namespace {

constexpr int stripHeight = 292;       // with its filter bar
constexpr int leastPreviewHeight = 88; // so that the window fits on a screen that is 480 high

QVBoxLayout* AddColumn(QWidget* parent)
{
    auto* const column = new QVBoxLayout(parent);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    return column;
}

} // namespace

LightboxViewController::LightboxViewController(QWidget* parent)
    : QWidget(parent), m_folderView(new FolderView(new FolderTree)), m_thumnailFrameView(new QWidget),
      m_filterBar(new FilterBarView), m_thumnailView(new ThumbnailBrowserScrollView),
      m_lightboxViewFrame(new QWidget), m_lightboxView(new LightboxView), m_emptyView(new EmptyView),
      m_lightboxInforBar(new LightboxInforBar)
{
    QVBoxLayout* const thumbnails = AddColumn(m_thumnailFrameView);
    thumbnails->addWidget(m_filterBar);
    thumbnails->addWidget(m_thumnailView, 1);
    QVBoxLayout* const preview = AddColumn(m_lightboxViewFrame);
    auto* const notice = new NoticeLine(Icons::Get("warning", Look::warning));
    connect(m_lightboxView, &LightboxView::Noticed, notice, &NoticeLine::Show);
    preview->addWidget(notice);
    preview->addWidget(m_lightboxView, 1);
    preview->addWidget(m_emptyView, 1);
    m_emptyView->hide();
    preview->addWidget(m_lightboxInforBar);
    m_lightboxView->setMinimumHeight(leastPreviewHeight);

    auto* const pictures = new QWidget;
    QVBoxLayout* const area = AddColumn(pictures);
    area->addWidget(m_lightboxViewFrame, 1);
    area->addWidget(m_thumnailFrameView, 1);
    m_lightboxViewFrame->hide();
    m_splitView = new LightboxSpliterBar(m_folderView, pictures);
    AddColumn(this)->addWidget(m_splitView);

    setFocusPolicy(Qt::ClickFocus); // a click on pictures or folders takes the focus from the bars

    ThumbnailView* const grid = m_thumnailView->getThumbnailView();
    grid->setLightboxBar(m_lightboxInforBar);
    grid->setFilterBar(m_filterBar);
    connect(grid, &ThumbnailView::Refreshed, this, &LightboxViewController::ShowState);
    connect(m_emptyView, &EmptyView::ButtonClicked, grid, &ThumbnailView::ShowAll);
    connect(grid, &ThumbnailView::DragEnded, m_folderView, &FolderView::FinishDrag);
    connect(m_folderView, &FolderView::PicturesMoved, grid, &ThumbnailView::scrollToCurrentItem);
    connect(m_folderView, &FolderView::FolderChosen, this, &LightboxViewController::ShowStrip);
    m_folderView->expandLastCurrentFolder();
}

LightboxViewController::~LightboxViewController() = default;

IBmFilterBar* LightboxViewController::getFilterBar()
{
    return m_filterBar;
}

void LightboxViewController::updateView()
{
    const int viewMode = BfGetViewMode();
    const bool isEntered = std::exchange(m_viewMode, viewMode) != viewMode;
    if (viewMode == BF_VIEW_MODE_EDIT)
        return;
    const bool isLightbox = viewMode == BF_VIEW_MODE_LIGHTBOX;
    const bool isGridShown = !isLightbox || !BfGetFolderViewController()->m_bThumbnailViewHidden;
    ThumbnailView& grid = *m_thumnailView->getThumbnailView();
    if (isLightbox && isEntered)
        grid.browserController()->SelectOnlyCurrent(true); // the strip may not show the others
    grid.browserController()->SelectOnlyCurrent(!isGridShown);
    if (isLightbox)
        grid.browserController()->ShowCurrentItem();

    grid.setFullScreen(!isLightbox); // first, while the grid still has its height and place
    m_splitView->UpdateFolders();
    m_lightboxViewFrame->setVisible(isLightbox);
    m_thumnailFrameView->setVisible(isGridShown);
    m_thumnailFrameView->setMinimumHeight(isLightbox ? stripHeight : 0);
    m_thumnailFrameView->setMaximumHeight(isLightbox ? stripHeight : QWIDGETSIZE_MAX);
    m_lightboxViewFrame->parentWidget()->layout()->activate(); // at once, as scrolling needs the new height
    grid.scrollToCurrentItem();
    setFocus();
}

// Called when a folder was chosen or read again: without the strip, its pictures would not be seen.
void LightboxViewController::ShowStrip()
{
    if (BfGetFolderViewController()->m_bThumbnailViewHidden.exchange(false))
        updateView();
}

// The strip says why there is nothing to show. While it is hidden, m_emptyView does.
void LightboxViewController::ShowState(const BcFolderStatus& folder)
{
    if (m_thumnailFrameView->isHidden())
        ThumbnailBrowserScrollView::ShowState(folder, *m_emptyView);
    else
        m_emptyView->hide();
    m_lightboxView->setVisible(m_emptyView->isHidden());
}

void LightboxViewController::receiveKeyDown(int code)
{
    if (BfGetViewMode() == BF_VIEW_MODE_LIGHTBOX)
        m_lightboxView->receiveKeyDown(code);
    m_thumnailView->getThumbnailView()->receiveKeyDown(code);
    m_folderView->receiveKeyDown(code);
}

void LightboxViewController::ShowCurrentPicture()
{
    m_thumnailView->getThumbnailView()->scrollToCurrentItem();
}

void LightboxViewController::CopySelectedFiles()
{
    m_thumnailView->getThumbnailView()->CopySelectedFiles();
}

void LightboxViewController::RefreshFolders()
{
    m_folderView->refreshFolder();
}

void LightboxViewController::keyPressEvent(QKeyEvent* event)
{
    event->setAccepted(m_thumnailView->ScrollByKey(event->key()));
}

void LightboxViewController::contextMenuEvent(QContextMenuEvent* event)
{
    if (event->reason() == QContextMenuEvent::Keyboard)
        m_thumnailView->contextMenuEvent(event); // it may not have the focus itself
    else
        event->ignore();
}

void LightboxViewController::expandFolder(const XpString& path)
{
    m_folderView->expandFolder(path);
}
