#pragma once

// The inner loop of the dynamic-range adjustment: finds out how much light falls on each pixel, and
// brightens or darkens it with that light, but keeps its difference from it.

#include "VmKernelSet.h"

#include <cstddef>
#include <cstdint>

// How the level of a pixel is found: its luminance is looked up in a table.
struct VmDexLuminance
{
    int16_t weights[3];    // of red, green and blue, 128 = 1.0
    const uint16_t* table; // for luminances from 0 to 32767
};

// Samples are 0 to 32767. Vectors may write 31 levels past `count`.
VM_DECLARE_KERNEL(void, VmEncodeLuminance, const VmDexLuminance& luminance, const uint16_t* const rgb[3],
                  int count, int16_t* levels)

// A map of levels, with a border of one cell on each side.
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
    // The levels of the rows above and below the area, beginning with the column before it:
    // VmDexRowLength(width) each.
    const int16_t* above;
    const int16_t* below;

    // Two maps of the light's smoothed levels, then two of their local range. The second map lies half a cell
    // to the right and below the first one, the third one half a cell to the left and above it.
    VmDexMap maps[4];
    int left; // the area's first pixel in the maps' picture
    int top;
    int step;       // from pixel to pixel, 64 = a cell
    int lastColumn; // the last places in the maps, in the same unit
    int lastRow;

    // How far a pixel can differ from the light in the maps, in 64ths of a level; a larger difference is an
    // edge of the light itself. It is `threshold` where the local range is 0, `slope` where it is 8 levels,
    // half of that at 16, and so on.
    int threshold;
    int slope; // below 2^24

    // For each level of the light, 0 to 32767: in the lower 16 bits 4 times its new level, in the upper ones
    // the gain of differences from it, 512 = 1.0.
    const uint32_t* responses;
    // Linear gains (256 = 1.0) by the gain of the level (512 = 1.0): 16384 for pixels that are at least as
    // bright as the light on them, then 16384 for darker ones.
    const uint16_t* gains;
    int lumaOffset; // added to levels before their gain is found
    int32_t* rows;  // VmDexRowsLength(width) values
};

// Whole vectors, and some to spare.
#define VmDexRowLength(width) (((width) + 95) / 32 * 32)
#define VmDexRowsLength(width) (12 * VmDexRowLength(width))

VM_DECLARE_KERNEL(void, VmEvenOutLight, const VmDexJob& job)
