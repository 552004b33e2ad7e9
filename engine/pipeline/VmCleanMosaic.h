#pragma once

#include "VmPlanar.h"
#include "VmRawNoiseKernel.h"
#include "VmRectT.h"

#include <mutex>
#include <vector>

namespace quor_velmic {

// A picture's mosaic without its noise. It is kept for the next developments, as most of them change settings
// other than the noise reduction. Each block is made when a tile first needs it, so that the visible part of
// the picture waits for no other.
class VmCleanMosaic
{
public:
    // The source must live as long as this is used. Throws when there is no memory.
    void Create(const VmPlanar& source, const VmRawNoiseFilter& filter);

    // Copies an area of whole cells, which may reach beyond the picture, into a plane of its size. Any thread
    // may call it; when two need the same new block at the same time, one makes it and the other waits.
    // Throws when there is no memory.
    void Cut(const VmRectT<int>& area, VmPlanar& mosaic) const;

    // Filters the area `cells` of the mosaic in place. VmRawNoiseReach samples around it must be there.
    [[nodiscard]] static error ReduceNoise(const VmRawNoiseFilter& filter, VmPlanar& mosaic,
                                           const VmRectT<int>& cells);

private:
    void MakeBlock(const VmRectT<int>& block) const;

    const VmPlanar* m_source = nullptr;
    VmRawNoiseFilter m_filter{};
    int m_blocksAcross = 0;
    mutable std::vector<std::once_flag> m_blocks;
    mutable VmPlanar m_plane; // with a border, beyond which everything repeats itself
};

} // namespace quor_velmic
