#include "DemoRdr.h"

#include "Property.h"
#include "VmDemosaicKernel.h"
#include "VmPlanarSet.h"

#include <algorithm>

using namespace quor_velmic;

namespace quor_dorvantile {

namespace {

int FindPosition(const std::array<int32_t, 4>& pattern, int colour, int otherwise)
{
    for (int position = 3; position >= 0; --position)
        if (pattern[position] == colour)
            return position;
    return otherwise;
}

void ClearAround(VmPlanar& plane, const VmRectT<int>& rect)
{
    for (int y = 0; y < plane.height; ++y) {
        uint16_t* row = plane.GetRow(y);
        const bool isInside = y >= rect.top && y <= rect.bottom;
        std::fill(row, row + (isInside ? rect.left : plane.width), uint16_t{0});
        if (isInside)
            std::fill(row + rect.right + 1, row + plane.width, uint16_t{0});
    }
}

} // namespace

DemoRdr::DemoRdr(const Property& property)
    : m_pattern(property.m_cfaPattern), m_positions{FindPosition(m_pattern, 0, 1),
                                                    FindPosition(m_pattern, 2, 2)},
      m_contrast(static_cast<uint16_t>(property.m_tone78B0[8])),
      m_floor(static_cast<uint16_t>(property.m_tone78B0[9])), m_smoothWeights(property.m_tone78B0[10] != 0),
      m_threeWayBlend(property.m_tone78B0[12] != 0), m_passes{static_cast<uint8_t>(property.m_tone78BD[0] >>
                                                                                   8),
                                                              static_cast<uint8_t>(property.m_tone78BD[1] >>
                                                                                   8)},
      m_greenShares(property.m_tone78BE), m_suppression(static_cast<uint16_t>(property.m_tone78BF))
{
}

error DemoRdr::Run(const VmRectT<int>& rect, const VmPlanar& mosaic, VmPlanarSet& rgb) const
{
    if (rect.IsEmpty() || !rect.IsInsideOf({mosaic.width, mosaic.height}))
        return VmErrorInvalid;

    VmDemosaicJob job{};
    job.width = rect.GetWidth();
    job.height = rect.GetHeight();
    VmPlanar rows;
    if (rows.Allocate(VmDemosaicRowLength(job.width), VmDemosaicRows(m_passes[0], m_passes[1]),
                      VmContent::Undefined) != VmErrorNone)
        return VmErrorNoMemory;

    job.rows = reinterpret_cast<int16_t*>(rows.buffer);
    job.mosaic = reinterpret_cast<const int16_t*>(mosaic.GetRow(rect.top)) + rect.left;
    job.mosaicStride = mosaic.stride / 2;
    for (int c = 0; c < 3; ++c) {
        VmPlanar& plane = *rgb.GetPlanar(c);
        ClearAround(plane, rect);
        job.rgb[c] = reinterpret_cast<int16_t*>(plane.GetRow(rect.top)) + rect.left;
        job.rgbStride = plane.stride / 2;
    }
    // The kernel counts positions from the rectangle's corner, which may lie in the middle of a cell.
    const int shift = 2 * (rect.top & 1) + (rect.left & 1);
    for (int position = 0; position < 4; ++position)
        job.colours[position] = m_pattern[position ^ shift];
    for (int c = 0; c < 2; ++c)
        job.position[c] = m_positions[c] ^ shift;
    job.contrast = m_contrast;
    job.floor = m_floor;
    job.smoothWeights = m_smoothWeights;
    job.threeWayBlend = m_threeWayBlend;
    std::ranges::copy(m_passes, job.passes);
    std::ranges::copy(m_greenShares, job.greenShare);
    job.suppression = m_suppression;
    VM_KERNEL(VmDemosaic)(job);
    return VmErrorNone;
}

} // namespace quor_dorvantile
