#include "VmPlanarSet.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <utility>

using namespace quor_velmic;

TEST(VmRectT, FitsByItsOwnAspectRatio)
{
    struct Case
    {
        VmRectT<int> rect;
        VmRectT<int> other;
        VmRectT<int> inside;
        VmRectT<int> outside;
    };
    const Case cases[] = {
        {{0, 0, 199, 99}, {0, 0, 99, 99}, {0, 25, 99, 74}, {-50, 0, 149, 99}},
        {{0, 0, 99, 199}, {10, 10, 109, 109}, {35, 10, 84, 109}, {10, -40, 109, 159}},
        {{5, 5, 14, 14}, {0, 0, 19, 19}, {0, 0, 19, 19}, {0, 0, 19, 19}},
        {{0, 0, -1, 9}, {0, 0, 19, 19}, {0, 0, -1, 9}, {0, 0, -1, 9}},
    };
    for (const auto& c : cases) {
        auto inside = c.rect;
        inside.FitInside(c.other);
        EXPECT_EQ(inside, c.inside);
        auto outside = c.rect;
        outside.FitOutside(c.other);
        EXPECT_EQ(outside, c.outside);
    }
}

TEST(VmPlanar, StartsRowsOn16BytesAndClearsReusedMemory)
{
    for (const auto& [width, stride] : {std::pair{1, 16}, {8, 16}, {9, 32}}) {
        VmPlanar plane;
        ASSERT_EQ(plane.Allocate(width, 50), VmErrorNone);
        EXPECT_EQ(plane.stride, stride);
        EXPECT_EQ(plane.byteLength, stride * 50);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(plane.buffer) % 64, 0u);
        for (int i = 0; i < plane.byteLength / 2; ++i)
            ASSERT_EQ(plane.buffer[i], 0);
        std::fill_n(plane.buffer, plane.byteLength / 2, uint16_t{0xFFFF});
    }
}

TEST(VmPlanar, RefusesSizesThatDoNotFit)
{
    for (const auto& [width, height] : {std::pair{65536, 32768}, {1 << 30, 4}, {-1, 8}, {8, -1}}) {
        VmPlanar plane;
        EXPECT_EQ(plane.Allocate(width, height), VmErrorNoMemory);
        EXPECT_FALSE(plane.IsValid());
    }
}

TEST(VmPlanarSet, ChangesOnlyWithAKnownFormat)
{
    VmPlanarSet set;
    ASSERT_EQ(set.Create(VmPlanarFormatRGB, 7, 5), VmErrorNone);
    EXPECT_EQ(set.Create(5, 7, 5), VmErrorFailed);
    EXPECT_TRUE(set.Holds(VmPlanarFormatRGB));

    ASSERT_EQ(set.Create(VmPlanarFormatMosaic, 7, 5), VmErrorNone);
    EXPECT_EQ(set.GetPlanar(1), nullptr);
    EXPECT_EQ(set.GetPlanar(4), nullptr);

    VmPlanarSet like;
    EXPECT_EQ(like.CreateLike(nullptr), VmErrorInvalid);
    ASSERT_EQ(like.CreateLike(&set), VmErrorNone);
    EXPECT_EQ(like.GetPlanar(0)->width, 7);

    set.SetPlanar(0, nullptr);
    EXPECT_FALSE(set.Holds(VmPlanarFormatMosaic));
}

TEST(VmResourceManager, KeepsFreedBlocksUntilTrimmed)
{
    VmResourceManager::SetKeeping(true);
    VmResourceManager::Trim();
    void* block = VmResourceManager::Allocate(700'000);
    VmResourceManager::Free(block);
    EXPECT_GE(VmResourceManager::GetKeptBytes(), 700'000);
    EXPECT_EQ(VmResourceManager::Allocate(699'000, VmContent::Undefined), block);
    VmResourceManager::Free(block);
    VmResourceManager::Trim();
    EXPECT_EQ(VmResourceManager::GetKeptBytes(), 0);
}

TEST(VmResourceManager, KeepsNoPlanesOfEveryPictureInAFolder)
{
    VmResourceManager::SetKeeping(true);
    for (int64_t megabytes = 50; megabytes < 400; megabytes += 50)
        VmResourceManager::Free(VmResourceManager::Allocate(megabytes << 20, VmContent::Undefined));
    EXPECT_LE(VmResourceManager::GetKeptBytes(), 512 << 20);
    VmResourceManager::Trim();
}

TEST(VmResourceManager, HandsOutWhatWasAskedForInEverySize)
{
    for (int64_t size = 1; size < 40'000'000; size = size * 5 / 4 + 1) {
        auto* bytes = static_cast<unsigned char*>(VmResourceManager::Allocate(size, VmContent::Undefined));
        ASSERT_NE(bytes, nullptr);
        bytes[0] = bytes[size + 63] = 1;
        VmResourceManager::Free(bytes);
    }
    EXPECT_EQ(VmResourceManager::Allocate(int64_t{1} << 31), nullptr);
    VmResourceManager::Trim();
}
