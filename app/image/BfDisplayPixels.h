#pragma once

#include "VmPlanarSet.h"
#include "VmRectT.h"
#include "XpPixmap.h"

#include <span>

// How developed planes become pixels for windows, and how a small picture is spread over a large one. Any
// thread may call these, as long as nobody else writes to the same pixels. Directions are quarter turns
// counter-clockwise, 0 to 3.

// What windows mark in the picture.
enum bfDisplayWarningFlags : int
{
    BF_WARNING_SHADOWS = 1,      // clipped: yellow
    BF_WARNING_HIGHLIGHTS = 2,   // clipped: magenta
    BF_WARNING_OUT_OF_GAMUT = 4, // grey; hides the other two
};

// Copies a result of the engine to where it belongs in a pixmap that shows the area `clip` of the developed
// picture, turned by `orientation`. `planeRect` is where the planes hold it, `imageRect` its place in the
// picture. What lies outside `aspectRect`, which may be null, becomes darker. Returns the pixels that were
// written: none when there is nothing to copy or the pixmap has another size.
XpRect CopyPlanesToPixmapArea(XpPixmapNSImageRGBA8* pixels, int orientation,
                              const quor_velmic::VmPlanarSet* planes, quor_velmic::VmRectT<int> planeRect,
                              const quor_velmic::VmRectT<int>& imageRect,
                              const quor_velmic::VmRectT<int>& clip, const XpRect* aspectRect);

// Gives pixels the colours of their warnings. Only for those who paint: the display keeps the picture's
// colours, which are read and counted there.
void MarkWarnings(unsigned char* pixels, int count, int warnings);

// These fill the destination with the whole of the source, each pixel with the nearest one. Nothing happens
// when one of them is empty.

// Leaves the pixels in `finished` alone.
void ScalePixmapNearest(XpPixmapNSImageRGBA8* destination, const XpPixmapNSImageRGBA8* source,
                        std::span<const XpRect> finished = {});
// Turns the source by `orientation`. For 1 and 3 the destination stands on its side.
void ScaleRotatePixmapNearest(XpPixmapNSImageRGBA8* destination, const XpPixmapNSImageRGBA8* source,
                              int orientation);
