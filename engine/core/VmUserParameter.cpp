#include "VmUserParameter.h"

#include <algorithm>

namespace quor_velmic {

void VmUserParameter::SetDefaults()
{
    *this = VmUserParameter();
}

void VmUserParameter::SetAsShotDefaults()
{
    SetDefaults();
    ColorModeByNum = VmColorModeAsShot;
}

bool VmUserParameter::HasIdentityToneCurves() const
{
    return std::ranges::all_of(toneCurves, &VmToneCurve::IsIdentity);
}

} // namespace quor_velmic
