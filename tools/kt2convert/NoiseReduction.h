#pragma once

#include "KTDevParam.h"

#include <cstdint>
#include <functional>
#include <span>

// Smooths the noise of high sensitivities in a raw plane, before it is developed: first the green samples,
// then the colour differences of the red and blue ones. `out` must not be the plane itself. Each of the two
// filters reports 1 to 100 percent.
void DoNR(std::span<const uint16_t> plane, std::span<uint16_t> out, const quor_velmic::VarGCNrParam& param,
          const std::function<void(int)>& progress);
