#include "VmLut2D.h"

#include <algorithm>

namespace quor_velmic {

void VmLut2D::InitIdentity()
{
    const auto level = [](int i) { return int16_t(std::min(512 * i - 32768, 32767)); };
    for (int row = 0; row < size; row++)
        for (int column = 0; column < size; column++)
            Set(row, column, {level(row), level(column)});
}

VmChroma VmLut2D::Lookup(VmChroma chroma) const
{
    const int a = chroma.red + 32768;
    const int b = chroma.blue + 32768;
    const int fa = a & 511;
    const int fb = b & 511;
    // Each weight is rounded down on its own.
    const int w00 = ((512 - fb) * (512 - fa)) >> 5;
    const int w10 = ((512 - fb) * fa) >> 5;
    const int w01 = ((512 - fa) * fb) >> 5;
    const int w11 = (fb * fa) >> 5;
    const VmChroma* row0 = &m_entries[(a >> 9) * size + (b >> 9)];
    const VmChroma* row1 = row0 + size;
    return {
        int16_t((w00 * row0[0].red + w10 * row1[0].red + w01 * row0[1].red + w11 * row1[1].red) >> 13),
        int16_t((w00 * row0[0].blue + w10 * row1[0].blue + w01 * row0[1].blue + w11 * row1[1].blue) >> 13)};
}

} // namespace quor_velmic
