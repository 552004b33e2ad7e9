#pragma once

#include "MainThread.h"
#include "VmToneCurve.h"
#include "XpSharedPtr.h"

#include <QTimer>
#include <QWidget>

#include <vector>

class BfDocument;
class BfViewDevelopment;

// Where the user draws the tone curves. It shows those of all channels above a histogram, and changes the
// active one: a click on the curve adds a point, a double click removes it, and so does dragging it out of
// the view. The first and the last point stay; their handles, from top to bottom of the view, move them
// sideways only.
//
// It works on a copy of the curve. The model gets it when the user pauses, and at the end of the drag, which
// is one step of the history.
class ToneCurveView : public QWidget
{
    Q_OBJECT

public:
    explicit ToneCurveView(QWidget* parent = nullptr);

    // For refreshes: what the user drags stays as it is. The model outlives the view.
    void Show(BfViewDevelopment& view);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    using Curve = quor_velmic::VmToneCurve;
    using Point = quor_velmic::VmCurvePoint;

    // The full height of the view at the place of an end point.
    enum class Handle
    {
        None,
        Black,
        White,
    };

    struct Channel
    {
        int number; // 0 red, 1 green, 2 blue, 3 luminance
        Curve curve;
    };

    QRectF GetPlot() const;
    Point ToCurve(const QPointF& position) const;
    QPointF ToView(const Point& point) const;
    Curve& GetActive() { return m_channels.front().curve; }
    Handle FindHandle(const Point& point) const;

    bool FetchCurves();
    bool IsDragging();
    void BeginDrag(int index, Handle handle, const QPointF& position);
    void DragTo(const QPointF& position);
    void MoveGrabbed(Point point);
    void SetLimits(double margin);
    void DropDrag();
    void ShowHover(const QPointF& position);
    void SetSelected(int index);
    void UpdateHistogram();

    void PaintCurves(QPainter& painter) const;
    void PaintPoints(QPainter& painter) const;

    BfViewDevelopment* m_pViewDevelopment = nullptr;
    std::vector<Channel> m_channels; // the active one first; empty without a document
    int m_selected = -1;             // the point that is dragged, or below the mouse

    bool m_drag = false;
    bool m_newPoint = false; // the drag has begun with one
    Handle m_grabbed = Handle::None;
    bool m_isEnd = false; // an end point is dragged, which is never removed
    double m_minX = 0;    // how far the point can go
    double m_maxX = 1;
    QPointF m_start;
    QPointF m_last;
    XpWeakPtr<BfDocument> m_document; // whose curve is dragged
    QTimer m_updateTimer;             // runs from each change of the drag until the model gets it

    QSize m_histogramSize; // in device pixels
    QueuedRefresh m_resizeHistogram{this, [this] { UpdateHistogram(); }};
};
