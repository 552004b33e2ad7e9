#include "BfVersionData.h"

#include "IVmImage.h"

BfVersionData::BfVersionData(const BfVersionData& other) : m_id(other.m_id), m_parameters(other.m_parameters)
{
    const std::lock_guard guard(other.m_lock);
    m_look = other.m_look;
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

XpSharedPtr<BfVersionLook> BfVersionData::GetLook() const
{
    const std::lock_guard guard(m_lock);
    return m_look;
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
    auto look = std::make_shared<BfVersionLook>(GetThumbnail());
    XpSharedPtr<XpPixmapNSImageRGBA8> former; // both are freed without the lock
    const std::lock_guard guard(m_lock);
    m_look.swap(look);
    m_preview.swap(former);
}
