#pragma once

#include "BfImage.h"
#include "XpSharedPtr.h"

class BfDocument;

// Adds tiles to the pixmaps of a pane that have none. Makes no pixmap, but returns whether there is one of
// this type at each resolution of the pane. The caller holds the document's write lock.
bool BuildDisplayPixmap(const XpSharedPtr<BfDocument>& document, bfPixmapType type, int imageIndex);
