#include "XpResize.h"

#include "KernelSets.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

// One row of 8-bit red values through ResizePixmap; green and blue follow red.
std::vector<int> ResizeRow(const std::vector<int>& in, xpint32 width)
{
    XpPixmapRGB8 src, dst;
    EXPECT_EQ(src.Create(xpint32(in.size()), 1), XpOK);
    EXPECT_EQ(dst.Create(width, 1), XpOK);
    for (size_t x = 0; x < in.size(); ++x)
        std::fill_n(src.Row(0) + 3 * x, 3, static_cast<unsigned char>(in[x]));
    EXPECT_EQ(ResizePixmap(&dst, &src), XpOK);
    std::vector<int> out(size_t(width), 0);
    for (xpint32 x = 0; x < width; ++x)
        out[size_t(x)] = dst.Row(0)[3 * x + 2];
    return out;
}

template <class Pixmap>
void Transpose(const Pixmap& from, Pixmap& to)
{
    ASSERT_EQ(to.Create(from.height, from.width), XpOK);
    for (xpint32 y = 0; y < from.height; ++y) {
        for (xpint32 x = 0; x < from.width; ++x)
            std::copy_n(from.Row(y) + Pixmap::components * x, Pixmap::components,
                        to.Row(x) + Pixmap::components * y);
    }
}

} // namespace

TEST(ResizePixmap, MakesTheDocumentedSamples)
{
    struct Case
    {
        const char* name;
        std::vector<int> in;
        std::vector<int> out;
    };
    const Case cases[] = {
        {"pairs, truncated", {1, 2, 10, 21}, {1, 15}},
        {"areas: (2a + 2b + c) / 5 and (c + 2d + 2e) / 5", {10, 20, 30, 40, 50}, {18, 42}},
        {"one sample repeated", {9}, {9, 9, 9}},
        {"two samples interpolated", {0, 100}, {0, 25, 50, 75, 100}},
        {"cubic, overshoot limited", {0, 0, 255, 255, 255}, {0, 0, 0, 128, 255, 255, 255, 255, 255}},
    };
    for (const Case& c : cases)
        EXPECT_EQ(ResizeRow(c.in, xpint32(c.out.size())), c.out) << c.name;
}

// Reductions of 8-bit pictures have loops of their own.
TEST(ResizePixmap, ReducesEightBitsLikeSixteen)
{
    struct Case
    {
        XpSize from, to;
    };
    const Case cases[] = {{{600, 40}, {161, 10}}, {{600, 400}, {16, 11}}, {{61, 67}, {60, 66}},
                          {{9, 5}, {4, 1}},       {{40, 7}, {3, 5}},      {{5, 3}, {4, 2}},
                          {{7, 200}, {3, 199}},   {{1000, 9}, {7, 4}}};
    for (const Case& c : cases) {
        const XpSize from = c.from, to = c.to;
        XpPixmapRGB16 deep, deepOut;
        XpPixmapRGB8 flat, flatOut;
        XpPixmapNSImageRGBA8 shown, shownOut;
        for (XpPixmapBase* pixmap : std::initializer_list<XpPixmapBase*>{&deep, &flat, &shown})
            ASSERT_EQ(pixmap->Create(from.w, from.h), XpOK);
        for (XpPixmapBase* pixmap : std::initializer_list<XpPixmapBase*>{&deepOut, &flatOut, &shownOut})
            ASSERT_EQ(pixmap->Create(to.w, to.h), XpOK);
        for (xpint32 i = 0; i < from.w * from.h * 3; ++i) {
            const auto sample = static_cast<unsigned char>(i % 7 ? uint32_t(i) * 2654435761u >> 24 : 255);
            deep.Row(0)[i] = flat.Row(0)[i] = shown.Row(0)[i / 3 * 4 + i % 3] = sample;
        }
        ASSERT_EQ(ResizePixmap(&deepOut, &deep), XpOK);
        WithEveryKernelSet([&] {
            ASSERT_EQ(ResizePixmap(&flatOut, &flat), XpOK);
            ASSERT_EQ(ResizePixmap(&shownOut, &shown), XpOK);
            int different = 0;
            for (xpint32 i = 0; i < to.w * to.h * 3; ++i) {
                const int expected = deepOut.Row(0)[i];
                different += flatOut.Row(0)[i] != expected || shownOut.Row(0)[i / 3 * 4 + i % 3] != expected;
            }
            EXPECT_EQ(different, 0) << from.w << " x " << from.h << " to " << to.w << " x " << to.h;
        });
    }
}

TEST(ResizePixmap, TreatsColumnsAsRows)
{
    XpPixmapRGB16 wide;
    ASSERT_EQ(wide.Create(50, 3), XpOK);
    for (xpint32 i = 0; i < 450; ++i)
        wide.Row(0)[i] = uint16_t(i * 40503u);
    XpPixmapRGB16 tall;
    Transpose(wide, tall);
    for (const xpint32 size : {1, 13, 25, 37, 49, 120}) {
        XpPixmapRGB16 wideOut, tallOut, turned;
        ASSERT_EQ(wideOut.Create(size, 3), XpOK);
        ASSERT_EQ(tallOut.Create(3, size), XpOK);
        ASSERT_EQ(ResizePixmap(&wideOut, &wide), XpOK);
        ASSERT_EQ(ResizePixmap(&tallOut, &tall), XpOK);
        Transpose(tallOut, turned);
        EXPECT_EQ(memcmp(turned.buffer, wideOut.buffer, size_t(wideOut.bytes)), 0) << "to " << size;
    }
}

TEST(ResizePixmap, EnlargesUpToTheLastSampleWithoutRepeatingTheOneBefore)
{
    for (const auto& [from, to] : {std::pair{2, 50}, {200, 426}, {150, 1920}}) {
        std::vector<int> ramp(size_t(from), 0);
        for (int i = 0; i < from; ++i)
            ramp[size_t(i)] = i * 255 / (from - 1);
        const std::vector<int> out = ResizeRow(ramp, to);
        EXPECT_EQ(out.back(), 255) << from << " to " << to;
        EXPECT_TRUE(std::ranges::is_sorted(out)) << from << " to " << to;
    }
}

TEST(ResizePixmap, MakesAveragedPicturesOpaqueAndAveragesTheAlphaOfHalves)
{
    XpPixmapNSImageRGBA8 pixmap;
    ASSERT_EQ(pixmap.Create(10, 10), XpOK);
    std::fill_n(pixmap.buffer, pixmap.bytes, static_cast<unsigned char>(100));
    XpPixmapNSImageRGBA8 half;
    ASSERT_EQ(half.Create(5, 5), XpOK);
    ASSERT_EQ(ResizePixmap(&half, &pixmap), XpOK);
    EXPECT_EQ(half.buffer[3], 100);
    ASSERT_EQ(ResizePixmap(&pixmap, 7, 4), XpOK);
    EXPECT_EQ(pixmap.width, 7);
    EXPECT_EQ(pixmap.buffer[0], 100);
    EXPECT_EQ(pixmap.buffer[3], 255);
    EXPECT_EQ(ResizePixmap(&pixmap, 0, 4), XpErrGeneric);
}
