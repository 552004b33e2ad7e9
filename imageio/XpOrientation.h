#pragma once

#include <cstdint>

// An Exif orientation, 1 to 8, tells how to show a picture upright: exchange left and right if it is
// mirrored, and then turn it by 0 to 3 quarter turns, counter-clockwise.

// Indexed by whether the picture is mirrored, then by its quarter turns.
constexpr uint16_t xpOrientations[2][4] = {{1, 8, 3, 6}, {2, 5, 4, 7}};

constexpr uint16_t XpMakeOrientation(int quarterTurns, bool isMirrored = false)
{
    return xpOrientations[isMirrored][quarterTurns & 3];
}

constexpr bool XpIsMirrored(int orientation)
{
    return orientation == 2 || orientation == 4 || orientation == 5 || orientation == 7;
}

// 0 for what is no orientation.
constexpr int XpGetQuarterTurns(int orientation)
{
    for (const auto& turned : xpOrientations)
        for (int turns = 0; turns < 4; ++turns)
            if (turned[turns] == orientation)
                return turns;
    return 0;
}

// The orientation in which a raw picture is shown: the engine can't mirror pictures, and previews have to
// look like what it makes.
constexpr uint16_t XpGetRawOrientation(int orientation)
{
    return XpMakeOrientation(XpGetQuarterTurns(orientation));
}

// True for those that exchange width and height.
constexpr bool XpIsSideways(int orientation)
{
    return XpGetQuarterTurns(orientation) % 2 != 0;
}
