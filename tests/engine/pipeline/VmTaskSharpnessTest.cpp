#include "VmTaskSharpness.h"

#include "PlainSharpness.h"
#include "Property.h"
#include "StagePixels.h"
#include "VmParameter.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <vector>

using namespace quor_velmic;

namespace {

// Sharpens a tile of one plane and compares it with the plain formula.
void ExpectSharp(const std::vector<uint16_t>& luminance, int width, const VmUserParameter& settings,
                 const Property& property, const PlainSharpness& strength)
{
    const int height = int(luminance.size()) / width;
    VmParameter parameter;
    parameter.property = &property;
    VmUserParameter copy = settings;
    VmRenderRequest request;
    request.parameter = &copy;
    VmTaskSharpness stage(nullptr);
    WithEveryKernelSet([&] {
        VmTile tile({}, nullptr, &parameter);
        auto set = std::make_unique<VmPlanarSet>();
        ASSERT_EQ(set->Create(VmPlanarFormatYCC, width, height), VmErrorNone);
        for (int y = 0; y < height; ++y)
            std::copy_n(&luminance[y * width], width, set->GetPlanar(0)->GetRow(y));
        tile.SetPlanarSet(std::move(set), nullptr);
        tile.workRect = {0, 0, width - 1, height - 1};
        ASSERT_EQ(stage.Prepare(request, &parameter), VmErrorNone);
        ASSERT_EQ(stage.Execute(&tile, &request), VmErrorNone);
        ASSERT_EQ(tile.workRect, VmRectT<int>(2, 2, width - 3, height - 3));

        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                const auto at = [&](int dx, int dy) { return int(luminance[(y + dy) * width + x + dx]); };
                const int expected = tile.workRect.IsPointInRect(x, y) ? strength.Sharpen(at) : at(0, 0);
                ASSERT_EQ(tile.planarSet->GetPlanar(0)->GetRow(y)[x], expected) << "at " << x << ", " << y;
            }
        }
    });
}

} // namespace

TEST(VmTaskSharpness, FollowsTheSettingsInEveryPixel)
{
    struct Case
    {
        const char* name;
        int base;
        bool lens;
        int amount, over, under, threshold;
        PlainSharpness expected;
    };
    const Case cases[] = {
        {"default", 200, false, 0, 0, 0, 0, {4 * 370, 50, 50, 25}},
        {"with lens data", 200, true, 0, 0, 0, 0, {4 * 415, 50, 50, 25}},
        {"off", 200, true, -100, 100, 100, -100, {0, 100, 100, 0}},
        {"soft", 300, false, -50, 33, -71, -90, {4 * 195, 66, 14, 2}},
        {"strongest", 200, false, 100, 100, 100, -100, {4 * 768, 100, 100, 0}},
        {"no dark lines", 900, true, 30, 0, -100, 100, {4 * 900, 50, 0, 50}},
        {"damaged", 65535, false, 2'000'000'000, 2'000'000'000, -2'000'000'000, 0, {4 * 65535, 100, 0, 25}},
    };
    std::mt19937 random(21);
    constexpr int width = 203;
    std::vector<uint16_t> luminance(width * 61);
    for (size_t i = 0; i < luminance.size(); ++i) {
        const int contrast = i < luminance.size() / 3 ? 32768 : 600;
        luminance[i] = uint16_t(random() % contrast + (i / width % 30) * (contrast == 600 ? 550 : 0));
    }
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Property property;
        property.m_tone78B0[0] = int16_t(c.base);
        property.m_distortionCount = c.lens;
        VmUserParameter settings;
        settings.ApConGain = c.amount;
        settings.OverShoot = c.over;
        settings.UnderShoot = c.under;
        settings.Threshold = c.threshold;
        ExpectSharp(luminance, width, settings, property, c.expected);
    }
}

// The weight is a fraction that doubles can't hold: some products that should be whole numbers end below.
TEST(VmTaskSharpness, RoundsTheWeightAsItAlwaysDid)
{
    std::vector<std::pair<int, int>> pairs; // luminance, difference
    for (const int step : {13, 3}) {
        const int first = step == 13 ? 1 : 10241, last = step == 13 ? 6656 : 13312;
        for (int w = first; w < last; ++w) {
            for (int u = step; u < 9000; u += step) {
                const int64_t whole = step == 13 ? int64_t(w) * u / 6656 : u + int64_t(w - 10240) * u / 3072;
                if (int64_t(PlainSharpness::GetWeight(w) * u) != whole)
                    pairs.emplace_back(w, u);
            }
        }
    }
    ASSERT_GT(pairs.size(), 1000U);

    // Each luminance stands in the middle of 3 x 3 pixels. The others are chosen to give the difference.
    const int width = 3 * int(pairs.size()) + 4;
    std::vector<uint16_t> luminance(width * 7);
    for (size_t i = 0; i < pairs.size(); ++i) {
        const auto [w, u] = pairs[i];
        const int sum = 16 * u + 12 * w;
        for (int y = 2; y < 5; ++y)
            for (int x = 0; x < 3; ++x)
                luminance[y * width + 2 + 3 * i + x] = uint16_t(sum / 12);
        luminance[2 * width + 2 + 3 * i] += uint16_t(sum % 12);
        luminance[3 * width + 3 + 3 * i] = uint16_t(w);
    }
    Property property;
    property.m_tone78B0[0] = 65;
    VmUserParameter settings;
    settings.ApConGain = -24;
    settings.OverShoot = settings.UnderShoot = 100;
    settings.Threshold = -100;
    ExpectSharp(luminance, width, settings, property, {256, 100, 100, 0});
}
