#pragma once

#include "BfViewImage.h"
#include "BmPanePicture.h"
#include "DragView.h"
#include "MainThread.h"
#include "ViewPeer.h"

#include <QTimer>

// The picture of the edit layout, with its mouse tools; in the compare view a second one shows the copy. It
// owns the size of what is visible, the document controller its centre.
class BmView : public DragView, private IUIPlugOwner
{
    Q_OBJECT

public:
    // 0 the picture, 1 the copy.
    explicit BmView(int imageIndex, QWidget* parent = nullptr);

    // Empty for none. A picture that is shown for the first time fits the view.
    void SetDocument(const XpSharedPtr<BfDocument>& document);

    bool IsPointerOnPicture() const;

signals:
    void PointerLeft(); // the picture

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void EndDrag() override;

private:
    enum class Gesture
    {
        None,
        Scroll,
        Frame, // a frame is dragged, or a point clicked
    };

    bool PostNotification(XpSharedPtr<BfNotification>* notification) override;
    void UpdateUI() override;

    QSize GetPaneSize() const; // in device pixels, as all that follows
    QPoint ToPane(const QPointF& position) const;
    // Where the visible part of the scaled picture lies in the pane.
    struct Layout
    {
        QRect area;
        QPoint place;
    };
    Layout GetLayout() const;
    XpPoint ToPicture(const QPoint& pane) const;
    void AskForPixel();

    void Fit();
    void FollowGeometry();
    XpSize GetVisibleSize(double scale) const; // in pixels of the picture
    void UpdateVisibleRect();
    void ScrollTo(xpint32 left, xpint32 top, const XpSize& size);
    void UpdatePicture();
    void ShowTiles();
    XpSharedPtr<BfPixmap> GetRoughPicture(BfDocument& document) const;
    bool ShowRough(BfDocument& document, const XpSharedPtr<BfPixmap>& rough);
    void FollowTool();
    void UpdateCursor();
    int GetPickMode() const;
    bool IsPicking() const;
    bool IsFraming() const;
    void FinishFrame(bool isZoomingOut);

    Gesture m_gesture = Gesture::None;
    bool m_isPicking = false; // when the gesture began
    QPoint m_start;
    QPoint m_end;        // where it is now
    XpRect m_startRect;  // that was visible
    XpRect m_pulledRect; // as the hand has last moved it
    // It has moved here. underMouse() doesn't always know when the layout changes below the pointer.
    bool m_isPointerHere = false;
    int m_wheel = 0; // smaller turns than one step

    // A rough picture and a complete one are shown at once. The tiles in between arrive in quick succession,
    // and the picture is made anew for several of them.
    QTimer m_tilePause;
    XpWeakPtr<BfPixmap> m_rough; // the last one that was there
    QueuedRefresh m_geometryChanged{this, [this] { FollowGeometry(); }};
    QueuedRefresh m_fitWanted{this, [this] { Fit(); }};
    QueuedRefresh m_toolChanged{this, [this] { FollowTool(); }};
    QueuedRefresh m_pixelsChanged{this, [this] { ShowTiles(); }};
    // At once: an update would wait until no event is left, and each tile brings some.
    QueuedRefresh m_pictureMade{this, [this] { repaint(); }};
    BmPanePictureMaker m_maker{[refresh = m_pictureMade] { refresh.Request(); }};
    ViewPeer<BfViewImage> m_view{*this};
};
