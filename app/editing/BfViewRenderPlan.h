#pragma once

#include "BfImage.h"
#include "XpColorSpace.h"

// What a pane needs to paint the picture.
struct BfViewRenderPlan
{
    bfPixmapType pixmapType = BF_PIXMAP_DISPLAY;
    int imageIndex = 0;                         // the pane
    XpColorSpace colorSpace = XpColorSpaceSrgb; // that the pixmap is to be marked with
    bfImageResolution resolution = BF_RESOLUTION_FULL;
    uint32_t aspectMode = BF_ASPECT_FULL; // as BfImageInformation has it
};
