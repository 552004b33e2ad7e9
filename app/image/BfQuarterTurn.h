#pragma once

#include "VmRows.h"
#include "XpPixmap.h"

// Where the pixels of a picture lie in the memory of the turned one, counted in pixels: the upper left one,
// and the steps from each pixel to its neighbours on the right and below. The size is that of the turned
// picture; turns are quarter turns counter-clockwise, and negative ones turn back.
struct BfTurnedPlaces
{
    BfTurnedPlaces(ptrdiff_t width, ptrdiff_t height, int quarterTurns) : below(width)
    {
        switch (quarterTurns & 3) {
        case 1:
            first = (height - 1) * width, right = -width, below = 1;
            break;
        case 2:
            first = width * height - 1, right = -1, below = -width;
            break;
        case 3:
            first = width - 1, right = width, below = -1;
            break;
        }
    }

    ptrdiff_t first = 0;
    ptrdiff_t right = 1;
    ptrdiff_t below;
};

// Writes the source, turned by quarter turns counter-clockwise, into a target that has the right size for it.
template <class Pixmap>
void TurnPixmap(const Pixmap& source, const Pixmap& target, int quarterTurns)
{
    using Pixel = typename Pixmap::PixelType;
    const BfTurnedPlaces places(source.width, source.height, -quarterTurns);
    const auto* from = reinterpret_cast<const Pixel*>(source.buffer) + places.first;
    auto* to = reinterpret_cast<Pixel*>(target.buffer);

    // In small squares, so that each cache line of both pictures is used up while it is in the cache.
    constexpr int side = 32;
    quor_velmic::VmForRows(0, target.height - 1, side, [&](int top, int bottom) {
        for (int left = 0; left < target.width; left += side) {
            const int end = std::min(left + side, target.width);
            for (ptrdiff_t y = top; y <= bottom; ++y)
                for (ptrdiff_t x = left; x < end; ++x)
                    to[y * target.width + x] = from[y * places.below + x * places.right];
        }
    });
}
