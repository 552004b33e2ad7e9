#include "VmColourKernel.h"

#include "VmPixels.h"

namespace VM_KERNEL_SET {
namespace {

// 128 * (sample - threshold) / (saturation - threshold) for samples above the threshold, at most 128.
class Ramp
{
public:
    Ramp(int threshold, int saturation) : m_threshold(All(threshold)), m_length(All(saturation - threshold))
    {
        int length = saturation - threshold;
        while (length < 0x4000) {
            length *= 2;
            ++m_shift;
        }
        m_divisor = (Unsigned)All(length);
        m_reciprocal = (Unsigned)All((128 << 16) / length);
    }

    Unsigned operator()(Samples sample) const
    {
        const Unsigned distance = (Unsigned)Smaller(sample - m_threshold, m_length) << m_shift;
        // The reciprocal is a little too small, so the quotient can lack 1.
        const Unsigned quotient = UpperProduct(distance, m_reciprocal);
        const Samples rest = (Samples)(distance * 128 - quotient * m_divisor - m_divisor);
        return quotient + 1 + (Unsigned)(rest >> 15);
    }

private:
    Samples m_threshold, m_length;
    Unsigned m_divisor, m_reciprocal;
    int m_shift = 0;
};

} // namespace

void VmFadeNearSaturation(const VmPixelRow& row, const VmNearSaturation& level)
{
    const Ramp redRamp(level.thresholds[0], level.saturation);
    const Ramp greenRamp(level.thresholds[1], level.saturation);
    const Ramp blueRamp(level.thresholds[2], level.saturation);
    const Samples weights = PairWeights(level.weights[0], level.weights[2]);
    const int weightOfAll = 128 * (level.weights[0] + level.weights[1] + level.weights[2]);

    for (int x = 0; x < row.count; x += laneCount) {
        const Pixels pixels(row, x);
        const Samples r = pixels.Get(0), g = pixels.Get(1), b = pixels.Get(2);
        const auto isHigh = (r > level.thresholds[0]) & (g > level.thresholds[1]) & (b > level.thresholds[2]);
        if (!IsAny(isHigh)) // as nearly everywhere
            continue;

        const Samples red = r - g, blue = b - g;
        const Unsigned nearness = b < r ? blueRamp(b) : redRamp(r);
        const Samples lost = (Samples)((nearness * greenRamp(g)) >> 7);
        const Samples kept = 128 - lost;

        // Green moves to where the luminance stays the same.
        const auto luminance = [&](Samples greens, Samples differences, Samples share) {
            const WideUnsigned sum = (WideUnsigned)greens * weightOfAll +
                                     (WideUnsigned)SumOfProducts(differences, weights) * (WideUnsigned)share;
            return (Wide)sum >> 14;
        };
        const Samples y =
            Narrow(luminance(FirstPairs(g, Samples{}), FirstPairs(red, blue), FirstPairs(lost, Samples{})),
                   luminance(LastPairs(g, Samples{}), LastPairs(red, blue), LastPairs(lost, Samples{})));
        const auto add = [&](Samples difference) {
            const Samples lower = (Samples)((Unsigned)difference * (Unsigned)kept >> 7);
            return AddLimited(y, UpperProduct(difference, kept) << 9 | lower);
        };

        pixels.Set(0, isHigh ? Larger(add(red), Samples{}) : r);
        pixels.Set(1, isHigh ? Larger(y, Samples{}) : g);
        pixels.Set(2, isHigh ? Larger(add(blue), Samples{}) : b);
    }
}

void VmMultiplyMatrix(const VmPixelRow& row, const int16_t* matrix, int lowest, int highest)
{
    const Mixer mixers[] = {{matrix[0], matrix[1], matrix[2]},
                            {matrix[3], matrix[4], matrix[5]},
                            {matrix[6], matrix[7], matrix[8]}};
    for (int x = 0; x < row.count; x += laneCount) {
        const Pixels pixels(row, x);
        const Samples r = pixels.Get(0), g = pixels.Get(1), b = pixels.Get(2);
        for (int plane = 0; plane < 3; ++plane) {
            const Both sum = mixers[plane](r, g, b) >> 10;
            pixels.Set(plane, Limit(sum.Limited(), lowest, highest));
        }
    }
}

void VmConvertToYcc(const VmPixelRow& row, const int16_t* weights)
{
    const Mixer camera(weights[0], weights[1], weights[2]);
    const Mixer standard(2449, 4809, 934);
    for (int x = 0; x < row.count; x += laneCount) {
        const Pixels pixels(row, x);
        Samples r = pixels.Get(0), g = pixels.Get(1), b = pixels.Get(2);
        // In strong red or blue light, green or red below 0 would take away most of the little luminance, so
        // they are limited to 0. Near black they may be negative: noise spreads colours by up to 4096.
        const Samples lowest = Smaller(SubtractLimited(Larger(r, b), All(4096)), Samples{});
        r = Larger(r, lowest), g = Larger(g, lowest);
        const Both luminance = camera(r, g, b);
        const Samples y = (standard(r, g, b) >> 13).Limited();
        // The luminance wraps at 16 bits; it is not limited.
        pixels.Set(0, Narrow(luminance.first << 3 >> 16, luminance.last << 3 >> 16));
        pixels.Set(1, SwitchOffset(SubtractLimited(r, y)));
        pixels.Set(2, SwitchOffset(SubtractLimited(b, y)));
    }
}

void VmConvertToRgb(const VmPixelRow& row)
{
    const Samples weights = PairWeights(4172, 1590);
    for (int x = 0; x < row.count; x += laneCount) {
        const Pixels pixels(row, x);
        const Samples y = pixels.Get(0);
        const Samples red = SwitchOffset(pixels.Get(1)), blue = SwitchOffset(pixels.Get(2));
        const Samples green = Narrow(SumOfProducts(FirstPairs(red, blue), weights) >> 13,
                                     SumOfProducts(LastPairs(red, blue), weights) >> 13);
        pixels.Set(0, Limit(AddLimited(y, red), 0, 0x3FFF));
        pixels.Set(1, Limit(SubtractLimited(y, green), 0, 0x3FFF));
        pixels.Set(2, Limit(AddLimited(y, blue), 0, 0x3FFF));
    }
}

void VmFadeChroma(const VmPixelRow& row, const VmChromaFade& fade)
{
    // Slopes have more bits than a sample: they are multiplied in two parts. Beyond the distance at which
    // nothing is left, the product would leave its 32 bits.
    const Samples upper = PairWeights(fade.lowSlope >> 5, fade.highSlope >> 5);
    const Samples lower = PairWeights(fade.lowSlope & 31, fade.highSlope & 31);
    const auto getReach = [](int slope) { return slope < 32 ? 32767 : (255 * 4096 + slope - 1) / slope; };
    const int lowReach = getReach(fade.lowSlope), highReach = getReach(fade.highSlope);
    const auto getLoss = [&](Samples distances) {
        return ((SumOfProducts(distances, upper) << 5) + SumOfProducts(distances, lower)) >> 12;
    };

    for (int x = 0; x < row.count; x += laneCount) {
        const Pixels pixels(row, x);
        const Samples differences[] = {SwitchOffset(pixels.Get(1)), SwitchOffset(pixels.Get(2))};
        const Samples y = pixels.Get(0);
        const Samples below = Limit(SubtractLimited(All(fade.low), y), 0, lowReach);
        const Samples above = below > 0 ? Samples{} : Limit(SubtractLimited(y, All(fade.high)), 0, highReach);
        Samples loss{};
        if (IsAny((below | above) > 0))
            loss = Narrow(getLoss(FirstPairs(below, above)), getLoss(LastPairs(below, above)));
        const Unsigned kept = (Unsigned)(255 - Smaller(loss, All(255))) << 8;
        pixels.Set(0, Larger(y, Samples{}));
        for (int plane = 1; plane < 3; ++plane) {
            const Samples difference = differences[plane - 1];
            const Samples sign = difference >> 15;
            const Unsigned whole = (Unsigned)(difference ^ sign) - (Unsigned)sign;
            const Samples size = (Samples)UpperProduct(whole, kept);
            pixels.Set(plane, SwitchOffset((size ^ sign) - sign));
        }
    }
}

} // namespace VM_KERNEL_SET
