#include "PlainPixels.h"
#include "VmPNX.h"
#include "VmTaskShadeCorrection.h"
#include "VmTaskToneCurve.h"

using namespace quor_velmic;

namespace {

constexpr SampleRange sample{0, 16383};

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
        ExpectPixels(stage, request, nullptr, {sample, sample, sample},
                     [&](Pixel in, int, int) { return BendPlainly(settings, in); });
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
                    const Pixel expected = LightenPlainly(
                        settings.shadingCorrection.GetFactorAt(c.expected.width, c.expected.height,
                                                               c.corner.x + x, c.corner.y + y),
                        at(before));
                    ASSERT_EQ(at(tile), expected) << "at " << x << ", " << y;
                }
            }
        });
    }
}
