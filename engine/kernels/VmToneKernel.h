#pragma once

// The last steps of every picture: the user's tone curves, and lighter corners. Samples are 0..16383.

#include "VmKernelSet.h"
#include "VmPixelRow.h"

// Tables of 65536 entries; null where a curve changes nothing. The curve of the luminance comes first and
// leaves the colour differences as they are.
struct VmToneTables
{
    const uint16_t* luminance;
    const uint16_t* colours[3];
};

VM_DECLARE_KERNEL(void, VmApplyToneCurves, const VmPixelRow& row, const VmToneTables& tables)

// How much darker a lens makes the picture at a distance from its centre.
struct VmShading
{
    double centreX;
    double centreY;
    double falloff[11]; // from the centre to a corner
};

// Divides the luminance by the falloff. `left` and `y` are where the row begins in the picture.
VM_DECLARE_KERNEL(void, VmLightenCorners, const VmPixelRow& row, int left, int y, const VmShading& shading)
