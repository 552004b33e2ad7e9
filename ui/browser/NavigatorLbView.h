#pragma once

#include "BcLbViewNavigator.h"
#include "DragView.h"
#include "MainThread.h"
#include "ViewPeer.h"

#include <QImage>

class BfPixmap;

// The whole picture, small, in the lower right corner of the large preview. A frame, which the user can drag,
// marks the part that the preview shows. Only visible while another part is hidden, if the user wants it.
class NavigatorLbView : public DragView, private IUIPlugOwner
{
    Q_OBJECT

public:
    explicit NavigatorLbView(QWidget* pane);

    // Puts it into its corner.
    void RecalculateLayout();

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void EndDrag() override { m_bIsMoving = false; }

private:
    void UpdateUI() override { m_refresh.Request(); }

    void Refresh();
    QRect GetVisibleRect() const;
    void ShowPointer(const QPointF& position);

    bool m_bIsMoving = false;
    QPointF m_oldPoint; // up to where the picture has followed the pointer

    // The picture in the screen's colours, and what it was made from.
    QImage m_image;
    XpSharedPtr<BfPixmap> m_pixmap;
    unsigned m_screenProfileCount = 0;

    QueuedRefresh m_refresh{this, [this] { Refresh(); }};
    ViewPeer<BcLbViewNavigator> m_naviView{*this};
};
