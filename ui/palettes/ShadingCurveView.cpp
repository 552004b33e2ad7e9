#include "ShadingCurveView.h"

#include "Look.h"

#include <QPainter>
#include <QPainterPath>

#include <algorithm>
#include <cmath>

namespace {

constexpr QSize plotSize{258, 116}; // as wide as the other plots of the column
constexpr int margin = 8;
constexpr double curveWidth = 1.3;

} // namespace

ShadingCurveView::ShadingCurveView(QWidget* parent) : QWidget(parent)
{
    setFixedSize(plotSize);
}

void ShadingCurveView::Show(int centralRadius, int centralStrength, int peripheralStrength)
{
    m_correction.Set(centralRadius, centralStrength, peripheralStrength);
    update();
}

void ShadingCurveView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), Look::edge);

    const QRectF plot = QRectF(rect()).adjusted(margin, margin, -margin, -margin);
    const double centre = plot.center().x();
    painter.setPen(Look::canvas);
    painter.drawLine(plot.bottomLeft(), plot.bottomRight());

    int radius = 0;
    int strength = 0;
    int peripheral = 0;
    m_correction.Get(&radius, &strength, &peripheral);
    painter.setPen({isEnabled() ? Look::quietText : Look::disabledText, 1, Qt::DotLine});
    for (const int side : {-1, 1}) {
        const double x = std::round(centre + side * radius * plot.width() / 200);
        painter.drawLine(QPointF(x, plot.top()), QPointF(x, plot.bottom()));
    }

    QPainterPath curve;
    for (double x = plot.left(); x <= plot.right(); ++x) {
        const double distance = std::abs(x - centre) / (plot.width() / 2);
        const double loss = 1 - std::clamp(m_correction.GetFactor(distance), 0.0, 1.0);
        const QPointF point(x, plot.bottom() - loss * plot.height());
        if (x == plot.left())
            curve.moveTo(point);
        else
            curve.lineTo(point);
    }
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen({isEnabled() ? Look::text : Look::disabledText, curveWidth});
    painter.drawPath(curve);
}
