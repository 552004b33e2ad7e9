#pragma once

#include "XpPixmap.h"

#include <memory>
#include <random>
#include <vector>

// A pixmap whose pixels all differ, as far as there are enough colours.
inline std::unique_ptr<XpPixmapNSImageRGBA8> MakeColourful(int width, int height, unsigned seed = 1)
{
    auto pixmap = std::make_unique<XpPixmapNSImageRGBA8>();
    if (pixmap->Create(width, height) != XpOK)
        std::abort();
    std::mt19937 random(seed);
    for (int i = 0; i < width * height; ++i)
        reinterpret_cast<uint32_t*>(pixmap->buffer)[i] = uint32_t(random());
    return pixmap;
}

inline uint32_t& PixelAt(const XpPixmapNSImageRGBA8& pixmap, int x, int y)
{
    return reinterpret_cast<uint32_t*>(pixmap.Row(y))[x];
}

inline std::vector<uint32_t> PixelsOf(const XpPixmapNSImageRGBA8& pixmap)
{
    const auto* first = reinterpret_cast<const uint32_t*>(pixmap.buffer);
    return {first, first + ptrdiff_t{pixmap.width} * pixmap.height};
}
