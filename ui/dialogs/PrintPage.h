#pragma once

#include <QImage>
#include <QPainter>

#include <functional>

// Paints one page, on paper or in the preview. Units are points (1/72 inch); the target is what the printer
// can reach.
using PagePainter = std::function<void(QPainter& painter, const QRect& target)>;

// A picture in the middle of its page: all of it, or as large as the page, with its edges cut off.
void PaintPicturePage(QPainter& painter, const QRect& target, const QImage& picture, bool isWhole);

// Reduces it to the pixels of the device first: smoother, and less to print. What is very small is enlarged.
void PaintSmoothly(QPainter& painter, const QRect& place, const QImage& picture);
