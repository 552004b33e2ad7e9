#pragma once

// The inner loop of the dynamic-range adjustment: finds out how much light falls on each pixel, and
// brightens or darkens it with that light, but keeps its difference from it.

#include "VmKernelSet.h"

#include <cstddef>
#include <cstdint>

// The level of a pixel's luminance.
struct VmDexLuminance
{
    int16_t weights[3];    // of red, green and blue, 128 = 1.0
    const uint16_t* table; // for luminances from 0 to 32767
};

// Samples are 0 to 32767. Vectors may write 31 levels past `count`.
VM_DECLARE_KERNEL(void, VmEncodeLuminance, const VmDexLuminance& luminance, const uint16_t* const rgb[3],
                  int count, int16_t* levels)

// A map of levels. Its cells -1 to the last one + 1 exist in both directions.
struct VmDexMap
{
    const int16_t* cells;
    ptrdiff_t stride; // counts cells
};

struct VmDexJob
{
    uint16_t* rgb[3]; // changed in place
    ptrdiff_t stride; // counts samples
    int width;
    int height;

    VmDexLuminance luminance;
    // Levels around the area, from the column before its first one: VmDexRowLength(width) each.
    const int16_t* above;
    const int16_t* below;

    // Smoothed levels of the light, then their local ranges. The second map lies half a cell to the right
    // and below the first one, the third one half a cell to the left and above it.
    VmDexMap maps[4];
    int left; // the area's first pixel in the maps' picture
    int top;
    int step;       // of a pixel, 64 = a cell
    int lastColumn; // the last places in the maps, in the same unit
    int lastRow;

    // Differences from the light are followed up to a threshold, 64 for a level: it is `threshold` where the
    // range is below 8 levels, else it falls with the range, `slope` being that of 8.
    int threshold;
    int slope; // below 2^24

    // By level of the light, 0 to 32767: 4 times the level that it gets, and above that in the upper half
    // the gain of differences, 512 = 1.0.
    const uint32_t* responses;
    // Linear gains, 256 = 1.0, by the gain of the level, 512 = 1.0: 16384 for pixels that are as bright as
    // the light on them or brighter, then 16384 for darker ones.
    const uint16_t* gains;
    int lumaOffset; // added to levels before their gain is found
    int32_t* rows;  // VmDexRowsLength(width) values
};

// Whole vectors, and some to spare.
#define VmDexRowLength(width) (((width) + 95) / 32 * 32)
#define VmDexRowsLength(width) (12 * VmDexRowLength(width))

VM_DECLARE_KERNEL(void, VmEvenOutLight, const VmDexJob& job)
