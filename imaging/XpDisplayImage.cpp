#include "XpDisplayImage.h"

#include "XpPixelMemory.h"
#include "XpProcessorCount.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <system_error>
#include <thread>
#include <vector>

// The system hands out memory when it is first written, and takes longer for that than the writing does. So
// several threads share a large picture.
static void FillWhite(unsigned char* pixels, size_t bytes)
{
    constexpr size_t piece = size_t{4} << 20;
    std::atomic<size_t> next = 0;
    const auto fill = [&] {
        for (size_t from = next.fetch_add(piece); from < bytes; from = next.fetch_add(piece))
            std::memset(pixels + from, 0xFF, std::min(piece, bytes - from));
    };
    std::vector<std::jthread> helpers;
    try {
        for (size_t i = 1; i < std::min<size_t>(XpGetProcessorCount(), bytes / piece); ++i)
            helpers.emplace_back(fill);
    } catch (const std::system_error&) {
        // The system gives no more threads: those that are there do it all.
    }
    fill();
}

static unsigned char* AllocateWhite(xpint32 width, xpint32 height)
{
    const size_t bytes = size_t(width) * size_t(height) * 4;
    auto* pixels = static_cast<unsigned char*>(XpAllocatePixels(bytes));
    if (pixels)
        FillWhite(pixels, bytes);
    return pixels;
}

XpDisplayImage::XpDisplayImage(xpint32 w, xpint32 h, bool isPremultiplied)
    : pixels(AllocateWhite(w, h)), width(w), height(h), rowBytes(w * 4), premultiplied(isPremultiplied)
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
