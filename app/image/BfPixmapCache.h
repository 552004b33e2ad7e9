#pragma once

#include "BfPixmap.h"

// A pixmap for windows: of a document, a histogram, a print or the lightbox.
class BfPixmapCache : public BfPixmap
{
public:
    explicit BfPixmapCache(bfPixmapType type) : m_pixmapType(type) {}
    // Uses these pixels, without a copy.
    explicit BfPixmapCache(const XpSharedPtr<XpPixmapNSImageRGBA8>& pixels) { m_pixmap = pixels; }

    bfPixmapType GetPixmapType() const override { return m_pixmapType; }
    XpSharedPtr<BfPixmap> Clone() const override;
    void Rotate(int direction) override;

    // Turns the picture inside its frame by -90 to 90 degrees, clockwise on screen for positive ones, and
    // enlarges it just enough to fill the frame. Tiles and direction stay.
    void RotateByAngle(double degrees);

private:
    bfPixmapType m_pixmapType = BF_PIXMAP_DISPLAY;
};
