#pragma once

// Makes edges steeper: what a pixel has over its neighbours is added once more.

#include "VmKernelSet.h"

#include <cstdint>

struct VmSharpness
{
    int16_t overshoot;  // percent of the difference that counts where a pixel is brighter
    int16_t undershoot; // the same where it is darker
    int16_t threshold;  // what is then left of a difference counts from here on
    uint16_t gain;      // 64 = 1.0
};

// Three rows of luminance, not negative, that begin with the first pixel to be sharpened: one more is read
// on the left, up to VmSharpnessSpare on the right. No pixel is raised above 16383, but those that are
// brighter already are not cut off there; black stays black.
#define VmSharpnessSpare 32

VM_DECLARE_KERNEL(void, VmSharpen, const uint16_t* above, const uint16_t* row, const uint16_t* below,
                  uint16_t* target, int count, const VmSharpness& sharpness)
