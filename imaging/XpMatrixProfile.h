#pragma once

#include "XpAbstractFile.h"

#include <array>
#include <vector>

// A colour space of three primaries with a curve each, as the profiles of most screens and of all pictures
// in memory describe it. Until one has been read, samples are linear light and the primaries pure X, Y, Z.
class XpMatrixProfile
{
public:
    using Matrix = std::array<std::array<double, 3>, 3>;

    // Begins at position 0. XpErrIccWrongType when the profile has no usable primaries or curves; then
    // nothing changes.
    XpResult Read(XpAbstractFile* file);

    // Linear light, 0 to 1, for a sample of 0 to 1; channels are 0 red, 1 green and 2 blue.
    double GetLight(size_t channel, double sample) const;
    // From linear red, green and blue to X, Y and Z under D50; a row for each of these.
    const Matrix& GetMatrix() const { return m_matrix; }

private:
    struct Curve
    {
        std::vector<double> table;      // at equal distances
        std::vector<double> parameters; // without a table: exponent and the others of the function
    };
    static bool ReadCurve(XpAbstractFile* file, uint32_t offset, uint32_t size, Curve& curve);

    Matrix m_matrix{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    std::array<Curve, 3> m_curves;
};
