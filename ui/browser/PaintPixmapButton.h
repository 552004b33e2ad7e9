#pragma once

class CBcPixmapButton;
class QPainter;
class QPoint;

// Paints a star or a colour label as sharp as the screen allows.
void PaintPixmapButton(QPainter& painter, const CBcPixmapButton& button, const QPoint& place, bool isOn);
