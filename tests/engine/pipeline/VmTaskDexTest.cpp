#include "VmTaskDex.h"

#include "NonLinearities.h"
#include "PlainLight.h"
#include "ScarceMemory.h"
#include "StagePixels.h"
#include "VmCellMap.h"
#include "VmDeXParam.h"
#include "VmDexKernel.h"
#include "VmEngine.h"
#include "VmPNX.h"
#include "VmRenderRequest.h"
#include "VmTile.h"

#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <new>
#include <random>
#include <vector>

using namespace quor_velmic;

namespace {

// A picture with lights and shadows, and what has been prepared to even it out.
struct Development
{
    Development()
    {
        image.m_width = 900;
        image.m_height = 700;
        image.m_cropRect = {20, 10, 879, 689};
        EXPECT_EQ(image.m_source.Allocate(900, 700), VmErrorNone);
        Property& camera = image.m_baseProperty.emplace();
        camera.m_level7311 = 512;
        camera.m_cameraGains = {1024, 1024, 1024, 1024};
        camera.m_cfaPattern = {1, 0, 2, 1};
        camera.m_dex7908 = 5;
        for (int y = 0; y < 700; ++y)
            for (int x = 0; x < 900; ++x)
                image.m_source.GetRow(y)[x] = 300 + (x * 7 + y * 11) % 9000 + (x / 150 + y / 130) % 2 * 5000;
        settings.ColorModeByNum = 1;
        settings.enableKVD = 2;
        settings.KVDAnkle = 90;
        request.image = &image;
        request.parameter = &settings;
        EXPECT_EQ(parameter.Setup(request), VmErrorNone);
        EXPECT_EQ(parameter.Prepare(request), VmErrorNone);
    }

    // Returns a tile that covers (200, 100) to (449, 299) of the picture. Earlier stages have used up its
    // outermost 4 pixels.
    VmTile MakeTile(int width = 250) const
    {
        VmTile tile({200, 100, 400, 300}, nullptr, &parameter);
        auto set = std::make_unique<VmPlanarSet>();
        EXPECT_EQ(set->Create(VmPlanarFormatRGB, width, 200), VmErrorNone);
        for (int i = 0; i < 3; ++i)
            for (int y = 0; y < 200; ++y)
                for (int x = 0; x < width; ++x)
                    set->GetPlanar(i)->GetRow(y)[x] = 200 + (x * x + y * y * (i + 1)) / 3 % 6000;
        const VmRectT<int> rect(200, 100, 199 + width, 299);
        tile.SetPlanarSet(std::move(set), &rect);
        tile.workRect = {4, 4, width - 5, 195};
        return tile;
    }

    VmPNX image;
    VmUserParameter settings;
    VmRenderRequest request;
    VmParameter parameter;
};

} // namespace

TEST(VmTaskDex, EqualsThePlainFormulaInEveryInstructionSet)
{
    struct Case
    {
        const char* name;
        int left, top;
        int cell;
        int brightest;
        int noise; // against a level that changes slowly
        int span;  // of the map's levels
        int darkest;
        int threshold;
        int lumaOffset;
        int darkGainLimit;
    };
    const Case cases[] = {
        {"inside", 157, 93, 16, 8000, 300, 3000, 0, 4000000, 0, 0xFFFF},
        {"upper left edge", -9, -7, 16, 16383, 16383, 7221, 0, 4000000, 4, 0xFFFF},
        {"lower right edge", 400, 210, 16, 32767, 32767, 7221, 0, 100000, 31, 300},
        {"half size", 31, 5, 8, 4000, 4000, 2000, 0, 30000, 0, 500},
        {"rough", 0, 0, 2, 8191, 800, 2500, 0, 4000000, 0, 0xFFFF},
        {"smallest cells", 3, 3, 1, 8191, 800, 2500, 0, 4000000, 0, 0xFFFF},
        {"a wall with a few dark spots", 80, 70, 16, 850, 200000, 12, 995, 400000, 0, 0xFFFF},
        {"black", 40, 40, 16, 0, 1, 1, 0, 0, 0, 0xFFFF},
        {"nothing follows the light", 40, 40, 16, 3000, 3000, 2500, 0, 0, 2, 0},
        {"everything follows the light", 40, 40, 16, 3000, 3000, 2500, 0, (1 << 24) - 1, 2, 256},
    };
    std::mt19937 random(4);
    const auto below = [&](int limit) { return int(random() % std::max(limit, 1)); };
    for (const auto& c : cases) {
        constexpr int width = 147, height = 37, stride = 176;
        std::vector<uint16_t> planes(3 * stride * (height + 4));
        for (size_t i = 0; i < planes.size(); ++i)
            planes[i] = std::min<int>(c.brightest, (i / 7 % 1000) * c.brightest / 1200 + below(c.noise));

        VmDexJob job{};
        job.stride = stride;
        job.width = width;
        job.height = height;
        const NonLinearities curve(4095);
        std::vector<uint16_t> levels(32768);
        for (int i = 0; i < 32768; ++i)
            levels[i] = curve.Encode(i);
        job.luminance = {{32, 64, 32}, levels.data()};
        std::vector<int16_t> around(2 * VmDexRowLength(width));
        for (auto& level : around)
            level = below(2000);
        job.above = around.data();
        job.below = around.data() + VmDexRowLength(width);

        // The picture of the maps has 480 x 240 pixels.
        std::array<VmCellMap, 4> maps;
        for (int i = 0; i < 4; ++i) {
            const int half = i % 2 ? 0 : c.cell / 2;
            maps[i] = VmCellMap((480 + half + c.cell - 1) / c.cell, (240 + half + c.cell - 1) / c.cell);
            for (int y = 0; y < maps[i].height; ++y)
                for (int x = 0; x < maps[i].width; ++x)
                    maps[i].GetRow(y)[x] = (i < 2 ? c.darkest : 0) + below(c.span);
            maps[i].FillBorder();
            job.maps[i] = {maps[i].GetRow(0), maps[i].GetStride()};
        }
        job.left = c.left;
        job.top = c.top;
        job.step = 64 / c.cell;
        job.lastColumn = 480 * job.step - 1;
        job.lastRow = 240 * job.step - 1;

        job.threshold = c.threshold;
        job.slope = c.threshold / 24;
        std::vector<uint32_t> responses(32768);
        std::vector<uint16_t> gains(32768);
        for (int i = 0; i < 32768; ++i) {
            responses[i] = std::min(i * 8, 65535) | (512 + 4000000 / (i + 64)) << 16;
            const uint16_t gain = NonLinearities::Linearize(i & 16383);
            gains[i] = i < 16384 ? gain : std::min<int>(gain, c.darkGainLimit);
        }
        job.responses = responses.data();
        job.gains = gains.data();
        job.lumaOffset = c.lumaOffset;
        std::vector<int32_t> rows(VmDexRowsLength(width));
        job.rows = rows.data();

        const auto place = [&](std::vector<uint16_t>& samples) {
            for (int i = 0; i < 3; ++i)
                job.rgb[i] = samples.data() + (i * height + 1) * stride + 8;
        };
        std::vector<uint16_t> expected = planes;
        place(planes);
        const PlainLight plain(job);
        for (int i = 0; i < 3; ++i)
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x)
                    expected[(i * height + 1 + y) * stride + 8 + x] = plain.Adjust(i, x, y);
        WithEveryKernelSet([&] {
            std::vector<uint16_t> adjusted = planes;
            place(adjusted);
            VM_KERNEL(VmEvenOutLight)(job);
            const auto difference = std::ranges::mismatch(adjusted, expected).in1 - adjusted.begin();
            EXPECT_EQ(difference, std::ptrdiff_t(adjusted.size()))
                << c.name << ", column " << difference % stride - 8;
        });
    }
}

// Every stage finds the place of its pixels in the maps, and no piece of a tile shows where it began.
TEST(VmTaskDex, AdjustsTilesOfEverySizeInPlace)
{
    const Development development;
    ASSERT_TRUE(development.parameter.dexParam);
    const auto& dex = *development.parameter.dexParam;

    VmTaskDex full(nullptr);
    VmTaskDexHalf half(nullptr);
    VmTaskDexRough rough(nullptr);
    struct Case
    {
        VmTask* stage;
        int margin;
        int cell;
        VmPointT<int> place; // of the first adjusted pixel in the maps' picture, at the stage's size
    };
    const Case cases[] = {{&full, 2, 16, {200 + 6 - 20, 100 + 6 - 10}},
                          {&half, 2, 8, {6 + 300 - 124 - 10 + 6, 6 + 200 - 99 - 5 + 6}},
                          {&rough, 1, 2, {5, 5}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.cell);
        VmTile tile = development.MakeTile();
        VmDexJob job{};
        const int first = 4 + c.margin;
        job.width = 250 - 2 * first;
        job.height = 200 - 2 * first;
        job.stride = tile.planarSet->GetPlanar(0)->stride / 2;
        for (int i = 0; i < 3; ++i)
            job.rgb[i] = tile.planarSet->GetPlanar(i)->GetRow(first) + first;
        SetTables(job, dex);
        std::vector<int16_t> around[2];
        for (int i = 0; i < 2; ++i) {
            around[i].resize(VmDexRowLength(job.width));
            const ptrdiff_t row = (i ? job.height : -1) * job.stride - 1;
            const uint16_t* const rgb[] = {job.rgb[0] + row, job.rgb[1] + row, job.rgb[2] + row};
            baseline::VmEncodeLuminance(job.luminance, rgb, job.width + 2, around[i].data());
        }
        job.above = around[0].data();
        job.below = around[1].data();
        job.left = c.place.x;
        job.top = c.place.y;
        job.step = 64 / c.cell;
        // The last column of cells reaches 4 pixels past the picture.
        job.lastColumn = 864 * 4 - 1;
        job.lastRow = 680 * 4 - 1;
        const PlainLight plain(job);
        std::vector<uint16_t> expected;
        for (int i = 0; i < 3; ++i)
            for (int y = 0; y < job.height; ++y)
                for (int x = 0; x < job.width; ++x)
                    expected.push_back(plain.Adjust(i, x, y));

        ASSERT_EQ(c.stage->Execute(&tile, &development.request), VmErrorNone);
        EXPECT_EQ(tile.workRect, VmRectT<int>(first, first, 249 - first, 199 - first));
        auto next = expected.begin();
        for (int i = 0; i < 3; ++i)
            for (int y = 0; y < job.height; ++y)
                for (int x = 0; x < job.width; ++x)
                    ASSERT_EQ(job.rgb[i][y * job.stride + x], *next++) << i << ": " << x << ", " << y;
    }
}

TEST(VmTaskDex, LeavesTheTileAsItWasWithoutMemory)
{
    const Development development;
    const VmTile original = development.MakeTile();
    VmTaskDex stage(nullptr);
    bool hasFailed = true;
    for (int count = 0; hasFailed; ++count) {
        VmTile tile = development.MakeTile();
        allocationsLeft = count;
        try {
            hasFailed = stage.Execute(&tile, &development.request) != VmErrorNone;
        } catch (const std::bad_alloc&) {
        }
        allocationsLeft = -1;
        for (int i = 0; i < 3 && hasFailed; ++i) {
            const VmPlanar &before = *original.planarSet->GetPlanar(i),
                           &after = *tile.planarSet->GetPlanar(i);
            ASSERT_TRUE(std::equal(before.GetRow(0), before.GetRow(200), after.GetRow(0))) << count;
        }
    }
}

// For the thread sanitizer: pieces of a tile are neighbours in memory. Here the last vector of a row has a
// single pixel, and would reach far into the next one.
TEST(VmTaskDexThreads, KeepToTheirOwnRows)
{
    const Development development;
    ASSERT_EQ(InitializeEngine(4), 0);
    VmTaskDex stage(nullptr);
    for (int i = 0; i < 20; ++i) {
        VmTile tile = development.MakeTile(237);
        EXPECT_EQ(stage.Execute(&tile, &development.request), VmErrorNone);
    }
    TerminateEngine();
}

TEST(VmTaskDex, LeavesTilesAloneThatItCannotAdjust)
{
    Property camera;
    VmParameter parameter;
    parameter.property = &camera;
    VmRenderRequest request;
    VmTile tile({0, 0, 9, 9}, nullptr, &parameter);
    auto set = std::make_unique<VmPlanarSet>();
    ASSERT_EQ(set->Create(VmPlanarFormatRGB, 14, 14), VmErrorNone);
    set->GetPlanar(0)->GetRow(7)[7] = 5000;
    tile.SetPlanarSet(std::move(set), nullptr);
    tile.workRect = {0, 0, 13, 13};
    VmTaskDex stage(nullptr);
    camera.m_dex78F7 = {};
    EXPECT_EQ(stage.Execute(&tile, &request), VmErrorFailed);
    EXPECT_EQ(tile.workRect, VmRectT<int>(0, 0, 13, 13));
    camera.m_dex78F7 = {32, 32, 32, 32};
    EXPECT_EQ(stage.Execute(&tile, &request), VmErrorNone);
    EXPECT_EQ(tile.workRect, VmRectT<int>(2, 2, 11, 11));
    EXPECT_EQ(tile.planarSet->GetPlanar(0)->GetRow(7)[7], 5000);
}
