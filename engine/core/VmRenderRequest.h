#pragma once

#include "VmRectT.h"

#include <cstdint>

namespace quor_velmic {

class IVmImage;
class IVmRendererCallback;
class VmUserParameter;

// Bits 8 to 15 of a request word, and the type code that opens an image.
enum VmImageType : uint32_t
{
    VmImageTypePNX = 0x1000,
    VmImageTypeJPEG = 0x2000,
    VmImageTypeTIFF = 0x3000,
};

// The low byte of a request word. It is also the priority: lower numbers are served first.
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
    int tileSizeHint = 0;                    // without effect: tiles are always 512 x 512
    VmPointT<int> focus;                     // tiles near this point come first, in pixels of the result
    VmRectT<int> area;                       // what mode 1 develops
    bool demosaicFlag = true;                // without effect: tiles are all demosaiced alike
    // For JPEG and TIFF files, too. Else these are one tile, whose planes take as much memory as the picture.
    bool isTiled = false;
};

} // namespace quor_velmic
