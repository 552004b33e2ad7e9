#pragma once

// White balance, exposure and black level on a row of raw samples.

#include "VmKernelSet.h"

#include <cstdint>

// Pairs are for samples with an even and with an odd index.
struct VmRowGain
{
    int16_t gain[2]; // 1024 = 1.0
    uint16_t black[2];
    uint16_t scale; // of the camera's levels, 512 = 1.0
    int16_t lowest; // limits of the result
    int16_t highest;
};

VM_DECLARE_KERNEL(void, VmApplyGain, uint16_t* samples, int count, const VmRowGain& gain)
