#pragma once

// The lookup of every pixel in the table of colours.

#include "VmKernelSet.h"
#include "VmPixelRow.h"

// A table of 33 x 33 x 33 colours: luminance and two colour differences, each followed by that of the next
// colour along blue, and two samples without meaning. Neighbours along luminance follow each other.
struct VmColourCube
{
    const int16_t* nodes;
    int alongRed; // from one colour to its neighbour along the colour differences, in samples
    int alongBlue;
    const int16_t* spacing; // places of colour differences on the grid; points to the entry for 0
};

// Pixels are luminance and colour differences, which have the offset 0x8000.
VM_DECLARE_KERNEL(void, VmLookUpColours, const VmPixelRow& row, const VmColourCube& cube)
