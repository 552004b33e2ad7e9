#pragma once

#include "VmDeXCurves.h"
#include "VmDeXState.h"
#include "VmParameter.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace quor_velmic {

// The dynamic-range adjustment of one development: the light of the picture, what is to become of it, and
// how the development's own pixels compare with it.
class VmParameter::VmDeXParam
{
public:
    VmDeXParam(const VmUserParameter& settings, const Property& property,
               std::shared_ptr<const VmDeXState> light);

    const std::shared_ptr<const VmDeXState> state;
    const VmDeXCurves curves;
    std::array<int16_t, 3> weights{}; // of red, green and blue in the luminance, 128 = 1.0
    // The tables for VmDexJob. The first one gives luminances the levels that they would have without the
    // exposure setting.
    std::vector<uint16_t> luminanceTable;
    std::vector<uint32_t> responses;
    std::vector<uint16_t> gains;

private:
    void MakeLuminanceTable(double exposure);
    void MakeResponses();
    void MakeGains();
};

} // namespace quor_velmic
