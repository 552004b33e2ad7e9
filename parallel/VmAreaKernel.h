#pragma once

// Makes a picture of 8-bit samples smaller: a pixel of the result is the exact average of the area that it
// covers. Each average takes the same number of groups of samples; those behind its area have a weight of 0.

#include "VmKernelSet.h"

#include <cstdint>

struct VmAreaWeights
{
    // The weights of the four samples of a group, as a b a b a b a b c d c d c d c d: each pair once for each
    // component of a pixel. A group of two samples has a and b in both halves.
    alignas(32) int16_t lanes[16];
};

struct VmAreas
{
    const int32_t* starts;        // first sample of each average, and one more: averages are made in pairs
    const VmAreaWeights* weights; // of all groups of one average after the other, and of one more
    int groupCount;               // for each average
    uint64_t reciprocal;          // 2^32 / the sum of the weights of an average
};

// Makes `count` pixels with 3 or 4 components of a row, from groups of four pixels. Reads 16 bytes from the
// start of each group, and writes up to 4 behind the last pixel.
VM_DECLARE_KERNEL(void, VmAverageColumns, const uint8_t* in, int components, const VmAreas& areas, int count,
                  uint8_t* out)

// Makes row y with `count` components, at least eight, from groups of two rows.
VM_DECLARE_KERNEL(void, VmAverageRows, const uint8_t* const* rows, const VmAreas& areas, int y, int64_t count,
                  uint8_t* out)
