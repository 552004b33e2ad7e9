#pragma once

#include "BfViewNavigator.h"
#include "BmPanePicture.h"
#include "DragView.h"
#include "IBmNavigatorPanel.h"
#include "MainThread.h"
#include "ViewPeer.h"

#include <QImage>

class XpDisplayImage;

// The whole picture, small, in the upper right corner of its view. What the view shows is framed, and the
// view follows when the user drags the frame.
class BmNavigatorPanel : public DragView, public IBmNavigatorPanel, private IUIPlugOwner
{
    Q_OBJECT

public:
    // Lies over the view.
    explicit BmNavigatorPanel(QWidget* view);

    void setShowStatus(bool isWanted) override;

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void EndDrag() override;

private:
    // What the small picture was made from.
    struct Source
    {
        XpWeakPtr<XpDisplayImage> pixels;
        unsigned changeCount = 0;
        unsigned screenProfileCount = 0;
        QSize size; // in device pixels
    };

    void UpdateUI() override { m_refresh.Request(); }

    void Refresh();
    bool IsNeeded() const;
    void Place();
    void UpdatePicture();
    void ShowPicture();

    QRect GetPicturePlace() const;
    QRectF calcFrameRect() const; // around what the view shows
    void ShowPointer(const QPointF& position);

    bool m_showStatus = false;
    bool m_drag = false;
    QPointF m_ptStartDrag;
    XpRect m_rtStartDrag; // what the view showed when the drag began
    Source m_source;
    QImage m_picture;

    QueuedRefresh m_refresh{this, [this] { Refresh(); }};
    QueuedRefresh m_pictureMade{this, [this] { ShowPicture(); }};
    BmPanePictureMaker m_maker{[refresh = m_pictureMade] { refresh.Request(); }};
    ViewPeer<BfViewNavigator> m_pViewNavigator{*this};
};
