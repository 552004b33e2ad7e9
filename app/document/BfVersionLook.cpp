#include "BfVersionLook.h"

#include "BfDisplayPixels.h"
#include "XpResize.h"
#include "XpSrgbConversion.h"

namespace {

constexpr XpSize thumbnailSize{48, 32};

} // namespace

XpSharedPtr<XpPixmapNSImageRGBA8> BfVersionLook::GetThumbnail() const
{
    const std::lock_guard guard(m_lock);
    return m_thumbnail;
}

bool BfVersionLook::IsOutdated() const
{
    const std::lock_guard guard(m_lock);
    return m_isOutdated;
}

void BfVersionLook::MakeThumbnail(const XpPixmapNSImageRGBA8* source)
{
    if (!source || !source->buffer)
        return;
    XpSize size;
    XpFitSize(source->width, source->height, thumbnailSize.w, thumbnailSize.h, size.w, size.h);
    auto thumbnail = std::make_shared<XpPixmapNSImageRGBA8>();
    if (thumbnail->Create(size.w, size.h) != XpOK || ResizePixmap(thumbnail.get(), source) != XpOK)
        return;
    const std::lock_guard guard(m_lock);
    m_thumbnail.swap(thumbnail);
    m_isOutdated = false;
}

void BfVersionLook::MakeThumbnail(const quor_velmic::VmPlanarSet* planes,
                                  const quor_velmic::VmRectT<int>& planeRect,
                                  const quor_velmic::VmRectT<int>& imageRect)
{
    XpPixmapNSImageRGBA8 picture;
    if (picture.Create(imageRect.GetWidth(), imageRect.GetHeight()) != XpOK)
        return;
    CopyPlanesToPixmapArea(&picture, 0, planes, planeRect, imageRect, imageRect, nullptr);
    ConvertWorkingSpaceToSrgb(&picture);
    MakeThumbnail(&picture);
}
