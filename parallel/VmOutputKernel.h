#pragma once

// Developed samples as the pixels of files.

#include "VmKernelSet.h"

#include <cstdint>

// Samples of 14 bits lead through `decode` to linear light, through the nine numbers of the matrix, in units
// of 1/8192, to that of another colour space, and through `encode` to its red, green and blue in 16 bits.
VM_DECLARE_KERNEL(void, VmEncodeColours, const uint16_t* const* planes, int count, const uint16_t* decode,
                  const int32_t* matrix, const uint16_t* encode, uint16_t* const* rgb)

// Pixels of one byte for each colour, and a full one behind them when they have four.
VM_DECLARE_KERNEL(void, VmPackBytes, const uint16_t* const* rgb, int count, int pixelBytes, uint8_t* pixels)

// Pixels of JPEG files: lightness and two colour differences.
VM_DECLARE_KERNEL(void, VmPackYCbCr, const uint16_t* const* rgb, int count, uint8_t* pixels)
