#pragma once

#include "XpPixmap.h"

// Keeps the pixels inside rect (right and bottom exclusive) and re-creates the pixmap at that size.
// XpErrGeneric when rect is empty or reaches outside, XpErrNoMemory; the pixmap is then unchanged.
XpResult CropPixmap(XpPixmapRGB8* pixmap, const XpRect& rect);
XpResult CropPixmap(XpPixmapNSImageRGBA8* pixmap, const XpRect& rect);

// Turns the picture about its centre, clockwise on screen for positive angles, and enlarges it just
// enough to cover the whole frame. Size and display image stay; no notification is sent.
void RotatePixmap(XpPixmapNSImageRGBA8* pixmap, double degrees);
void RotatePixmap(XpPixmapRGB16* pixmap, double degrees);
