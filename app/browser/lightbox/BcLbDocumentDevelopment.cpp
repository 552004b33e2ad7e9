#include "BcLbDocument.h"

#include "BfDisplayPixels.h"
#include "BfDocument.h"
#include "BfEngineRequest.h"
#include "BfImageInformation.h"
#include "BfNotificationManager.h"
#include "FileHandle.h"
#include "IVmRendererCallback.h"
#include "OpenImage.h"
#include "VmRenderRequest.h"
#include "VmUserParameter.h"
#include "XpImageIo.h"
#include "XpStreamFile.h"

using namespace quor_velmic;

namespace {

// Held while a file is opened for the engine. Several at a time would take the memory of several, and the
// disk would read them all more slowly.
std::mutex readingLock;

// Gathers the tiles of one picture. They never overlap, so the engine's threads need no lock here.
class Receiver : public IVmRendererCallback
{
public:
    Receiver(const IVmImage& image, XpPixmapNSImageRGBA8& target, const XpRect& aspectRect,
             std::atomic<int>& progress)
        : m_orientation(image.GetRotation()), m_clip(image.GetCropRect()), m_target(target),
          m_aspectRect(aspectRect), m_progress(progress)
    {
    }

    bool IsWhole() const { return !m_hasFailed && m_pixelCount == int64_t{m_target.width} * m_target.height; }

private:
    void OnCompleteRendering(VmHandle, uint32_t, const VmPlanarSet* planes, const VmRectT<int>* rectInSet,
                             const VmRectT<int>* rectInImage) override
    {
        const XpRect written = CopyPlanesToPixmapArea(&m_target, m_orientation, planes, *rectInSet,
                                                      *rectInImage, m_clip, &m_aspectRect);
        m_pixelCount += int64_t{written.Width()} * written.Height();
    }

    void OnProgressRendering(VmHandle, uint32_t, double fraction) override
    {
        const int percent = int(fraction * 100);
        m_progress = percent;
        int last = m_announced;
        while (percent >= last + 10) {
            if (!m_announced.compare_exchange_weak(last, percent / 10 * 10))
                continue;
            BfPostLightboxEvent(BF_NOTIFY_LIGHTBOX_RENDERING_PROGRESS);
            return;
        }
    }

    void OnErrorRendering(VmHandle, uint32_t, error) override { m_hasFailed = true; }

    const int m_orientation;
    const VmRectT<int> m_clip;
    XpPixmapNSImageRGBA8& m_target;
    const XpRect& m_aspectRect;
    std::atomic<int>& m_progress;
    std::atomic<int> m_announced = 0; // percent
    std::atomic<int64_t> m_pixelCount = 0;
    std::atomic<bool> m_hasFailed = false;
};

XpSize GetUprightSize(const IVmImage& image, int orientation)
{
    const VmRectT<int> crop = image.GetCropRect();
    return orientation & 1 ? XpSize{crop.GetHeight(), crop.GetWidth()}
                           : XpSize{crop.GetWidth(), crop.GetHeight()};
}

} // namespace

XpSharedPtr<XpImageIo> BcLbDocument::CreateCodec() const
{
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(m_path);
    if (codec)
        codec->SetStop(m_stop.get_token());
    return codec;
}

XpSharedPtr<IVmImage> BcLbDocument::FindOrOpenImage(XpResult* error) const
{
    {
        const std::lock_guard lock(m_mutex);
        if (m_engineImage)
            return m_engineImage;
    }
    const std::lock_guard reading(readingLock);
    const FileHandle file(IsStopped() ? nullptr : XpOpenStream(m_path));
    std::unique_ptr<IVmImage> image;
    const uint32_t type = EngineImageTypeFromFileKind(BfGetFileKind(m_path));
    int code = file ? OpenImage(image, file.get(), type) : int(VmErrorUnreadable);
    if (code == VmErrorNone)
        code = image->Load(file.get(), m_stop.get_token());
    if (code == VmErrorNone)
        return image;
    if (error && code != VmErrorNoMemory)
        *error = code == VmErrorUnreadable ? XpErrFileRead : XpErrImageCodec;
    return {};
}

bool BcLbDocument::OpenEngineImage()
{
    if (!IsRaw())
        return LoadProperties(false);
    const XpSharedPtr<IVmImage> image = FindOrOpenImage();
    if (!image)
        return false;
    const XpSize size = GetUprightSize(*image, image->GetRotation());
    const std::lock_guard lock(m_mutex);
    m_engineImage = image;
    (void)m_viewport.SetImageSize(size);
    return true;
}

BcLbDocument::Pixels BcLbDocument::CreateDevelopedPixmap(int quality)
{
    Pixels picture;
    XpResult error = XpErrNoMemory; // unless there is another reason
    if (IsRaw()) {
        if (const XpSharedPtr<IVmImage> image = FindOrOpenImage(&error))
            picture = std::dynamic_pointer_cast<XpPixmapNSImageRGBA8>(
                BfDocument::DevelopForOutput(nullptr, image.get(), BF_PIXMAP_DISPLAY, XpColorSpaceSrgb, 0,
                                             image->GetVersion(image->GetCurrentVersion()),
                                             quality == 1 ? VmRenderModeRough : VmRenderModeFull,
                                             image->GetRotation(), m_stop.get_token()));
    } else if (const XpSharedPtr<XpImageIo> codec = CreateCodec()) {
        picture = quality == 1 ? codec->LoadScaled(m_path, previewBox, nullptr, true, true)
                               : codec->Load(m_path, 1, nullptr, true, true);
        error = codec->GetLastError();
    }
    if (!picture)
        Fail(error);
    return picture;
}

bool BcLbDocument::DevelopAndWait()
{
    {
        const std::lock_guard lock(m_mutex);
        if (m_developed)
            return false;
    }
    XpRect aspectRect;
    Pixels picture;
    XpResult error = XpErrNoMemory; // unless there is another reason
    if (IsRaw()) {
        picture = DevelopRawFile(aspectRect, error);
    } else if (const XpSharedPtr<XpImageIo> codec = CreateCodec()) {
        picture = codec->Load(m_path, 1, nullptr, true, true);
        error = codec->GetLastError();
        m_isIncomplete = codec->IsIncomplete();
    }
    if (!picture) {
        m_isIncomplete = error != XpErrNoMemory && !IsStopped();
        Fail(error);
    }
    m_progress = 0;
    return picture && SetPicture(&BcLbDocument::m_developed, picture, aspectRect);
}

BcLbDocument::Pixels BcLbDocument::DevelopRawFile(XpRect& aspectRect, XpResult& error)
{
    const XpSharedPtr<IVmImage> image = FindOrOpenImage(&error);
    VmUserParameter* const settings = image ? image->GetVersion(image->GetCurrentVersion()) : nullptr;
    if (!settings)
        return {};
    {
        const std::lock_guard lock(m_mutex);
        if (!m_properties.settings)
            m_properties.settings = std::make_shared<const VmUserParameter>(*settings);
    }
    const VmRectT<int> crop = image->GetCropRect();
    aspectRect = ComputeAspectRect(GetProperties().aspectClass,
                                   {crop.left, crop.top, crop.right + 1, crop.bottom + 1});
    aspectRect.RotateQuadrant(image->GetRotation(), crop.GetWidth(), crop.GetHeight());

    const XpSize size = GetUprightSize(*image, image->GetRotation());
    auto picture = std::make_shared<XpPixmapNSImageRGBA8>();
    if (picture->Create(size.w, size.h) != XpOK)
        return {};
    Receiver receiver(*image, *picture, aspectRect, m_progress);
    VmRenderRequest request;
    request.image = image.get();
    request.parameter = settings;
    request.callback = &receiver;
    request.requestWord = VmImageTypePNX | VmRenderModeFull;
    BfEngineRequest work;
    if (!work.Start(request))
        return {};
    work.Wait(m_stop.get_token());
    return receiver.IsWhole() ? picture : Pixels();
}
