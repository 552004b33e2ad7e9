#pragma once

// The inner loop of the lens correction: every pixel of the result looks its three colours up at places
// that lie on the line from the centre, each at its own distance.

#include "VmKernelSet.h"

#include <cstddef>
#include <cstdint>

// Strides count samples; coordinates are those of the image.
struct VmDistortionJob
{
    const uint16_t* source[3];
    ptrdiff_t sourceStride;
    int sourceLeft;
    int sourceTop;
    int sourceWidth;
    int sourceHeight;
    uint16_t* target[3];
    ptrdiff_t targetStride;
    int left;
    int top;
    int width;
    int height;
    double centreX;
    double centreY;
    const double* factors[3]; // of red, green and blue by distance
    int count;                // of factors, at least 2; the last one is for the distance of a corner
    double fillScale;
    double* row; // VmDistortionRowLength(width) values
};

#define VmDistortionRowLength(width) (5 * (((width) + 15) / 16 * 16) + 8)

VM_DECLARE_KERNEL(void, VmCorrectDistortion, const VmDistortionJob& job)

struct VmDistortionPlace
{
    double x;
    double y;
};

// Where a pixel of the result looks a colour up, in the source planes.
VM_DECLARE_KERNEL(VmDistortionPlace, VmFindDistorted, const VmDistortionJob& job, int colour, int x, int y)
