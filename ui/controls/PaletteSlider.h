#pragma once

#include "PendingInput.h"

#include <QSlider>

#include <optional>

// A slider whose gestures are one undo step each. Pressing beside the knob and letting go send the value;
// while the knob is dragged only the view follows it (sliderMoved). A key or the wheel is a gesture of its
// own. Values set by the program send nothing.
class PaletteSlider : public QSlider, public PendingInput
{
    Q_OBJECT

public:
    explicit PaletteSlider(QWidget* parent = nullptr);

    // Where the filled part begins; without a neutral value nothing is filled.
    void SetNeutral(std::optional<int> value);
    // For refreshes: a knob that the user holds stays where it is.
    void ShowValue(int value);

    bool IsPending() const override { return isSliderDown(); }
    void Take() override;

signals:
    void ValueSent(int value); // for the model
    void GestureEnded();       // after the last ValueSent of a gesture

protected:
    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void MoveTo(double x);
    // Sends what a key or the wheel has changed, as a gesture of its own.
    void SendChange(int valueBefore);

    double m_grip = 0;      // from the middle of the knob to the pointer
    bool m_changed = false; // whether the current gesture has changed the value
};
