#pragma once

#include "XpTypes.h"

// The measures of the thumbnail grid, or of the strip below the large preview, in logical pixels.
struct BfThumbnailLayout
{
    bool isStrip;       // all pictures stand in one row
    xpint32 imageWidth; // the place of the thumbnail in its cell
    xpint32 imageHeight;
    xpint32 captionWidth;
    xpint32 captionHeight; // of one line
    xpint32 captionGap;    // between the thumbnail's place and the first line
    xpint32 selectedPen;   // width of the frame of a selected picture
    xpint32 currentPen;
    xpint32 currentGap; // between the thumbnail's place and the frame
    xpint32 selectedGap;
    xpint32 columnGap;
    xpint32 rowGap;
    xpint32 left; // margins of the grid
    xpint32 top;
    xpint32 labelOffset; // between the stars and the labels
    xpint32 starOffset;  // between the caption's left end and the stars
};

// Returns the measures of the layout that was shown last. Any thread may call it.
const BfThumbnailLayout& BfGetThumbnailLayout();
// Called by the grid when it becomes a strip, or a grid again.
void BfSetThumbnailLayout(bool isStrip);
