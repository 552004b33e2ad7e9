#pragma once

#include <QRectF>

class QCursor;
class QImage;
class QPainter;
class QRect;

// What lies over a picture, such as a navigator or a histogram, has a light and a dark edge, so that it
// stands out from every picture.

inline constexpr int overlayMargin = 20; // to the edges of the view
inline constexpr int overlayFrame = 4;   // how wide the two edges are together

void PaintOverlayFrame(QPainter& painter, const QRect& overlay);

// Paints the whole picture, darker where the view doesn't show it. `picture` has the colours of the screen,
// and is best as large as its place.
void PaintNavigator(QPainter& painter, const QRect& overlay, const QImage& picture, const QRectF& visible);
// Returns a hand where the visible part can be dragged, and an arrow elsewhere.
QCursor GetNavigatorCursor(bool isMoving, bool isAboveVisible);
