#include "VmTaskCCNRYCC.h"

#include "PlainChromaNR.h"
#include "Property.h"
#include "VmParameter.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <array>

using namespace quor_velmic;

namespace {

struct Camera
{
    const char* name;
    std::array<int16_t, 16> values; // 795E, 794B to 7955, 7959 to 795C
    int nrChroma;
};

constexpr Camera cameras[] = {
    {"ISO 1600", {0, 8192, -4, 1300, 0, 81, 0, 102, 384, 384, 128, 128, 30, 40, 30, 40}, 0},
    {"ISO 12800", {1, 8192, -7, 2222, -1, 179, -1, 231, 307, 307, 128, 128, 30, 40, 30, 40}, 100},
    {"weakest", {0, 8192, -7, 2222, -1, 179, -1, 231, 307, 307, 128, 128, 0, 0, 5, 5}, -100},
    {"never seen",
     {1, -1, 32767, 32767, -32768, 32767, 32767, -32768, 32767, 32767, -300, 900, 127, 3, 9, 8},
     -60},
};

Property MakeProperty(const Camera& camera)
{
    constexpr int16_t Property::*members[] = {
        &Property::m_tag795E, &Property::m_tag794B, &Property::m_tag794C, &Property::m_tag794D,
        &Property::m_tag794E, &Property::m_tag794F, &Property::m_tag7950, &Property::m_tag7951,
        &Property::m_tag7952, &Property::m_tag7953, &Property::m_tag7954, &Property::m_tag7955,
        &Property::m_tag7959, &Property::m_tag795A, &Property::m_tag795B, &Property::m_tag795C};
    Property property;
    for (size_t i = 0; i < camera.values.size(); ++i)
        property.*members[i] = camera.values[i];
    property.m_tag795D = 205;
    return property;
}

// Coloured patches, some as strong as can be, with noise.
std::vector<PlainPlane> MakePicture(int width, int height, std::mt19937& random)
{
    std::vector<PlainPlane> rgb(3, PlainPlane(width, height));
    for (int i = 0; i < 3; ++i)
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const int patch = x / 37 + y / 29 * 3;
                const int level = (patch * (3 * i + 5)) % 7 * 16383 / 6;
                const int noise = patch % 4 == 0 ? 4000 : 700;
                rgb[i](x, y) = std::clamp(level + int(random() % noise) - noise / 2, 0, 16383);
            }
    return rgb;
}

} // namespace

TEST(VmTaskCCNRYCC, EqualsThePlainLoops)
{
    constexpr VmSizeT<int> sizes[] = {{160, 96}, {131, 77}, {92, 44}, {17, 17}};
    std::mt19937 random(11);
    VmTaskCCNRYCC stage(nullptr);
    for (const auto& camera : cameras) {
        const Property property = MakeProperty(camera);
        VmParameter parameter;
        parameter.property = &property;
        VmUserParameter settings;
        settings.ccnrChroma = camera.nrChroma;
        VmRenderRequest request;
        request.parameter = &settings;
        for (const auto& [width, height] : sizes) {
            SCOPED_TRACE(camera.name + (' ' + std::to_string(width)));
            const std::vector<PlainPlane> rgb = MakePicture(width, height, random);
            ExpectPlanes(stage, request, &parameter, VmPlanarFormatRGB, rgb,
                         PlainChromaNR(property, camera.nrChroma).Run(rgb));
        }
        ExpectFailureWithoutPixels(stage, request, VmPlanarFormatRGB);
    }
}

TEST(VmTaskCCNRYCC, LeavesLessColourTheStrongerItIs)
{
    const Property property = MakeProperty(cameras[0]);
    VmParameter parameter;
    parameter.property = &property;
    VmUserParameter settings;
    VmRenderRequest request;
    request.parameter = &settings;
    VmTaskCCNRYCC stage(nullptr);
    int64_t before = INT64_MAX;
    for (const int strength : {-100, -60, -20, 0, 20, 60, 100}) {
        VmTile tile({}, nullptr, &parameter);
        tile.planarSet = std::make_unique<VmPlanarSet>();
        ASSERT_EQ(tile.planarSet->Create(VmPlanarFormatRGB, 200, 200), VmErrorNone);
        std::mt19937 random(3);
        for (int i = 0; i < 3; ++i)
            for (int y = 0; y < 200; ++y)
                for (int x = 0; x < 200; ++x)
                    tile.planarSet->GetPlanar(i)->GetRow(y)[x] = uint16_t(4000 + random() % 1500);
        tile.workRect = {0, 0, 199, 199};
        settings.ccnrChroma = strength;
        ASSERT_EQ(stage.Prepare(request, &parameter), VmErrorNone);
        ASSERT_EQ(stage.Execute(&tile, &request), VmErrorNone);

        int64_t colour = 0;
        for (int y = 8; y < 192; ++y)
            for (int x = 8; x < 192; ++x)
                colour += std::abs(tile.planarSet->GetPlanar(0)->GetRow(y)[x] -
                                   tile.planarSet->GetPlanar(2)->GetRow(y)[x]);
        EXPECT_LT(colour, before) << strength;
        before = colour;
    }
}
