#pragma once

// The inner loop of the full-resolution demosaic engine: a white-balanced mosaic becomes R, G and B.
// It goes down the picture once and keeps only the rows that its filters still reach.

#include "VmKernelSet.h"

#include <cstddef>
#include <cstdint>

// Strides count samples. Positions number the four samples of a 2 x 2 cell row by row, the area's
// first sample being 0.
struct VmDemosaicJob
{
    const int16_t* mosaic;
    ptrdiff_t mosaicStride;
    int16_t* rgb[3];
    ptrdiff_t rgbStride;
    int width;
    int height;
    int32_t colours[4]; // of each position: 0 red, 1 green, 2 blue
    int position[2];    // where red and blue are compared with green
    uint16_t contrast;  // how strongly green follows the smoother direction, 256 = fully
    uint16_t floor;     // added to the roughness of both directions, so that flat areas prefer neither
    bool smoothWeights;
    bool threeWayBlend;
    uint8_t passes[2];      // how often the red and the blue difference are smoothed
    uint16_t greenShare[2]; // how much of green is taken off red and blue while they are spread, 256 = all
    uint16_t suppression;   // weakens colour differences where the picture is busy
    int16_t* rows;          // VmDemosaicRows(passes) rows of VmDemosaicRowLength(width) samples
};

#define VmDemosaicRowLength(width) (((width) + 31) / 32 * 32 + 64)
#define VmDemosaicRows(redPasses, bluePasses) (34 + 4 * ((redPasses) + (bluePasses) + 2))

VM_DECLARE_KERNEL(void, VmDemosaic, const VmDemosaicJob& job)
