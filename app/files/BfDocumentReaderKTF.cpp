#include "BfDocumentReaderKTF.h"

#include "BfDocument.h"
#include "IVmImage.h"
#include "VmColorMode.h"
#include "XpImageIoKTF_RAW.h"

namespace {

// Cameras cut their pictures of other shapes out of the middle.
void SetAspectRects(BfImage& image, const XpRect& full)
{
    struct Aspect
    {
        bfImageAspectMode mode;
        XpRect shape;
    };
    const Aspect aspects[] = {
        {BF_ASPECT_16_9, {0, 0, 16, 9}},
        {BF_ASPECT_4_3, {0, 0, 4, 3}},
        {BF_ASPECT_1_1, {0, 0, 1, 1}},
    };
    for (const auto& [mode, shape] : aspects) {
        XpRect rect = shape;
        rect.FitInto(full);
        if (mode == BF_ASPECT_16_9) {
            // In whole blocks of the camera's encoder, counted on the sensor.
            const xpint32 height = (rect.Height() + 7) & ~7;
            rect.top &= ~7;
            rect.bottom = rect.top + height;
        }
        rect.OffsetRect(-full.left, -full.top);
        image.SetAspectRect(BF_RESOLUTION_FULL, mode, rect);
    }
}

} // namespace

XpResult BfDocumentReaderKTF::DoRead(XpImageIoProgressCallback* progress, File& file)
{
    if (const XpResult result = OpenEngineImage(progress, file))
        return result;
    if (!file.pixmap)
        return XpErrNoMemory;
    file.orientation = file.image->GetRotation();
    file.tags = XpImageIoKTF_RAW().GetTiffTagManager(GetDocument()->GetFilePath());
    if (file.tags)
        file.colorSpace = file.tags->IsColorSpaceUncalibrated() ? 2 : 1;
    return XpOK;
}

void BfDocumentReaderKTF::Fill(const File& file)
{
    const BfDocSummary& summary = *GetDocument()->GetSummary();
    BfImage& image = *GetDocument()->GetImage(0);
    BfImageInformation& information = *GetDocument()->GetImageInformation();

    for (int mode = 0; mode <= 17; ++mode) {
        if (file.image->IsColorModeAvailable(mode)) {
            image.GetDevelopmentParameters().AddColorMode(mode, 0);
            information.GetAsShotParameters()->AddColorMode(mode, 0);
        }
    }

    constexpr uint32_t unknownAspect = 0x80000000;
    constexpr uint32_t modeBits = 0xFF000000;
    const uint32_t aspectClass = file.tags ? ComputeAspectClass(file.tags) : unknownAspect;
    information.SetAspectClass(aspectClass);
    information.SetAspectMode(summary.m_bClosedBefore ? summary.m_aspectMode : aspectClass & modeBits);

    const auto crop = file.image->GetCropRect();
    const XpRect full(crop.left, crop.top, crop.right + 1, crop.bottom + 1);
    information.SetRect(full);
    SetAspectRects(image, full);

    if (!summary.m_bClosedBefore)
        GetDocument()->GetVersionStack()->LoadFromFile(file.image.get());
    GetDocument()->StartVersionThumbnails();
}
