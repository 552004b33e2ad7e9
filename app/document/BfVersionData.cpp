#include "BfVersionData.h"

#include "BfDisplayPixels.h"
#include "IVmImage.h"
#include "XpResize.h"
#include "XpSrgbConversion.h"

namespace {

constexpr XpSize thumbnailSize{48, 32};

} // namespace

BfVersionData::BfVersionData(const BfVersionData& other) : m_id(other.m_id), m_parameters(other.m_parameters)
{
    const std::lock_guard guard(other.m_lock);
    m_thumbnail = other.m_thumbnail;
    m_preview = other.m_preview;
    m_modified = other.m_modified;
}

XpSharedPtr<BfVersionData> BfVersionData::Clone() const
{
    return XpSharedPtr<BfVersionData>(new BfVersionData(*this));
}

void BfVersionData::Set(quor_velmic::IVmImage& image, xpint32 id)
{
    const quor_velmic::VmUserParameter& version = *image.GetVersion(id);
    const quor_velmic::VmUserParameter& asShot = *image.GetVersion(0);
    m_id = id;
    m_parameters.Set(version, asShot.enableKVD, asShot.KVDAnkle, asShot.KVDShoulder, asShot.KVDShadowDetail);
    m_parameters.AddColorModes(image);
    XpDateTime date;
    date.Parse(version.date.c_str(), "%04d:%02d:%02d %02d:%02d:%02d");
    const std::lock_guard guard(m_lock);
    m_modified = date;
}

XpDateTime BfVersionData::GetModified() const
{
    const std::lock_guard guard(m_lock);
    return m_modified;
}

void BfVersionData::SetModified(const XpDateTime& date)
{
    const std::lock_guard guard(m_lock);
    m_modified = date;
}

XpSharedPtr<XpPixmapNSImageRGBA8> BfVersionData::GetThumbnail() const
{
    const std::lock_guard guard(m_lock);
    return m_thumbnail;
}

void BfVersionData::MakeThumbnail(const XpPixmapNSImageRGBA8* source)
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
}

void BfVersionData::MakeThumbnail(const quor_velmic::VmPlanarSet* planes,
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

XpSharedPtr<XpPixmapNSImageRGBA8> BfVersionData::GetPreview() const
{
    const std::lock_guard guard(m_lock);
    return m_preview;
}

void BfVersionData::SetPreview(const XpPixmapNSImageRGBA8* picture)
{
    if (!picture || !picture->buffer)
        return;
    XpSharedPtr<XpPixmapNSImageRGBA8> copy(picture->Clone());
    const std::lock_guard guard(m_lock);
    m_preview.swap(copy);
}

void BfVersionData::ClearPreview()
{
    XpSharedPtr<XpPixmapNSImageRGBA8> former; // goes without the lock
    const std::lock_guard guard(m_lock);
    m_preview.swap(former);
}
