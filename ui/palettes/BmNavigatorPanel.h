#pragma once

#include "BfViewNavigator.h"
#include "BmPanePicture.h"
#include "IBmNavigatorPanel.h"
#include "MainThread.h"
#include "ViewPeer.h"

#include <QWidget>

// The whole picture, small, in the upper right corner of its view. What the view shows is framed, and the
// view follows when the user drags the frame.
class BmNavigatorPanel : public QWidget, public IBmNavigatorPanel, private IUIPlugOwner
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

private:
    bool PostNotification(XpSharedPtr<BfNotification>*) override { return false; }
    void UpdateUI() override { m_refresh.Request(); }

    void Refresh();
    bool IsNeeded() const;
    void Place();
    void UpdatePicture();

    QRectF GetPicturePlace() const;
    QRectF calcFrameRect() const;
    void UpdateCursor(const QPointF& position);

    // Of which pixels the picture was made, and how large it is, in device pixels.
    struct Source
    {
        XpSharedPtr<BfPixmap> pixmap;
        unsigned changeCount = 0;
        unsigned screenProfileCount = 0;
        QSize size;
        bool operator==(const Source&) const = default;
    };

    bool m_showStatus = false;
    bool m_drag = false;
    QPointF m_ptStartDrag;
    XpRect m_rtStartDrag; // in the picture, as the view shows it
    Source m_source;

    QueuedRefresh m_refresh{this, [this] { Refresh(); }};
    QueuedRefresh m_pictureMade{this, [this] { update(); }};
    BmPanePictureMaker m_maker{[refresh = m_pictureMade] { refresh.Request(); }};
    ViewPeer<BfViewNavigator> m_pViewNavigator{*this};
};
