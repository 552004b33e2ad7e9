#include "BfDocument.h"

#include "BfEngineRequest.h"
#include "BfNotificationManager.h"
#include "BfOutputColors.h"
#include "BfQuarterTurn.h"
#include "IVmImage.h"
#include "IVmRendererCallback.h"
#include "VmEngine.h"
#include "VmPlanarSet.h"
#include "VmRenderRequest.h"
#include "XpCropRotate.h"

#include <algorithm>

using namespace quor_velmic;

namespace {

// Gathers the tiles of one picture. They never overlap, so the engine's threads need no lock here.
class Receiver : public IVmRendererCallback
{
public:
    Receiver(const XpSharedPtr<BfDocument>& document, XpPixmapRGB16& target, const VmRectT<int>& area)
        : m_document(document), m_target(target), m_area(area)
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
        for (int y = top; y <= bottom; ++y) {
            const auto row = [&](int plane) {
                return planes->GetPlanar(plane)->GetRow(rectInSet->top + y - rectInImage->top) +
                       rectInSet->left + left - rectInImage->left;
            };
            const uint16_t* r = row(0);
            const uint16_t* g = row(1);
            const uint16_t* b = row(2);
            uint16_t* out = m_target.Row(y - m_area.top) + ptrdiff_t{3} * (left - m_area.left);
            for (int x = 0; x <= right - left; ++x, out += 3) {
                out[0] = r[x];
                out[1] = g[x];
                out[2] = b[x];
            }
            m_pixelCount += right - left + 1;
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
    XpPixmapRGB16& m_target;
    const VmRectT<int> m_area;
    std::atomic<int64_t> m_pixelCount = 0;
    std::atomic<bool> m_hasFailed = false;
};

XpSharedPtr<XpPixmapBase> ConvertForOutput(const XpPixmapRGB16& developed, int outputType,
                                           XpColorSpace colorSpace)
{
    switch (outputType) {
    case BF_PIXMAP_RGB8:
        return ConvertToRGB8(developed, colorSpace);
    case BF_PIXMAP_RGB16:
        return ConvertToRGB16(developed, colorSpace);
    case BF_PIXMAP_YCBCR8:
        return ConvertToYCbCr8(developed, colorSpace);
    case BF_PIXMAP_DISPLAY:
        return ConvertToRGBA8(developed, colorSpace);
    default:
        return {};
    }
}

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

XpSharedPtr<XpPixmapBase> BfDocument::DevelopForOutput(const XpSharedPtr<BfDocument>& document,
                                                       IVmImage* image, int outputType,
                                                       XpColorSpace colorSpace, double angle,
                                                       const VmUserParameter* parameters, int mode,
                                                       int orientation, const std::stop_token& stop)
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
    XpPixmapRGB16 developed;
    if (area.IsEmpty() || developed.Create(area.GetWidth(), area.GetHeight()) != XpOK)
        return {};

    {
        VmUserParameter settings = *parameters;
        Receiver receiver(document, developed, area);
        VmRenderRequest request;
        request.image = image;
        request.parameter = &settings;
        request.callback = &receiver;
        request.requestWord = EngineImageTypeFromFormatVersion(image->GetFormatVersion()) | uint32_t(mode);
        request.focus = {1, 1};
        BfEngineRequest work;
        if (!work.Start(request))
            return {};
        work.Wait(stop.stop_possible() ? stop : documentStop);
        if (!receiver.IsWhole())
            return {};
    }

    if (orientation != 0) {
        XpPixmapRGB16 turned;
        const bool isSideways = orientation & 1;
        if (turned.Create(isSideways ? developed.height : developed.width,
                          isSideways ? developed.width : developed.height) != XpOK)
            return {};
        TurnPixmap(developed, turned, orientation);
        developed.Swap(turned);
    }
    if (angle != 0)
        RotatePixmap(&developed, angle);
    return ConvertForOutput(developed, outputType, colorSpace);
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
                                                            int orientation, const std::stop_token& stop)
{
    return DevelopForOutput(document, image, outputType, colorSpace, 0, parameters, VmRenderModeFull,
                            orientation, stop);
}
