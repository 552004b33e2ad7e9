#include "VmShadingCorrection.h"

#include <cmath>

namespace quor_velmic {
namespace {

double FourthPower(double v)
{
    return (v * v) * (v * v);
}

} // namespace

void VmShadingCorrection::Set(int radius, int centralStrength, int peripheralStrength)
{
    m_centralRadius = radius;
    m_centralStrength = centralStrength;
    m_peripheralStrength = peripheralStrength;

    // cos^4 inside the central radius, then a straight line to the corner.
    const double edge = FourthPower(std::cos((double(radius) * centralStrength) * 7.8539816345e-5));
    const double corner = (-0.01 * edge) * peripheralStrength + edge;
    for (int i = 0; i <= 10; ++i) {
        const double r = i * 0.1;
        if (r < radius * 0.01)
            m_falloff[i] = FourthPower(std::cos((0.0078539816345 * centralStrength) * r));
        else if (radius == 100)
            m_falloff[i] = corner;
        else
            m_falloff[i] = (1 - r) * (edge - corner) / (-0.01 * radius + 1) + corner;
    }
}

void VmShadingCorrection::Get(int* radius, int* centralStrength, int* peripheralStrength) const
{
    *radius = m_centralRadius;
    *centralStrength = m_centralStrength;
    *peripheralStrength = m_peripheralStrength;
}

double VmShadingCorrection::GetFactor(double r) const
{
    return FactorAtTenths(10 * r);
}

double VmShadingCorrection::GetFactorAt(int width, int height, int x, int y) const
{
    const double centreX = width / 2.0;
    const double centreY = height / 2.0;
    const double dx = x - centreX;
    const double dy = y - centreY;
    return FactorAtTenths(10 * std::sqrt((dy * dy + dx * dx) / (centreY * centreY + centreX * centreX)));
}

double VmShadingCorrection::FactorAtTenths(double tenths) const
{
    if (m_centralStrength == 0 && m_peripheralStrength == 0)
        return 1;
    if (!(tenths < 10))
        return m_falloff[10];
    const int k = static_cast<int>(tenths);
    return (1 - (tenths - k)) * m_falloff[k] + (tenths - k) * m_falloff[k + 1];
}

} // namespace quor_velmic
