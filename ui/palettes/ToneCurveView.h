#pragma once

#include "DragView.h"
#include "MainThread.h"
#include "VmToneCurve.h"
#include "XpSharedPtr.h"

#include <QTimer>
#include <QTransform>

#include <vector>

class BfDocument;
class BfViewDevelopment;

// Where the user draws the tone curves. It shows those of all channels above a histogram, and changes the
// active one: a click on the curve adds a point, a double click removes it, and so does dragging it out of
// the view. The first and the last point stay. Each of these two has a handle, as high as the view, that
// moves it sideways only.
//
// It works on a copy of the curve. The model gets it when the user pauses, and at the end of the drag, which
// is one step of the history.
class ToneCurveView : public DragView
{
    Q_OBJECT

public:
    // The space around the plot, for points at its edges.
    static constexpr int margin = 6;

    explicit ToneCurveView(QWidget* parent = nullptr);

    // Shows the curves of the model, unless the user is dragging a point. The model must outlive this view.
    void Show(BfViewDevelopment& view);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void EndDrag() override;
    void changeEvent(QEvent* event) override;

private:
    using Curve = quor_velmic::VmToneCurve;
    using Point = quor_velmic::VmCurvePoint;

    struct Channel
    {
        int number; // 0 red, 1 green, 2 blue, 3 luminance
        Curve curve;
    };

    QRect GetPlot() const { return rect().adjusted(margin, margin, -margin, -margin); }
    QTransform ToView() const;
    Point ToCurve(const QPointF& position) const;

    bool FetchCurves();
    Curve& GetActive() { return m_channels.front().curve; }
    int FindHandle(const Point& point) const; // the end point whose handle is there, or -1

    bool IsDragging();
    void SetLimits(double distance);
    void MovePoint(Point point);
    void ShowPointer(const QPointF& position);
    void UpdateHistogram();

    void PaintHandles(QPainter& painter) const;
    void PaintCurves(QPainter& painter) const;
    void PaintPoints(QPainter& painter) const;

    BfViewDevelopment* m_pViewDevelopment = nullptr;
    std::vector<Channel> m_channels; // the active one first; empty without a document
    int m_dragIndex = -1;            // the point that is dragged, or below the pointer

    bool m_drag = false;
    bool m_newPoint = false;   // whether the drag has begun by adding a point
    bool m_isSideways = false; // whether a handle is dragged
    double m_minX = 0;         // how far the point can go
    double m_maxX = 1;
    QPointF m_ptDrag;
    QPointF m_ptLast;
    XpWeakPtr<BfDocument> m_document; // whose curve is dragged
    QTimer m_updateTimer;             // until the model gets what has changed

    QueuedRefresh m_resize{this, [this] { UpdateHistogram(); }};
};
