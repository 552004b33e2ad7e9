#include "ColorBarView.h"

#include <QPainter>

namespace {

constexpr int thickness = 3;
constexpr int inset = 4; // half a knob, whose middle never reaches the ends of the slider
constexpr double disabledOpacity = 0.25;

// Around a middle grey, with the strength of each part chosen so that both ends look equally bright.
QColor Mute(const QColor& color)
{
    const auto mute = [](double part, int strength) { return 112 + int((2 * part - 1) * strength); };
    return {mute(color.redF(), 20), mute(color.greenF(), 9), mute(color.blueF(), 19)};
}

} // namespace

ColorBarView::ColorBarView(QWidget* parent) : QWidget(parent)
{
    setFixedHeight(thickness);
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

void ColorBarView::_setColor1Red(float red, float green, float blue)
{
    m_left = QColor::fromRgbF(red, green, blue);
    update();
}

void ColorBarView::_setColor2Red(float red, float green, float blue)
{
    m_right = QColor::fromRgbF(red, green, blue);
    update();
}

void ColorBarView::paintEvent(QPaintEvent*)
{
    const QRectF strip = QRectF(rect()).adjusted(inset, 0, -inset, 0);
    QLinearGradient gradient(strip.topLeft(), strip.topRight());
    gradient.setColorAt(0, Mute(m_left));
    gradient.setColorAt(1, Mute(m_right));
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : disabledOpacity);
    painter.setPen(Qt::NoPen);
    painter.setBrush(gradient);
    painter.drawRoundedRect(strip, 1, 1);
}
