#include "VmLightKernel.h"

#include "VmPixels.h"

namespace VM_KERNEL_SET {

void VmConvertColours(const uint16_t* const* from, int count, const VmLightSteps& steps, uint16_t* const* to)
{
    float light[3][blockPixels];
    uint16_t roots[blockPixels];
    for (int start = 0; start < count; start += blockPixels) {
        const int blockCount = count - start < blockPixels ? count - start : blockPixels;
        for (int plane = 0; plane < 3; ++plane)
            for (int x = 0; x < blockCount; ++x)
                light[plane][x] = steps.decode[plane][from[plane][start + x]];
        for (int plane = 0; plane < 3; ++plane) {
            const float* const own = light[plane];
            const float* const next = light[(plane + 1) % 3];
            const float* const last = light[(plane + 2) % 3];
            const float ofNext = steps.exchange[plane][0];
            const float ofLast = steps.exchange[plane][1];
            for (int x = 0; x < blockCount; ++x) {
                const float sum = own[x] + ofNext * (next[x] - own[x]) + ofLast * (last[x] - own[x]);
                const float positive = sum < 0 ? 0 : sum;
                const float limited = positive > 1 ? 1 : positive;
                roots[x] =
                    static_cast<uint16_t>(static_cast<int32_t>(__builtin_sqrtf(limited) * 65535 + 0.5f));
            }
            LookUp(roots, reinterpret_cast<int16_t*>(to[plane] + start), blockCount,
                   reinterpret_cast<const int16_t*>(steps.encode));
        }
    }
}

} // namespace VM_KERNEL_SET
