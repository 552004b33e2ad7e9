#include "BfDocument.h"

#include "BfEngineRequest.h"
#include "BfNotificationManager.h"
#include "BfOutputColors.h"
#include "BfQuarterTurn.h"
#include "IVmImage.h"
#include "IVmRendererCallback.h"
#include "VmPlanarSet.h"
#include "VmRenderRequest.h"
#include "XpCropRotate.h"

#include <algorithm>
#include <functional>

using namespace quor_velmic;

namespace {

// Stores neighbouring pixels, the first of which lies at x, y. Called on any of the engine's threads.
using StorePixels = std::function<void(int x, int y, const BfOutputColors::Planes& pixels, int count)>;

// Hands on the tiles of one picture. They never overlap, so the engine's threads need no lock here.
class Receiver : public IVmRendererCallback
{
public:
    Receiver(const XpSharedPtr<BfDocument>& document, const VmRectT<int>& area, StorePixels store)
        : m_document(document), m_area(area), m_store(std::move(store))
    {
    }

    bool IsWhole() const
    {
        return !m_hasFailed && m_pixelCount == int64_t{m_area.GetWidth()} * m_area.GetHeight();
    }

private:
    void OnCompleteRendering(VmHandle, uint32_t, const VmPlanarSet* planes, const VmRectT<int>* rectInSet,
                             const VmRectT<int>* rectInImage) override
    {
        const int left = std::max(rectInImage->left, m_area.left);
        const int top = std::max(rectInImage->top, m_area.top);
        const int right = std::min(rectInImage->right, m_area.right);
        const int bottom = std::min(rectInImage->bottom, m_area.bottom);
        if (right < left)
            return;
        const int count = right - left + 1;
        for (int y = top; y <= bottom; ++y) {
            const auto row = [&](int plane) {
                return planes->GetPlanar(plane)->GetRow(rectInSet->top + y - rectInImage->top) +
                       rectInSet->left + left - rectInImage->left;
            };
            m_store(left - m_area.left, y - m_area.top, {row(0), row(1), row(2)}, count);
            m_pixelCount += count;
        }
    }

    void OnProgressRendering(VmHandle, uint32_t, double fraction) override
    {
        if (!m_document || m_document->GetFileKind() != BF_FILE_KIND_RAW)
            return;
        BfPostProgress(m_document, BF_COMMAND_SAVE, int(fraction * 100));
    }

    void OnErrorRendering(VmHandle, uint32_t, error) override { m_hasFailed = true; }

    const XpSharedPtr<BfDocument>& m_document;
    const VmRectT<int> m_area;
    const StorePixels m_store;
    std::atomic<int64_t> m_pixelCount = 0;
    std::atomic<bool> m_hasFailed = false;
};

} // namespace

std::stop_token BfDocument::GetOutputStop() const
{
    const std::lock_guard guard(m_lock);
    return m_outputStop.get_token();
}

void BfDocument::StopOutput()
{
    std::stop_source stop; // for those that begin later
    {
        const std::lock_guard guard(m_lock);
        m_outputStop.swap(stop);
    }
    stop.request_stop();
}

XpSharedPtr<XpPixmapBase>
BfDocument::DevelopForOutput(const XpSharedPtr<BfDocument>& document, IVmImage* image, int outputType,
                             XpColorSpace colorSpace, double angle, const VmUserParameter* parameters,
                             int mode, int orientation, const std::stop_token& stop, const XpRect& part)
{
    if (!parameters || !image)
        return {};
    const std::stop_token documentStop = document ? document->GetOutputStop() : std::stop_token();
    BfPostEvent(document, BF_COMMAND_SAVE);

    VmRectT<int> area = image->GetCropRect();
    if (mode != VmRenderModeFull) {
        const VmSizeT<int> size = image->GetEighthSize();
        area = {0, 0, size.width - 1, size.height - 1};
    }
    if (!part.IsRectEmpty())
        area = {area.left + part.left, area.top + part.top, area.left + part.right - 1,
                area.top + part.bottom - 1};
    if (area.IsEmpty())
        return {};
    // Pixels take their place and colour at once, while they are in the processor's cache, unless the picture
    // has to be turned before.
    const BfOutputColors colors(outputType, colorSpace);
    const bool isTurned = orientation != 0 || angle != 0;
    XpPixmapRGB16 developed;
    XpSharedPtr<XpPixmapBase> output;
    StorePixels store;
    if (isTurned) {
        const bool isSideways = orientation & 1;
        if (developed.CreateZeroed(isSideways ? area.GetHeight() : area.GetWidth(),
                                   isSideways ? area.GetWidth() : area.GetHeight()) != XpOK)
            return {};
        const BfTurnedPlaces places(developed.width, developed.height, orientation);
        store = [&developed, places](int x, int y, const BfOutputColors::Planes& pixels, int count) {
            uint16_t* to = developed.Row(0) + 3 * (places.first + x * places.right + y * places.below);
            for (int i = 0; i < count; ++i, to += 3 * places.right)
                for (size_t plane = 0; plane < pixels.size(); ++plane)
                    to[plane] = pixels[plane][i];
        };
    } else {
        output = colors.MakePixmap(area.GetWidth(), area.GetHeight());
        if (!output)
            return {};
        store = [&](int x, int y, const BfOutputColors::Planes& pixels, int count) {
            const ptrdiff_t place = ptrdiff_t{y} * area.GetWidth() + x;
            colors.ConvertPixels(pixels, count, output->buffer + place * colors.GetPixelBytes());
        };
    }

    {
        VmUserParameter settings = *parameters;
        Receiver receiver(document, area, store);
        VmRenderRequest request;
        request.image = image;
        request.parameter = &settings;
        request.callback = &receiver;
        request.requestWord = EngineImageTypeFromFormatVersion(image->GetFormatVersion()) | uint32_t(mode);
        request.focus = {1, 1};
        request.isTiled = true;
        BfEngineRequest work;
        if (!work.Start(request))
            return {};
        work.Wait(stop.stop_possible() ? stop : documentStop);
        if (!receiver.IsWhole())
            return {};
    }

    if (!isTurned)
        return output;
    if (angle != 0)
        RotatePixmap(&developed, angle);
    return colors.Convert(developed);
}

XpSharedPtr<XpPixmapBase> BfDocument::DevelopDocumentForOutput(const XpSharedPtr<BfDocument>& document,
                                                               int outputType, XpColorSpace colorSpace,
                                                               double angle, int orientation)
{
    if (!document)
        return {};
    const auto image = document->GetEngineImage();
    const auto parameters = document->GetImage(0)->GetDevelopmentParameters().Clone();
    return DevelopForOutput(document, image.get(), outputType, colorSpace, angle,
                            parameters->GetUserParameter(), VmRenderModeFull, orientation);
}

XpSharedPtr<XpPixmapBase> BfDocument::DevelopImageForOutput(const XpSharedPtr<BfDocument>& document,
                                                            IVmImage* image, int outputType,
                                                            XpColorSpace colorSpace,
                                                            const VmUserParameter* parameters,
                                                            const XpRect& part, const std::stop_token& stop)
{
    return DevelopForOutput(document, image, outputType, colorSpace, 0, parameters, VmRenderModeFull, 0, stop,
                            part);
}
