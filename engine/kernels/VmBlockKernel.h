#pragma once

// Averages for the picture at an eighth of its size.

#include "VmKernelSet.h"

#include <cstddef>
#include <cstdint>

// Takes 8 x 8 blocks from left to right. `even` and `odd` get the averages of the 16 samples in the even
// rows and the even or odd columns of each block. The stride counts samples.
VM_DECLARE_KERNEL(void, VmAverageBlocks, const uint16_t* samples, ptrdiff_t stride, int count, uint16_t* even,
                  uint16_t* odd)
