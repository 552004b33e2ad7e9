#include "StagePixels.h"
#include "VmPNX.h"
#include "VmTaskShadeCorrection.h"
#include "VmTaskToneCurve.h"
#include "VmUserParameter.h"

#include <algorithm>

using namespace quor_velmic;

namespace {

constexpr SampleRange sample{0, 16383};

// A luminance and the colour differences of a pixel, four times as large as the samples.
Pixel Relight(const Pixel& in, int y)
{
    const auto [r, g, b] = in;
    const int cb = (4096 * b - 1383 * r - 2714 * g) >> 11;
    const int cr = (4096 * r - 3430 * g - 666 * b) >> 11;
    const auto limit = [](int value) { return std::clamp(value >> 13, 0, 65535); };
    y <<= 13;
    return {limit(y + 11485 * cr), limit(y - 2819 * cb - 5850 * cr), limit(y + 14516 * cb)};
}

int GetLuminance(const Pixel& in)
{
    return (2449 * in[0] + 4809 * in[1] + 934 * in[2]) >> 11;
}

} // namespace

TEST(ToneStages, CurvesActOnLuminanceFirst)
{
    struct Case
    {
        const char* name;
        std::array<bool, 4> isBent; // R, G, B, Y
    };
    const Case cases[] = {{"none", {false, false, false, false}},
                          {"luminance", {false, false, false, true}},
                          {"green", {false, true, false, false}},
                          {"all", {true, true, true, true}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        VmUserParameter settings;
        for (int i = 0; i < 4; ++i) {
            if (c.isBent[i])
                settings.toneCurves[i].AddPoint({0.3 + 0.1 * i, 0.7 - 0.1 * i});
            settings.toneCurves[i].GetLut(65536);
        }
        VmRenderRequest request;
        request.parameter = &settings;
        VmTaskToneCurve stage(nullptr);
        ExpectPixels(stage, request, nullptr, {sample, sample, sample}, [&](Pixel in, int, int) {
            if (settings.HasIdentityToneCurves())
                return in;
            Pixel out = Relight(in, settings.toneCurves[3].Lookup(GetLuminance(in)));
            for (int i = 0; i < 3; ++i)
                out[i] = settings.toneCurves[i].Lookup(out[i]) >> 2;
            return out;
        });
    }
}

TEST(ToneStages, ShadingFollowsTheDistanceFromTheCentre)
{
    struct Case
    {
        const char* name;
        VmRenderMode mode;
        VmPointT<int> corner; // of the tile in the picture
        int radius, central, peripheral;
        VmSizeT<int> expected;
    };
    const Case cases[] = {
        {"upper left", VmRenderModeFull, {0, 0}, 80, 50, 30, {1000, 700}},
        {"across the centre", VmRenderModeFull, {340, 333}, 80, 0, 30, {1000, 700}},
        {"lower right, half", VmRenderModeHalf, {180, 312}, 20, 100, 100, {500, 350}},
        {"rough", VmRenderModeRough, {0, 0}, 100, 100, -100, {323, 38}},
        {"same everywhere", VmRenderModeFull, {200, 200}, 0, 0, 0, {1000, 700}},
        {"black corner", VmRenderModeFull, {0, 0}, 80, 0, 100, {1000, 700}},
        {"beyond black", VmRenderModeFull, {0, 0}, 50, 60, 400, {1000, 700}},
    };
    VmPNX image;
    image.m_width = 1000;
    image.m_height = 700;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        VmUserParameter settings;
        settings.shadingCorrection.Set(c.radius, c.central, c.peripheral);
        VmRenderRequest request;
        request.image = &image;
        request.parameter = &settings;
        request.requestWord = VmImageTypeJPEG | c.mode;
        WithEveryKernelSet([&] {
            const VmTile before = MakeRandomTile({sample, sample, sample}, nullptr);
            VmTile tile = MakeRandomTile({sample, sample, sample}, nullptr);
            tile.setRect.left = c.corner.x;
            tile.setRect.top = c.corner.y;
            VmTaskShadeCorrection stage(nullptr);
            ASSERT_EQ(stage.Execute(&tile, &request), VmErrorNone);
            const auto& rect = tile.workRect;
            for (int y = rect.top; y <= rect.bottom; ++y) {
                for (int x = rect.left; x <= rect.right; ++x) {
                    const auto at = [x, y](const VmTile& t) {
                        const auto& set = *t.planarSet;
                        return Pixel{set.GetPlanar(0)->GetRow(y)[x], set.GetPlanar(1)->GetRow(y)[x],
                                     set.GetPlanar(2)->GetRow(y)[x]};
                    };
                    Pixel expected = at(before);
                    const double f = settings.shadingCorrection.GetFactorAt(
                        c.expected.width, c.expected.height, c.corner.x + x, c.corner.y + y);
                    if (f != 1) {
                        const double lit = GetLuminance(expected) / f;
                        expected = Relight(expected, lit > 0 ? int(std::min(lit, 65535.0)) : 0);
                        for (int& value : expected)
                            value >>= 2;
                    }
                    ASSERT_EQ(at(tile), expected) << "at " << x << ", " << y;
                }
            }
        });
    }
}
