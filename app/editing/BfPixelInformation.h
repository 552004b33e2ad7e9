#pragma once

#include "BfObject.h"
#include "XpGeometry.h"
#include "XpSharedPtr.h"

class BfDocument;

// The colour under the pointer, as the document window shows it. The answer to a BfPointImage.
class BfPixelInformation : public BfObject
{
public:
    // The colour is that of a display pixmap; it is converted to the document's display colour space.
    BfPixelInformation(XpPoint point, XpPoint imagePoint, xpint8u red, xpint8u green, xpint8u blue,
                       const XpSharedPtr<BfDocument>& document, XpSize size);

    XpPoint point;      // of the pointer, as it was asked for
    XpPoint imagePoint; // from the corner of the picture
    XpSize size;        // of the whole pixmap
    xpint8u red = 0;
    xpint8u green = 0;
    xpint8u blue = 0;
    xpint8u luma = 0;
};
