#include "XpDisplayImage.h"

#include "XpPixelMemory.h"

#include <algorithm>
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
    const XpRect inside(std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, width),
                        std::min(rect.bottom, height));
    if (inside.right <= inside.left || inside.bottom <= inside.top)
        return;
    const std::lock_guard guard(m_lock);
    ++m_changeCount;
    const bool first = m_changed.right <= m_changed.left;
    m_changed =
        first ? inside
              : XpRect(std::min(m_changed.left, inside.left), std::min(m_changed.top, inside.top),
                       std::max(m_changed.right, inside.right), std::max(m_changed.bottom, inside.bottom));
}

unsigned XpDisplayImage::GetChangeCount() const
{
    const std::lock_guard guard(m_lock);
    return m_changeCount;
}

XpRect XpDisplayImage::TakeChanges()
{
    const std::lock_guard guard(m_lock);
    return std::exchange(m_changed, XpRect());
}
