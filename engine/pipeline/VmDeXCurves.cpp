#include "VmDeXCurves.h"

#include "KVDParameter.h"
#include "NonLinearities.h"
#include "VmDeXState.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace quor_velmic {

namespace {

constexpr double gamma = 2.2;
constexpr double unity = NonLinearities::unity;
using Gains = std::array<double, 256>;

// Not-a-numbers, which only damaged files lead to, become 0.
uint16_t Saturate(double value)
{
    return value > 0 ? uint16_t(std::min(value, 65535.0)) : 0;
}

// The gains, of encoded levels, that bring shadows, middle and lights to mid-grey.
struct LightGains
{
    LightGains(const VmDeXState& state, double mix)
        : high(std::exp2(state.evHigh / gamma)), low(std::exp2(state.evLow / gamma)),
          middle(std::exp2((state.evHigh + (state.evLow - state.evHigh) * mix) / gamma))
    {
    }

    double high;
    double low;
    double middle;
};

// A smooth curve from level to level (1.0 is unity) that begins with the gain for shadows and ends with
// the gain for lights.
class ToneCurve
{
public:
    // `middleLevel` is what the middle becomes, the shares are how far it reaches into shadows and lights.
    ToneCurve(const LightGains& gains, double middleLevel, double lowShare, double highShare, double highMean)
    {
        const double centre = CubicBSpline(0);
        const double side = CubicBSpline(1);
        const double middle = middleLevel / gains.middle;
        const double lowX = (1 - lowShare) * middleLevel / gains.low;
        const double highX =
            ((1 - highShare) * middleLevel + 2 * highShare * highMean * gains.high) / gains.high;
        const double lowY = lowX * gains.low;
        const double highY = highX * gains.high;
        const double crossX = (middle - (lowX + highX) * side) / centre;
        const double crossY = (middleLevel - (lowY + highY) * side) / centre;
        const double midX = lowX > crossX ? lowX : std::min(crossX, highX);
        const double midY = lowY > crossY ? lowY : std::min(crossY, highY);

        const double beyond = 4 * highMean - highX;
        const Points x = {-lowX, -lowX, 0, lowX, midX, highX, 2 * highMean, beyond, beyond};
        Points y = x;
        for (size_t i = 0; i < y.size(); ++i)
            y[i] *= i < 4 ? gains.low : i == 4 ? midY / midX : gains.high;
        for (int i = 0; i < count; ++i)
            m_samples[i] = Sample(x, y, 4.0 * i / (count - 1));
    }

    struct Point
    {
        double x = 0;
        double y = 0;
    };

    // Levels must be asked for in rising order.
    Point Find(double level)
    {
        while (m_segment < count - 2 && !(level <= m_samples[m_segment + 1].x))
            ++m_segment;
        const Point from = m_samples[m_segment];
        const Point to = m_samples[m_segment + 1];
        const double t = to.x == from.x ? 0 : (level - from.x) / (to.x - from.x);
        return {from.x + t * (to.x - from.x), from.y + (to.y - from.y) * t};
    }

private:
    static constexpr int count = 4096;
    using Points = std::array<double, 9>;

    static Point Sample(const Points& x, const Points& y, double t)
    {
        Point sum;
        const int first = int(t); // all others weigh nothing
        for (int j = first; j < std::min(first + 5, 9); ++j) {
            const double weight = CubicBSpline(t - j + 2);
            sum.x += x[j] * weight;
            sum.y += y[j] * weight;
        }
        return sum;
    }

    std::vector<Point> m_samples = std::vector<Point>(count);
    int m_segment = 0;
};

// What is done to the lights after the curve: a shoulder towards white, then two straight lines that meet
// at the knee.
class Highlights
{
public:
    Highlights(const KVDParameter& kvd, const VmDeXCamera& camera) : m_slope(kvd.shoulderSlope)
    {
        const NonLinearities curve(camera.linearWhite);
        const auto getLevel = [&](int knee) {
            const double linear = knee * double(camera.whiteLevel) / 4095;
            return curve.Encode(int(std::clamp(linear, 0.0, 1e9))) / unity;
        };
        m_white = curve.Encode(camera.whiteLevel) / unity;
        m_kneeIn = getLevel(kvd.kneeIn);
        m_kneeOut = getLevel(kvd.kneeOut);
        const double top = getLevel(kvd.kneeTop);
        if (m_kneeIn > 0)
            m_lowerSlope = m_kneeOut / m_kneeIn;
        if (top != m_kneeIn)
            m_upperSlope = std::max((m_white - m_kneeOut) / (top - m_kneeIn), 0.0);
    }

    double Apply(double level) const
    {
        level = ApplyShoulder(level);
        return level >= m_kneeIn ? (level - m_kneeIn) * m_upperSlope + m_kneeOut : m_lowerSlope * level;
    }

private:
    double ApplyShoulder(double level) const
    {
        constexpr double start = 0.2; // of white
        const double z = level / m_white;
        if (z >= 1)
            return ((z - 1) * m_slope + 1) * m_white;
        if (!(z >= start))
            return level;
        const double c3 = 1.5625 * (m_slope - 1);
        const double c2 = -2.1875 * (m_slope - 1);
        const double c1 = 0.6875 * m_slope + 0.3125;
        const double c0 = -0.04 * c3;
        return (c3 * z * z * z + c2 * z * z + c1 * z + c0) * m_white;
    }

    double m_slope;
    double m_white;
    double m_kneeIn;
    double m_kneeOut;
    double m_lowerSlope = 0;
    double m_upperSlope = 0;
};

Gains GetGains(ToneCurve curve, const Highlights& highlights, double ceiling)
{
    Gains gains{};
    for (int i = 1; i < 256; ++i) {
        const auto [x, y] = curve.Find(i / 32.0);
        gains[i] = std::min(highlights.Apply(y) / x, ceiling);
    }
    return gains;
}

// How much more the shadows' differences are amplified than the lights'.
Gains GetDetailBoost(const VmDeXState& state, const KVDParameter& kvd)
{
    Gains boost;
    boost.fill(1);
    const LightGains gains(state, kvd.mix);
    const double strongest = gains.low / gains.high;
    if (strongest == 1)
        return boost;
    ToneCurve curve(gains, 0.5, 0.25, 0.25, state.highMean / unity);
    const double scale = (std::exp2(kvd.detailBoostEv) - 1) / (strongest - 1);
    for (int i = 0; i < 256; ++i) {
        double ratio = strongest;
        if (i > 0) {
            const auto [x, y] = curve.Find(i / 32.0);
            ratio = std::max(y / x, 1.0);
        }
        boost[i] = 1 + (ratio - 1) * scale;
    }
    return boost;
}

} // namespace

double CubicBSpline(double t)
{
    const double u = std::abs(t);
    if (u < 1)
        return 2.0 / 3 - u * u + u * u * u / 2;
    return u < 2 ? (2 - u) * (2 - u) * (2 - u) / 6 : 0;
}

VmDeXCurves::VmDeXCurves(const KVDParameter& kvd, const VmDeXState& state) : lumaOffset(kvd.lumaOffset)
{
    const VmDeXCamera& camera = state.camera;
    const bool hasCeiling = kvd.gainCeiling > 0;
    if (hasCeiling)
        darkGainLimit = Saturate(kvd.gainCeiling * 256);
    const double ceiling = hasCeiling ? std::pow(kvd.gainCeiling, 1 / gamma) : 1e10;

    // The strength brings the gains of shadows and middle closer to that of the lights.
    LightGains light(state, kvd.mix);
    light.middle += kvd.strength * (light.high - light.middle);
    light.low += kvd.strength * (light.high - light.low);
    const double highMean = state.highMean / unity;
    const Highlights highlights(kvd, camera);
    const auto getGains = [&](double highShare) {
        return GetGains(ToneCurve(light, camera.midLevel, camera.lowShare, highShare, highMean), highlights,
                        ceiling);
    };
    const Gains base = getGains(camera.lowShare);
    Gains detail = camera.highShare == camera.lowShare ? base : getGains(camera.highShare);
    detail[0] = std::min(light.low / light.high, ceiling);

    // The darkest levels hold more noise than picture: there, gains start low and grow to the full ones.
    const int ramp = std::clamp(kvd.rampLength, 0, 256);
    const auto ease = [&](double gain, double share) {
        const double least = std::max(gain * kvd.rampFloor, 1.0);
        return least + share * (gain - least);
    };
    const Gains boost = GetDetailBoost(state, kvd);
    for (int i = 0; i < 256; ++i) {
        const double share = i < ramp ? double(i) / ramp : 1;
        // Levels go through ease() even with a full share: stored pictures have the rounding of its sum.
        baseLevelTable[i] = i == 0 ? 0 : Saturate(unity * 4 * (i / 32.0) * ease(base[i], share));
        detailGainTable[i] =
            Saturate(boost[i] * Saturate((share < 1 ? ease(detail[i], share) : detail[i]) * 512));
    }

    const double span = state.GetLevelSpan() / camera.thresholdScale;
    // Larger thresholds would change nothing: no two levels differ by that much.
    constexpr double largest = (1 << 24) - 1;
    flatThreshold = int32_t(std::min(largest, 64 * span * span));
    threshold = int32_t(std::min(largest, 64 * 0.04125 * span * span));
}

} // namespace quor_velmic
