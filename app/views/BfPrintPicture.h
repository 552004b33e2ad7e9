#pragma once

#include "BfDocument.h"

// Pictures for the dialogs that print and trim: upright and in sRGB. Empty when they can't be made.
using BfPrintPicture = XpSharedPtr<XpPixmapNSImageRGBA8>;

// A small one of the document that is there at once.
BfPrintPicture MakePrintPreview(const XpSharedPtr<BfDocument>& document);
// All of it, turned by degrees.
BfPrintPicture MakePrintPicture(const XpSharedPtr<BfDocument>& document, double angle,
                                const std::stop_token& stop);

// The picture itself when the angle is 0.
BfPrintPicture TurnPrintPicture(const BfPrintPicture& picture, double angle);
