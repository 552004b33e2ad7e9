#pragma once

#include "StagePixels.h"
#include "VmResourceManager.h"

#include <algorithm>
#include <limits>
#include <vector>

// A plane for plain loops.
struct PlainPlane
{
    int width = 0;
    int height = 0;
    std::vector<int> samples;

    PlainPlane() = default;
    PlainPlane(int w, int h) : width(w), height(h), samples(w * h) {}
    int& operator()(int x, int y) { return samples[y * width + x]; }
    int operator()(int x, int y) const { return samples[y * width + x]; }

    // Calls `sample(x, y)` for everything inside a border.
    template <class Sample>
    void Each(int border, Sample sample) const
    {
        for (int y = border; y < height - border; ++y)
            for (int x = border; x < width - border; ++x)
                sample(x, y);
    }
};

// Fills free memory with the largest numbers, since stages must not rely on zeros in theirs.
inline void FillFreeMemory()
{
    using namespace quor_velmic;
    for (int64_t bytes = 512; bytes < 1 << 20; bytes += bytes / 16) {
        void* const memory = VmResourceManager::Allocate(bytes, VmContent::Undefined);
        std::fill_n(static_cast<int32_t*>(memory), bytes / 4, std::numeric_limits<int32_t>::max());
        VmResourceManager::Free(memory);
    }
}

// Runs a stage on a tile in every instruction set and compares what it leaves inside its margin.
inline void ExpectPlanes(quor_velmic::VmTask& stage, const quor_velmic::VmRenderRequest& request,
                         const quor_velmic::VmParameter* parameter, int format,
                         const std::vector<PlainPlane>& planes, const std::vector<PlainPlane>& expected)
{
    using namespace quor_velmic;
    const int width = planes[0].width, height = planes[0].height;
    WithEveryKernelSet([&] {
        VmTile tile({}, nullptr, parameter);
        tile.planarSet = std::make_unique<VmPlanarSet>();
        ASSERT_EQ(tile.planarSet->Create(format, width, height), VmErrorNone);
        for (size_t i = 0; i < planes.size(); ++i)
            for (int y = 0; y < height; ++y)
                std::copy_n(&planes[i].samples[y * width], width, tile.planarSet->GetPlanar(i)->GetRow(y));
        tile.workRect = {0, 0, width - 1, height - 1};
        ASSERT_EQ(stage.Prepare(request, parameter), VmErrorNone);
        FillFreeMemory();
        ASSERT_EQ(stage.Execute(&tile, &request), VmErrorNone);

        const int margin = stage.GetMargin();
        ASSERT_EQ(tile.workRect, VmRectT<int>(margin, margin, width - 1 - margin, height - 1 - margin));
        for (size_t i = 0; i < planes.size(); ++i)
            for (int y = margin; y < height - margin; ++y)
                for (int x = margin; x < width - margin; ++x)
                    ASSERT_EQ(tile.planarSet->GetPlanar(i)->GetRow(y)[x], expected[i](x, y))
                        << "plane " << i << " at " << x << ", " << y;
    });
}

// Nothing is left of a tile that the margin covers: the stage says so and leaves it as it is.
inline void ExpectFailureWithoutPixels(quor_velmic::VmTask& stage,
                                       const quor_velmic::VmRenderRequest& request, int format)
{
    using namespace quor_velmic;
    VmTile tile;
    tile.planarSet = std::make_unique<VmPlanarSet>();
    ASSERT_EQ(tile.planarSet->Create(format, 2 * stage.GetMargin(), 60), VmErrorNone);
    tile.workRect = {0, 0, 2 * stage.GetMargin() - 1, 59};
    EXPECT_NE(stage.Execute(&tile, &request), VmErrorNone);
    EXPECT_EQ(tile.workRect.top, 0);
}
