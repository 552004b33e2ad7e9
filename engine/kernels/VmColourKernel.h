#pragma once

// The arithmetic of the colour stages, in place on rows of pixels. Luminance and the samples of R, G and B
// are signed, colour differences have the offset 0x8000.

#include "VmKernelSet.h"
#include "VmPixelRow.h"

struct VmNearSaturation
{
    int16_t saturation;    // above all thresholds
    int16_t thresholds[3]; // of R, G and B, at least 0
    int16_t weights[3];    // of R, G and B in the luminance, 128 = 1.0
};

// Takes colour out of pixels the more, the closer they are to the saturation of the sensor. Samples are not
// negative, before and after.
VM_DECLARE_KERNEL(void, VmFadeNearSaturation, const VmPixelRow& row, const VmNearSaturation& level)

// Results are limited to lowest..highest. 1024 = 1.0.
VM_DECLARE_KERNEL(void, VmMultiplyMatrix, const VmPixelRow& row, const int16_t* matrix, int lowest,
                  int highest)

// R, G and B become luminance, R - Y and B - Y. Luminance is their sum with `weights`, 8192 = 1.0; Y is a sum
// with fixed weights.
VM_DECLARE_KERNEL(void, VmConvertToYcc, const VmPixelRow& row, const int16_t* weights)

// Luminance, R - Y and B - Y become R, G and B again, limited to 0..16383.
VM_DECLARE_KERNEL(void, VmConvertToRgb, const VmPixelRow& row)

// At luminances from `low` to `high`, colour differences are multiplied by 255/256. Outside, the factor falls
// by slope / 4096 / 256 with each level, down to 0.
struct VmChromaFade
{
    int16_t low;
    int16_t high;
    int32_t lowSlope; // 0 to 255 * 4096
    int32_t highSlope;
};

// Negative luminance becomes 0.
VM_DECLARE_KERNEL(void, VmFadeChroma, const VmPixelRow& row, const VmChromaFade& fade)
