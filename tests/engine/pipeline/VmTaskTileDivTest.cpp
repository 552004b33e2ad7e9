#include "VmTaskTileDiv.h"

#include "Property.h"
#include "VmEngine.h"
#include "VmPNX.h"
#include "VmParameter.h"
#include "VmRenderRequest.h"
#include "VmSourceArea.h"
#include "VmTaskTileDivNonRAW.h"
#include "VmTile.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <utility>

using namespace quor_velmic;

namespace {

// Each sample tells its place.
class Picture : public VmPNX
{
public:
    Picture(int width, int height, const VmRectT<int>& crop) : m_crop(crop)
    {
        EXPECT_EQ(m_plane.Allocate(width, height), VmErrorNone);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                m_plane.GetRow(y)[x] = At(x, y);
    }

    static uint16_t At(int x, int y) { return uint16_t(40 + x * 7 + y * 1009); }

    int GetWidth() const override { return m_plane.width; }
    int GetHeight() const override { return m_plane.height; }
    VmRectT<int> GetCropRect() const override { return m_crop; }
    VmPlanar* GetSourcePlanar() override { return &m_plane; }

private:
    VmPlanar m_plane;
    VmRectT<int> m_crop;
};

struct Request
{
    Request(Picture& picture, const std::array<int32_t, 4>& pattern)
    {
        property.m_cfaPattern = pattern;
        parameter.property = &property;
        request.image = &picture;
        request.parameter = &settings;
    }

    VmTile MakeTile(const VmRectT<int>& target)
    {
        return {target, request.image->GetSourcePlanar(), &parameter};
    }

    Property property;
    VmParameter parameter;
    VmUserParameter settings;
    VmRenderRequest request;
};

constexpr std::array<int32_t, 4> redFirst{0, 1, 1, 2};
constexpr std::array<int32_t, 4> greenFirst{1, 0, 2, 1};

} // namespace

TEST(VmTaskTileDiv, RepeatsTheNearestSampleOfTheSameColour)
{
    Picture picture(61, 44, {0, 0, 60, 43});
    Request r(picture, redFirst);
    VmTaskTileDiv stage(nullptr);
    stage.SetDownstreamMargin(17);
    // Inside, over each corner, and over all of the picture.
    for (const auto& target :
         {VmRectT<int>(20, 20, 30, 22), {0, 0, 9, 9}, {50, 35, 60, 43}, {0, 0, 60, 43}}) {
        auto tile = r.MakeTile(target);
        ASSERT_EQ(stage.Execute(&tile, &r.request), VmErrorNone);
        const auto& set = tile.setRect;
        EXPECT_EQ((set.left & 1) | (set.top & 1), 0);
        EXPECT_TRUE(set.IsInsideOf(target.left - 18, target.top - 18, target.right + 18, target.bottom + 18));
        EXPECT_EQ(tile.workRect, VmRectT<int>(0, 0, set.GetWidth() - 1, set.GetHeight() - 1));
        const auto nearest = [](int place, int size) {
            while (place < 0)
                place += 2;
            while (place >= size)
                place -= 2;
            return place;
        };
        const VmPlanar& mosaic = *tile.planarSet->GetPlanar(0);
        for (int y = 0; y < mosaic.height; ++y)
            for (int x = 0; x < mosaic.width; ++x)
                ASSERT_EQ(mosaic.GetRow(y)[x],
                          Picture::At(nearest(set.left + x, 61), nearest(set.top + y, 44)))
                    << x << ", " << y;
    }
}

TEST(VmTaskTileDiv, LeavesTheTileAsItWasWithoutSource)
{
    Picture picture(40, 40, {0, 0, 39, 39});
    Request r(picture, redFirst);
    VmTile tile({0, 0, 9, 9}, nullptr, &r.parameter);
    EXPECT_EQ(VmTaskTileDiv(nullptr).Execute(&tile, &r.request), VmErrorNoPlanes);
    EXPECT_EQ(VmTaskTileDivHalf(nullptr).Execute(&tile, &r.request), VmErrorFailed);
    EXPECT_EQ(VmTaskTileDivRough(nullptr).Execute(&tile, &r.request), VmErrorFailed);
    EXPECT_EQ(VmTaskTileDivNonRAW(nullptr).Execute(&tile, &r.request), VmErrorFailed);
    EXPECT_EQ(tile.planarSet, nullptr);
}

TEST(VmTaskTileDiv, HalvesByCellsFromTheCropsCorner)
{
    // The crop begins inside a cell.
    Picture picture(64, 50, {17, 7, 55, 41});
    for (const auto& pattern : {redFirst, greenFirst}) {
        Request r(picture, pattern);
        VmTaskTileDivHalf stage(nullptr);
        stage.SetDownstreamMargin(12);
        auto tile = r.MakeTile({0, 0, 19, 17});
        ASSERT_EQ(stage.Execute(&tile, &r.request), VmErrorNone);
        EXPECT_EQ(tile.setRect, VmRectT<int>(-12, -12, 31, 29));
        for (int y = -12; y <= 29; ++y)
            for (int x = -12; x <= 31; ++x) {
                const int left = std::clamp(16 + 2 * x, 0, 62);
                const int top = std::clamp(6 + 2 * y, 0, 48);
                const auto at = [&](int dx, int dy) { return int(Picture::At(left + dx, top + dy)); };
                const auto actual = [&](int colour) {
                    return int(tile.planarSet->GetPlanar(colour)->GetRow(y + 12)[x + 12]);
                };
                const bool isRedFirst = pattern == redFirst;
                ASSERT_EQ(actual(0), isRedFirst ? at(0, 0) : at(1, 0));
                ASSERT_EQ(actual(1), isRedFirst ? (at(1, 0) + at(0, 1)) >> 1 : (at(0, 0) + at(1, 1)) >> 1);
                ASSERT_EQ(actual(2), isRedFirst ? at(1, 1) : at(0, 1));
            }
    }
}

TEST(VmTaskTileDiv, AveragesEighthsWithAMarginAllAround)
{
    Picture picture(120, 90, {17, 8, 104, 79});
    for (const auto& [pattern, hasMemoryCache] :
         {std::pair{redFirst, false}, {redFirst, true}, {greenFirst, true}}) {
        SetMemoryCache(hasMemoryCache);
        Request r(picture, pattern);
        VmTaskTileDivRough stage(nullptr);
        stage.SetDownstreamMargin(3);
        auto tile = r.MakeTile({0, 0, 10, 8});
        ASSERT_EQ(stage.Execute(&tile, &r.request), VmErrorNone);
        EXPECT_EQ(tile.setRect, VmRectT<int>(-3, -3, 13, 11));
        EXPECT_EQ(tile.workRect, VmRectT<int>(0, 0, 16, 14));
        const bool isRedFirst = pattern == redFirst;
        const int columns[] = {isRedFirst ? 0 : 1, isRedFirst ? 1 : 0, isRedFirst ? 1 : 0};
        const int rows[] = {0, 0, 1};
        for (int colour = 0; colour < 3; ++colour)
            for (int y = 0; y < 15; ++y)
                for (int x = 0; x < 17; ++x) {
                    const int left = std::clamp(16 - 24 + columns[colour] + 8 * x, 0, 113);
                    const int top = std::clamp(8 - 24 + rows[colour] + 8 * y, 0, 83);
                    uint32_t sum = 0;
                    for (int i = 0; i < 16; ++i)
                        sum += Picture::At(left + i % 4 * 2, top + i / 4 * 2);
                    ASSERT_EQ(tile.planarSet->GetPlanar(colour)->GetRow(y)[x], sum >> 4)
                        << colour << " at " << x << ", " << y;
                }
    }
}

TEST(VmTaskTileDiv, ReadsTheSensorOnceForAllRoughPictures)
{
    Picture picture(64, 64, {0, 0, 63, 63});
    Request r(picture, redFirst);
    const auto expose = [&](int level) {
        VmPlanar& source = *picture.GetSourcePlanar();
        std::fill_n(source.buffer, source.byteLength / 2, level);
    };
    const auto develop = [&] {
        auto tile = r.MakeTile({0, 0, 7, 7});
        EXPECT_EQ(VmTaskTileDivRough(nullptr).Execute(&tile, &r.request), VmErrorNone);
        return tile.planarSet->GetPlanar(1)->GetRow(3)[3];
    };
    SetMemoryCache(true);
    expose(100);
    EXPECT_EQ(develop(), 100);
    expose(200);
    EXPECT_EQ(develop(), 100);
    SetMemoryCache(false);
    EXPECT_EQ(develop(), 200);
    SetMemoryCache(true);
    EXPECT_EQ(develop(), 200);
}

TEST(VmTaskTileDiv, CutsOutWhatTheLensCorrectionLooksUp)
{
    const VmSizeT<int> image{6048, 4024};
    VmDistortionTable lens;
    lens.fillScale = 1;
    lens.red = lens.green = lens.blue = {1, 1, 1};
    // Nothing moves: one more pixel on each side, in whole cells.
    EXPECT_EQ(VmGetSourceArea({512, 512, 1023, 1023}, 10, image, &lens), VmRectT<int>(500, 500, 1035, 1035));
    EXPECT_EQ(VmGetSourceArea({5, 5, 10, 10}, 0, image, nullptr), VmRectT<int>(4, 4, 11, 11));

    // Every place that the correction will read lies inside, and not much else.
    for (const double bend : {-0.06, 0.06}) {
        for (int i = 0; i < 3; ++i) {
            lens.red[i] = 1 + bend * i * i / 4;
            lens.green[i] = lens.red[i] * 1.001;
            lens.blue[i] = lens.red[i] * 0.999;
        }
        lens.fillScale = bend > 0 ? 1 / (1 + bend) : 1;
        for (const auto& target :
             {VmRectT<int>(0, 0, 511, 511), {2560, 1536, 3071, 2047}, {5632, 3584, 6047, 4023}}) {
            const auto area = VmGetSourceArea(target, 20, image, &lens);
            const double step = std::hypot(3024, 2012) / 2;
            VmRectT<int> needed(10000, 10000, -10000, -10000);
            for (int y = target.top - 20; y <= target.bottom + 20; ++y)
                for (int x = target.left - 20; x <= target.right + 20; ++x) {
                    const double r = std::min(std::hypot(x - 3024, y - 2012) / step, 2.0);
                    const int i = std::min(int(r), 1);
                    for (const auto* table : {&lens.red, &lens.green, &lens.blue}) {
                        const double f =
                            ((*table)[i] + ((*table)[i + 1] - (*table)[i]) * (r - i)) * lens.fillScale;
                        const int sx = int(std::floor((x - 3024) * f + 3024));
                        const int sy = int(std::floor((y - 2012) * f + 2012));
                        needed.left = std::min(needed.left, sx);
                        needed.top = std::min(needed.top, sy);
                        needed.right = std::max(needed.right, sx + 1);
                        needed.bottom = std::max(needed.bottom, sy + 1);
                    }
                }
            // VmGetSourceArea only follows the sides of the tile: the border that other stages leave covers
            // the last 3 pixels.
            needed.Deflate(3);
            EXPECT_TRUE(needed.IsInsideOf(area)) << bend;
            needed.Inflate(7);
            EXPECT_TRUE(area.IsInsideOf(needed)) << bend;
        }
    }

    // Damaged lens data: as much as the margins allow, no more.
    lens.red = {1, 1e300, -1e300};
    EXPECT_TRUE(VmGetSourceArea({0, 0, 511, 511}, 20, image, &lens).IsInsideOf(-84, -84, 6131, 4107));
    EXPECT_TRUE(VmGetSourceArea({512, 0, 1023, 7}, 20, {1'000'000, 8}, &lens).IsInsideOf(424, -84, 1111, 91));
}

TEST(VmTaskTileDiv, TakesOtherPicturesInTheEnginesColours)
{
    // Three samples for each pixel, and a stride of the plane's own.
    Picture picture(3 * 21, 40, {0, 0, 20, 39});
    VmPlanar& source = *picture.GetSourcePlanar();
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 63; ++x)
            source.GetRow(y)[x] = y == 39 ? 0xFFFF : x / 3 == 7 && y == 33 && x % 3 == 2 ? 0x8000 : 0;
    Request r(picture, redFirst);
    for (const VmRectT<int> area : {VmRectT<int>(0, 0, 20, 39), VmRectT<int>(5, 30, 20, 39)}) {
        auto tile = r.MakeTile(area);
        ASSERT_EQ(VmTaskTileDivNonRAW(nullptr).Execute(&tile, &r.request), VmErrorNone);
        EXPECT_EQ(tile.workRect, VmRectT<int>(0, 0, area.GetWidth() - 1, area.GetHeight() - 1));
        for (int y = area.top; y < 40; ++y)
            for (int x = area.left; x < 21; ++x) {
                const int blue = tile.planarSet->GetPlanar(2)->GetRow(y - area.top)[x - area.left];
                const int red = tile.planarSet->GetPlanar(0)->GetRow(y - area.top)[x - area.left];
                if (y == 39)
                    EXPECT_GE(std::min(red, blue), 16380);
                else if (x == 7 && y == 33)
                    EXPECT_GT(blue, 4 * red + 4000);
                else
                    EXPECT_EQ(red + blue, 0) << x << ", " << y;
            }
    }
}
