#include "VmCCompLut.h"

#include "Property.h"

#include <algorithm>

namespace quor_velmic {
namespace {

// Finds where a rising curve reaches a value. Values must be asked for in rising order.
class RisingScan
{
public:
    explicit RisingScan(const VmGammaTable& forward) : m_forward(forward) {}

    int16_t Find(int value)
    {
        while (m_position < 32767 && m_forward[m_position + 1] < value)
            m_position++;
        return int16_t(m_position);
    }

private:
    const VmGammaTable& m_forward;
    int m_position = 0;
};

uint16_t LimitLevel(double level)
{
    return uint16_t(std::clamp(level, 0.0, 65535.0));
}

} // namespace

void VmCCompLut::InvertMainGamma(const VmGammaTable& forward, VmGammaTable& inverse)
{
    RisingScan scan(forward);
    for (int i = 0; i < 32768; i++) {
        inverse[i] = scan.Find(i);
        inverse[-i] = int16_t(-inverse[i]);
    }
    inverse[-32768] = inverse[-32767];
}

void VmCCompLut::InvertYGamma(const VmGammaTable& forward, InverseYGamma& inverse)
{
    RisingScan scan(forward);
    for (int i = 0; i < int(inverse.size()); i++)
        inverse[i] = scan.Find(i);
}

VmCCompLut::Limits VmCCompLut::ChromaWeightLimits(int exposure, const Property& property)
{
    // The camera gives one pair of limits for each of 0, -1 and -2 stops.
    const auto level = [&property](int i) { return double(uint16_t(property.m_nrParam[i])); };
    const double h = exposure * (1.0 / 300);
    const auto at = [&](int i) {
        if (h >= 0)
            return LimitLevel(level(i));
        if (h >= -1)
            return LimitLevel(level(i) * (h + 1) + 0.5 - level(i + 2) * h);
        return LimitLevel(level(i + 2) * (h + 2) + 0.5 + level(i + 4) * (-1 - h));
    };
    return {at(2), at(3)};
}

VmCCompLut::Weights VmCCompLut::ChromaWeights(const Limits& limits, const InverseYGamma& inverse)
{
    Weights weights;
    for (int i = 0; i < VmLut3D::size; i++) {
        const int level = inverse[std::min(512 * i, 16383)];
        const int low = limits.low;
        const int high = limits.high;
        weights[i] = level <= low    ? 1024
                     : level >= high ? 0
                                     : int16_t(-1024.0 / (high - low) * (level - low) + 1024.0);
    }
    return weights;
}

} // namespace quor_velmic
