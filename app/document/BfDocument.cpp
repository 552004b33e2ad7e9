#include "BfDocument.h"

#include "BfDisplayDevelopment.h"
#include "BfNotificationManager.h"
#include "BfVersionThumbnail.h"
#include "CoveringSize.h"
#include "IVmImage.h"
#include "VmEngine.h"
#include "XpCropRotate.h"
#include "XpImageIoKTF_RAW.h"
#include "XpPathText.h"
#include "XpResize.h"
#include "XpSingleLock.h"
#include "XpTiffTagManager.h"

#include <functional>
#include <thread>

using namespace quor_velmic;

namespace {

std::mutex currentLock; // guards the next one
XpSharedPtr<BfDocument> currentDocument;

// A thread that makes calls for which the engine's threads must not wait.
class BackgroundThread
{
public:
    ~BackgroundThread() { Finish(); }

    void Finish()
    {
        std::thread thread;
        {
            const std::lock_guard guard(m_lock);
            thread.swap(m_thread);
        }
        if (thread.joinable())
            thread.join();
    }

    void Call(std::function<void()> call)
    {
        const std::lock_guard guard(m_lock);
        m_calls.push_back(std::move(call));
        if (m_isRunning)
            return;
        // The former thread has left its loop, and ends at once.
        if (m_thread.joinable())
            m_thread.join();
        m_thread = std::thread(&BackgroundThread::Run, this);
        m_isRunning = true;
    }

private:
    void Run()
    {
        std::unique_lock lock(m_lock);
        while (!m_calls.empty()) {
            const auto calls = std::exchange(m_calls, {});
            lock.unlock();
            for (const auto& call : calls)
                call();
            lock.lock();
        }
        m_isRunning = false;
    }

    std::mutex m_lock; // guards the rest
    std::vector<std::function<void()>> m_calls;
    std::thread m_thread;
    bool m_isRunning = false;
};

BackgroundThread& GetDeleter()
{
    static BackgroundThread thread;
    return thread;
}

} // namespace

XpSharedPtr<BfDocument> BfDocument::GetCurrent()
{
    const std::lock_guard guard(currentLock);
    return currentDocument;
}

void BfDocument::SetCurrent(XpSharedPtr<BfDocument> document)
{
    // The former document is freed without the lock: it waits for the engine, which asks for the current one.
    const std::lock_guard guard(currentLock);
    currentDocument.swap(document);
}

XpSharedPtr<BfDocument> BfDocument::Create(const XpSharedPtr<BfDocSummary>& summary)
{
    return {new BfDocument(summary), &BfDocument::Delete};
}

void BfDocument::Delete(BfDocument* document)
{
    if (BfEngineCall::IsRunning())
        GetDeleter().Call([document] { delete document; });
    else
        delete document;
}

void BfDocument::FinishDeletions()
{
    GetDeleter().Finish();
}

BfDocument::BfDocument(const XpSharedPtr<BfDocSummary>& summary) : m_summary(summary) {}

BfDocument::~BfDocument()
{
    ReleaseRenderBuffers();
}

bool BfDocument::IsLegacyRaw() const
{
    return XpGetExtension(GetSourcePath()).CompareNoCase(".KT2") == 0 ||
           XpImageIoKTF_RAW::IsPnx10File(GetSourcePath());
}

XpSharedPtr<IVmImage> BfDocument::GetEngineImage() const
{
    const std::lock_guard guard(m_lock);
    return m_engineImage;
}

void BfDocument::SetEngineImage(const XpSharedPtr<IVmImage>& image)
{
    if (image != GetEngineImage()) {
        ReleaseRenderBuffers();
        m_hasRendered = false;
        XpSharedPtr<IVmImage> former = image; // freed without the lock
        const std::lock_guard guard(m_lock);
        m_engineImage.swap(former);
    }
    const VmUserParameter* version = image ? image->GetVersion(image->GetCurrentVersion()) : nullptr;
    if (version)
        m_images[0].GetDevelopmentParameters().Set(*version, 0, 0, 50, 50);
}

bool BfDocument::SupportsFeature(int colorMode) const
{
    const auto image = GetEngineImage();
    return image && image->IsColorModeAvailable(colorMode);
}

void BfDocument::PostProgress(int percent)
{
    BfPostProgress(GetCurrent(), BF_NOTIFY_RENDERING_PROGRESS, percent);
}

void BfDocument::SetRoughPicture(std::function<void()> fill)
{
    const std::lock_guard guard(m_lock);
    m_fillDisplay.swap(fill); // the former one is freed without the lock
}

bool BfDocument::IsRoughPictureWaiting() const
{
    const std::lock_guard guard(m_lock);
    return bool(m_fillDisplay);
}

void BfDocument::FillDisplay()
{
    std::function<void()> fill;
    {
        const std::lock_guard guard(m_lock);
        fill.swap(m_fillDisplay);
    }
    if (fill)
        fill();
}

bool BfDocument::EndDisplay()
{
    m_display.reset();
    if (m_isRendering)
        PostProgress(100);
    return m_isRendering;
}

void BfDocument::StartRendering()
{
    const std::lock_guard guard(m_renderingLock);
    StartDisplay();
}

void BfDocument::ContinueRendering()
{
    const std::lock_guard guard(m_renderingLock);
    if (!m_display)
        StartDisplay();
}

void BfDocument::StartDisplay()
{
    EndDisplay();
    const auto image = GetEngineImage();
    if (!image)
        return;
    m_display = std::make_unique<BfDisplayDevelopment>(*this, image);
    // Set before the start, since a small picture may be finished before Start returns.
    m_isRendering = true;
    if (m_display->Start()) {
        StartOutdatedThumbnails(); // of a version that was left before it had its picture
        return;
    }
    m_isRendering = false;
    m_display.reset();
}

bool BfDocument::StopRendering()
{
    const std::lock_guard guard(m_renderingLock);
    return EndDisplay();
}

void BfDocument::ResumeRendering()
{
    // Waits for the end of any change. A development that began in the middle of one would show an outdated
    // picture, and ContinueRendering, which follows the change, would start no other.
    const XpSingleLock operation(&m_operationLock);
    const std::lock_guard guard(m_renderingLock);
    if (m_isRendering && !m_display)
        StartDisplay();
}

void BfDocument::ReleaseRenderBuffers()
{
    StopOutput();
    const std::lock_guard guard(m_renderingLock);
    m_versionThumbnails.clear();
    EndDisplay();
}

void BfDocument::WaitForFullRendering()
{
    std::array<VmHandle, 2> handles{VmHandleNone, VmHandleNone};
    {
        const std::lock_guard guard(m_renderingLock);
        if (m_display)
            handles = m_display->GetHandles();
    }
    for (const VmHandle handle : handles)
        WaitRendering(handle);
}

void BfDocument::StartVersionThumbnails()
{
    const std::lock_guard guard(m_renderingLock);
    m_versionThumbnails.clear();
    const BfVersionStack versions = *GetVersionStack();
    for (unsigned i = 0; i < versions.GetCount(); ++i)
        versions.GetAt(i)->ClearPreview(); // the file may hold another picture since
    StartOutdatedThumbnails();
}

void BfDocument::StartOutdatedThumbnails()
{
    const auto image = GetEngineImage();
    if (!image)
        return;
    std::erase_if(m_versionThumbnails,
                  [](const auto& thumbnail) { return !thumbnail->GetLook()->IsOutdated(); });
    const BfVersionStack versions = *GetVersionStack();
    for (unsigned i = 0; i < versions.GetCount(); ++i) {
        const XpSharedPtr<BfVersionData> version = versions.GetAt(i);
        const XpSharedPtr<BfVersionLook> look = version->GetLook();
        const bool isUnderWay = std::ranges::count(m_versionThumbnails, look, &BfVersionThumbnail::GetLook);
        if (version->GetId() == versions.GetEditedId() || !look->IsOutdated() || isUnderWay)
            continue;
        m_versionThumbnails.push_back(std::make_unique<BfVersionThumbnail>(*this, version));
        m_versionThumbnails.back()->Start(*image);
    }
}

XpSharedPtr<XpPixmapNSImageRGBA8> BfDocument::MakeVersionPreview()
{
    const auto display = m_images[0].GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
    if (!display || !display->GetXpPixmap())
        return {};
    XpSharedPtr<BfPixmap> upright;
    {
        const BfDisplayLock lock(*this);
        upright = display->Clone();
    }
    if (upright)
        upright->Rotate(0);
    if (!upright || upright->GetRotateDirection() != 0)
        return {};
    const XpPixmapNSImageRGBA8* picture = upright->GetXpPixmap();

    XpSize size = GetCameraPreviewSize(m_imageInformation.GetTagManager()).value_or(XpSize{1616, 1080});
    if (size.w < 1 || size.h < 1)
        size = {xpint32(int64_t{picture->width} * 1080 / picture->height), 1080};
    const auto [width, height] = GetCoveringSize({picture->width, picture->height}, {size.w, size.h});
    const int left = (width - size.w) / 2;
    const int top = (height - size.h) / 2;
    auto preview = std::make_shared<XpPixmapNSImageRGBA8>();
    if (preview->Create(width, height) != XpOK || ResizePixmap(preview.get(), picture) != XpOK ||
        CropPixmap(preview.get(), {left, top, left + size.w, top + size.h}) != XpOK)
        return {};
    return preview;
}

uint32_t EngineImageTypeFromFileKind(int kind)
{
    switch (kind) {
    case BF_FILE_KIND_RAW:
        return VmImageTypePNX;
    case BF_FILE_KIND_JPEG:
        return VmImageTypeJPEG;
    case BF_FILE_KIND_TIFF:
        return VmImageTypeTIFF;
    default:
        return 0;
    }
}

uint32_t EngineImageTypeFromFormatVersion(int version)
{
    if ((version & 0xF000) == 0x3000 || version == 0x2100)
        return VmImageTypePNX;
    if (version == 0x5000)
        return VmImageTypeJPEG;
    return version == 0x4000 ? uint32_t{VmImageTypeTIFF} : 0;
}
