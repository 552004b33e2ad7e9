#pragma once

// Colours in 16 bits on their way from one colour space to another.

#include "VmKernelSet.h"

#include <cstdint>

struct VmLightSteps
{
    const float* decode[3]; // the light, from 0 to 1, that a red, green or blue sample stands for
    // How much of the light of the next colour and of the one after it takes the place of a colour's own: of
    // green and blue in red, of blue and red in green. Greys keep theirs exactly.
    float exchange[3][2];
    // From light to samples, read at 65535 times its square root: light itself has no places for the shadows.
    const uint16_t* encode;
};

// The new colours may take the place of the old ones.
VM_DECLARE_KERNEL(void, VmConvertColours, const uint16_t* const* from, int count, const VmLightSteps& steps,
                  uint16_t* const* to)

// The same from the light on.
VM_DECLARE_KERNEL(void, VmConvertLight, const float* const* light, int count, const VmLightSteps& steps,
                  uint16_t* const* to)
