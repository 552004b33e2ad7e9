#include "VmOutputKernel.h"

#include "VmPixels.h"

namespace VM_KERNEL_SET {

namespace {

// Exactly what files are read with, backwards: cut off or rounded otherwise, pictures change with every save.
inline uint8_t ToByte(int32_t sample)
{
    return static_cast<uint8_t>((sample * 255 + 32768) >> 16);
}

} // namespace

void VmEncodeColours(const uint16_t* const* planes, int count, const uint16_t* decode, const int32_t* matrix,
                     const uint16_t* encode, uint16_t* const* rgb)
{
    uint16_t light[3][blockPixels];
    uint16_t mixed[blockPixels];
    const auto lookUp = [](const uint16_t* from, uint16_t* to, int number, const uint16_t* table) {
        LookUp(from, reinterpret_cast<int16_t*>(to), number, reinterpret_cast<const int16_t*>(table));
    };
    for (int start = 0; start < count; start += blockPixels) {
        const int blockCount = count - start < blockPixels ? count - start : blockPixels;
        for (int plane = 0; plane < 3; ++plane) {
            for (int x = 0; x < blockCount; ++x)
                mixed[x] = planes[plane][start + x] & 0x3FFF;
            lookUp(mixed, light[plane], blockCount, decode);
        }
        for (int plane = 0; plane < 3; ++plane) {
            const int32_t r = matrix[3 * plane];
            const int32_t g = matrix[3 * plane + 1];
            const int32_t b = matrix[3 * plane + 2];
            for (int x = 0; x < blockCount; ++x) {
                const int32_t sum = (r * light[0][x] + g * light[1][x] + b * light[2][x]) >> 13;
                const int32_t positive = sum < 0 ? 0 : sum;
                mixed[x] = static_cast<uint16_t>(positive > 65535 ? 65535 : positive);
            }
            lookUp(mixed, rgb[plane] + start, blockCount, encode);
        }
    }
}

void VmPackBytes(const uint16_t* const* rgb, int count, int pixelBytes, uint8_t* pixels)
{
    for (int x = 0; x < count; ++x, pixels += pixelBytes) {
        for (int plane = 0; plane < 3; ++plane)
            pixels[plane] = ToByte(rgb[plane][x]);
        if (pixelBytes == 4)
            pixels[3] = 255;
    }
}

void VmPackYCbCr(const uint16_t* const* rgb, int count, uint8_t* pixels)
{
    // In rows first, which vectors can make.
    uint8_t rows[3][blockPixels];
    for (int start = 0; start < count; start += blockPixels) {
        const int blockCount = count - start < blockPixels ? count - start : blockPixels;
        for (int x = 0; x < blockCount; ++x) {
            const int32_t r = rgb[0][start + x];
            const int32_t g = rgb[1][start + x];
            const int32_t b = rgb[2][start + x];
            rows[0][x] = ToByte((2449 * r + 4809 * g + 934 * b) >> 13);
            rows[1][x] = static_cast<uint8_t>(ToByte((-1382 * r - 2714 * g + 4096 * b) >> 13) + 128);
            rows[2][x] = static_cast<uint8_t>(ToByte((4096 * r - 3430 * g - 666 * b) >> 13) + 128);
        }
        for (int x = 0; x < blockCount; ++x)
            for (const auto& row : rows)
                *pixels++ = row[x];
    }
}

} // namespace VM_KERNEL_SET
