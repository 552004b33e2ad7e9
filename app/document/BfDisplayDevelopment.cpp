#include "BfDisplayDevelopment.h"

#include "BfConfiguration.h"
#include "BfDisplayPixels.h"
#include "BfDocument.h"
#include "BfNotificationManager.h"
#include "BfPixmapCache.h"
#include "IVmImage.h"
#include "VmDevelopmentCache.h"
#include "VmRows.h"
#include "XpReadLock.h"

using namespace quor_velmic;

struct BfDisplayDevelopment::Result
{
    XpSharedPtr<BfDocument> document; // empty when the program has no current one
    const VmPlanarSet* planes;
    const VmRectT<int>& planeRect;
    const VmRectT<int>& imageRect;
};

namespace {

// From this scale on the rough picture, an eighth of the full one, is too blurred to judge anything.
constexpr double tooLargeForRough = 0.5;

// Posts an event that stops at the first observer that handles it.
void PostToOne(const XpSharedPtr<BfDocument>& sender, bfNotificationCode code)
{
    BfPostNotification(std::make_shared<BfNotificationInternal>(sender, code, nullptr, false, false));
}

} // namespace

BfDisplayDevelopment::BfDisplayDevelopment(BfDocument& document, const XpSharedPtr<IVmImage>& image)
    : m_document(document), m_image(image),
      m_display(document.GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL)),
      m_version(document.GetVersionStack()->Find(document.GetVersionStack()->GetEditedId())),
      m_orientation(document.GetImageInformation()->GetOrientation())
{
    const uint32_t aspect = document.GetImage(0)->GetAspectMode();
    if (IsFramed(aspect))
        m_aspectRect = document.GetImage(0)->GetPixmapAspectRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL,
                                                                 aspect & BF_ASPECT_MODE_MASK);
}

bool BfDisplayDevelopment::Start()
{
    // An earlier development, which was given up, may have left a rough picture that isn't on the display
    // yet. Taking the lock puts it there, before the new tiles come.
    if (m_document.IsRoughPictureWaiting()) {
        const BfDisplayLock display(m_document);
    }
    m_image->GetCache().keepsCleanMosaic = true; // for the next step of a slider
    const auto parameters = m_document.GetImage(0)->GetDevelopmentParameters().Clone();
    VmRenderRequest request;
    request.image = m_image.get();
    request.parameter = parameters->GetUserParameter();
    request.callback = this;
    request.focus = GetFocus();
    const uint32_t type = EngineImageTypeFromFileKind(m_document.GetFileKind());
    if (type == VmImageTypePNX) {
        request.requestWord = type | VmRenderModeRough;
        // Set before the start, since a small picture may be finished before Start returns.
        m_isRoughAwaited = IsRoughPictureWanted();
        // Without memory for them all, tiles are shown as they come.
        if (m_display && m_display->GetXpPixmap() && !IsRoughPictureOffered())
            (void)m_gathered.CreateZeroed(m_display->GetWidth(), m_display->GetHeight());
        m_document.m_isGathering = m_gathered.buffer != nullptr;
        if (!m_rough.Start(request))
            m_isRoughAwaited = false; // the full picture comes all the same
    }
    request.requestWord = type | VmRenderModeFull;
    return m_full.Start(request);
}

VmPointT<int> BfDisplayDevelopment::GetFocus() const
{
    XpRect visible = m_document.GetViewSettings()->GetVisibleRect();
    if (!m_display || visible.IsRectEmpty())
        return {m_image->GetWidth() / 2, m_image->GetHeight() / 2};
    visible.RotateQuadrantInverse(m_orientation, m_display->GetWidth(), m_display->GetHeight());
    return {m_image->GetCropRect().left + (visible.left + visible.right) / 2,
            m_image->GetCropRect().top + (visible.top + visible.bottom) / 2};
}

bool BfDisplayDevelopment::IsRoughPictureOffered()
{
    const BfConfiguration* const configuration = BfGetConfiguration();
    return !configuration || configuration->GetUsePreDevelopment();
}

bool BfDisplayDevelopment::IsRoughPictureWanted() const
{
    const bool isSharpPictureThere =
        m_document.HasRenderedImage() && m_document.GetViewSettings()->GetScale() >= tooLargeForRough;
    return m_display && !isSharpPictureThere && IsRoughPictureOffered();
}

void BfDisplayDevelopment::OnCompleteRendering(VmHandle, uint32_t mode, const VmPlanarSet* planes,
                                               const VmRectT<int>* rectInSet, const VmRectT<int>* rectInImage)
{
    const BfEngineCall call;
    const Result result{BfDocument::GetCurrent(), planes, *rectInSet, *rectInImage};
    if (result.document && result.document.get() != &m_document)
        return;
    if (mode == VmRenderModeRough)
        ShowRoughPicture(result);
    else
        ShowTile(result);
}

void BfDisplayDevelopment::ShowRoughPicture(const Result& result)
{
    const int width = result.imageRect.GetWidth();
    const int height = result.imageRect.GetHeight();
    const bool isSideways = m_orientation & 1;
    const auto picture = std::make_shared<BfPixmapCache>(BF_PIXMAP_DISPLAY);
    if (picture->Resize(isSideways ? height : width, isSideways ? width : height) != XpOK)
        return;
    picture->SetRotateDirection(m_orientation);
    CopyPlanesToPixmapArea(picture->GetXpPixmap(), m_orientation, result.planes, result.planeRect,
                           result.imageRect, result.imageRect, nullptr);
    m_document.GetImage(0)->SetPixmap(picture, BF_RESOLUTION_PREVIEW);
    m_document.GetImage(0)->SetPixmap(picture, BF_RESOLUTION_SMALL);
    // The display is only filled when somebody reads it: windows show the small picture itself, and tiles
    // soon cover the whole display.
    if (m_isRoughAwaited) {
        m_document.SetRoughPicture([display = m_display, picture, finished = m_finished] {
            ScalePixmapNearest(display->GetXpPixmap(), picture->GetXpPixmap(), *finished);
        });
        DropCoveredRoughPicture();
    }
    if (!m_document.m_isGathering)
        m_document.m_hasRendered = true;
    m_document.m_isRoughShown = m_isRoughAwaited.exchange(false);
    PostToOne(result.document, BF_NOTIFY_RENDERING_COMPLETED);
    BfPostEvent(result.document, BF_NOTIFY_NAVIGATOR_IMAGE_UPDATED);
    if (m_version) {
        m_version->GetLook()->MakeThumbnail(result.planes, result.planeRect, result.imageRect);
        BfPostEvent(result.document, BF_NOTIFY_VERSION_THUMBNAIL_UPDATED);
    }
    PostToOne(result.document, BF_NOTIFY_HISTOGRAM_UPDATED);
}

void BfDisplayDevelopment::ShowTile(const Result& result)
{
    if (!m_display)
        return;
    const bool isGathered = m_gathered.buffer;
    {
        // Several tiles are copied at the same time. Only whoever reads or changes the whole display needs it
        // alone.
        const XpReadLock lock(m_document.GetRenderResultLock());
        const XpRect written =
            CopyPlanesToPixmapArea(isGathered ? &m_gathered : m_display->GetXpPixmap(), m_orientation,
                                   result.planes, result.planeRect, result.imageRect, m_image->GetCropRect(),
                                   m_aspectRect ? &*m_aspectRect : nullptr);
        const std::lock_guard guard(m_lock);
        m_finished->push_back(written);
    }
    if (m_isRoughAwaited || isGathered)
        return;
    m_document.m_hasRendered = true;

    const bool isRaw = m_document.GetFileKind() == BF_FILE_KIND_RAW;
    if (!isRaw) {
        // JPEG and TIFF files have no rough picture for the histogram and the navigator.
        m_document.GetImage(0)->ComputeHistograms(m_display->GetXpPixmap());
        MakeSmallPicture();
        PostToOne(result.document, BF_NOTIFY_HISTOGRAM_UPDATED);
    }
    PostToOne(result.document, BF_NOTIFY_RENDERING_COMPLETED);
    if (!isRaw)
        BfPostEvent(result.document, BF_NOTIFY_NAVIGATOR_IMAGE_UPDATED);
}

void BfDisplayDevelopment::ShowGatheredPicture()
{
    if (!m_gathered.buffer)
        return;
    {
        const BfDisplayLock lock(m_document);
        const XpPixmapNSImageRGBA8& display = *m_display->GetXpPixmap();
        // Where there was no memory for a tile, the old picture stays.
        VmForRows(0, int(m_finished->size()) - 1, 1, [&](int first, int last) {
            for (int i = first; i <= last; ++i) {
                const XpRect& part = (*m_finished)[size_t(i)];
                for (xpint32 y = part.top; y < part.bottom; ++y)
                    std::copy_n(m_gathered.Row(y) + ptrdiff_t{4} * part.left, ptrdiff_t{4} * part.Width(),
                                display.Row(y) + ptrdiff_t{4} * part.left);
            }
        });
        BfPixmap::CopyProfile(m_gathered, display);
        display.NotifyUpdated();
    }
    m_gathered.Destroy();
    m_document.m_hasRendered = true;
    PostToOne(BfDocument::GetCurrent(), BF_NOTIFY_RENDERING_COMPLETED);
}

// Forgets the rough picture once tiles cover the whole display. Where there was no memory for a tile, it is
// still needed.
void BfDisplayDevelopment::DropCoveredRoughPicture()
{
    int64_t missing = m_display ? int64_t{m_display->GetWidth()} * m_display->GetHeight() : 0;
    {
        const std::lock_guard guard(m_lock);
        for (const XpRect& part : *m_finished)
            missing -= int64_t{part.Width()} * part.Height();
    }
    if (missing <= 0)
        m_document.SetRoughPicture({});
}

void BfDisplayDevelopment::MakeSmallPicture() const
{
    constexpr xpint32 longestSide = 480; // twice that of a navigator on a fine screen
    const xpint32 width = m_display->GetWidth();
    const xpint32 height = m_display->GetHeight();
    XpSize size;
    XpFitSize(width, height, std::min(width, longestSide), std::min(height, longestSide), size.w, size.h);
    const auto picture = std::make_shared<BfPixmapCache>(BF_PIXMAP_DISPLAY);
    if (picture->Resize(size.w, size.h) != XpOK)
        return;
    picture->SetRotateDirection(m_orientation);
    ScalePixmapNearest(picture->GetXpPixmap(), m_display->GetXpPixmap());
    m_document.GetImage(0)->SetPixmap(picture, BF_RESOLUTION_SMALL);
}

void BfDisplayDevelopment::OnProgressRendering(VmHandle, uint32_t mode, double fraction)
{
    const BfEngineCall call;
    if (mode != VmRenderModeFull) {
        // The rough development may have ended without a picture: then the tiles are shown without it.
        const auto current = BfDocument::GetCurrent();
        if (fraction > 0.9999 && m_isRoughAwaited.exchange(false) &&
            (!current || current.get() == &m_document))
            PostToOne(current, BF_NOTIFY_RENDERING_COMPLETED);
        return;
    }
    int percent = int(fraction * 100);
    if (fraction > 0.9999) {
        percent = 100;
        ShowGatheredPicture();
        DropCoveredRoughPicture();
        m_document.m_isRendering = false;
        if (m_display)
            m_display->GetTileArray()->ValidateAll();
    }
    BfDocument::PostProgress(percent);
}
