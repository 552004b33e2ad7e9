#pragma once

// Rows of packed samples, as cameras store them.

#include "VmKernelSet.h"

#include <cstdint>

// The curve that expands codes of 11 bits to 14 bits, in five straight pieces. Thresholds and offsets are for
// eight times the code, and at most 32767.
struct VmKnee
{
    int16_t threshold[4];
    int16_t offset[4];
};

// Two samples of 12 bits in three bytes.
VM_DECLARE_KERNEL(void, VmUnpackPairs, const uint8_t* packed, int pairCount, uint16_t* samples)

// Groups of 32 samples in 32 bytes: a block of 16 bytes for the even columns, another for the odd ones.
VM_DECLARE_KERNEL(void, VmUnpackBlocks, const uint8_t* packed, int groupCount, const VmKnee& knee,
                  uint16_t* samples)
