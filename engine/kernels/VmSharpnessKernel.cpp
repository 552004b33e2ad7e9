#include "VmSharpnessKernel.h"

#include "VmPixels.h"

namespace VM_KERNEL_SET {
namespace {

// 1 where a rest, less than 32768, has reached the divisor.
Unsigned HasReached(Unsigned rest, Unsigned divisor)
{
    return (Unsigned)((Samples)rest >= (Samples)divisor) & 1;
}

// By how much a difference counts at a luminance: little in the shadows, twice in the lights.
double GetWeight(int luminance)
{
    return luminance <= 6656    ? luminance / 6656.0
           : luminance <= 10240 ? 1
           : luminance <= 13312 ? 1 + (luminance - 10240) / 3072.0
                                : 2;
}

// difference * GetWeight(luminance), rounded down.
Unsigned Weigh(Unsigned difference, Samples luminance)
{
    // The weight is part / whole, and more for the whole multiples.
    const auto isDark = luminance < 6656;
    const auto isLight = (luminance > 10240) & (luminance < 13312);
    const Unsigned part = (Unsigned)(isDark ? luminance : isLight ? luminance - 10240 : Samples{});
    const Unsigned whole = (Unsigned)(isDark ? All(6656) : All(3072));
    const Unsigned multiple = isDark ? Unsigned{} : luminance >= 13312 ? 2 * difference : difference;

    // 65536 * part / whole is part * (9 + 11 / 13) or part * (21 + 1 / 3). The quotient can lack 1.
    const Unsigned factor = (Unsigned)(isDark ? All(9) : All(21));
    const Unsigned fraction = (Unsigned)(isDark ? All(55453) : All(21845));
    const Unsigned quotient = UpperProduct(difference, part * factor + UpperProduct(part, fraction));
    const Unsigned rest = difference * part - quotient * whole;
    Unsigned result = multiple + quotient + HasReached(rest, whole);

    // Where the division leaves no rest, the weight can have been rounded to a little less than that.
    const auto isExact = ((rest == 0) | (rest == whole)) & (part != 0) & (difference != 0);
    if (IsAny(isExact)) {
        for (int i = 0; i < laneCount; ++i) {
            if (isExact[i])
                result[i] = static_cast<uint16_t>(difference[i] * GetWeight(luminance[i]));
        }
    }
    return result;
}

// `percent` hundredths of a difference, rounded down. `ratio` is the same share of 65535.
Unsigned TakePercent(Unsigned difference, Unsigned percent, Unsigned ratio)
{
    // The quotient can be 1 too small.
    const Unsigned quotient = UpperProduct(difference, ratio);
    return quotient + HasReached(difference * percent - quotient * 100, Unsigned{} + 100);
}

// What a pixel has over the mean around it, which weighs 1 2 1 in both directions; rounded toward zero.
Samples GetDifference(const int16_t* above, const int16_t* row, const int16_t* below)
{
    Unsigned quarters[3], sums[3];
    const int16_t* const rows[] = {above, row, below};
    for (int i = 0; i < 3; ++i) {
        const Unsigned sides[] = {(Unsigned)Load(rows[i] - 1), (Unsigned)Load(rows[i] + 1)};
        const Unsigned middle = (Unsigned)Load(rows[i]);
        quarters[i] = AverageUp(AverageUp(sides[0], sides[1]), middle);
        sums[i] = sides[0] + sides[1] + 2 * middle;
    }
    // The sum has 19 bits. Its lower ones are exact, and these averages are its 16th or up to 2 more.
    const Unsigned sum = sums[0] + sums[2] + 2 * sums[1];
    const Unsigned about = AverageUp(AverageUp(quarters[0], quarters[2]), quarters[1]);
    const Unsigned mean = about - ((about - (sum >> 4)) & 3);
    const Samples difference = (Samples)((Unsigned)Load(row) - mean);
    return difference + (Samples)((difference > 0) & ((sum & 15) != 0));
}

} // namespace

void VmSharpen(const uint16_t* above, const uint16_t* row, const uint16_t* below, uint16_t* target, int count,
               const VmSharpness& sharpness)
{
    const auto at = [](const uint16_t* samples, int x) {
        return reinterpret_cast<const int16_t*>(samples) + x;
    };
    const Unsigned overshoot = (Unsigned)All(sharpness.overshoot);
    const Unsigned undershoot = (Unsigned)All(sharpness.undershoot);
    const Unsigned overshootRatio = (Unsigned)All(sharpness.overshoot * 65535 / 100);
    const Unsigned undershootRatio = (Unsigned)All(sharpness.undershoot * 65535 / 100);
    for (int x = 0; x < count; x += laneCount) {
        const Samples luminance = Load(at(row, x));
        const Samples difference = GetDifference(at(above, x), at(row, x), at(below, x));
        const Samples sign = difference >> 15;
        const Unsigned size = (Unsigned)((difference ^ sign) - sign);
        const Unsigned shaped = TakePercent(size, sign != 0 ? undershoot : overshoot,
                                            sign != 0 ? undershootRatio : overshootRatio);
        const auto counts = (Samples)shaped >= sharpness.threshold;
        // Much of a picture is smooth.
        if (!IsAny(counts)) {
            StoreFirst(reinterpret_cast<int16_t*>(target) + x, luminance, count - x);
            continue;
        }
        const Unsigned weighed = Weigh(shaped & (Unsigned)counts, luminance);
        const Unsigned upper = UpperProduct(weighed, Unsigned{} + sharpness.gain);
        const Samples change = (Samples)(upper << 10 | weighed * sharpness.gain >> 6);
        const Samples limited = upper > 3 ? All(4095) : change;
        const Samples sharp = AddLimited(luminance, (limited ^ sign) - sign);
        StoreFirst(reinterpret_cast<int16_t*>(target) + x,
                   Smaller(Larger(sharp, Samples{}), Larger(luminance, All(0x3FFF))), count - x);
    }
}

} // namespace VM_KERNEL_SET
