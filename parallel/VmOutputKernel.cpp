#include "VmOutputKernel.h"

#include "VmPixels.h"

namespace VM_KERNEL_SET {

namespace {

// The exact inverse of how bytes of files are read: with other rounding, each save would change the picture.
inline uint8_t ToByte(int32_t sample)
{
    return static_cast<uint8_t>((sample * 255 + 32768) >> 16);
}

} // namespace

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
    // Each component first gets a row of its own, which the compiler can do with vectors.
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
