#pragma once

// Colours in 16 bits on their way from one colour space to another.

#include "VmKernelSet.h"

#include <cstdint>

struct VmLightSteps
{
    const float* decode[3]; // the light, from 0 to 1, that a red, green or blue sample stands for
    // How much of a colour's own light is replaced by that of the next colour and of the one after it: in red
    // by green and blue, in green by blue and red. Since it is an exchange, greys stay exactly as they are.
    float exchange[3][2];
    // From light to samples, indexed by 65535 times the square root of the light: light itself would have too
    // few entries for the shadows.
    const uint16_t* encode;
};

// The new colours may take the place of the old ones.
VM_DECLARE_KERNEL(void, VmConvertColours, const uint16_t* const* from, int count, const VmLightSteps& steps,
                  uint16_t* const* to)

// The same for colours that are given as light, from 0 to 1.
VM_DECLARE_KERNEL(void, VmConvertLight, const float* const* light, int count, const VmLightSteps& steps,
                  uint16_t* const* to)
