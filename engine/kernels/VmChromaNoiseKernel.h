#pragma once

// Reduces the noise of the colours. Luminance stays as it is; the two colour differences are filtered in
// blocks of 4 x 4 or 8 x 8 pixels, and interpolated between them.

#include "VmKernelSet.h"

#include <cstddef>
#include <cstdint>

// The settings for one of the two colour differences.
struct VmChromaNoiseDifference
{
    // Blocks are alike up to a difference that rises with the colour and with the luminance.
    int16_t gain; // 256 = 1.0
    int16_t offset;
    int32_t scale;     // of the whole allowed difference, 256 = 1.0
    int32_t unchanged; // share that the last smoothing leaves as it is, 256 = all
};

// The area is filtered in place, save for the outermost 8 pixels. Beyond it, the filter repeats the outermost
// pixels. R, G and B lie within 0..16383. Strides count samples.
struct VmChromaNoiseJob
{
    int16_t* rgb[3];
    ptrdiff_t stride; // rows can be read up to 64 bytes beyond their end
    int width;
    int height;
    bool hasLargeBlocks;     // 8 x 8
    uint16_t luminanceRange; // blocks are alike up to this difference of their luminance
    // The allowed differences of colours are multiplied by luminance * gain / 256 + offset, 256 = 1.0.
    int16_t luminanceGain;
    int16_t luminanceOffset;
    VmChromaNoiseDifference differences[2]; // blue, then red
    // Strong reds keep part of their unfiltered difference: from none at the first level to `kept` at the
    // second. Strong blues or yellows take it back between their two levels. Levels are in units of 256.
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
