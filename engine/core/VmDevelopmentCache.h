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

// The key of `roughPlanes`: the picture's area, and where red, green and blue stand in a cell of the mosaic.
struct VmRoughInput
{
    VmRectT<int> area;
    std::array<int, 3> colourPositions{};
    bool operator==(const VmRoughInput&) const = default;
};

// What an image keeps between two developments. Each part is made by the first request that needs it. Any
// thread may use it.
struct VmDevelopmentCache
{
    // Where the picture is bright and dark, for the dynamic-range adjustment. The key is the camera's record
    // of the picture style. All styles have room: versions in many styles develop in turn, and to find the
    // light anew can take a second for each of them.
    VmTableCache<const Property*, VmDeXState> dexStates{16};
    // The eighth-size picture before any setting acts on it: red, green and blue, one below the other. With
    // it, the next step of a slider needn't read all samples of the sensor again.
    VmTableCache<VmRoughInput, VmPlanar> roughPlanes{2};
    // The sensor's samples without their noise, which take as much memory as the samples themselves. The key
    // is the settings of the noise reduction.
    VmTableCache<VmRawNoiseFilter, VmCleanMosaic> cleanMosaics{1};
    // Whether cleanMosaics is used. Set by callers that will develop the whole picture again and again: only
    // then is it worth its memory.
    std::atomic<bool> keepsCleanMosaic = false;
};

} // namespace quor_velmic
