#pragma once

#include "XpPixmap.h"

// Copies a part of a picture: rect must lie inside. After XpErrNoMemory, `to` is empty.
template <class Pixmap>
XpResult CopyPixmapRect(const Pixmap& from, const XpRect& rect, Pixmap* to)
{
    if (const XpResult result = to->Create(rect.Width(), rect.Height()))
        return result;
    const size_t rowBytes = size_t(to->GetPlane(0)->widthBytes);
    for (xpint32 y = 0; y < to->height; ++y)
        std::memcpy(to->Row(y), from.Row(rect.top + y) + int64_t{rect.left} * Pixmap::components, rowBytes);
    return XpOK;
}

// Keeps the pixels inside rect (right and bottom exclusive) and re-creates the pixmap at that size.
// XpErrGeneric when rect is empty or reaches outside, XpErrNoMemory; the pixmap is then unchanged.
XpResult CropPixmap(XpPixmapRGB8* pixmap, const XpRect& rect);
XpResult CropPixmap(XpPixmapNSImageRGBA8* pixmap, const XpRect& rect);

// Turns the picture about its centre, clockwise on screen for positive angles, and enlarges it just
// enough to cover the whole frame. Size and display image stay; no notification is sent.
void RotatePixmap(XpPixmapNSImageRGBA8* pixmap, double degrees);
void RotatePixmap(XpPixmapRGB16* pixmap, double degrees);
