#pragma once

// Makes a picture of one byte for each sample smaller: a pixel of the result is the exact average of the area
// that it covers. Samples are weighed in groups, the same number of them for each average, where what lies
// behind its area weighs nothing.

#include "VmKernelSet.h"

#include <cstdint>

struct VmAreaWeights
{
    // Each pair of weights stands four times, once for each component of two samples. A group of two samples
    // has the same weights in both halves.
    alignas(32) int16_t lanes[16];
};

struct VmAreas
{
    const int32_t* starts;        // the first sample of each average, and one more
    const VmAreaWeights* weights; // of all groups of one average after the other
    int groupCount;               // for each average
    uint64_t reciprocal;          // 2^32 / the sum of the weights of an average
};

// Makes `count` pixels with 3 or 4 components of a row, from groups of four pixels. Reads 16 bytes from the
// start of each group, and writes up to 8 behind the last pixel.
VM_DECLARE_KERNEL(void, VmAverageColumns, const uint8_t* in, int components, const VmAreas& areas, int count,
                  uint8_t* out)

// Makes row y with `count` components, at least eight, from groups of two rows.
VM_DECLARE_KERNEL(void, VmAverageRows, const uint8_t* const* rows, const VmAreas& areas, int y, int64_t count,
                  uint8_t* out)
