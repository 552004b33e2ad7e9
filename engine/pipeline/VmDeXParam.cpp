#include "VmParameter.h"

namespace quor_velmic {

void VmParameter::PrepareDeX(const VmRenderRequest&)
{
    dexParam = nullptr;
}

} // namespace quor_velmic
