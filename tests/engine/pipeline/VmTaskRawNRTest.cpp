#include "VmTaskRawNR.h"

#include "PlainRawNR.h"
#include "Property.h"
#include "VmParameter.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <array>
#include <cstdlib>

using namespace quor_velmic;

namespace {

struct Camera
{
    const char* name;
    std::array<int32_t, 5> black;
    std::array<int32_t, 4> noise; // from, to, level, slope
    std::array<VmRawNrTables::MeanWeight, 3> weight;
    std::array<int32_t, 3> detailGain;
    int32_t detailLimit;
    int32_t noiseLevel;
    int nrGain;
    int brightest;
};

constexpr Camera cameras[] = {
    {"as shot",
     {576, 0, 0, 0, 0},
     {760, 3747, 180, 96},
     {{{0, 2046, 32}, {8184, 0, -8}, {0, 2046, 32}}},
     {179, 160, 179},
     1000,
     75,
     0,
     16383},
    {"strongest",
     {0, 10, 20, 30, 40},
     {0, 6144, 352, 245},
     {{{100, 3072, 22}, {5, 6, 65536}, {9, 9, 0}}},
     {64, 80, 0},
     224,
     80,
     100,
     16383},
    {"single samples untouched",
     {576, 0, 0, 0, 0},
     {760, 3747, 180, 96},
     {{{0, 4, 16384}, {0, 64, 1024}, {}}},
     {256, 256, 256},
     8184,
     0,
     -100,
     65535},
    {"noisier than any camera",
     {-500, 0, 700, 0, 0},
     {10, 9000, 2000, 3000},
     {{{-50, 14, 1024}, {-9, 70, 829}, {}}},
     {300, -20, 256},
     8184,
     200,
     77,
     65535},
};

// Edges, flat areas and noise.
PlainPlane MakeMosaic(int width, int height, int brightest, std::mt19937& random)
{
    PlainPlane mosaic(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int level = (x / 23 + y / 17) % 4 * brightest / 3;
            const int noise = int(random() % (x / 32 % 2 ? 300 : brightest / 4)) - 100;
            mosaic(x, y) = std::clamp(level + noise, 0, brightest);
        }
    return mosaic;
}

// Filters one colour at half size. The outermost samples have too few neighbours to be limited.
PlainPlane FilterHalf(const PlainPlane& plane, const std::array<int32_t, 32>& p, int colour)
{
    PlainPlane smooth = plane, result = plane;
    plane.Each(1, [&](int x, int y) {
        std::array<int, 4> around{plane(x, y - 1), plane(x - 1, y), plane(x + 1, y), plane(x, y + 1)};
        std::ranges::sort(around);
        smooth(x, y) = std::clamp(plane(x, y), around[1], around[2]);
    });
    const int offsets[] = {p[0] - p[2], p[0] - p[1] - p[4], p[0] - p[3]};
    const int base = (p[9 + colour] * p[7] * 3) >> 8;
    const int slope = (p[9 + colour] * p[8] * 3) >> 8;
    plane.Each(2, [&](int x, int y) {
        int detail = 16 * smooth(x, y);
        for (int dy = -1; dy <= 1; ++dy)
            for (int dx = -1; dx <= 1; ++dx)
                detail -= (2 - std::abs(dx)) * (2 - std::abs(dy)) * smooth(x + dx, y + dy);
        detail /= 16;
        const int level = std::clamp(smooth(x, y) + offsets[colour] - detail, 0, 32767);
        const int noise =
            std::clamp((((std::clamp(level, p[5], p[6]) - p[5]) * slope) >> 12) + base, 0, 16383);
        int count = 1;
        int sum = level;
        for (const int dy : {-2, -1, 1, 2})
            for (const int dx : {-2, -1, 1, 2}) {
                const int other = smooth(x + dx, y + dy) + offsets[colour];
                if (std::abs(other - level) < noise) {
                    ++count;
                    sum += other;
                }
            }
        const int limit = p[15 + colour];
        const int fine = std::clamp((detail * p[12 + colour]) >> 8, -limit, limit);
        result(x, y) = std::clamp(sum / count - offsets[colour] + fine, 0, 16383);
    });
    return result;
}

} // namespace

TEST(VmTaskRawNR, EqualsThePlainLoops)
{
    std::mt19937 random(5);
    for (const auto& camera : cameras) {
        Property property;
        std::ranges::copy(camera.black, property.m_rawNrParam.begin());
        std::ranges::copy(camera.noise, property.m_rawNrParam.begin() + 5);
        VmParameter parameter;
        parameter.property = &property;
        VmRawNrTables& tables = parameter.rawNrTables;
        tables.noiseLevel.fill(camera.noiseLevel);
        tables.meanWeight = camera.weight;
        tables.detailGain = camera.detailGain;
        tables.detailLimit.fill(camera.detailLimit);
        VmUserParameter settings;
        settings.nrGain = camera.nrGain;
        VmRenderRequest request;
        request.parameter = &settings;
        VmTaskRawNR stage(nullptr);
        for (const bool isGreenFirst : {false, true}) {
            SCOPED_TRACE(std::string(camera.name) + (isGreenFirst ? ", green first" : ", red first"));
            property.m_cfaPattern = isGreenFirst ? std::array{1, 0, 2, 1} : std::array{0, 1, 1, 2};
            const PlainPlane mosaic = MakeMosaic(isGreenFirst ? 128 : 166, 78, camera.brightest, random);
            ExpectPlanes(stage, request, &parameter, VmPlanarFormatMosaic, {mosaic},
                         {PlainRawNR(property, tables, camera.nrGain).Run(mosaic)});
        }
        ExpectFailureWithoutPixels(stage, request, VmPlanarFormatMosaic);
    }
}

TEST(VmTaskRawNRHalf, EqualsThePlainLoops)
{
    std::mt19937 random(6);
    for (const auto& camera : cameras) {
        SCOPED_TRACE(camera.name);
        Property property;
        auto& p = property.m_rawNrParam;
        std::ranges::copy(camera.black, p.begin());
        std::ranges::copy(camera.noise, p.begin() + 5);
        for (int k = 0; k < 3; ++k) {
            p[9 + k] = camera.noiseLevel + k;
            p[12 + k] = camera.detailGain[k];
            p[15 + k] = camera.detailLimit / (k + 1);
        }
        VmParameter parameter;
        parameter.property = &property;
        VmTaskRawNRHalf stage(nullptr);
        std::vector<PlainPlane> planes, expected;
        for (int colour = 0; colour < 3; ++colour) {
            planes.push_back(MakeMosaic(90, 31, 16383, random));
            expected.push_back(FilterHalf(planes[colour], p, colour));
        }
        ExpectPlanes(stage, VmRenderRequest(), &parameter, VmPlanarFormatRGB, planes, expected);
    }
}
