#include "NonLinearities.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace quor_velmic {

namespace {

constexpr int perUnit = 512; // table entries from 0 to 1.0

struct Tables
{
    Tables()
    {
        for (size_t i = 0; i < levels.size(); ++i)
            levels[i] = static_cast<int32_t>(NonLinearities::unity * std::pow(i / double{perUnit}, 1 / 2.2));
        for (size_t i = 0; i < gains.size(); ++i)
            gains[i] =
                static_cast<uint16_t>(std::min(256 * std::pow(i / double{perUnit}, 2.2), double{UINT16_MAX}));
    }

    std::array<int32_t, 8192> levels;
    std::array<uint16_t, 16384> gains;
};

const Tables& GetTables()
{
    static const Tables tables;
    return tables;
}

} // namespace

NonLinearities::NonLinearities(int linearWhite) : m_scale(double{perUnit} / linearWhite) {}

int NonLinearities::Encode(double linear) const
{
    // A straight line from black to the first entry lies far below the curve, and gains found with it would
    // turn dark pixels into white specks.
    const double place = linear * m_scale;
    if (place < 1)
        return static_cast<int>(unity * std::pow(place / perUnit, 1 / 2.2));
    return EncodeOverall(static_cast<int>(linear));
}

int NonLinearities::EncodeOverall(int linear) const
{
    if (linear < 1)
        return 0;
    const auto& levels = GetTables().levels;
    const double place = linear * m_scale;
    // The last two entries are equal, so everything beyond them has the highest level.
    const int i = place < 8190 ? static_cast<int>(place) : 8190;
    return static_cast<int>(levels[i] + (levels[i + 1] - levels[i]) * (place - i));
}

uint16_t NonLinearities::Linearize(int gain)
{
    return GetTables().gains[std::clamp(gain, 0, 16383)];
}

} // namespace quor_velmic
