#pragma once

#include "BmPanePicture.h"
#include "IUIPlugOwner.h"
#include "MainThread.h"

#include <QWidget>

class BcHistogramView;
class BcLbDocument;
class EmptyView;
class NavigatorLbView;
class ParametersViewController;

// The large preview of the lightbox layout. The user zooms it and moves it about, with the mouse, the wheel
// and keys. Navigator and histogram lie over it, and a window with the settings of the picture floats above.
//
// While a picture loads, the pane says which one. If a picture can't be shown, it says why. What it paints is
// made on another thread, so the main thread neither waits for the picture nor converts it.
class LightboxView : public QWidget, private IUIPlugOwner
{
    Q_OBJECT

public:
    explicit LightboxView(QWidget* parent = nullptr);

    // 260 to 263 move the picture, 270 and 271 zoom; others are ignored.
    void receiveKeyDown(int code);

signals:
    // A warning when the shown picture is incomplete; an empty text for all others.
    void Noticed(const QString& text);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    bool PostNotification(XpSharedPtr<BfNotification>* notification) override;
    void UpdateUI() override { m_refresh.Request(); }

    void Refresh();
    void UpdatePicture();
    void ShowError(const XpString& message);
    void UpdateParameters();
    void setShowParametersView(bool isShown);
    static void ShowActualPixels(const BcLbDocument& document, const QPoint& point);
    void EndMove();
    QPoint ToPane(const QPointF& position) const; // in device pixels

    EmptyView* m_emptyView;
    NavigatorLbView* m_navigator;
    BcHistogramView* m_LbHistogramView;
    ParametersViewController* m_paramDialog = nullptr; // made when it is first wanted
    bool m_bIsMoving = false;
    QPoint m_oldPoint;       // the last place of the pointer, in device pixels
    QPointF m_wheelDistance; // what the wheel still has to scroll, less than a pixel
    qreal m_ratio = 1;       // the device pixel ratio when the model was told the size of the pane
    QString m_message;       // while a picture loads

    QueuedRefresh m_refresh{this, [this] { Refresh(); }};
    QueuedRefresh m_pictureMoved{this, [this] { UpdatePicture(); }};
    QueuedRefresh m_parametersChanged{this, [this] { UpdateParameters(); }};
    QueuedRefresh m_pictureMade{this, [this] { update(); }};
    BmPanePictureMaker m_maker{[refresh = m_pictureMade] { refresh.Request(); }};
    UIPlugBinding m_plug;
};
