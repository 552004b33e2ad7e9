#include "BfPixmapCache.h"

#include "BfQuarterTurn.h"
#include "XpCropRotate.h"

XpSharedPtr<BfPixmap> BfPixmapCache::Clone() const
{
    return CopyTo(std::make_shared<BfPixmapCache>(m_pixmapType));
}

void BfPixmapCache::Rotate(int direction)
{
    const int turns = (direction - GetRotateDirection()) & 3;
    if (turns == 0 || !m_pixmap)
        return;
    const xpint32 width = GetWidth();
    const xpint32 height = GetHeight();
    const bool isSideways = turns != 2;
    auto turned = std::make_shared<XpPixmapNSImageRGBA8>();
    if (turned->CreateZeroed(isSideways ? height : width, isSideways ? width : height) != XpOK)
        return;
    TurnPixmap(*m_pixmap, *turned, turns);
    CopyProfile(*m_pixmap, *turned);
    turned->NotifyUpdated();
    m_pixmap = std::move(turned);
    GetTileArray()->RotateTiles(width, height, turns);
    SetRotateDirection(direction);
}

void BfPixmapCache::RotateByAngle(double degrees)
{
    if (m_pixmap)
        RotatePixmap(m_pixmap.get(), degrees);
}
