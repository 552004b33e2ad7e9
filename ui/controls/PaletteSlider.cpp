#include "PaletteSlider.h"

#include <QMouseEvent>
#include <QStyleOptionSlider>

#include <cmath>
#include <utility>

PaletteSlider::PaletteSlider(QWidget* parent) : QSlider(Qt::Horizontal, parent)
{
    setFocusPolicy(Qt::StrongFocus);
    // A gesture may also end because the slider is hidden or disabled: then nothing more is sent, but what
    // was sent is finished.
    connect(this, &QSlider::sliderReleased, this, [this] {
        if (std::exchange(m_changed, false))
            emit GestureEnded();
    });
}

void PaletteSlider::SetNeutral(std::optional<int> value)
{
    setProperty("neutral", value ? QVariant(*value) : QVariant());
    update();
}

void PaletteSlider::ShowValue(int value)
{
    if (!isSliderDown())
        setValue(value);
}

void PaletteSlider::Take()
{
    const bool isChanged = std::exchange(m_changed, false);
    setSliderDown(false); // first, so that the refresh that follows may correct the knob
    if (!isChanged)
        return;
    emit ValueSent(value());
    emit GestureEnded();
}

bool PaletteSlider::event(QEvent* event)
{
    if (event->type() == QEvent::WindowBlocked && isSliderDown())
        Take(); // the dialog that opens gets the release
    return QSlider::event(event);
}

void PaletteSlider::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || isSliderDown() || minimum() == maximum())
        return event->ignore();
    QStyleOptionSlider option;
    initStyleOption(&option);
    const QRectF knob = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this);
    const double x = event->position().x();
    const bool isOnKnob = x >= knob.left() && x < knob.right();
    m_grip = isOnKnob ? x - knob.center().x() : 0;
    setSliderDown(true);
    if (isOnKnob)
        return;
    MoveTo(x);
    if (m_changed)
        emit ValueSent(value());
}

void PaletteSlider::mouseMoveEvent(QMouseEvent* event)
{
    if (isSliderDown())
        MoveTo(event->position().x());
}

void PaletteSlider::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !isSliderDown())
        return event->ignore();
    Take();
}

void PaletteSlider::keyPressEvent(QKeyEvent* event)
{
    if (isSliderDown())
        return;
    const int before = value();
    QSlider::keyPressEvent(event);
    SendChange(before);
}

void PaletteSlider::wheelEvent(QWheelEvent* event)
{
    if (isSliderDown())
        return;
    const int before = value();
    QSlider::wheelEvent(event);
    SendChange(before);
}

void PaletteSlider::hideEvent(QHideEvent* event)
{
    setSliderDown(false);
    QSlider::hideEvent(event);
}

void PaletteSlider::MoveTo(double x)
{
    const int before = value();
    QStyleOptionSlider option;
    initStyleOption(&option);
    const int knob = style()->pixelMetric(QStyle::PM_SliderLength, &option, this);
    const int place = int(std::lround(x - m_grip - knob / 2.0));
    setSliderPosition(
        QStyle::sliderValueFromPosition(minimum(), maximum(), place, width() - knob, option.upsideDown));
    m_changed |= value() != before;
}

void PaletteSlider::SendChange(int valueBefore)
{
    if (value() == valueBefore)
        return;
    emit ValueSent(value());
    emit GestureEnded();
}
