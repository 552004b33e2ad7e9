#include "ParametersToneCurveView.h"

#include "Look.h"
#include "ToneCurvePath.h"

#include <QPainter>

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
            painter.strokePath(GetToneCurvePath(toneCurve, toView), QPen(curve.color, lineWidth));
    }
}
