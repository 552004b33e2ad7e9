#pragma once

#include "IBmBrowserView.h"

#include <QWidget>

class EmptyView;
class FilterBarView;
class FolderView;
class LightboxInforBar;
class LightboxSpliterBar;
class LightboxView;
class ThumbnailBrowserScrollView;
struct BcFolderStatus;

// All that the window shows below its tool bar in the thumbnail and lightbox layouts: the folders, and beside
// them the pictures below their filter bar. The lightbox layout shows the pictures as a strip, with the
// current one large above it.
class LightboxViewController : public QWidget, public IBmBrowserView
{
    Q_OBJECT

public:
    explicit LightboxViewController(QWidget* parent = nullptr);
    ~LightboxViewController() override;

    QWidget* GetWidget() override { return this; }
    IBmFilterBar* getFilterBar() override;
    void updateView() override;
    void receiveKeyDown(int code) override;
    void ShowCurrentPicture() override;
    void CopySelectedFiles() override;
    void RefreshFolders() override;
    void expandFolder(const XpString& path) override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void ShowStrip();
    void ShowState(const BcFolderStatus& folder);

    FolderView* m_folderView;
    QWidget* m_thumnailFrameView;
    FilterBarView* m_filterBar;
    ThumbnailBrowserScrollView* m_thumnailView;
    QWidget* m_lightboxViewFrame;
    LightboxView* m_lightboxView;
    EmptyView* m_emptyView; // shown instead of m_lightboxView
    LightboxInforBar* m_lightboxInforBar;
    LightboxSpliterBar* m_splitView;
    int m_viewMode = 0; // at the last updateView
};
