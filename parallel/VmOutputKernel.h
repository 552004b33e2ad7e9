#pragma once

// Colours as the pixels of files.

#include "VmKernelSet.h"

#include <cstdint>

// Pixels of three bytes (red, green and blue), or of four, of which the last one is 255.
VM_DECLARE_KERNEL(void, VmPackBytes, const uint16_t* const* rgb, int count, int pixelBytes, uint8_t* pixels)

// Pixels of JPEG files: lightness and two colour differences.
VM_DECLARE_KERNEL(void, VmPackYCbCr, const uint16_t* const* rgb, int count, uint8_t* pixels)
