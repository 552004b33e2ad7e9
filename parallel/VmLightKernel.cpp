#include "VmLightKernel.h"

#include "VmPixels.h"

namespace VM_KERNEL_SET {

namespace {

typedef float Light[3][blockPixels];

void Encode(const Light& light, int count, const VmLightSteps& steps, uint16_t* const* to, int start)
{
    uint16_t roots[blockPixels];
    for (int plane = 0; plane < 3; ++plane) {
        const float* const own = light[plane];
        const float* const next = light[(plane + 1) % 3];
        const float* const last = light[(plane + 2) % 3];
        const float ofNext = steps.exchange[plane][0];
        const float ofLast = steps.exchange[plane][1];
        for (int x = 0; x < count; ++x) {
            const float sum = own[x] + ofNext * (next[x] - own[x]) + ofLast * (last[x] - own[x]);
            const float positive = sum < 0 ? 0 : sum;
            const float limited = positive > 1 ? 1 : positive;
            roots[x] = static_cast<uint16_t>(static_cast<int32_t>(__builtin_sqrtf(limited) * 65535 + 0.5f));
        }
        LookUp(roots, reinterpret_cast<int16_t*>(to[plane] + start), count,
               reinterpret_cast<const int16_t*>(steps.encode));
    }
}

// Calls `find` for the light of some samples at a time.
template <class Find>
void ConvertInBlocks(int count, const VmLightSteps& steps, uint16_t* const* to, const Find& find)
{
    Light light;
    for (int start = 0; start < count; start += blockPixels) {
        const int blockCount = count - start < blockPixels ? count - start : blockPixels;
        for (int plane = 0; plane < 3; ++plane)
            for (int x = 0; x < blockCount; ++x)
                light[plane][x] = find(plane, start + x);
        Encode(light, blockCount, steps, to, start);
    }
}

} // namespace

void VmConvertColours(const uint16_t* const* from, int count, const VmLightSteps& steps, uint16_t* const* to)
{
    ConvertInBlocks(count, steps, to, [&](int plane, int x) { return steps.decode[plane][from[plane][x]]; });
}

void VmConvertLight(const float* const* light, int count, const VmLightSteps& steps, uint16_t* const* to)
{
    ConvertInBlocks(count, steps, to, [&](int plane, int x) { return light[plane][x]; });
}

} // namespace VM_KERNEL_SET
