#pragma once

// Developed samples as the bytes of a preview.

#include "VmKernelSet.h"

#include <cstdint>

// Samples lead through `decode` to linear light, through the nine numbers of the matrix to units of 1/65536
// and through `encode` to bytes. `decode` is the entry for 0 in a table for every signed number. Pixels are
// red, green and blue from the lowest byte on.
VM_DECLARE_KERNEL(void, VmConvertToBytes, const int16_t* const* planes, int count, const int16_t* decode,
                  const int32_t* matrix, const uint8_t* encode, uint32_t* pixels)
