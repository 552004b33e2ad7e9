#pragma once

#include "BcThumbnailItem.h"
#include "BfSingleInstance.h"

// Loads the thumbnails of the pictures that are on the screen, and no others. The browser owns it. Any thread
// may call the methods.
class CBcThumbnailImageLoader : public BfSingleInstance<CBcThumbnailImageLoader>
{
public:
    CBcThumbnailImageLoader();
    ~CBcThumbnailImageLoader();

    // The displayed list.
    void SetItems(XpSharedPtr<const BcThumbnailItems> items);
    // The part of it that is on the screen; the last one belongs to it.
    void SetVisibleRange(xpint32 first, xpint32 last);
    // It loads nothing before it is enabled, or while the grid moves.
    void SetEnabled(bool isEnabled);
};
