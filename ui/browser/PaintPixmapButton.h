#pragma once

class CBcPixmapButton;
class QPainter;
class QPoint;

// Paints a star or a colour mark as sharp as the screen is.
void PaintPixmapButton(QPainter& painter, const CBcPixmapButton& button, const QPoint& place, bool isOn);
