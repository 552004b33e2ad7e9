#pragma once

#include "XpPixmap.h"

// Fills dst, which the caller has created at the wanted size, with the whole of src. Exact halves and
// thirds are box averages, other reductions area averages, enlargements cubic.
// XpErrGeneric for an empty source or a target below 1 x 1, XpErrNoMemory; dst is then unchanged.
XpResult ResizePixmap(XpPixmapRGB16* dst, const XpPixmapRGB16* src);
XpResult ResizePixmap(XpPixmapRGB8* dst, const XpPixmapRGB8* src);
XpResult ResizePixmap(XpPixmapYCbCr8* dst, const XpPixmapYCbCr8* src);
XpResult ResizePixmap(XpPixmapNSImageRGBA8* dst, const XpPixmapNSImageRGBA8* src);

// In place. A changed size means a new block and a new display image.
XpResult ResizePixmap(XpPixmapNSImageRGBA8* pixmap, xpint32 width, xpint32 height);
