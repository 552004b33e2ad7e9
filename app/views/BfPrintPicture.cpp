#include "BfPrintPicture.h"

#include "BcLbDocument.h"
#include "VmRenderRequest.h"
#include "XpCropRotate.h"
#include "XpImageIo.h"
#include "XpResize.h"

namespace {

BfPrintPicture Develop(const XpSharedPtr<BfDocument>& document, quor_velmic::VmRenderMode mode, double angle,
                       const std::stop_token& stop)
{
    const auto image = document->GetEngineImage();
    const auto settings = document->GetImage(0)->GetDevelopmentParameters().Clone();
    return std::dynamic_pointer_cast<XpPixmapNSImageRGBA8>(BfDocument::DevelopForOutput(
        nullptr, image.get(), BF_PIXMAP_DISPLAY, 1, angle, settings->GetUserParameter(), mode,
        document->GetImageInformation()->GetOrientation(), stop));
}

} // namespace

BfPrintPicture MakePrintPreview(const XpSharedPtr<BfDocument>& document)
{
    if (document->GetFileKind() == BF_FILE_KIND_RAW)
        return Develop(document, quor_velmic::VmRenderModeRough, 0, {});
    const BfPrintPicture picture = Develop(document, quor_velmic::VmRenderModeFull, 0, {});
    const XpSize box = BcLbDocument::previewBox;
    if (picture && (picture->width > box.w || picture->height > box.h)) {
        const XpSize size = XpImageIo::FitSize({picture->width, picture->height}, box);
        (void)ResizePixmap(picture.get(), size.w, size.h);
    }
    return picture;
}

BfPrintPicture MakePrintPicture(const XpSharedPtr<BfDocument>& document, double angle,
                                const std::stop_token& stop)
{
    return Develop(document, quor_velmic::VmRenderModeFull, angle, stop);
}

BfPrintPicture TurnPrintPicture(const BfPrintPicture& picture, double angle)
{
    if (!picture || angle == 0)
        return picture;
    BfPrintPicture turned(picture->Clone());
    if (turned)
        RotatePixmap(turned.get(), angle);
    return turned;
}
