#pragma once

#include "BfDocument.h"
#include "BfPixmapCache.h"
#include "IVmImage.h"
#include "MemoryFile.h"
#include "OpenImage.h"
#include "PictureFile.h"
#include "RawFile.h"
#include "VmRenderRequest.h"

#include <cstdlib>
#include <span>

// Documents as a reader leaves them, from files in memory.

// Returns a raw file, which is developed in four tiles unless it is smaller.
inline std::vector<uint8_t> MakeRawBytes(int width = 560, int height = 528)
{
    return RawFile(MakeVariedOptions(width, height)).Bytes();
}

inline XpSharedPtr<quor_velmic::IVmImage> OpenEngineImage(const std::vector<uint8_t>& bytes, uint32_t type)
{
    const MemoryFile file(bytes);
    std::unique_ptr<quor_velmic::IVmImage> image;
    if (quor_velmic::OpenImage(image, file.Get(), type) || image->Load(file.Get()))
        std::abort();
    return image;
}

// The extension of the path tells the kind of the file, which need not exist.
inline XpSharedPtr<BfDocument> OpenPicture(const char* path, const XpSharedPtr<quor_velmic::IVmImage>& image)
{
    auto document = BfDocument::Create(std::make_shared<BfDocSummary>(path));
    document->SetEngineImage(image);
    const auto crop = image->GetCropRect();
    const auto display = std::make_shared<BfPixmapCache>(BF_PIXMAP_DISPLAY);
    if (display->Resize(crop.GetWidth(), crop.GetHeight()) != XpOK)
        std::abort();
    document->GetImage(0)->SetPixmap(display, BF_RESOLUTION_FULL);
    document->GetVersionStack()->LoadFromFile(image.get());
    return document;
}

inline void SetExposure(BfDocument& document, int exposure)
{
    document.GetImage(0)->GetDevelopmentParameters().GetUserParameter()->Exposure = exposure;
}

inline std::vector<uint8_t> GetDisplay(const BfDocument& document,
                                       bfImageResolution resolution = BF_RESOLUTION_FULL)
{
    const auto display =
        const_cast<BfDocument&>(document).GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, resolution);
    const auto* pixels = display ? display->GetXpPixmap() : nullptr;
    return pixels ? std::vector<uint8_t>(pixels->buffer, pixels->buffer + pixels->bytes)
                  : std::vector<uint8_t>();
}
