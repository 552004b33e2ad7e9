#pragma once

#include "Look.h"

#include <QCursor>
#include <QIcon>
#include <QPixmap>

// The program's icons, drawn from resources/icons/ at whatever size and pixel ratio a view asks for. A
// name is that of the file without ".svg"; a name without a file gives an empty icon.
namespace Icons {

// When disabled, icons of lines have the colour of disabled texts, and others are pale.
QIcon Get(const char* name);
// An icon of lines in another colour: Look::quietText, Look::warning, ...
QIcon Get(const char* name, const QColor& color);

// One picture, stretched to `size`, for views that paint themselves: `ratio` is their devicePixelRatioF().
QPixmap Draw(const char* name, const QSize& size, qreal ratio);

// "cursor-hand-open", "cursor-hand-closed", "cursor-pick", "cursor-curve-add", "cursor-curve-move".
QCursor GetCursor(const char* name);

// Lets the core load its marks and buttons (XpLoadNamedImage).
void InstallNamedImages();

} // namespace Icons
