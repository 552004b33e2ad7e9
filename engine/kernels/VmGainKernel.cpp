#include "VmGainKernel.h"

#include "VmLanes.h"

namespace VM_KERNEL_SET {
namespace {

Wide Alternate(int even, int odd)
{
    Wide both;
    for (int i = 0; i < laneCount / 2; i += 2) {
        both[i] = even;
        both[i + 1] = odd;
    }
    return both;
}

} // namespace

void VmApplyGain(uint16_t* samples, int count, const VmRowGain& gain)
{
    const Wide factor = Alternate(gain.gain[0], gain.gain[1]);
    const Wide black = Alternate(gain.black[0], gain.black[1]);
    const Wide scale = Wide{} + gain.scale;
    // (sample - black) * gain * scale / 2^19, rounded toward zero. The product has 47 bits: its upper and
    // lower half are scaled apart.
    const auto apply = [&](Samples pairs) {
        const Wide product = ((Wide)pairs - black) * factor;
        const Wide sign = product >> 31;
        const Wide size = (product ^ sign) - sign;
        const Wide upper = (size >> 16) * scale;
        const Wide lower = (Wide)UpperProduct((Unsigned)size, (Unsigned)scale);
        const Wide value = (Wide)((WideUnsigned)(upper + lower) >> 3);
        return (value ^ sign) - sign;
    };
    int16_t* row = reinterpret_cast<int16_t*>(samples);
    for (int x = 0; x < count; x += laneCount) {
        const Samples raw = LoadFirst(row + x, count - x);
        const Samples value = Narrow(apply(FirstPairs(raw, Samples{})), apply(LastPairs(raw, Samples{})));
        StoreFirst(row + x, Smaller(Larger(value, All(gain.lowest)), All(gain.highest)), count - x);
    }
}

} // namespace VM_KERNEL_SET
