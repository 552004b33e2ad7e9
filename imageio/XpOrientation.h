#pragma once

#include <cstdint>

// The Exif orientations, 1 to 8. A mirrored picture is one whose left and right are exchanged first; what is
// left then are 0 to 3 quarter turns, to the left, that show it upright.

// By whether the picture is mirrored, then by its quarter turns.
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

// Of a raw picture. The engine turns it but can't mirror it, and its previews show what the engine makes.
constexpr uint16_t XpGetRawOrientation(int orientation)
{
    return XpMakeOrientation(XpGetQuarterTurns(orientation));
}

// True for those that exchange width and height.
constexpr bool XpIsSideways(int orientation)
{
    return XpGetQuarterTurns(orientation) % 2 != 0;
}
