#pragma once

#include "VmRawNoiseKernel.h"
#include "VmRectT.h"
#include "VmTableCache.h"

#include <array>
#include <atomic>

namespace quor_velmic {

struct Property;
class VmCleanMosaic;
class VmDeXState;
class VmPlanar;

// What the samples of an eighth-size picture depend on before any setting acts on them: its area, and where
// red, green and blue stand in a cell of the mosaic.
struct VmRoughInput
{
    VmRectT<int> area;
    std::array<int, 3> colourPositions{};
    bool operator==(const VmRoughInput&) const = default;
};

// What an image keeps between two developments: each is found out by the first request that needs it. Any
// thread may use it.
struct VmDevelopmentCache
{
    // The light of the picture by its camera's properties, for those that even it out.
    VmTableCache<const Property*, VmDeXState> dexStates{2};
    // Red, green and blue of the eighth-size picture below each other. With them a step of a slider need not
    // read the whole sensor again.
    VmTableCache<VmRoughInput, VmPlanar> roughPlanes{2};
    // By the settings of its noise reduction. It is as large as the sensor's samples.
    VmTableCache<VmRawNoiseFilter, VmCleanMosaic> cleanMosaics{1};
    // Set by whoever will develop the whole picture again and again: only then is it worth its memory.
    std::atomic<bool> keepsCleanMosaic = false;
};

} // namespace quor_velmic
