#pragma once

#include <QAbstractScrollArea>

class EmptyView;
class QMenu;
class ThumbnailView;
struct BcFolderStatus;

// The grid or strip of thumbnails with its scroll bars and its context menu. Where there is nothing to show,
// it says why.
class ThumbnailBrowserScrollView : public QAbstractScrollArea
{
    Q_OBJECT

public:
    explicit ThumbnailBrowserScrollView(QWidget* parent = nullptr);

    ThumbnailView* getThumbnailView() const { return m_browserView; }

    // Scrolls by a page, or to the beginning or end. Returns false for all other keys.
    bool ScrollByKey(int key);
    void contextMenuEvent(QContextMenuEvent* event) override;

    // Says in a view why there is nothing to show; hides it when there is something, or may still come.
    static void ShowState(const BcFolderStatus& folder, EmptyView& view);

protected:
    bool viewportEvent(QEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    ThumbnailView* const m_browserView;
    EmptyView* const m_emptyView;
    QMenu* m_contextMenu = nullptr; // made when it is wanted
};
