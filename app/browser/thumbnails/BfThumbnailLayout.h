#pragma once

#include "XpTypes.h"

// The measures of the grid, in logical pixels: that of the thumbnail layout, or the strip below the preview.
struct BfThumbnailLayout
{
    bool isStrip;       // all pictures stand in one row
    xpint32 imageWidth; // the place of the thumbnail in its cell
    xpint32 imageHeight;
    xpint32 captionWidth;
    xpint32 captionHeight; // of one line
    xpint32 captionGap;    // between the thumbnail and the first line
    xpint32 selectedPen;   // width of the frame of a selected picture
    xpint32 currentPen;
    xpint32 currentGap; // between the thumbnail and its frame
    xpint32 selectedGap;
    xpint32 columnGap;
    xpint32 rowGap;
    xpint32 left; // margins of the grid
    xpint32 top;
    xpint32 labelOffset;
    xpint32 starOffset;
};

// That of the layout shown last. From any thread.
const BfThumbnailLayout& BfGetThumbnailLayout();
// The grid chooses it.
void BfSetThumbnailLayout(bool isStrip);
