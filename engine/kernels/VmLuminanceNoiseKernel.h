#pragma once

// Noise of the luminance: where there is no edge, samples move towards the median around them.

#include "VmKernelSet.h"

#include <cstddef>
#include <cstdint>

// The area is filtered in place, and VmLuminanceNoiseReach samples around it can be read, to the right
// 64 bytes more. Strides count samples.
struct VmLuminanceNoiseJob
{
    int16_t* luminance;
    ptrdiff_t stride;
    int width;
    int height;
    bool hasLargeWindow; // the median is that of 5 x 5 samples, not of 3 x 3
    int threshold;       // larger gradients are edges; up to 23169
    int strength;        // percent
    int16_t* rows;       // 8 rows of VmLuminanceNoiseRowLength(width) samples
};

#define VmLuminanceNoiseReach 3
#define VmLuminanceNoiseRowLength(width) (((width) + 2 + 31) / 32 * 32 + 64)

VM_DECLARE_KERNEL(void, VmReduceLuminanceNoise, const VmLuminanceNoiseJob& job)
