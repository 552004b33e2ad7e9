#include "BfImageInformation.h"

#include "BfImage.h"
#include "XpTiffTagManager.h"

XpSharedPtr<XpTiffTagManager> BfImageInformation::GetTagManager() const
{
    const std::lock_guard lock(m_lock);
    return m_tagManager;
}

void BfImageInformation::SetTagManager(XpSharedPtr<XpTiffTagManager> tags)
{
    const std::lock_guard lock(m_lock);
    m_tagManager.swap(tags); // the old tags are freed without the lock
}

XpForeignSegments BfImageInformation::GetForeignSegments() const
{
    const std::lock_guard lock(m_lock);
    return m_foreignSegments;
}

void BfImageInformation::SetForeignSegments(XpForeignSegments segments)
{
    const std::lock_guard lock(m_lock);
    m_foreignSegments.swap(segments);
}

bool BfImageInformation::CanBeFramed() const
{
    // Cameras don't frame pictures whose preview has 1616 x 1080 or 1620 x 1080 pixels.
    const uint32_t aspectClass = m_aspectClass;
    return aspectClass != 0x1650438 && aspectClass != 0x1654438;
}

std::optional<XpSize> GetCameraPreviewSize(const XpSharedPtr<XpTiffTagManager>& tags)
{
    const XpTiffTagIFD* makerNote = tags ? tags->GetMakerNoteIFD() : nullptr;
    if (!makerNote)
        return {};
    constexpr uint16_t previewSize = 45100; // height, then width
    return XpSize{xpint32(makerNote->GetLong(previewSize, false, 1)),
                  xpint32(makerNote->GetLong(previewSize, false, 0))};
}

uint32_t ComputeAspectClass(const XpSharedPtr<XpTiffTagManager>& tags)
{
    if (!tags)
        return 0;
    const XpSize size = GetCameraPreviewSize(tags).value_or(XpSize());
    if (size.w <= 0 || size.h <= 0)
        return BF_ASPECT_FULL;

    struct Preview
    {
        xpint32 width;
        bfImageAspectMode mode;
    };
    constexpr Preview previews[] = {
        {1440, BF_ASPECT_4_3}, {1616, BF_ASPECT_FULL}, {1620, BF_ASPECT_FULL}, {1920, BF_ASPECT_16_9}};
    for (const Preview& preview : previews)
        if (size == XpSize{preview.width, 1080})
            return preview.mode | uint32_t(size.w) << 12 | uint32_t(size.h);

    struct Shape
    {
        double narrowest;
        double widest;
        bfImageAspectMode mode;
    };
    constexpr Shape shapes[] = {{16.0 / 9 * 0.95, 16.0 / 9 / 0.95, BF_ASPECT_16_9},
                                {4.0 / 3 * 0.95, 4.0 / 3 / 0.95, BF_ASPECT_4_3},
                                {0.95, 1 / 0.95, BF_ASPECT_1_1}};
    const double ratio = double(size.w) / size.h;
    for (const Shape& shape : shapes)
        if (ratio >= shape.narrowest && ratio <= shape.widest)
            return shape.mode;
    return BF_ASPECT_FULL;
}

XpRect ComputeAspectRect(uint32_t aspectMode, const XpRect& full)
{
    XpRect rect = full;
    switch (aspectMode & BF_ASPECT_MODE_MASK) {
    case BF_ASPECT_16_9:
        rect = {0, 0, 16, 9};
        break;
    case BF_ASPECT_4_3:
        rect = {0, 0, 4, 3};
        break;
    case BF_ASPECT_1_1:
        rect = {0, 0, 1, 1};
        break;
    }
    rect.FitInto(full);
    if ((aspectMode & BF_ASPECT_MODE_MASK) == BF_ASPECT_16_9) {
        // In whole blocks of the camera's encoder, counted on the sensor.
        const xpint32 height = (rect.Height() + 7) & ~7;
        rect.top &= ~7;
        rect.bottom = rect.top + height;
        rect.IntersectRect(rect, full);
    }
    rect.OffsetRect(-full.left, -full.top);
    return rect;
}
