#pragma once

#include "BfImage.h"
#include "XpSharedPtr.h"

class BfDocument;

// Gives the pixmaps of a pane their tiles where they have none. True when the pane has a pixmap of the type
// wherever it has one at all; it makes none. The caller holds the document's write lock.
bool BuildDisplayPixmap(const XpSharedPtr<BfDocument>& document, bfPixmapType type, int imageIndex);
