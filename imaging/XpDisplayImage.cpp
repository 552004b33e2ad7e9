#include "XpDisplayImage.h"

#include "XpPixelMemory.h"

#include <cstdlib>

XpDisplayImage::XpDisplayImage(xpint32 w, xpint32 h, bool isPremultiplied)
    : pixels(static_cast<unsigned char*>(XpAllocatePixels(size_t(w) * size_t(h) * 4))), width(w), height(h),
      rowBytes(w * 4), premultiplied(isPremultiplied)
{
}

XpDisplayImage::~XpDisplayImage()
{
    std::free(pixels);
}

void XpDisplayImage::SetProfile(XpDisplayProfile profile)
{
    const std::lock_guard guard(m_lock);
    m_profile = profile;
}

XpDisplayProfile XpDisplayImage::GetProfile() const
{
    const std::lock_guard guard(m_lock);
    return m_profile;
}

void XpDisplayImage::NotifyUpdatedInRect(const XpRect& rect)
{
    XpRect inside;
    if (!inside.IntersectRect(rect, {0, 0, width, height}))
        return;
    const std::lock_guard guard(m_lock);
    ++m_changeCount;
}

unsigned XpDisplayImage::GetChangeCount() const
{
    const std::lock_guard guard(m_lock);
    return m_changeCount;
}
