#pragma once

#include "VmError.h"
#include "VmHandle.h"
#include "VmRectT.h"

#include <cstdint>

namespace quor_velmic {

class VmPlanarSet;

// Receives the results of a request. The engine calls it on its own threads, for several tiles at the
// same time and with no lock held. It may start, cancel and abort requests, its own one too.
class IVmRendererCallback
{
public:
    virtual ~IVmRendererCallback() = default;

    // One finished tile: red, green and blue in 0..16383. The planes are freed when the call returns.
    // `rectInImage` is the tile's own area, `rectInSet` is where the planes hold it.
    virtual void OnCompleteRendering(VmHandle handle, uint32_t mode, const VmPlanarSet* planes,
                                     const VmRectT<int>* rectInSet, const VmRectT<int>* rectInImage) = 0;
    // Called after each tile with the share of the request that is done. The call with 1 is the request's
    // last one; a cancelled request may end without it.
    virtual void OnProgressRendering(VmHandle handle, uint32_t mode, double fraction) = 0;
    // Something failed: parts of the picture will be missing or wrong. The request has not ended yet. Handle
    // and mode are 0.
    virtual void OnErrorRendering(VmHandle handle, uint32_t mode, error code) = 0;
};

} // namespace quor_velmic
