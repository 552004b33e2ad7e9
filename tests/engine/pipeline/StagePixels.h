#pragma once

#include "KernelSets.h"
#include "VmRenderRequest.h"
#include "VmTask.h"
#include "VmTile.h"

#include <array>
#include <functional>
#include <gtest/gtest.h>
#include <random>
#include <utility>

// The limits of the samples in a plane, as signed or unsigned numbers.
struct SampleRange
{
    int lowest;
    int highest;
};

using Pixel = std::array<int, 3>;

// Makes a tile of random pixels that is larger than its workRect. The first eight inside have all
// combinations of the limits.
inline quor_velmic::VmTile MakeRandomTile(const std::array<SampleRange, 3>& ranges,
                                          const quor_velmic::VmParameter* parameter)
{
    using namespace quor_velmic;
    constexpr int width = 331, height = 41;
    VmTile tile({0, 0, width - 1, height - 1}, nullptr, parameter);
    auto set = std::make_unique<VmPlanarSet>();
    EXPECT_EQ(set->Create(VmPlanarFormatRGB, width, height), VmErrorNone);
    std::mt19937 random(11);
    for (int plane = 0; plane < 3; ++plane) {
        const auto [lowest, highest] = ranges[plane];
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                set->GetPlanar(plane)->GetRow(y)[x] =
                    uint16_t(lowest + int(random() % (highest - lowest + 1)));
        for (int i = 0; i < 8; ++i)
            set->GetPlanar(plane)->GetRow(2)[3 + i] = uint16_t(i >> plane & 1 ? highest : lowest);
    }
    tile.SetPlanarSet(std::move(set), nullptr);
    tile.workRect = {3, 2, width - 6, height - 2};
    return tile;
}

// Runs a stage that works pixel by pixel and compares it with the plain formula; around the workRect nothing
// may change. Samples are handed over as numbers without a sign.
inline void ExpectPixels(quor_velmic::VmTask& stage, const quor_velmic::VmRenderRequest& request,
                         const quor_velmic::VmParameter* parameter, const std::array<SampleRange, 3>& ranges,
                         const std::function<Pixel(Pixel pixel, int x, int y)>& formula)
{
    using namespace quor_velmic;
    WithEveryKernelSet([&] {
        const VmTile before = MakeRandomTile(ranges, parameter);
        VmTile tile = MakeRandomTile(ranges, parameter);
        ASSERT_EQ(stage.Prepare(request, parameter), VmErrorNone);
        ASSERT_EQ(stage.Execute(&tile, &request), VmErrorNone);
        for (int y = 0; y < before.planarSet->GetPlanar(0)->height; ++y) {
            for (int x = 0; x < before.planarSet->GetPlanar(0)->width; ++x) {
                const auto at = [x, y](const VmTile& t) {
                    const auto& set = *t.planarSet;
                    return Pixel{set.GetPlanar(0)->GetRow(y)[x], set.GetPlanar(1)->GetRow(y)[x],
                                 set.GetPlanar(2)->GetRow(y)[x]};
                };
                const Pixel source = at(before);
                Pixel expected = before.workRect.IsPointInRect(x, y) ? formula(source, x, y) : source;
                for (int& sample : expected)
                    sample = uint16_t(sample);
                ASSERT_EQ(at(tile), expected) << "at " << x << ", " << y << " from " << source[0] << ", "
                                              << source[1] << ", " << source[2];
            }
        }
    });
}
