#pragma once

// Developed samples as the bytes of a preview.

#include "VmKernelSet.h"

#include <cstdint>

// `decode` turns samples into linear light, the nine numbers of the matrix turn that into the colours of the
// preview in units of 1/65536, and `encode` turns these into bytes. `decode` points to the entry for 0 in a
// table for all signed numbers of 16 bits. Pixels are red, green and blue from the lowest byte on.
VM_DECLARE_KERNEL(void, VmConvertToBytes, const int16_t* const* planes, int count, const int16_t* decode,
                  const int32_t* matrix, const uint8_t* encode, uint32_t* pixels)
