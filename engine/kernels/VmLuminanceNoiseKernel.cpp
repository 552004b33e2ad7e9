#include "VmLuminanceNoiseKernel.h"

#include "VmLanes.h"

namespace VM_KERNEL_SET {
namespace {

// Loads unsigned samples so that signed comparisons find their right order.
Samples LoadTurned(const int16_t* from)
{
    return Load(from) ^ All(-32768);
}

void Sort(Samples& a, Samples& b)
{
    const Samples smaller = Smaller(a, b);
    b = Larger(a, b);
    a = smaller;
}

// Holds a little more than half of the samples. The smallest and the largest of these can't be the median:
// they go, and one more sample comes in their place.
template <int count>
Samples Median(Samples (&samples)[count])
{
    int next = count / 2 + 2;
    for (int held = next;; --held) {
        for (int i = 1; i < held; ++i)
            Sort(samples[0], samples[i]);
        for (int i = 1; i < held - 1; ++i)
            Sort(samples[i], samples[held - 1]);
        if (held == 3)
            return samples[1];
        samples[0] = samples[next++];
    }
}

Samples Median(Samples a, Samples b, Samples c)
{
    return Larger(Smaller(a, b), Smaller(Larger(a, b), c));
}

// With sorted columns, the median of 3 x 3 is the median of three: the largest of their smallest samples, the
// median of the middle ones and the smallest of the largest.
Samples Median(Samples (&samples)[9])
{
    for (int i = 0; i < 3; ++i) {
        Sort(samples[i], samples[i + 3]);
        Sort(samples[i + 3], samples[i + 6]);
        Sort(samples[i], samples[i + 3]);
    }
    return Median(Larger(Larger(samples[0], samples[1]), samples[2]),
                  Median(samples[3], samples[4], samples[5]),
                  Smaller(Smaller(samples[6], samples[7]), samples[8]));
}

template <int reach>
class LuminanceNoise
{
public:
    explicit LuminanceNoise(const VmLuminanceNoiseJob& job)
        : m_job(job), m_up(static_cast<uint16_t>(65535 * job.strength / 100)),
          m_down(static_cast<uint16_t>(65535 - m_up)),
          m_edge(Wide{} + 2 * (job.threshold * job.threshold) + 1)
    {
    }

    void Run()
    {
        // A row is written when no median needs it any more.
        for (int y = -1; y < m_job.height + reach; ++y) {
            if (y <= m_job.height)
                TakeMedians(y);
            if (y >= reach)
                Blend(y - reach);
        }
    }

private:
    int16_t* GetMedians(int y) const
    {
        return m_job.rows + (y & 7) * VmLuminanceNoiseRowLength(m_job.width) + 32;
    }

    void TakeMedians(int y)
    {
        constexpr int side = 2 * reach + 1;
        const int16_t* from = m_job.luminance + y * m_job.stride;
        int16_t* to = GetMedians(y);
        // Read once: for all that the compiler knows, stores might change them.
        const ptrdiff_t stride = m_job.stride;
        const int width = m_job.width;
        for (int x = -1; x <= width; x += laneCount) {
            Samples window[side * side];
            for (int i = 0; i < side * side; ++i)
                window[i] = LoadTurned(from + (i / side - reach) * stride + x + i % side - reach);
            Store(to + x, Median(window));
        }
    }

    // a + 2 b + c, each being a difference of two samples; limited to 16 bits.
    static Samples Gradient(const Samples (&plus)[3], const Samples (&minus)[3])
    {
        const Samples sides = FirstPairs(All(1), All(-1)), middle = FirstPairs(All(2), All(-2));
        const Samples sum = Narrow(SumOfProducts(FirstPairs(plus[0], minus[0]), sides) +
                                       SumOfProducts(FirstPairs(plus[1], minus[1]), middle) +
                                       SumOfProducts(FirstPairs(plus[2], minus[2]), sides),
                                   SumOfProducts(LastPairs(plus[0], minus[0]), sides) +
                                       SumOfProducts(LastPairs(plus[1], minus[1]), middle) +
                                       SumOfProducts(LastPairs(plus[2], minus[2]), sides));
        return Larger(sum, All(-32767));
    }

    void Blend(int y)
    {
        const int16_t* above = GetMedians(y - 1);
        const int16_t* row = GetMedians(y);
        const int16_t* below = GetMedians(y + 1);
        int16_t* luminance = m_job.luminance + y * m_job.stride;
        for (int x = 0; x < m_job.width; x += laneCount) {
            const Samples corners[4] = {Load(above + x - 1), Load(above + x + 1), Load(below + x - 1),
                                        Load(below + x + 1)};
            const Samples across = Gradient({corners[1], Load(row + x + 1), corners[3]},
                                            {corners[0], Load(row + x - 1), corners[2]});
            const Samples down = Gradient({corners[2], Load(below + x), corners[3]},
                                          {corners[0], Load(above + x), corners[1]});
            const auto isEdge = [&](Samples gradients) {
                return (Wide)(SumOfProducts(gradients, gradients) > m_edge);
            };
            const Samples edge = Narrow(isEdge(FirstPairs(across, down)), isEdge(LastPairs(across, down)));

            const Samples sample = LoadTurned(luminance + x);
            const Samples median = Load(row + x);
            const Samples lower = Smaller(sample, median);
            const Unsigned distance = (Unsigned)Larger(sample, median) - (Unsigned)lower;
            const Unsigned rises = (Unsigned)(median > sample);
            const Unsigned share = (rises & m_up) | (~rises & m_down);
            // distance * share / 65535, rounded down.
            const Unsigned upper = UpperProduct(distance, share);
            const Unsigned part = upper - (Unsigned)(AddLimited(upper, distance * share) == 65535);
            const Samples mixed = (Samples)((Unsigned)lower + part);
            StoreFirst(luminance + x, ((mixed & ~edge) | (sample & edge)) ^ All(-32768), m_job.width - x);
        }
    }

    const VmLuminanceNoiseJob& m_job;
    // How far the result lies above the lower one of sample and median, 65535 being the whole distance: when
    // the median is higher, and when it is lower.
    const uint16_t m_up;
    const uint16_t m_down;
    const Wide m_edge;
};

} // namespace

void VmReduceLuminanceNoise(const VmLuminanceNoiseJob& job)
{
    if (job.hasLargeWindow)
        LuminanceNoise<2>(job).Run();
    else
        LuminanceNoise<1>(job).Run();
}

} // namespace VM_KERNEL_SET
