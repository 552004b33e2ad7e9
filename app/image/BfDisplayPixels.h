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
    BF_WARNING_SHADOWS = 1,      // clipped: yellow; hides the next one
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

// Gives pixels that are clipped or out of gamut their warning colours. Only for the pixels that a window
// paints: those of the display keep the picture's colours, which the histogram and the colour readout need.
void MarkWarnings(unsigned char* pixels, int count, int warnings);

// These scale the whole source to the size of the destination, without smoothing. Nothing happens when one of
// the two is empty.

// Leaves the pixels in `finished` alone.
void ScalePixmapNearest(XpPixmapNSImageRGBA8* destination, const XpPixmapNSImageRGBA8* source,
                        std::span<const XpRect> finished = {});
// Also turns the source by `orientation`. With 1 and 3, width and height change places.
void ScaleRotatePixmapNearest(XpPixmapNSImageRGBA8* destination, const XpPixmapNSImageRGBA8* source,
                              int orientation);
