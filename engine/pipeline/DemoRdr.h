#pragma once

#include "VmError.h"
#include "VmRectT.h"

#include <array>
#include <cstdint>

namespace quor_velmic {
class VmPlanar;
class VmPlanarSet;
struct Property;
} // namespace quor_velmic

namespace quor_dorvantile {

// Turns the white-balanced mosaic of a tile into R, G and B. Green is blended from a horizontal and a
// vertical estimate; red and blue are spread as differences from green. Any number of threads may run one
// engine at the same time.
class DemoRdr
{
public:
    DemoRdr() = default;
    explicit DemoRdr(const quor_velmic::Property& property);

    // Fills `rect` of the planes of `rgb`, which are as large as the mosaic, and clears what lies around it.
    // The outermost 8 pixels of the rectangle lack neighbours and are not to be used.
    [[nodiscard]] quor_velmic::error Run(const quor_velmic::VmRectT<int>& rect,
                                         const quor_velmic::VmPlanar& mosaic,
                                         quor_velmic::VmPlanarSet& rgb) const;

private:
    std::array<int32_t, 4> m_pattern{};
    std::array<int, 2> m_positions{}; // of the cell's red and blue sample
    uint16_t m_contrast = 0;
    uint16_t m_floor = 0;
    bool m_smoothWeights = false;
    bool m_threeWayBlend = false;
    std::array<uint8_t, 2> m_passes{};
    std::array<uint16_t, 2> m_greenShares{};
    uint16_t m_suppression = 0;
};

} // namespace quor_dorvantile
