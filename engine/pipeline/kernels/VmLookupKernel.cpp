#include "VmLookupKernel.h"

namespace VM_KERNEL_SET {

void VmLookUp(const uint16_t* from, uint16_t* to, int count, const int16_t* centre)
{
    for (int x = 0; x < count; ++x)
        to[x] = static_cast<uint16_t>(centre[static_cast<int16_t>(from[x])]);
}

} // namespace VM_KERNEL_SET
