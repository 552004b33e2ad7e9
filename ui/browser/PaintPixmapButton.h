#pragma once

class CBcPixmapButton;
class QPainter;
class QPoint;

// Paints a star, a colour mark or a filter button as sharp as the screen is.
void PaintPixmapButton(QPainter& painter, const CBcPixmapButton& button, const QPoint& place);
