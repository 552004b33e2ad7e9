#include "BfPixelInformation.h"

#include "BfDocument.h"
#include "XpColorSpace.h"

BfPixelInformation::BfPixelInformation(XpPoint point_, XpPoint imagePoint_, xpint8u sourceRed,
                                       xpint8u sourceGreen, xpint8u sourceBlue,
                                       const XpSharedPtr<BfDocument>& document, XpSize size_)
    : point(point_), imagePoint(imagePoint_), size(size_)
{
    const XpColorSpace colorSpace = document->GetImageInformation()->GetDisplayColorSpace();
    if (colorSpace < XpColorSpaceSrgb || colorSpace > XpColorSpaceWideGamut)
        return;
    ConvertRGB8ForColorSpace(colorSpace, sourceRed, sourceGreen, sourceBlue, &red, &green, &blue);
    luma = xpint8u((2449 * red + 4809 * green + 934 * blue) >> 13);
}
