#pragma once

#include "BfDocument.h"

// Pictures for the dialogs that print and trim, upright. Empty when they can't be made.
using BfPrintPicture = XpSharedPtr<XpPixmapNSImageRGBA8>;

// A small picture of the document, from the display if that is developed. Its pixels carry their colour
// profile (XpDisplayImage::GetProfile).
BfPrintPicture MakePrintPreview(const XpSharedPtr<BfDocument>& document);
// The whole picture in its full size, turned by degrees, in sRGB.
BfPrintPicture MakePrintPicture(const XpSharedPtr<BfDocument>& document, double angle,
                                const std::stop_token& stop);

// These two return a changed copy, or the picture itself when there is nothing to do.
BfPrintPicture TurnPrintPicture(const BfPrintPicture& picture, double angle);
// `area` is in a picture of the size `whole`, of which this one may be a smaller form.
BfPrintPicture CutPrintPicture(const BfPrintPicture& picture, const XpRect& area, const XpSize& whole);
