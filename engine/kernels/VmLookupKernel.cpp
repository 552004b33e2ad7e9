#include "VmLookupKernel.h"

#include "VmPixels.h"

namespace VM_KERNEL_SET {

void VmLookUp(const uint16_t* from, uint16_t* to, int count, const int16_t* centre)
{
    LookUp(reinterpret_cast<const int16_t*>(from), reinterpret_cast<int16_t*>(to), count, centre);
}

} // namespace VM_KERNEL_SET
