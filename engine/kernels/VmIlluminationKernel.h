#pragma once

// The inner loops of the maps that tell how bright each part of a picture is.

#include "VmKernelSet.h"

#include <cstddef>
#include <cstdint>

// Adds up `rowCount` rows column by column. The stride counts samples.
VM_DECLARE_KERNEL(void, VmSumRows, const uint16_t* samples, ptrdiff_t stride, int rowCount, int count,
                  uint32_t* sums)

// A row of map cells, each with the window of cells around it. Cells are taken by whole vectors: 15 more
// than `count` must be readable, and writable where sums go.
struct VmWindowJob
{
    const int16_t* cells; // top left of the first cell's window
    ptrdiff_t stride;     // counts cells
    int width;            // of the window
    int height;
    const int32_t* reference; // for each cell of the row, 256 times a level
    int32_t range;            // levels closer to the reference are near; at most 2^30
    int count;
    int32_t* levels; // the sum of the near levels in each window
    int32_t* nearby; // how many they are
};

VM_DECLARE_KERNEL(void, VmSumNearCells, const VmWindowJob& job)
