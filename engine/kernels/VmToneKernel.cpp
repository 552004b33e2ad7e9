#include "VmToneKernel.h"

#include "VmPixels.h"

namespace VM_KERNEL_SET {
namespace {

// Luminance has two bits more than the samples, as the tables of the curves do.
void GetLuminance(const VmPixelRow& row, uint16_t* luminance)
{
    const Mixer mixer(2449, 4809, 934);
    for (int x = 0; x < row.count; x += laneCount) {
        const Pixels pixels(row, x);
        const Both sum = mixer(pixels.Get(0), pixels.Get(1), pixels.Get(2)) >> 11;
        Store(reinterpret_cast<int16_t*>(luminance) + x, (Samples)sum.LimitedUnsigned());
    }
}

void LookUpTones(uint16_t* samples, int count, const uint16_t* curve)
{
    LookUp(samples, reinterpret_cast<int16_t*>(samples), count, reinterpret_cast<const int16_t*>(curve));
}

// Gives pixels a new luminance and the colour differences that they had.
class Relighter
{
public:
    struct Result
    {
        Unsigned planes[3];
    };

    Result operator()(const Pixels& pixels, const uint16_t* luminance) const
    {
        const Samples r = pixels.Get(0), g = pixels.Get(1), b = pixels.Get(2);
        const Samples y = Load(reinterpret_cast<const int16_t*>(luminance));
        const Both red = m_red(r, g, b) >> 11, blue = m_blue(r, g, b) >> 11;
        const Relit first = Add((Wide)FirstPairs(y, Samples{}), red.first, blue.first);
        const Relit last = Add((Wide)LastPairs(y, Samples{}), red.last, blue.last);
        return {{Both{first.r, last.r}.LimitedUnsigned(), Both{first.g, last.g}.LimitedUnsigned(),
                 Both{first.b, last.b}.LimitedUnsigned()}};
    }

private:
    struct Relit
    {
        Wide r, g, b;
    };

    static Relit Add(Wide luminance, Wide red, Wide blue)
    {
        // Blue differences go a little beyond 16 bits: their lowest bit is multiplied apart.
        const Samples blueParts = (Samples)((blue >> 1 & 0xFFFF) | (blue & 1) << 16);
        const Samples redParts = (Samples)red;
        return {luminance + (SumOfProducts(redParts, PairWeights(11485, 0)) >> 13),
                luminance + ((SumOfProducts(redParts, PairWeights(-5850, 0)) +
                              SumOfProducts(blueParts, PairWeights(2 * -2819, -2819))) >>
                             13),
                luminance + (SumOfProducts(blueParts, PairWeights(2 * 14516, 14516)) >> 13)};
    }

    Mixer m_red{4096, -3430, -666};
    Mixer m_blue{-1383, -2714, 4096};
};

} // namespace

void VmApplyToneCurves(const VmPixelRow& row, const VmToneTables& tables)
{
    const Relighter relight;
    alignas(64) uint16_t luminance[blockPixels];
    ForBlocks(row, [&](const VmPixelRow& block, int) {
        GetLuminance(block, luminance);
        if (tables.luminance)
            LookUpTones(luminance, block.count, tables.luminance);
        for (int i = 0; i < block.count; i += laneCount) {
            const Pixels pixels(block, i);
            const auto lit = relight(pixels, luminance + i);
            for (int plane = 0; plane < 3; ++plane)
                pixels.Set(plane, (Samples)lit.planes[plane]);
        }
        for (int plane = 0; plane < 3; ++plane) {
            if (tables.colours[plane])
                LookUpTones(block.planes[plane], block.count, tables.colours[plane]);
        }
        for (int i = 0; i < block.count; i += laneCount) {
            const Pixels pixels(block, i);
            for (int plane = 0; plane < 3; ++plane)
                pixels.Set(plane, (Samples)((Unsigned)pixels.Get(plane) >> 2));
        }
    });
}

void VmLightenCorners(const VmPixelRow& row, int left, int y, const VmShading& shading)
{
    const Relighter relight;
    const double dy = y - shading.centreY;
    const double corner = shading.centreY * shading.centreY + shading.centreX * shading.centreX;
    double falloff[12]{}; // the last one is multiplied by 0
    for (int i = 0; i < 11; ++i)
        falloff[i] = shading.falloff[i];

    alignas(64) uint16_t luminance[blockPixels];
    double factors[blockPixels];
    ForBlocks(row, [&](const VmPixelRow& block, int x) {
        GetLuminance(block, luminance);
        for (int i = 0; i < block.count; ++i) {
            const double dx = left + x + i - shading.centreX;
            factors[i] = 10 * __builtin_sqrt((dy * dy + dx * dx) / corner);
        }
        for (int i = 0; i < block.count; ++i) {
            const double place = factors[i] < 10 ? factors[i] : 10;
            const int k = static_cast<int>(place);
            factors[i] = (1 - (place - k)) * falloff[k] + (place - k) * falloff[k + 1];
        }
        alignas(64) int16_t isSame[blockPixels];
        for (int i = 0; i < block.count; ++i) {
            const double lit = luminance[i] / factors[i];
            const double limited = lit > 0 ? lit < 65535 ? lit : 65535 : 0;
            luminance[i] = static_cast<uint16_t>(static_cast<int32_t>(limited));
            isSame[i] = factors[i] == 1 ? -1 : 0;
        }
        for (int i = 0; i < block.count; i += laneCount) {
            const Pixels pixels(block, i);
            const auto lit = relight(pixels, luminance + i);
            const Samples same = Load(isSame + i);
            for (int plane = 0; plane < 3; ++plane)
                pixels.Set(plane, same != 0 ? pixels.Get(plane) : (Samples)(lit.planes[plane] >> 2));
        }
    });
}

} // namespace VM_KERNEL_SET
