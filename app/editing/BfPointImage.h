#pragma once

#include "BfObject.h"
#include "XpTypes.h"

// Where the pointer is: asks with BF_NOTIFY_PIXEL_INFO_REQUEST for the colour there.
class BfPointImage : public BfObject
{
public:
    BfPointImage(int imageIndex_, xpint32 x_, xpint32 y_) : imageIndex(imageIndex_), x(x_), y(y_) {}

    int imageIndex; // the pane
    xpint32 x;      // in pixels of the picture; -1 outside it
    xpint32 y;
};
