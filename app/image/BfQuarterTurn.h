#pragma once

#include "VmRows.h"
#include "XpPixmap.h"

// Writes the source, turned by quarter turns counter-clockwise, into a target that has the right size for it.
template <class Pixmap>
void TurnPixmap(const Pixmap& source, const Pixmap& target, int quarterTurns)
{
    using Pixel = typename Pixmap::PixelType;
    const ptrdiff_t width = source.width;
    const ptrdiff_t height = source.height;
    // Which pixel of the source comes first, and how far from it its neighbours to the right and below lie.
    ptrdiff_t first = 0;
    ptrdiff_t right = 1;
    ptrdiff_t below = width;
    switch (quarterTurns & 3) {
    case 1:
        first = width - 1, right = width, below = -1;
        break;
    case 2:
        first = width * height - 1, right = -1, below = -width;
        break;
    case 3:
        first = (height - 1) * width, right = -width, below = 1;
        break;
    }
    const auto* from = reinterpret_cast<const Pixel*>(source.buffer) + first;
    auto* to = reinterpret_cast<Pixel*>(target.buffer);

    // In small squares, so that the lines of both pictures stay in the cache until all of them is used.
    constexpr int side = 32;
    quor_velmic::VmForRows(0, target.height - 1, side, [&](int top, int bottom) {
        for (int left = 0; left < target.width; left += side) {
            const int end = std::min(left + side, target.width);
            for (ptrdiff_t y = top; y <= bottom; ++y)
                for (ptrdiff_t x = left; x < end; ++x)
                    to[y * target.width + x] = from[y * below + x * right];
        }
    });
}
