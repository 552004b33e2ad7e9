#include "BfDocument.h"
#include "BfDocumentController.h"
#include "VmTaskDistortion.h"
#include "XpSingleLock.h"

void BfDocumentController::ApplyDevelopmentParameters(const XpSharedPtr<BfDocument>& document,
                                                      const BfDevelopmentParameters& parameters,
                                                      bfDevelopmentEffectFlags effect, bool intoEditedVersion)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    document->StopRendering();
    {
        const XpSingleLock lock(document->GetStateLock());
        BfImage& image = *document->GetImage(0);
        if (effect & BF_EFFECT_ALL_TILES)
            image.InvalidateDerivedPixmaps();
        else if (effect & BF_EFFECT_DISPLAY_TILES)
            image.InvalidatePixmapType(BF_PIXMAP_DISPLAY);
        image.SetDevelopmentParameters(parameters);
        if (intoEditedVersion)
            StoreInEditedVersion(document, parameters);
    }
    BfPostEvent(document, BF_NOTIFY_DEVELOPMENT_CHANGED, BfMakeData(effect));
}

void BfDocumentController::StoreInEditedVersion(const XpSharedPtr<BfDocument>& document,
                                                const BfDevelopmentParameters& parameters)
{
    const BfVersionStack& versions = *document->GetVersionStack();
    const XpSharedPtr<BfVersionData> version = versions.Find(versions.GetEditedId());
    if (!version)
        return;
    version->SetModified(XpDateTime::GetCurrentTime());
    version->SetParameters(parameters);
    version->ClearPreview();
}

void BfDocumentController::ApplyColorMode(const XpSharedPtr<BfDocument>& document, int colorMode,
                                          bfDevelopmentEffectFlags effect,
                                          const BfDevelopmentParameters* parameters)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    BfDevelopmentParameters changed(document->GetImage(0)->GetDevelopmentParameters());
    const int oldMode = changed.GetColorModeByNum();
    if (colorMode == oldMode)
        return;

    // Most picture styles don't say which colour space goes with them; the picture then keeps its own.
    const XpColorSpace colorSpace = changed.FindColorModeValue(colorMode);
    if (colorSpace && colorSpace != changed.FindColorModeValue(oldMode)) {
        const XpSingleLock lock(document->GetStateLock());
        document->GetImageInformation()->SetColorSpace(colorSpace);
        document->GetImage(0)->SetColorSpace(BF_PIXMAP_RAW, colorSpace);
        effect = bfDevelopmentEffectFlags(effect | BF_EFFECT_ALL_TILES);
    }
    if (parameters)
        changed = *parameters;
    else
        changed.SetColorModeByNum(colorMode);
    document->GetViewSettings()->SetPickMode(BF_PICK_NONE);
    ApplyDevelopmentParameters(document, changed, effect, true);
}

void BfDocumentController::Redevelop(const XpSharedPtr<BfDocument>& document)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    document->StopRendering();
    if (!document->GetEngineImage())
        return;
    const BfVersionStack& versions = *document->GetVersionStack();
    const XpSharedPtr<BfVersionData> version = versions.Find(versions.GetEditedId());
    const BfDevelopmentParameters parameters(version ? *version->GetParameters()
                                                     : document->GetImage(0)->GetDevelopmentParameters());
    ApplyDevelopmentParameters(document, parameters, BF_EFFECT_PICTURE, false);
    RefreshDisplay(document);
}

void BfDocumentController::StopRendering(const XpSharedPtr<BfDocument>& document)
{
    if (!document || !document->IsOpen())
        return;
    const XpSingleLock operation(document->GetOperationLock());
    document->StopRendering();
}

XpResult BfDocumentController::PickImageArea(const XpSharedPtr<BfDocument>& document, int imageIndex,
                                             const XpRect& rect)
{
    if (!document || !document->IsOpen())
        return XpErrGeneric;
    const XpSingleLock operation(document->GetOperationLock());
    const BfImage& image = *document->GetImage(imageIndex);
    const XpSharedPtr<BfPixmap> pixmap = image.GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
    XpRect picked;
    if (!pixmap || !picked.IntersectRect(rect, image.GetPixmapRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL)))
        return XpErrGeneric;
    picked.RotateQuadrantInverse(pixmap->GetRotateDirection(), pixmap->GetWidth(), pixmap->GetHeight());
    if (const auto engineImage = document->GetEngineImage()) {
        const auto place =
            quor_velmic::VmFindOnSensor({picked.left, picked.top, picked.right - 1, picked.bottom - 1},
                                        *engineImage, *image.GetDevelopmentParameters().GetUserParameter());
        picked = {place.left, place.top, place.right + 1, place.bottom + 1};
    }
    BfPostNotification(std::make_shared<BfNotificationInternal>(document, BF_NOTIFY_GRAY_POINT_PICKED,
                                                                BfMakeData(picked), false, false));
    return XpOK;
}
