#include "ParametersToneCurveView.h"

#include "Look.h"

#include <QPainter>
#include <QPainterPath>

namespace {

constexpr int viewSize = 200;
constexpr double lineWidth = 1.3;

struct Curve
{
    int channel;
    QColor color;
};
constexpr Curve curves[] = {
    {2, Look::blueLabel}, {1, Look::greenLabel}, {0, Look::redLabel}, {3, Look::text}};

// The curve goes on flat to both edges.
QPainterPath MakePath(const quor_velmic::VmToneCurve& curve, const QTransform& toView)
{
    const auto& points = curve.GetBezierPoints();
    const auto map = [&](size_t i) { return toView.map(QPointF(points[i].x, points[i].y)); };
    QPainterPath path(toView.map(QPointF(0, points.front().y)));
    path.lineTo(map(0));
    for (size_t i = 3; i < points.size(); i += 3)
        path.cubicTo(map(i - 2), map(i - 1), map(i));
    path.lineTo(toView.map(QPointF(1, points.back().y)));
    return path;
}

} // namespace

ParametersToneCurveView::ParametersToneCurveView(QWidget* parent) : QWidget(parent)
{
    setFixedSize(viewSize, viewSize);
}

void ParametersToneCurveView::_initialize(const BfDevelopmentParameters& parameters)
{
    m_parameters = parameters;
    update();
}

void ParametersToneCurveView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), Look::edge);
    for (int quarter = 1; quarter < 4; ++quarter) {
        painter.fillRect(width() * quarter / 4, 0, 1, height(), Look::canvas);
        painter.fillRect(0, height() * quarter / 4, width(), 1, Look::canvas);
    }
    painter.setRenderHint(QPainter::Antialiasing);
    const QTransform toView(width(), 0, 0, -height(), 0, height());
    for (const Curve& curve : curves) {
        const quor_velmic::VmToneCurve& toneCurve = *m_parameters.GetToneCurve(curve.channel);
        if (toneCurve.GetPointCount() >= 2)
            painter.strokePath(MakePath(toneCurve, toView), QPen(curve.color, lineWidth));
    }
}
