#include "VmPreviewKernel.h"

#include "VmPixels.h"

namespace VM_KERNEL_SET {

void VmConvertToBytes(const int16_t* const* planes, int count, const int16_t* decode, const int32_t* matrix,
                      const uint8_t* encode, uint32_t* pixels)
{
    const Mixer mixers[] = {{matrix[0], matrix[1], matrix[2]},
                            {matrix[3], matrix[4], matrix[5]},
                            {matrix[6], matrix[7], matrix[8]}};
    int16_t light[3][blockPixels] = {};
    for (int start = 0; start < count; start += blockPixels) {
        const int blockCount = count - start < blockPixels ? count - start : blockPixels;
        for (int plane = 0; plane < 3; ++plane)
            LookUp(planes[plane] + start, light[plane], blockCount, decode);
        for (int x = 0; x < blockCount; x += laneCount) {
            const Samples r = Load(light[0] + x), g = Load(light[1] + x), b = Load(light[2] + x);
            for (int plane = 0; plane < 3; ++plane)
                Store(light[plane] + x, (Samples)(mixers[plane](r, g, b) >> 11).LimitedUnsigned());
        }
        const auto getByte = [&](int plane, int x) -> uint32_t {
            return encode[static_cast<uint16_t>(light[plane][x])];
        };
        for (int x = 0; x < blockCount; ++x)
            pixels[start + x] = getByte(0, x) | getByte(1, x) << 8 | getByte(2, x) << 16;
    }
}

} // namespace VM_KERNEL_SET
