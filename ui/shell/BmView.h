#pragma once

#include "BfViewImage.h"
#include "BmPanePicture.h"
#include "DragView.h"
#include "MainThread.h"
#include "ViewPeer.h"

#include <QTimer>

// The picture of the edit layout, with its mouse tools; in the compare view, a second BmView shows the copy.
// Both show the part that the document's BfViewSettings hold. Its size follows that of the first view.
class BmView : public DragView, private IUIPlugOwner
{
    Q_OBJECT

public:
    // `imageIndex` is 0 for the picture, 1 for the copy.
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

    QSize GetPaneSize() const; // of this view in device pixels, the unit for all places in the pane
    QPoint ToPane(const QPointF& position) const;
    // The visible part of the scaled picture, and the place in the pane where it begins.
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
    bool m_isPicking = false; // whether a grey point was being picked when the gesture began
    QPoint m_start;
    QPoint m_end;        // where the pointer is now
    XpRect m_startRect;  // the visible part when the pointer was at m_start
    XpRect m_pulledRect; // the visible part as the hand has last moved it
    // Whether the pointer is over this view. underMouse() isn't always right after a change of the layout.
    bool m_isPointerHere = false;
    int m_wheel = 0; // what the wheel has turned since its last whole step

    // Runs until the next tiles are shown: they arrive in quick succession, and several are shown together.
    // A rough picture and a complete one are shown at once.
    QTimer m_tilePause;
    XpWeakPtr<BfPixmap> m_rough; // the rough picture that was there last
    QueuedRefresh m_geometryChanged{this, [this] { FollowGeometry(); }};
    QueuedRefresh m_fitWanted{this, [this] { Fit(); }};
    QueuedRefresh m_toolChanged{this, [this] { FollowTool(); }};
    QueuedRefresh m_pixelsChanged{this, [this] { ShowTiles(); }};
    // Paints at once: update() would wait until no event is left, and each tile brings some.
    QueuedRefresh m_pictureMade{this, [this] { repaint(); }};
    BmPanePictureMaker m_maker{[refresh = m_pictureMade] { refresh.Request(); }};
    ViewPeer<BfViewImage> m_view{*this};
};
