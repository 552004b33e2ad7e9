#pragma once

#include <array>

namespace quor_velmic {

// The correction of a lens that darkens towards the corners: by which factor a picture is darker at a
// distance from its centre. A pixel is divided by it, so a factor below 1 brightens.
class VmShadingCorrection
{
public:
    // The radius of the central zone in percent of the half diagonal, the strength of the falloff there, and
    // the additional falloff towards the corner in percent.
    void Set(int radius, int centralStrength, int peripheralStrength);
    void Get(int* radius, int* centralStrength, int* peripheralStrength) const;

    // r: 0 at the centre, 1 at a corner.
    double GetFactor(double r) const;
    double GetFactorAt(int width, int height, int x, int y) const;

private:
    double FactorAtTenths(double tenths) const;

    int m_centralRadius = 80;
    int m_centralStrength = 0;
    int m_peripheralStrength = 0;
    std::array<double, 11> m_falloff{}; // at r = 0, 0.1 ... 1; built by Set
};

} // namespace quor_velmic
