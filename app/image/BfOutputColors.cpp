#include "BfOutputColors.h"

#include "BfPixmap.h"
#include "VmOutputKernel.h"
#include "VmResourceManager.h"
#include "VmRows.h"

#include <algorithm>
#include <vector>

namespace {

using quor_velmic::VmResourceManager;

// Uses the engine's memory, which is kept for the next picture of a long job.
template <class Pixmap>
XpSharedPtr<XpPixmapBase> MakeForFile(xpint32 width, xpint32 height)
{
    const int64_t bytes = int64_t{width} * height * int64_t{sizeof(typename Pixmap::PixelType)};
    void* const block = VmResourceManager::Allocate(bytes, quor_velmic::VmContent::Undefined);
    XpDefaultAllocator memory({static_cast<unsigned char*>(block), VmResourceManager::Free});
    auto pixmap = std::make_shared<Pixmap>();
    return pixmap->CreateIn(std::move(memory), width, height) == XpOK ? pixmap : nullptr;
}

XpSharedPtr<XpPixmapBase> MakeForScreen(xpint32 width, xpint32 height)
{
    auto pixmap = std::make_shared<XpPixmapNSImageRGBA8>();
    return pixmap->CreateZeroed(width, height) == XpOK ? pixmap : nullptr;
}

} // namespace

BfOutputColors::BfOutputColors(int pixmapType, XpColorSpace colorSpace)
    : m_pixmapType(pixmapType), m_way(XpColorWay::FromWorkingSpace(colorSpace))
{
}

int BfOutputColors::GetPixelBytes() const
{
    return m_pixmapType == BF_PIXMAP_RGB16 ? 6 : m_pixmapType == BF_PIXMAP_DISPLAY ? 4 : 3;
}

XpSharedPtr<XpPixmapBase> BfOutputColors::MakePixmap(xpint32 width, xpint32 height) const
{
    switch (m_pixmapType) {
    case BF_PIXMAP_RGB8:
        return MakeForFile<XpPixmapRGB8>(width, height);
    case BF_PIXMAP_RGB16:
        return MakeForFile<XpPixmapRGB16>(width, height);
    case BF_PIXMAP_YCBCR8:
        return MakeForFile<XpPixmapYCbCr8>(width, height);
    case BF_PIXMAP_DISPLAY:
        return MakeForScreen(width, height);
    default:
        return {};
    }
}

void BfOutputColors::ConvertPixels(const Planes& developed, int count, unsigned char* pixels) const
{
    constexpr int blockPixels = 512;
    uint16_t block[3][blockPixels];
    uint16_t* const rgb[] = {block[0], block[1], block[2]};
    const int pixelBytes = GetPixelBytes();
    for (int start = 0; start < count; start += blockPixels, pixels += ptrdiff_t{pixelBytes} * blockPixels) {
        const int blockCount = std::min(blockPixels, count - start);
        for (size_t plane = 0; plane < developed.size(); ++plane)
            for (int x = 0; x < blockCount; ++x)
                rgb[plane][x] = static_cast<uint16_t>(developed[plane][start + x] << 2);
        m_way.Convert(rgb, blockCount, rgb);
        if (m_pixmapType == BF_PIXMAP_YCBCR8) {
            VM_KERNEL(VmPackYCbCr)(rgb, blockCount, pixels);
        } else if (m_pixmapType == BF_PIXMAP_RGB16) {
            auto* to = reinterpret_cast<uint16_t*>(pixels);
            for (int x = 0; x < blockCount; ++x)
                for (const uint16_t* const plane : rgb)
                    *to++ = plane[x];
        } else {
            VM_KERNEL(VmPackBytes)(rgb, blockCount, pixelBytes, pixels);
        }
    }
}

XpSharedPtr<XpPixmapBase> BfOutputColors::Convert(const XpPixmapRGB16& developed) const
{
    const XpSharedPtr<XpPixmapBase> converted = MakePixmap(developed.width, developed.height);
    if (!converted)
        return {};
    const auto width = size_t(developed.width);
    quor_velmic::VmForRows(0, developed.height - 1, 32, [&](int top, int bottom) {
        std::vector<uint16_t> planes(3 * width);
        for (int y = top; y <= bottom; ++y) {
            const uint16_t* from = developed.Row(y);
            for (size_t x = 0; x < width; ++x)
                for (size_t plane = 0; plane < 3; ++plane)
                    planes[plane * width + x] = *from++;
            ConvertPixels({planes.data(), planes.data() + width, planes.data() + 2 * width}, developed.width,
                          converted->buffer + ptrdiff_t{y} * developed.width * GetPixelBytes());
        }
    });
    return converted;
}
