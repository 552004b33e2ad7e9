#pragma once

// Makes a picture of four bytes for each pixel smaller: a pixel of the result is the average of those that it
// covers.

#include "VmKernelSet.h"

#include <cstddef>
#include <cstdint>

// The weights of all rows that go into one pixel add up to the first number, those of all columns to the
// second. Sums of rows have to fit into 16 bits, of which the processor adds many at a time; sums of columns
// have 32 bits, and room for finer weights.
constexpr int VmWholeRowWeight = 1 << 8;
constexpr int VmWholeColumnWeight = 1 << 12;
// Subtracted from the sums of rows, so that they fit into signed numbers.
constexpr int VmSumOffset = 1 << 15;

// Adds up rows of bytes, each with its weight. The stride counts bytes.
VM_DECLARE_KERNEL(void, VmAddUpRows, const uint8_t* rows, ptrdiff_t stride, const int16_t* weights,
                  int rowCount, int count, int16_t* sums)

// Which of these sums go together: for each pixel of the result `length` neighbours, from `first` on. The
// length is even.
struct VmShrinkColumns
{
    const int32_t* first;
    const int16_t* weights; // of one pixel after the other
    int length;
    int count;
};
VM_DECLARE_KERNEL(void, VmAddUpColumns, const int16_t* sums, const VmShrinkColumns& columns, uint8_t* pixels)
