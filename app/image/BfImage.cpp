#include "BfImage.h"

#include "VmRows.h"

#include <algorithm>

BfHistograms CountHistograms(const XpPixmapNSImageRGBA8& pixmap, const XpRect& area)
{
    BfHistograms histograms;
    XpRect counted;
    if (!counted.IntersectRect(area, {0, 0, pixmap.width, pixmap.height}))
        return histograms;
    std::mutex lock;
    quor_velmic::VmForRows(counted.top, counted.bottom - 1, 64, [&](int top, int bottom) {
        BfHistograms counts;
        for (int y = top; y <= bottom; ++y) {
            const uint8_t* pixel = pixmap.Row(y) + ptrdiff_t{counted.left} * 4;
            for (const uint8_t* end = pixel + ptrdiff_t{counted.Width()} * 4; pixel != end; pixel += 4) {
                ++counts[0][pixel[0]];
                ++counts[1][pixel[1]];
                ++counts[2][pixel[2]];
                ++counts[3][(306 * pixel[0] + 600 * pixel[1] + 117 * pixel[2]) >> 10];
            }
        }
        const std::lock_guard guard(lock);
        for (size_t channel = 0; channel < counts.size(); ++channel)
            for (int value = 0; value < XpHistogram::GetSize(); ++value)
                histograms[channel][value] += counts[channel][value];
    });
    return histograms;
}

void BfImage::ResolutionPixmaps::SetSize(const XpSize& newSize)
{
    size = newSize;
    imageRect = XpRect({}, newSize);
    margin = 0;
}

XpRect BfImage::ResolutionPixmaps::TurnAsShown(XpRect rect, bfPixmapType type) const
{
    if (const auto found = pixmaps.find(type); found != pixmaps.end())
        rect.RotateQuadrant(found->second->GetRotateDirection(), size.w, size.h);
    return rect;
}

const BfImage::ResolutionPixmaps* BfImage::Find(bfImageResolution resolution) const
{
    const auto found = m_resolutions.find(resolution);
    return found == m_resolutions.end() ? nullptr : &found->second;
}

void BfImage::SetPixmap(const XpSharedPtr<BfPixmap>& pixmap, bfImageResolution resolution)
{
    pixmap->SetResolution(resolution);
    if (resolution == BF_RESOLUTION_PREVIEW)
        ComputeHistograms(pixmap->GetXpPixmap());

    XpSharedPtr<BfPixmap> former; // freed without the lock
    const std::lock_guard guard(m_lock);
    ResolutionPixmaps& entry = m_resolutions[resolution];
    former = std::exchange(entry.pixmaps[pixmap->GetPixmapType()], pixmap);
    if (pixmap->IsPrimary())
        entry.SetSize({pixmap->GetWidth(), pixmap->GetHeight()});
}

XpSharedPtr<BfPixmap> BfImage::GetPixmap(bfPixmapType type, bfImageResolution resolution) const
{
    const std::lock_guard guard(m_lock);
    if (const ResolutionPixmaps* entry = Find(resolution))
        if (const auto found = entry->pixmaps.find(type); found != entry->pixmaps.end())
            return found->second;
    return {};
}

XpSharedPtr<BfPixmap> BfImage::GetAnyPixmap(bfImageResolution resolution) const
{
    const std::lock_guard guard(m_lock);
    const ResolutionPixmaps* entry = Find(resolution);
    return entry && !entry->pixmaps.empty() ? entry->pixmaps.begin()->second : nullptr;
}

XpSharedPtr<BfPixmap> BfImage::GetSourcePixmap(bfImageResolution resolution) const
{
    const std::lock_guard guard(m_lock);
    if (const ResolutionPixmaps* entry = Find(resolution))
        for (const auto& [type, pixmap] : entry->pixmaps)
            if (pixmap->IsPrimary())
                return pixmap;
    return {};
}

void BfImage::RemovePixmapType(bfPixmapType type)
{
    const std::lock_guard guard(m_lock);
    for (auto& [resolution, entry] : m_resolutions)
        entry.pixmaps.erase(type);
}

void BfImage::SetColorSpace(bfPixmapType type, XpColorSpace colorSpace)
{
    const std::lock_guard guard(m_lock);
    for (auto& [resolution, entry] : m_resolutions)
        if (const auto found = entry.pixmaps.find(type); found != entry.pixmaps.end())
            found->second->SetColorSpace(colorSpace);
}

bool BfImage::HasResolution(bfImageResolution resolution) const
{
    const std::lock_guard guard(m_lock);
    return Find(resolution) != nullptr;
}

void BfImage::Clear()
{
    decltype(m_resolutions) former; // freed without the lock
    const std::lock_guard guard(m_lock);
    m_resolutions.swap(former);
}

std::vector<XpSharedPtr<BfPixmap>> BfImage::GetAllPixmaps() const
{
    std::vector<XpSharedPtr<BfPixmap>> pixmaps;
    const std::lock_guard guard(m_lock);
    for (const auto& [resolution, entry] : m_resolutions)
        for (const auto& [type, pixmap] : entry.pixmaps)
            pixmaps.push_back(pixmap);
    return pixmaps;
}

void BfImage::InvalidatePixmapType(bfPixmapType type)
{
    for (const auto& pixmap : GetAllPixmaps())
        if (pixmap->GetPixmapType() == type)
            pixmap->GetTileArray()->InvalidateAll();
    PropagateInvalidTiles();
}

void BfImage::InvalidateDerivedPixmaps()
{
    for (const auto& pixmap : GetAllPixmaps())
        if (!pixmap->IsPrimary())
            pixmap->GetTileArray()->InvalidateAll();
    PropagateInvalidTiles();
}

void BfImage::PropagateInvalidTiles()
{
    for (const auto& pixmap : GetAllPixmaps()) {
        auto source = pixmap->GetConvertSource();
        while (source && source->GetTileArray()->AreAllValid())
            source = source->GetConvertSource();
        if (source)
            pixmap->GetTileArray()->InvalidateAll();
    }
}

void BfImage::SetFullSize(const XpSize& size)
{
    const std::lock_guard guard(m_lock);
    m_resolutions[BF_RESOLUTION_FULL].SetSize(size);
}

void BfImage::SetImageRect(bfImageResolution resolution, const XpRect& rect)
{
    const std::lock_guard guard(m_lock);
    m_resolutions[resolution].imageRect = rect;
}

XpRect BfImage::GetImageRect(bfImageResolution resolution) const
{
    const std::lock_guard guard(m_lock);
    const ResolutionPixmaps* entry = Find(resolution);
    return entry ? entry->imageRect : XpRect();
}

void BfImage::SetAspectRect(bfImageResolution resolution, uint32_t aspectMode, const XpRect& rect)
{
    const std::lock_guard guard(m_lock);
    m_resolutions[resolution].aspectRects[aspectMode] = rect;
}

XpRect BfImage::GetAspectRect(bfImageResolution resolution, uint32_t aspectMode) const
{
    const std::lock_guard guard(m_lock);
    if (const ResolutionPixmaps* entry = Find(resolution))
        if (const auto found = entry->aspectRects.find(aspectMode); found != entry->aspectRects.end())
            return found->second;
    return {};
}

xpint32 BfImage::GetMargin(bfImageResolution resolution) const
{
    const std::lock_guard guard(m_lock);
    const ResolutionPixmaps* entry = Find(resolution);
    return entry ? entry->margin : 0;
}

XpRect BfImage::GetPixmapRect(bfPixmapType type, bfImageResolution resolution) const
{
    const std::lock_guard guard(m_lock);
    const ResolutionPixmaps* entry = Find(resolution);
    return entry ? entry->TurnAsShown(entry->imageRect, type) : XpRect();
}

XpRect BfImage::GetPixmapAspectRect(bfPixmapType type, bfImageResolution resolution,
                                    uint32_t aspectMode) const
{
    const XpRect rect = GetAspectRect(resolution, aspectMode);
    if (rect.IsRectEmpty())
        return rect;
    const std::lock_guard guard(m_lock);
    const ResolutionPixmaps* entry = Find(resolution);
    return entry ? entry->TurnAsShown(rect, type) : rect;
}

bool BfImage::MapPoint(XpPoint& point, bfPixmapType type, bfImageResolution from, bfImageResolution to) const
{
    if (from == to)
        return true;
    const auto source = GetPixmap(type, from);
    const auto target = GetPixmap(type, to);
    if (!source || !target)
        return false;
    const xpint32 sourceMargin = GetMargin(from);
    const xpint32 targetMargin = GetMargin(to);
    const auto map = [&](xpint32 value, xpint32 sourceSide, xpint32 targetSide) {
        const int64_t length = sourceSide - 2 * sourceMargin;
        const int64_t scaled = int64_t{value - sourceMargin} * (targetSide - 2 * targetMargin);
        return xpint32(targetMargin + (length ? scaled / length : 0));
    };
    point = {map(point.x, source->GetWidth(), target->GetWidth()),
             map(point.y, source->GetHeight(), target->GetHeight())};
    return true;
}

void BfImage::ComputeHistograms(const XpPixmapNSImageRGBA8* pixmap)
{
    if (!pixmap)
        return;
    const BfHistograms histograms = CountHistograms(*pixmap, {0, 0, pixmap->width, pixmap->height});
    const std::lock_guard guard(m_lock);
    m_histograms = histograms;
}

XpHistogram BfImage::GetHistogram(int channel) const
{
    const std::lock_guard guard(m_lock);
    return m_histograms[size_t(channel)];
}

XpHistogram BfImage::GetSecondaryHistogram(int channel) const
{
    const std::lock_guard guard(m_lock);
    return m_secondaryHistograms[size_t(channel)];
}

void BfImage::ClearHistograms()
{
    const std::lock_guard guard(m_lock);
    m_histograms = {};
}

uint32_t BfImage::GetAspectMode() const
{
    const std::lock_guard guard(m_lock);
    return m_aspectMode;
}

void BfImage::SetAspectMode(uint32_t mode)
{
    const std::lock_guard guard(m_lock);
    m_aspectMode = mode;
}

void BfImage::CopyTo(BfImage& target) const
{
    std::unique_lock guard(m_lock);
    auto resolutions = m_resolutions;
    const BfHistograms histograms = m_histograms;
    const BfHistograms secondaryHistograms = m_secondaryHistograms;
    guard.unlock();
    {
        const std::lock_guard targetGuard(target.m_lock);
        target.m_resolutions.swap(resolutions);
        target.m_histograms = histograms;
        target.m_secondaryHistograms = secondaryHistograms;
    }
    target.SetDevelopmentParameters(m_parameters);
}

XpResult BfImage::DetachPixmaps()
{
    XpResult result = XpOK;
    for (const auto resolution : {BF_RESOLUTION_SMALL, BF_RESOLUTION_PREVIEW, BF_RESOLUTION_FULL}) {
        const auto shared = GetAnyPixmap(resolution);
        if (!shared)
            continue;
        const auto copy = shared->Clone();
        if (!copy)
            result = XpErrNoMemory;
        const std::lock_guard guard(m_lock);
        auto& pixmaps = m_resolutions[resolution].pixmaps;
        if (copy)
            pixmaps[copy->GetPixmapType()] = copy;
        else
            pixmaps.erase(shared->GetPixmapType());
    }
    return result;
}

XpResult BfImage::CloneTo(BfImage& target) const
{
    CopyTo(target);
    return target.DetachPixmaps();
}
