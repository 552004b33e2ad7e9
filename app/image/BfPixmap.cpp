#include "BfPixmap.h"

XpResult BfPixmap::Resize(xpint32 width, xpint32 height)
{
    // Before the new pixels are made: both at once may be more than there is memory for.
    m_pixmap.reset();
    auto pixmap = std::make_shared<XpPixmapNSImageRGBA8>();
    const XpResult result = pixmap->Create(width, height);
    if (result == XpOK)
        m_pixmap = std::move(pixmap);
    return result;
}

XpSharedPtr<BfPixmap> BfPixmap::CopyTo(const XpSharedPtr<BfPixmap>& target) const
{
    target->m_pixmap.reset(m_pixmap ? m_pixmap->Clone() : nullptr);
    if (m_pixmap && !target->m_pixmap)
        return {};
    if (m_pixmap)
        CopyProfile(*m_pixmap, *target->m_pixmap);
    CopyTileGrid(m_tileArray, target->m_tileArray);
    target->SetResolution(m_resolution);
    target->m_convertSource = m_convertSource;
    target->SetRotateDirection(m_rotateDirection);
    target->m_colorSpace = m_colorSpace;
    return target;
}

void BfPixmap::CopyProfile(const XpPixmapBase& from, const XpPixmapBase& to)
{
    to.GetPrivateHandle()->SetProfile(from.GetPrivateHandle()->GetProfile());
}
