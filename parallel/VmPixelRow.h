#pragma once

#include <cstdint>

// Pixels side by side: where the first one stands in each of the three planes, and how many there are.
struct VmPixelRow
{
    uint16_t* planes[3];
    int count;
};
