#pragma once

#include "BfPixmap.h"
#include "BfView.h"

// The navigator: a small picture of the current document with a frame around what the window shows, which the
// user drags. Rectangles are in pixels of the full picture as displayed. Its owner only gets UpdateUI.
//
// All methods but Update belong to the main thread.
class BfViewNavigator : public BfView
{
public:
    BfViewNavigator();

    // The rectangles of the whole picture and of the frame.
    XpRect GetImageRect() const;
    XpRect GetVisibleRect() const;
    // The smallest picture there is, shared with the document: its pixels are read under a BfDisplayLock.
    XpSharedPtr<BfPixmap> GetThumbnailPixmap() const;

    // Between these two the frame follows the mouse alone.
    void BeginDrag() { SetDragging(true); }
    void EndDrag() { SetDragging(false); }
    // The new place of the frame, inside the picture. The window scrolls.
    void DragTo(const XpRect& rectangle);

    void Update(const XpSharedPtr<BfNotification>& notification) override;

private:
    void SetDragging(bool isDragging);
    void RefreshRectangles();

    // Guarded by the view lock.
    bool m_isDragging = false;
    XpRect m_imageRect;
    XpRect m_visibleRect;
};
