#include "VmCleanMosaic.h"

#include "VmSourceArea.h"

#include <algorithm>
#include <new>

namespace quor_velmic {

namespace {

// How far m_plane reaches beyond the picture. The samples out there repeat those at the picture's edge, so
// farther out the filter's results would only repeat themselves.
constexpr int border = VmRawNoiseReach;

// Blocks are as large as tiles, but shifted by half a tile: a tile with its margins then touches only four.
constexpr int side = 512;
constexpr int shift = side / 2 - border;

int GetBlock(int placeInPlane)
{
    return (placeInPlane + shift) / side;
}

} // namespace

void VmCleanMosaic::Create(const VmPlanar& source, const VmRawNoiseFilter& filter)
{
    m_source = &source;
    m_filter = filter;
    const auto withBorder = [](int size) { return (size + 2 * border + 1) & ~1; };
    if (m_plane.Allocate(withBorder(source.width), withBorder(source.height), VmContent::Undefined) !=
        VmErrorNone)
        throw std::bad_alloc();
    m_blocksAcross = GetBlock(m_plane.width - 1) + 1;
    m_blocks = std::vector<std::once_flag>(size_t(m_blocksAcross) * (GetBlock(m_plane.height - 1) + 1));
}

void VmCleanMosaic::Cut(const VmRectT<int>& area, VmPlanar& mosaic) const
{
    auto inPlane = area;
    inPlane.OffsetRect(border, border);
    const auto clampBlock = [](int place, int size) { return GetBlock(std::clamp(place, 0, size - 1)); };
    for (int j = clampBlock(inPlane.top, m_plane.height); j <= clampBlock(inPlane.bottom, m_plane.height);
         ++j) {
        for (int i = clampBlock(inPlane.left, m_plane.width); i <= clampBlock(inPlane.right, m_plane.width);
             ++i) {
            std::call_once(m_blocks[size_t(j) * m_blocksAcross + i], [&] {
                const int left = i * side - shift;
                const int top = j * side - shift;
                MakeBlock({std::max(left, 0), std::max(top, 0), std::min(left + side, m_plane.width) - 1,
                           std::min(top + side, m_plane.height) - 1});
            });
        }
    }
    VmCutMosaic(m_plane, inPlane, mosaic);
}

void VmCleanMosaic::MakeBlock(const VmRectT<int>& block) const
{
    auto area = block;
    area.OffsetRect(-border, -border);
    area.Inflate(VmRawNoiseReach);
    VmPlanar mosaic;
    if (mosaic.Allocate(area.GetWidth(), area.GetHeight(), VmContent::Undefined) != VmErrorNone)
        throw std::bad_alloc();
    VmCutMosaic(*m_source, area, mosaic);
    VmRectT<int> cells(0, 0, mosaic.width - 1, mosaic.height - 1);
    cells.Deflate(VmRawNoiseReach);
    if (ReduceNoise(m_filter, mosaic, cells) != VmErrorNone)
        throw std::bad_alloc();
    for (int y = 0; y < block.GetHeight(); ++y)
        std::copy_n(mosaic.GetRow(cells.top + y) + cells.left, block.GetWidth(),
                    m_plane.GetRow(block.top + y) + block.left);
}

error VmCleanMosaic::ReduceNoise(const VmRawNoiseFilter& filter, VmPlanar& mosaic, const VmRectT<int>& cells)
{
    VmPlanar rows;
    if (const error result = rows.Allocate(VmRawNoiseSamples(cells.GetWidth()), 1, VmContent::Undefined))
        return result;
    const VmRawNoiseJob job{
        .mosaic = reinterpret_cast<int16_t*>(mosaic.GetRow(cells.top)) + cells.left,
        .stride = mosaic.stride / 2,
        .width = cells.GetWidth(),
        .height = cells.GetHeight(),
        .filter = filter,
        .rows = reinterpret_cast<int16_t*>(rows.buffer),
    };
    VM_KERNEL(VmReduceRawNoise)(job);
    return VmErrorNone;
}

} // namespace quor_velmic
