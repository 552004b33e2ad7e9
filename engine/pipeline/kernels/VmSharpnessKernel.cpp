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
    if (IsAny((Samples)isExact)) {
        for (int i = 0; i < laneCount; ++i) {
            if (isExact[i])
                result[i] = static_cast<uint16_t>(difference[i] * GetWeight(luminance[i]));
        }
    }
    return result;
}

// Whole percents of a difference, rounded down.
class Percent
{
public:
    explicit Percent(int percent)
        : m_percent((Unsigned)All(percent)), m_ratio((Unsigned)All(percent * 65535 / 100))
    {
    }

    Unsigned operator()(Unsigned difference) const
    {
        // Can lack 1.
        const Unsigned quotient = UpperProduct(difference, m_ratio);
        return quotient + HasReached(difference * m_percent - quotient * 100, Unsigned{} + 100);
    }

private:
    Unsigned m_percent, m_ratio;
};

// What a pixel has over its neighbours, 1/16 of each unit of weight, rounded toward zero.
Samples GetDifference(const int16_t* above, const int16_t* row, const int16_t* below, int count)
{
    const auto load = [count](const int16_t* from) { return LoadFirst(from, count); };
    const Samples centre = load(row);
    const Samples upper[] = {load(above - 1), load(above), load(above + 1)};
    const Samples lower[] = {load(below - 1), load(below), load(below + 1)};
    const Samples sides[] = {load(row - 1), load(row + 1)};
    const auto mix = [&](auto pair) {
        const Wide corners = SumOfProducts(pair(upper[0], upper[2]), PairWeights(1, 1)) +
                             SumOfProducts(pair(lower[0], lower[2]), PairWeights(1, 1));
        const Wide edges = SumOfProducts(pair(upper[1], lower[1]), PairWeights(2, 2)) +
                           SumOfProducts(pair(sides[0], sides[1]), PairWeights(2, 2));
        const Wide sum = SumOfProducts(pair(centre, Samples{}), PairWeights(12, 0)) - edges - corners;
        return (sum + (sum >> 31 & 15)) >> 4;
    };
    return Narrow(mix([](Samples a, Samples b) { return FirstPairs(a, b); }),
                  mix([](Samples a, Samples b) { return LastPairs(a, b); }));
}

} // namespace

void VmSharpen(const uint16_t* above, const uint16_t* row, const uint16_t* below, uint16_t* target, int count,
               const VmSharpness& sharpness)
{
    const auto at = [](const uint16_t* samples, int x) {
        return reinterpret_cast<const int16_t*>(samples) + x;
    };
    const Percent overshoot(sharpness.overshoot), undershoot(sharpness.undershoot);
    for (int x = 0; x < count; x += laneCount) {
        const Samples difference = GetDifference(at(above, x), at(row, x), at(below, x), count - x);
        const Samples sign = difference >> 15;
        const Unsigned size = (Unsigned)((difference ^ sign) - sign);
        const Unsigned shaped = sign != 0 ? undershoot(size) : overshoot(size);
        const Unsigned cored = (Samples)shaped < sharpness.threshold ? Unsigned{} : shaped;

        const Samples luminance = LoadFirst(at(row, x), count - x);
        const Unsigned weighed = Weigh(cored, luminance);
        const Unsigned upper = UpperProduct(weighed, Unsigned{} + sharpness.gain);
        const Samples change = (Samples)(upper << 10 | weighed * sharpness.gain >> 6);
        const Samples limited = upper > 3 ? All(4095) : change;
        const Samples sharp = AddLimited(luminance, (limited ^ sign) - sign);
        StoreFirst(reinterpret_cast<int16_t*>(target) + x,
                   Smaller(Larger(sharp, Samples{}), Larger(luminance, All(0x3FFF))), count - x);
    }
}

} // namespace VM_KERNEL_SET
