#include "BfDocumentReaderKTF.h"

#include "BfDocument.h"
#include "IVmImage.h"
#include "XpImageIoKTF_RAW.h"

XpResult BfDocumentReaderKTF::DoRead(XpImageIoProgressCallback* progress, File& file)
{
    if (const XpResult result = OpenEngineImage(progress, file))
        return result;
    file.orientation = file.image->GetRotation();
    XpImageIoKTF_RAW codec;
    file.tags = codec.GetTiffTagManager(GetDocument()->GetFilePath());
    if (codec.HasReadError())
        return codec.GetLastError();
    if (file.tags)
        file.colorSpace = file.tags->IsColorSpaceUncalibrated() ? XpColorSpaceAdobeRgb : XpColorSpaceSrgb;
    return XpOK;
}

void BfDocumentReaderKTF::Fill(const File& file)
{
    const BfDocSummary& summary = *GetDocument()->GetSummary();
    BfImage& image = *GetDocument()->GetImage(0);
    BfImageInformation& information = *GetDocument()->GetImageInformation();

    image.GetDevelopmentParameters().AddColorModes(*file.image);

    constexpr uint32_t unknownAspect = 0x80000000;
    const uint32_t aspectClass = file.tags ? ComputeAspectClass(file.tags) : unknownAspect;
    information.SetAspectClass(aspectClass);
    information.SetAspectMode(summary.m_bClosedBefore ? summary.m_aspectMode
                                                      : aspectClass & BF_ASPECT_MODE_MASK);

    const auto crop = file.image->GetCropRect();
    const XpRect full(crop.left, crop.top, crop.right + 1, crop.bottom + 1);
    for (const bfImageAspectMode mode : {BF_ASPECT_16_9, BF_ASPECT_4_3, BF_ASPECT_1_1})
        image.SetAspectRect(BF_RESOLUTION_FULL, mode, ComputeAspectRect(mode, full));

    if (!summary.m_bClosedBefore)
        GetDocument()->GetVersionStack()->LoadFromFile(file.image.get());
}
