#include "BfPrintPicture.h"

#include "BcLbDocument.h"
#include "BfDocumentController.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "VmRenderRequest.h"
#include "XpCropRotate.h"
#include "XpImageIo.h"
#include "XpResize.h"

namespace {

XpSize FitIntoBox(const XpPixmapBase& picture)
{
    const XpSize size{picture.width, picture.height};
    const XpSize box = BcLbDocument::previewBox;
    return size.w > box.w || size.h > box.h ? XpImageIo::FitSize(size, box) : size;
}

BfPrintPicture Develop(const XpSharedPtr<BfDocument>& document, quor_velmic::VmRenderMode mode, double angle,
                       const std::stop_token& stop)
{
    const auto image = document->GetEngineImage();
    const auto settings = document->GetImage(0)->GetDevelopmentParameters().Clone();
    return std::dynamic_pointer_cast<XpPixmapNSImageRGBA8>(BfDocument::DevelopForOutput(
        nullptr, image.get(), BF_PIXMAP_DISPLAY, XpColorSpaceSrgb, angle, settings->GetUserParameter(), mode,
        document->GetImageInformation()->GetOrientation(), stop));
}

// What the window shows, reduced; empty unless that is the whole developed picture and nothing else. It is
// there already, and better than a rough development.
BfPrintPicture CopyDisplay(const XpSharedPtr<BfDocument>& document)
{
    const XpSharedPtr<BfPixmap> display =
        document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
    const bool isDeveloped = document->HasRenderedImage() && !document->IsRendering();
    if (!display || !isDeveloped || IsFramed(document->GetImage(0)->GetAspectMode()))
        return {};
    const XpSize size = FitIntoBox(*display->GetXpPixmap());
    auto copy = std::make_shared<XpPixmapNSImageRGBA8>();
    const BfDisplayLock pixels(*document);
    if (copy->Create(size.w, size.h) != XpOK || ResizePixmap(copy.get(), display->GetXpPixmap()) != XpOK)
        return {};
    BfPixmap::CopyProfile(*display->GetXpPixmap(), *copy);
    return copy;
}

} // namespace

BfPrintPicture MakePrintPreview(const XpSharedPtr<BfDocument>& document)
{
    const bool isRaw = document->GetFileKind() == BF_FILE_KIND_RAW;
    // JPEG and TIFF files have no rough picture. So this waits for the display's: another development would
    // take as long, and as much memory again.
    if (!isRaw)
        BfDocumentController::WaitForPicture(document);
    if (BfPrintPicture display = CopyDisplay(document))
        return display;
    BfPrintPicture picture;
    BfRunSlowWork(BfGetString("Messages/DocumentPrint/20009"), [&] {
        picture =
            Develop(document, isRaw ? quor_velmic::VmRenderModeRough : quor_velmic::VmRenderModeFull, 0, {});
        if (picture) {
            const XpSize size = FitIntoBox(*picture);
            (void)ResizePixmap(picture.get(), size.w, size.h); // else it stays large
        }
    });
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
    if (!turned)
        return {};
    RotatePixmap(turned.get(), angle);
    BfPixmap::CopyProfile(*picture, *turned);
    return turned;
}

BfPrintPicture CutPrintPicture(const BfPrintPicture& picture, const XpRect& area, const XpSize& whole)
{
    if (!picture || area == XpRect({}, whole))
        return picture;
    const auto scale = [](xpint32 edge, xpint32 length, xpint32 newLength) {
        return xpint32(int64_t{edge} * newLength / length);
    };
    const XpRect part(scale(area.left, whole.w, picture->width), scale(area.top, whole.h, picture->height),
                      scale(area.right, whole.w, picture->width),
                      scale(area.bottom, whole.h, picture->height));
    auto cut = std::make_shared<XpPixmapNSImageRGBA8>();
    if (CopyPixmapRect(*picture, part, cut.get()) != XpOK)
        return {};
    BfPixmap::CopyProfile(*picture, *cut);
    return cut;
}
