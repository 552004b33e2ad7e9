#include "VmTaskDemosaic.h"

#include "Property.h"
#include "VmParameter.h"
#include "VmRenderRequest.h"
#include "VmTile.h"
#include "VmUserParameter.h"

#include <gtest/gtest.h>

#include <utility>

using namespace quor_velmic;

namespace {

struct Development
{
    Development()
    {
        property.m_cfaPattern = {1, 0, 2, 1};
        property.m_levels7310 = {512, 512, 512, 512};
        property.m_level7311 = 512;
        property.m_cameraGains = {1024, 2048, 3072, 1024};
        property.m_tone78B0 = {0, 0, 64, 0, 256, 32, 512, 0, 512, 64, 0, 0, 1};
        property.m_tone78BD = property.m_tone78BE = {256, 256};
        property.m_tone78BF = 160;
        parameter.property = &property;
        settings.WhiteBalanceMode = 1;
        request.parameter = &settings;
    }

    Property property;
    VmParameter parameter;
    VmUserParameter settings;
    VmRenderRequest request;
};

} // namespace

TEST(VmTaskDemosaic, MakesAGreyCardGreyUpToItsBorder)
{
    Development d;
    VmTaskDemosaic stage(nullptr);
    ASSERT_EQ(stage.Prepare(d.request, &d.parameter), VmErrorNone);
    for (const int height : {512, 301}) {
        VmTile tile({0, 0, 511, height - 1}, nullptr, &d.parameter);
        auto set = std::make_unique<VmPlanarSet>();
        ASSERT_EQ(set->Create(VmPlanarFormatMosaic, 548, height + 36), VmErrorNone);
        VmPlanar& mosaic = *set->GetPlanar(0);
        for (int y = 0; y < mosaic.height; ++y)
            for (int x = 0; x < mosaic.width; ++x)
                mosaic.GetRow(y)[x] = 512 + 6000 * 1024 / d.property.m_cameraGains[2 * (y & 1) + (x & 1)];
        const VmRectT<int> rect(-18, -18, 529, height + 17);
        tile.SetPlanarSet(std::move(set), &rect);
        tile.workRect = {0, 0, 547, height + 35};

        ASSERT_EQ(stage.Execute(&tile, &d.request), VmErrorNone);
        EXPECT_EQ(tile.setRect, rect);
        EXPECT_EQ(tile.workRect, VmRectT<int>(16, 16, 531, height + 19));
        ASSERT_TRUE(tile.planarSet->Holds(VmPlanarFormatRGB));
        for (int colour = 0; colour < 3; ++colour)
            for (int y = 16; y <= height + 19; ++y)
                for (int x = 16; x <= 531; ++x)
                    ASSERT_EQ(tile.planarSet->GetPlanar(colour)->GetRow(y)[x], 6000) << x << ", " << y;
    }
}

TEST(VmTaskDemosaic, BalancesReducedPicturesInPlace)
{
    Development d;
    VmTaskDemosaicHalf half(nullptr);
    VmTaskDemosaicRough rough(nullptr);
    for (VmTask* stage : {static_cast<VmTask*>(&half), static_cast<VmTask*>(&rough)}) {
        ASSERT_EQ(stage->Prepare(d.request, &d.parameter), VmErrorNone);
        VmTile tile({0, 0, 39, 9}, nullptr, &d.parameter);
        auto set = std::make_unique<VmPlanarSet>();
        ASSERT_EQ(set->Create(VmPlanarFormatRGB, 40, 10), VmErrorNone);
        const uint16_t samples[] = {100, 1512, 5000}; // below black, usual, beyond white
        for (int colour = 0; colour < 3; ++colour)
            for (int x = 0; x < 40; ++x)
                set->GetPlanar(colour)->GetRow(9)[x] = samples[x % 3];
        tile.SetPlanarSet(std::move(set), nullptr);
        tile.workRect = {0, 0, 39, 9};
        ASSERT_EQ(stage->Execute(&tile, &d.request), VmErrorNone);
        const int expected[3][3] = {{0, 2000, 8191}, {0, 1000, 4488}, {0, 3000, 8191}};
        for (int colour = 0; colour < 3; ++colour)
            for (int x = 0; x < 40; ++x)
                ASSERT_EQ(tile.planarSet->GetPlanar(colour)->GetRow(9)[x], expected[colour][x % 3]);
    }
}
