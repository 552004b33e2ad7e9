#pragma once

// Noise of the colours: luminance stays as it is, the two colour differences are filtered in blocks of
// 4 x 4 or 8 x 8 pixels and brought back smoothly.

#include "VmKernelSet.h"

#include <cstddef>
#include <cstdint>

// For one of the two colour differences.
struct VmChromaNoiseDifference
{
    // Blocks are alike up to a difference that rises with the colour and with the luminance.
    int16_t gain; // 256 = 1.0
    int16_t offset;
    int32_t scale;     // 256 = 1.0
    int32_t unchanged; // share that the last smoothing leaves as it is, 256 = all
};

// The area is filtered in place, save for the outermost 8 pixels. The filter reaches farther, but repeats the
// outermost pixels there. R, G and B lie within 0..16383. Strides count samples.
struct VmChromaNoiseJob
{
    int16_t* rgb[3];
    ptrdiff_t stride; // rows can be read up to 64 bytes beyond their end
    int width;
    int height;
    bool hasLargeBlocks;     // 8 x 8
    uint16_t luminanceRange; // blocks are alike up to this difference
    int16_t luminanceGain;   // on the differences, 256 = 1.0
    int16_t luminanceOffset;
    VmChromaNoiseDifference differences[2]; // blue, then red
    // Strong reds keep part of their unfiltered difference: from none at the first level to `kept` at the
    // second. Strong blues or yellows take it back between their two levels. 256 levels.
    int32_t red[2];
    int32_t blue[2];
    int32_t kept;     // 256 = all
    uint16_t* memory; // VmChromaNoiseSamples(width, height)
};

// Rows and columns of blocks, with their border and room for a vector.
#define VmChromaNoiseBlocks(length) ((((length) + 22) / 4 + 12 + 63) / 32 * 32)
#define VmChromaNoiseSamples(width, height)                                                                  \
    (7 * VmChromaNoiseBlocks(width) * (VmChromaNoiseBlocks(height) + 2) + 6 * ((width) / 2 + 128))

VM_DECLARE_KERNEL(void, VmReduceChromaNoise, const VmChromaNoiseJob& job)
