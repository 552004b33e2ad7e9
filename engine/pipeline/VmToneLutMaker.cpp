#include "VmToneLutMaker.h"

#include "VmSaturate.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace quor_velmic {
namespace {

using Curve = VmToneLutMaker::Curve;

// What contrast pulls the luminance curve towards: a flatter curve when it is negative, a steeper one when
// it is positive. Every fourth point up to 320, then a straight line.
constexpr int baseKnots[81] = {
    0,    96,   135,  166,  192,  214,  235,  253,  271,  288,  303,  317,  331, 345,  358,  371,  383,
    395,  406,  418,  429,  439,  450,  460,  470,  479,  489,  498,  507,  516, 525,  534,  542,  551,
    559,  566,  571,  576,  579,  582,  586,  591,  597,  605,  614,  623,  634, 646,  660,  674,  690,
    706,  724,  743,  763,  785,  807,  831,  856,  882,  909,  937,  966,  993, 1017, 1038, 1056, 1072,
    1088, 1104, 1120, 1136, 1152, 1168, 1184, 1200, 1216, 1232, 1248, 1264, 1280};
constexpr int toeKnots[81] = {
    0,    0,    1,    3,    7,    11,   15,   21,   28,   35,   45,   54,   64,   75,   87,   100,  113,
    128,  143,  160,  177,  195,  214,  234,  255,  276,  299,  322,  346,  372,  398,  425,  452,  480,
    511,  551,  593,  635,  675,  713,  736,  760,  779,  796,  812,  827,  841,  854,  867,  879,  890,
    901,  912,  923,  933,  943,  952,  961,  971,  980,  988,  998,  1006, 1016, 1027, 1041, 1056, 1072,
    1088, 1104, 1120, 1136, 1152, 1168, 1184, 1200, 1216, 1232, 1248, 1264, 1280};
constexpr int kneeBend[79] = {
    883,  887,  891,  894,  898,  901,  905,  908,  911,  914,  917,  920,  923,  926,  929,  931,
    934,  936,  939,  941,  944,  946,  948,  950,  952,  954,  956,  958,  960,  962,  964,  966,
    968,  970,  972,  974,  975,  977,  978,  980,  981,  983,  985,  986,  988,  989,  991,  992,
    994,  995,  996,  997,  998,  999,  1000, 1001, 1002, 1003, 1004, 1005, 1006, 1007, 1008, 1009,
    1010, 1011, 1012, 1013, 1014, 1015, 1016, 1016, 1017, 1017, 1018, 1018, 1019, 1019, 1019};

Curve MakeContrastCurve(const int (&knots)[81])
{
    Curve curve;
    for (int i = 0; i < 320; i++) {
        const int k = i / 4;
        curve[i] = int16_t(16 * knots[k] + 4 * (i % 4) * (knots[k + 1] - knots[k]));
    }
    for (int i = 320; i < 512; i++)
        curve[i] = int16_t(20480 + 64 * (i - 320));
    return curve;
}

// The luminance curve of the advanced variant: straight, then bent into a level end.
Curve MakeKneeBaseCurve()
{
    Curve curve;
    for (int i = 0; i < 512; i++)
        curve[i] = int16_t(i < 220 ? 4 * (i + 1) : i < 299 ? kneeBend[i - 220] : 1020);
    return curve;
}

// Single precision throughout.
class Contrast
{
public:
    explicit Contrast(int contrast) : m_strength(float(contrast) * 0.01F) {}

    // The value of curve point 1 to 512 with the contrast applied.
    int16_t Apply(int point, int value) const
    {
        static const Curve base = MakeContrastCurve(baseKnots);
        static const Curve toe = MakeContrastCurve(toeKnots);
        const auto x = float(64 * point);
        const float d = m_strength > 0 ? float(toe[point - 1]) - x : x - float(base[point - 1]);
        const float v = ((d * m_strength + x) / x) * float(value);
        return v >= -0.5F ? Saturate16(double(v + 0.5F)) : 0;
    }

private:
    float m_strength;
};

// Sets an entry and its negative counterpart, which is written last and so decides entry 0.
void SetOdd(VmGammaTable& table, int index, int value)
{
    table[index] = Saturate16(value);
    table[-index] = Saturate16(-value);
}

// The camera's curve in 4096 steps, through 96 of its points that lie the closer the darker they are.
std::vector<double> MakeDenseCurve(const Curve& c)
{
    int points[97] = {0}; // the first is the origin
    for (int j = 0; j < 96; j++) {
        points[j + 1] = c[j < 32   ? j
                          : j < 49 ? 32 + 2 * (j - 32)
                          : j < 64 ? 68 + 4 * (j - 49)
                          : j < 80 ? 128 + 8 * (j - 64)
                                   : 256 + 16 * (j - 80)];
    }

    struct Band
    {
        int end, step, firstPoint;
    };
    constexpr Band bands[] = {{256, 8, 0}, {512, 16, 32}, {1024, 32, 48}, {2048, 64, 64}, {4096, 128, 80}};
    std::vector<double> dense(4097);
    int start = 0;
    for (const Band& band : bands) {
        for (int k = start; k < band.end; k++) {
            const int* q = &points[band.firstPoint + (k - start) / band.step];
            dense[k] = q[0] + double((q[1] - q[0]) * ((k - start) % band.step)) / band.step;
            if (band.step == 128)
                dense[k] = std::trunc(dense[k]);
        }
        start = band.end;
    }
    dense[4096] = points[96];
    return dense;
}

// The sRGB curve: 860 at entry 2044, and never above 2044.
std::vector<double> MakeStandardCurve()
{
    std::vector<double> curve(16385);
    for (int i = 1; i <= 16384; i++) {
        const double x = i * 0.0004892367906066536; // i / 2044
        const double e = x < 0.0031308 ? 12.92 * x : 1.055 * std::pow(x, 1 / 2.4) - 0.055;
        curve[i] = std::min(860 * e, 2044.0);
    }
    return curve;
}

// Rounds the difference off around the place where it ends, with a natural cubic spline through six points.
void SmoothEnd(std::vector<double>& difference, int end)
{
    constexpr int n = 5;
    const int x[n + 1] = {end - 1800, end - 1200, end - 600, end + 600, end + 1200, end + 1800};
    double a[n + 1];
    double h[n];
    for (int j = 0; j <= n; j++)
        a[j] = difference[x[j]];
    for (int j = 0; j < n; j++)
        h[j] = x[j + 1] - x[j];

    double mu[n] = {0};
    double z[n] = {0};
    for (int j = 1; j < n; j++) {
        const double alpha = 3 / h[j] * (a[j + 1] - a[j]) - 3 / h[j - 1] * (a[j] - a[j - 1]);
        const double l = 2 * (x[j + 1] - x[j - 1]) - h[j - 1] * mu[j - 1];
        mu[j] = h[j] / l;
        z[j] = (alpha - h[j - 1] * z[j - 1]) / l;
    }
    double next = 0; // c of the interval to the right
    for (int j = n - 1; j >= 0; j--) {
        const double c = z[j] - mu[j] * next;
        const double b = (a[j + 1] - a[j]) / h[j] - h[j] * (next + 2 * c) / 3;
        const double d = (next - c) / (3 * h[j]);
        for (int i = x[j]; i < x[j + 1]; i++) {
            const double t = i - x[j];
            difference[i] = a[j] + b * t + c * t * t + d * t * t * t;
        }
        next = c;
    }
}

// The camera's curve is known up to 4096. At the latest there, the result begins to lead over to the standard
// curve: their difference runs out along a straight line.
std::vector<int> ExtendCurve(const Curve& curve)
{
    const std::vector<double> dense = MakeDenseCurve(curve);
    std::vector<double> standard = MakeStandardCurve();
    std::vector<double> difference(16385);
    int peak = 0;
    const auto compare = [&] {
        peak = 0;
        for (int i = 1; i <= 4096; i++) {
            difference[i] = dense[i] - standard[i];
            if (difference[i] >= difference[peak])
                peak = i;
        }
    };
    compare();

    int crossing = 4096;
    while (crossing >= 2044 && !(difference[crossing - 1] > 0 && difference[crossing] < 0))
        crossing--;
    if (crossing < 2044) {
        crossing = 2400;
        const double scale = dense[crossing] / standard[crossing];
        for (double& value : standard)
            value *= scale;
        compare();
    }

    const int end = int(std::lround(1.6 * crossing));
    const auto slope = [&](int i) { return -difference[i] / (end - i); };
    int start = peak;
    for (int i = start + 1; i <= crossing; i++)
        if (slope(i) < slope(start))
            start = i;
    // The difference can have its peak after `end`: there is no line then.
    if (start < end) {
        const double k = slope(start);
        for (int i = start; i < end; i++)
            difference[i] = k * i - k * end;
    }
    std::fill(difference.begin() + end, difference.end(), 0.0);
    SmoothEnd(difference, end);

    std::vector<int> result(16385);
    for (int i = 0; i <= 16384; i++)
        result[i] = Saturate16(standard[i] + 0.5 + difference[i]);
    return result;
}

// Moves the bend of the knee curve: what lay between the points a and b comes to lie between a and c.
Curve StretchKnee(int a, int b, int c)
{
    static const Curve base = MakeKneeBaseCurve();
    const int ia = a >> 6;
    const int ib = b >> 6;
    const int ic = c >> 6;
    // Knees that don't rise move nothing.
    if (ia < 0 || ib <= ia || (c - a) / (ib - ia) < 1)
        return base;
    const int step = (c - a) / (ib - ia);
    Curve curve = base;
    for (int k = ia; k < ic; k++) {
        const int pos = 64 * k - a;
        const int q = pos / step;
        const int fraction = ((pos - step * q) * 256) / step;
        const int i = std::clamp(ia + q, 0, 510);
        curve[k] = int16_t((base[i] * (256 - fraction) + base[i + 1] * fraction) >> 8);
    }
    std::fill(curve.begin() + ic, curve.end(), base[ib]);
    return curve;
}

} // namespace

VmGammaTable VmToneLutMaker::MakeMainStandard(const Curve& curve)
{
    VmGammaTable table;
    for (int i = 0; i < 2048; i++) {
        const int value = curve[std::min(i, 511)];
        const int next = curve[std::min(i + 1, 511)];
        for (int k = 0; k < 16; k++)
            SetOdd(table, 16 * i + k, (16 - k) * value + k * next);
    }
    table[-32768] = table[-32767];
    return table;
}

VmGammaTable VmToneLutMaker::MakeMainAdvanced(const Curve& curve)
{
    const std::vector<int> extended = ExtendCurve(curve);
    VmGammaTable table;
    for (int m = 0; m < 16384; m++) {
        const int value = 16 * extended[m];
        SetOdd(table, 2 * m, value);
        SetOdd(table, 2 * m + 1, (value + 16 * extended[m + 1]) >> 1);
    }
    table[-32768] = Saturate16(-16 * extended[16384]);
    return table;
}

VmGammaTable VmToneLutMaker::MakeYStandard(const Curve& curve, int contrast)
{
    const Contrast withContrast(contrast);
    int points[321];
    for (int i = 0; i <= 320; i++)
        points[i] = 16 * withContrast.Apply(i + 1, curve[i]);

    VmGammaTable table;
    for (int i = 0; i < 320; i++) {
        const int step = (points[i + 1] - points[i]) >> 6;
        for (int j = 0; j < 64; j++)
            SetOdd(table, 64 * i + j, points[i] + j * step);
    }
    for (int i = 20480; i <= 32767; i++)
        SetOdd(table, i, points[319]);
    table[-32768] = table[-32767];
    return table;
}

VmGammaTable VmToneLutMaker::MakeYAdvanced(int contrast, int a, int b, int c)
{
    const Curve knee = StretchKnee(a, b, c);
    const auto quarter = [&knee](int m) { // the curve from its origin, in quarters of a point
        const int value = m < 4 ? 0 : knee[m / 4 - 1];
        return m % 4 == 0 ? value : value + (knee[m / 4] - value) * (m % 4) / 4;
    };

    const Contrast withContrast(contrast);
    int points[2049];
    int value = withContrast.Apply(1, quarter(0));
    for (int j = 1; j <= 511; j++) {
        const int next = withContrast.Apply(j + 1, quarter(4 * j));
        int* point = &points[4 * (j - 1)];
        point[0] = value;
        point[2] = (value + next + 1) >> 1;
        point[1] = (value + point[2] + 1) >> 1;
        point[3] = (point[2] + next + 1) >> 1;
        value = next;
    }
    std::fill(points + 2044, points + 2049, quarter(2043));

    VmGammaTable table; // its negative half stays 0
    for (int i = 0; i < 2048; i++)
        for (int k = 0; k < 16; k++)
            table[16 * i + k] = Saturate16(16 * points[i] + k * (points[i + 1] - points[i]));
    table[0] = 0;
    return table;
}

} // namespace quor_velmic
