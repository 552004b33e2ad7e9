#pragma once

#include <QColor>
#include <QWidget>

// The strip under a slider that shows what lies at its ends: from one colour to the other, muted so that
// the picture stays the most colourful thing. The colours are given in full strength, each part 0 to 1.
class ColorBarView : public QWidget
{
    Q_OBJECT

public:
    explicit ColorBarView(QWidget* parent = nullptr);

    void _setColor1Red(float red, float green, float blue); // left
    void _setColor2Red(float red, float green, float blue); // right

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QColor m_left = Qt::black;
    QColor m_right = Qt::black;
};
