#include "ToneCurvePath.h"

#include "VmToneCurve.h"

#include <QTransform>

QPainterPath GetToneCurvePath(const quor_velmic::VmToneCurve& curve, const QTransform& toView)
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
