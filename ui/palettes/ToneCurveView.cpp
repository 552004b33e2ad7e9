#include "ToneCurveView.h"

#include "BfPixmap.h"
#include "BfViewDevelopment.h"
#include "IBmApplication.h"
#include "Icons.h"
#include "Look.h"
#include "ScreenColors.h"
#include "ToneCurvePath.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

namespace {

constexpr int plotSize = 258;    // at least a column for each value of the histogram
constexpr int updatePause = 300; // ms
constexpr double handleReach = 0.015;
constexpr double pointDistance = 0.001; // at least, between neighbours

constexpr double activeWidth = 1.5;
constexpr double pointRadius = 4.25;
constexpr QColor colors[] = {Look::redLabel, Look::greenLabel, Look::blueLabel, Look::text};
constexpr double behindOpacity = 0.25;

double Limit(double value, double lowest, double highest)
{
    return std::max(lowest, std::min(value, highest)); // std::clamp wouldn't allow lowest > highest
}

} // namespace

ToneCurveView::ToneCurveView(QWidget* parent) : DragView(parent)
{
    setFixedSize(plotSize + 2 * margin, plotSize + 2 * margin);
    setMouseTracking(true);
    m_updateTimer.setSingleShot(true);
    m_updateTimer.setInterval(updatePause);
    connect(&m_updateTimer, &QTimer::timeout, this, [this] {
        if (IsDragging())
            m_pViewDevelopment->UpdateToneCurves(GetActive());
    });
}

void ToneCurveView::Show(BfViewDevelopment& view)
{
    if (!std::exchange(m_pViewDevelopment, &view))
        UpdateHistogram();
    if (!IsDragging()) {
        FetchCurves();
        if (underMouse())
            ShowPointer(mapFromGlobal(QPointF(QCursor::pos()))); // another point may lie there now
    }
    update();
}

void ToneCurveView::UpdateHistogram()
{
    const QSize pixels = (QSizeF(GetPlot().size()) * devicePixelRatioF()).toSize();
    m_pViewDevelopment->CreateHistogramImage(pixels.width(), pixels.height());
    update();
}

QTransform ToneCurveView::ToView() const
{
    const QRectF plot = GetPlot();
    return {plot.width(), 0, 0, -plot.height(), plot.left(), plot.bottom()};
}

ToneCurveView::Point ToneCurveView::ToCurve(const QPointF& position) const
{
    const QPointF point = ToView().inverted().map(position);
    return {point.x(), point.y()};
}

// False when there is nothing to draw.
bool ToneCurveView::FetchCurves()
{
    m_channels.clear();
    const int count = m_pViewDevelopment ? m_pViewDevelopment->GetToneCurveChannelCount() : 0;
    for (int i = 0; i < count; ++i)
        m_channels.push_back(
            {m_pViewDevelopment->GetToneCurveChannelAt(i), m_pViewDevelopment->GetToneCurveAt(i)});
    return count > 0;
}

int ToneCurveView::FindHandle(const Point& point) const
{
    const std::vector<Point>& points = m_channels.front().curve.GetPoints();
    const auto isAt = [&](const Point& end) { return std::abs(point.x - end.x) <= handleReach; };
    return isAt(points.front()) ? 0 : isAt(points.back()) ? int(points.size()) - 1 : -1;
}

// The drag

void ToneCurveView::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || IsDragging() || !FetchCurves())
        return;
    const Point point = ToCurve(event->position());
    m_dragIndex = GetActive().HitTestPoint(point);
    m_isSideways = m_dragIndex < 0;
    if (m_isSideways)
        m_dragIndex = FindHandle(point);
    m_newPoint = m_dragIndex < 0;
    if (m_newPoint) {
        if (!m_pViewDevelopment->CanAddToneCurvePoint() || !GetActive().HitTestCurve(point))
            return;
        m_isSideways = false;
        m_dragIndex = GetActive().AddPoint({Limit(point.x, 0, 1), Limit(point.y, 0, 1)});
    }
    m_drag = true;
    m_ptDrag = m_ptLast = event->position();
    m_document = m_pViewDevelopment->GetDocument();
    SetLimits(pointDistance);
    m_updateTimer.start();
    setCursor(Icons::GetCursor("cursor-curve-move"));
    update();
}

void ToneCurveView::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || IsDragging() || !FetchCurves())
        return;
    const int index = GetActive().HitTestPoint(ToCurve(event->position()));
    if (index <= 0 || index >= GetActive().GetPointCount() - 1)
        return;
    GetActive().RemovePoint(unsigned(index));
    m_dragIndex = -1;
    m_pViewDevelopment->CommitToneCurves(GetActive());
    update();
    BmCheckCommandUI();
}

void ToneCurveView::mouseMoveEvent(QMouseEvent* event)
{
    if (!IsDragging()) {
        ShowPointer(event->position());
        return;
    }
    if (event->position() == m_ptLast)
        return;
    m_ptLast = event->position();

    const Point point = ToCurve(m_ptLast);
    const bool isInside = QRectF(rect()).contains(m_ptLast);
    const bool isEnd = m_dragIndex == 0 || m_dragIndex == GetActive().GetPointCount() - 1;
    if (m_dragIndex >= 0 && (isInside || isEnd)) {
        MovePoint(point);
    } else if (m_dragIndex >= 0) {
        GetActive().RemovePoint(unsigned(m_dragIndex));
        m_dragIndex = -1;
    } else if (isInside && point.x > m_minX && point.x < m_maxX) {
        m_dragIndex = GetActive().AddPoint({point.x, Limit(point.y, 0, 1)});
        SetLimits(0);
    } else {
        return;
    }
    m_updateTimer.start();
    update();
}

void ToneCurveView::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !IsDragging())
        return;
    m_drag = false;
    m_updateTimer.stop();
    if (m_newPoint || m_ptLast != m_ptDrag)
        m_pViewDevelopment->CommitToneCurves(GetActive());
    else
        m_pViewDevelopment->DiscardToneCurveEdit();
    FetchCurves();
    update();
    ShowPointer(event->position());
    BmCheckCommandUI();
}

// Whether the user is dragging a point. A drag whose document has gone is ended first.
bool ToneCurveView::IsDragging()
{
    const XpSharedPtr<BfDocument> document = m_drag ? m_pViewDevelopment->GetDocument() : nullptr;
    if (m_drag && (!document || document != m_document.lock()))
        EndDrag();
    return m_drag;
}

// What the model has got so far stays.
void ToneCurveView::EndDrag()
{
    if (!std::exchange(m_drag, false))
        return;
    m_updateTimer.stop();
    m_pViewDevelopment->ApplyDevelopment();
    m_dragIndex = -1;
    unsetCursor();
    FetchCurves();
    update();
}

void ToneCurveView::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::EnabledChange && !isEnabled())
        EndDrag();
    DragView::changeEvent(event);
}

void ToneCurveView::SetLimits(double distance)
{
    const std::vector<Point>& points = GetActive().GetPoints();
    const size_t index = size_t(m_dragIndex);
    m_minX = index > 0 ? points[index - 1].x + distance : 0;
    m_maxX = index + 1 < points.size() ? points[index + 1].x - distance : 1;
}

void ToneCurveView::MovePoint(Point point)
{
    if (m_isSideways)
        point.y = GetActive().GetPoint(m_dragIndex)->y;
    GetActive().SetPoint(unsigned(m_dragIndex), {Limit(point.x, m_minX, m_maxX), Limit(point.y, 0, 1)});
}

void ToneCurveView::ShowPointer(const QPointF& position)
{
    const Point point = ToCurve(position);
    const int index = m_channels.empty() ? -1 : GetActive().HitTestPoint(point);
    if (std::exchange(m_dragIndex, index) != index)
        update();
    if (index >= 0)
        setCursor(Icons::GetCursor("cursor-curve-move"));
    else if (!m_channels.empty() && GetActive().HitTestCurve(point))
        setCursor(Icons::GetCursor("cursor-curve-add"));
    else
        unsetCursor();
}

void ToneCurveView::leaveEvent(QEvent*)
{
    if (m_drag)
        return;
    m_dragIndex = -1;
    update();
}

// Painting

void ToneCurveView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(GetPlot(), Look::edge);
    const XpSharedPtr<BfPixmap> histogram =
        m_pViewDevelopment ? m_pViewDevelopment->GetHistogramImage() : nullptr;
    if (histogram && histogram->GetXpPixmap()) {
        painter.drawImage(GetPlot(), ConvertForScreen(histogram->GetXpPixmap()->GetPrivateHandle()));
        if (histogram->GetWidth() != std::lround(plotSize * devicePixelRatioF()))
            m_resize.Request(); // the window has come to another screen
    }
    if (m_channels.empty())
        return;
    painter.setRenderHint(QPainter::Antialiasing);
    PaintHandles(painter);
    PaintCurves(painter);
    PaintPoints(painter);
}

void ToneCurveView::PaintHandles(QPainter& painter) const
{
    QPen pen(isEnabled() ? Look::quietTextOnCanvas : Look::disabledText, 1);
    pen.setDashPattern({2, 2});
    pen.setCapStyle(Qt::FlatCap);
    painter.setPen(pen);
    const std::vector<Point>& points = m_channels.front().curve.GetPoints();
    const QRectF plot = GetPlot();
    for (const Point& end : {points.front(), points.back()}) {
        const double x = std::min(std::floor(ToView().map(QPointF(end.x, 0)).x()), plot.right() - 1) + 0.5;
        painter.drawLine(QPointF(x, plot.top()), QPointF(x, plot.bottom()));
    }
}

void ToneCurveView::PaintCurves(QPainter& painter) const
{
    // The active one comes last.
    for (size_t i = m_channels.size(); i-- > 0;) {
        const QColor color = isEnabled() ? colors[m_channels[i].number] : Look::disabledText;
        painter.setOpacity(i ? behindOpacity : 1);
        painter.strokePath(GetToneCurvePath(m_channels[i].curve, ToView()), QPen(color, i ? 1 : activeWidth));
    }
}

void ToneCurveView::PaintPoints(QPainter& painter) const
{
    painter.setPen(QPen(isEnabled() ? Look::text : Look::disabledText, activeWidth));
    const std::vector<Point>& points = m_channels.front().curve.GetPoints();
    for (size_t i = 0; i < points.size(); ++i) {
        painter.setBrush(int(i) == m_dragIndex ? Look::accent : Look::edge);
        painter.drawEllipse(ToView().map(QPointF(points[i].x, points[i].y)), pointRadius, pointRadius);
    }
}
