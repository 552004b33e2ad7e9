#pragma once

#include "VmRectT.h"

#include <cstdint>

namespace quor_velmic {

class IVmImage;
class IVmRendererCallback;
class VmUserParameter;

// What kind of file an image comes from: bits 8 to 15 of a request word, and what OpenImage is told.
enum VmImageType : uint32_t
{
    VmImageTypePNX = 0x1000,
    VmImageTypeJPEG = 0x2000,
    VmImageTypeTIFF = 0x3000,
};

// The low byte of a request word. It is also the priority: lower numbers are served first. JPEG and TIFF
// files are developed whole and at full size in every mode.
enum VmRenderMode : uint32_t
{
    VmRenderModeArea = 1,  // one area of the image, full resolution
    VmRenderModeRough = 2, // the whole image at an eighth of its size
    VmRenderModeHalf = 3,
    VmRenderModeFull = 4,
};

constexpr uint32_t operator|(VmImageType type, VmRenderMode mode)
{
    return static_cast<uint32_t>(type) + static_cast<uint32_t>(mode);
}

// One order to develop an image. The engine works with its own copy, settings included; the image and
// the callback must live until the request has ended.
struct VmRenderRequest
{
    VmImageType GetImageType() const { return static_cast<VmImageType>(requestWord & 0xFF00); }
    VmRenderMode GetMode() const { return static_cast<VmRenderMode>(requestWord & 0xFF); }

    IVmImage* image = nullptr;
    VmUserParameter* parameter = nullptr;
    IVmRendererCallback* callback = nullptr; // may be null: then nothing is delivered
    uint32_t requestWord = 0;                // image type | mode
    int tileSizeHint = 0;                    // without effect
    VmPointT<int> focus;                     // tiles near this point come first, in pixels of the result
    VmRectT<int> area;                       // what VmRenderModeArea develops
    bool demosaicFlag = true;                // without effect
    // Whether JPEG and TIFF files are developed in tiles, as raw files are at full and half size. Otherwise
    // they are one tile, whose planes take as much memory as the picture.
    bool isTiled = false;
};

} // namespace quor_velmic
