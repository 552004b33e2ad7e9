#pragma once

// Noise reduction on the mosaic, before its colours are spread. Each sample becomes the mean of those
// around it that are like it, and gets a part of its fine detail back. It goes down the picture once and
// keeps only the rows that its filters still reach.

#include "VmKernelSet.h"

#include <cstddef>
#include <cstdint>

// How samples of one colour are treated. All levels are those of samples to which `offset` has been added.
struct VmRawNoiseColour
{
    int16_t offset; // added before the filters and taken away after them
    // Samples are alike up to this difference: `noise` in the shadows, then rising between two levels.
    int16_t noise;
    int16_t noiseSlope; // 4096 = 1 per level
    int16_t noiseFrom;
    int16_t noiseTo;
    // Other samples are compared with the mean around the one to be filtered. Where that mean is above
    // `ownTo`, they are compared with the sample itself instead, and from `ownFrom` on with a mixture.
    uint16_t ownFrom;
    int16_t ownTo;
    uint16_t ownSlope;  // 65536 = 1 per level
    uint16_t ownStart;  // of the mixture, 65536 = 1
    int16_t detailGain; // 256 = 1.0
    int16_t detailLimit;

    bool operator==(const VmRawNoiseColour&) const = default;
};

struct VmRawNoiseFilter
{
    bool startsGreen; // the cell begins with green, not with the colour beside it
    int strength;     // of the filter against single wrong samples, in percent
    VmRawNoiseColour green;
    VmRawNoiseColour others[2]; // by column of the cell

    bool operator==(const VmRawNoiseFilter&) const = default;
};

// The area is filtered in place. It consists of whole cells, and VmRawNoiseReach samples around it can be
// read. Strides count samples.
struct VmRawNoiseJob
{
    int16_t* mosaic;
    ptrdiff_t stride;
    int width;
    int height;
    VmRawNoiseFilter filter;
    int16_t* rows; // VmRawNoiseSamples(width) samples
};

#define VmRawNoiseReach 12
#define VmRawNoiseRowLength(width) (((width) / 2 + VmRawNoiseReach + 31) / 32 * 32)
#define VmRawNoiseSamples(width) (146 * VmRawNoiseRowLength(width) + 128)

VM_DECLARE_KERNEL(void, VmReduceRawNoise, const VmRawNoiseJob& job)

// The same for one colour of a picture at half its size. The outermost 2 pixels are only read.
struct VmHalfRawNoiseJob
{
    int16_t* samples;
    ptrdiff_t stride;
    int width;
    int height;
    VmRawNoiseColour colour;
    int16_t* rows; // 8 rows of the same width
};

VM_DECLARE_KERNEL(void, VmReduceHalfRawNoise, const VmHalfRawNoiseJob& job)
