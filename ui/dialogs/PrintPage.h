#pragma once

#include <QImage>
#include <QPainter>

#include <functional>

// Paints one page, on paper or in the preview. Units are points (1/72 inch); the target is the page without
// its margins.
using PagePainter = std::function<void(QPainter& painter, const QRect& target)>;

// Paints a picture in the middle of its page: all of it if `isWhole`, else so large that it fills the page
// and its edges are cut off.
void PaintPicturePage(QPainter& painter, const QRect& target, const QImage& picture, bool isWhole);

// Paints a picture, which is first reduced to the pixels of the device: that looks smoother, and less goes to
// the printer. For paper, a picture with very few pixels is enlarged.
void PaintSmoothly(QPainter& painter, const QRect& place, const QImage& picture);
