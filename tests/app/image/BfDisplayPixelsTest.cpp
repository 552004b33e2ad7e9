#include "BfDisplayPixels.h"
#include "Pixels.h"

#include <gtest/gtest.h>

using namespace quor_velmic;

namespace {

struct Colour
{
    int r, g, b;
    bool operator==(const Colour&) const = default;
};

void Fill(VmPlanarSet& planes, int width, int height, auto colourAt)
{
    ASSERT_EQ(planes.Create(VmPlanarFormatRGB, width, height), VmErrorNone);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const Colour colour = colourAt();
            planes.GetPlanar(0)->GetRow(y)[x] = uint16_t(colour.r);
            planes.GetPlanar(1)->GetRow(y)[x] = uint16_t(colour.g);
            planes.GetPlanar(2)->GetRow(y)[x] = uint16_t(colour.b);
        }
    }
}

// One pixel after the other, as simply as it can be said.
void CopySlowly(const XpPixmapNSImageRGBA8& pixels, int orientation, const VmPlanarSet& planes,
                const VmRectT<int>& planeRect, const VmRectT<int>& imageRect, const VmRectT<int>& clip,
                const XpRect& aspectRect)
{
    for (int y = imageRect.top; y <= imageRect.bottom; ++y) {
        for (int x = imageRect.left; x <= imageRect.right; ++x) {
            if (!clip.IsPointInRect(x, y))
                continue;
            XpRect place(x - clip.left, y - clip.top, x - clip.left + 1, y - clip.top + 1);
            place.RotateQuadrant(orientation, clip.GetWidth(), clip.GetHeight());
            uint8_t* pixel = pixels.Row(place.top) + ptrdiff_t{4} * place.left;
            const int shift = aspectRect.PtInRect(place.left, place.top) ? 6 : 7;
            for (int i = 0; i < 3; ++i)
                pixel[i] =
                    uint8_t(planes.GetPlanar(i)->GetRow(planeRect.top + y -
                                                        imageRect.top)[planeRect.left + x - imageRect.left] >>
                            shift);
            pixel[3] = 255;
        }
    }
}

} // namespace

TEST(DisplayPixels, PutEveryPixelOfATileWhereItBelongs)
{
    std::mt19937 random(1);
    VmPlanarSet planes;
    Fill(planes, 100, 90, [&] {
        return Colour{int(random() % 16384), int(random() % 16384), int(random() % 16384)};
    });
    // The shown area lies inside the developed picture: tiles reach over its edges.
    const VmRectT<int> clip(16, 6, 16 + 199, 6 + 149);
    const VmRectT<int> tiles[] = {{0, 0, 69, 69}, {70, 10, 140, 80}, {150, 90, 230, 170}, {16, 100, 16, 155}};
    for (const VmRectT<int>& tile : tiles) {
        const VmRectT<int> planeRect(5, 7, 5 + tile.GetWidth() - 1, 7 + tile.GetHeight() - 1);
        for (int orientation = 0; orientation < 4; ++orientation) {
            SCOPED_TRACE(testing::Message() << "tile at " << tile.left << ", orientation " << orientation);
            const bool isSideways = orientation & 1;
            const auto fast = MakeColourful(isSideways ? 150 : 200, isSideways ? 200 : 150);
            const std::unique_ptr<XpPixmapNSImageRGBA8> slow(fast->Clone());
            const XpRect aspectRect(20, 30, 90, 120);
            const XpRect written =
                CopyPlanesToPixmapArea(fast.get(), orientation, &planes, planeRect, tile, clip, &aspectRect);
            CopySlowly(*slow, orientation, planes, planeRect, tile, clip, aspectRect);
            EXPECT_EQ(PixelsOf(*fast), PixelsOf(*slow));
            EXPECT_EQ(fast->GetPrivateHandle()->GetChangeCount(), written.IsRectEmpty() ? 0u : 1u);
        }
    }
}

TEST(DisplayPixels, StayAsTheyAreWhenThePixmapLiesTheOtherWay)
{
    VmPlanarSet planes;
    Fill(planes, 8, 4, [] { return Colour{0, 0, 0}; });
    const auto pixels = MakeColourful(8, 4);
    const auto before = PixelsOf(*pixels);
    const VmRectT<int> all(0, 0, 7, 3);
    EXPECT_TRUE(CopyPlanesToPixmapArea(pixels.get(), 1, &planes, all, all, all, nullptr).IsRectEmpty());
    EXPECT_TRUE(CopyPlanesToPixmapArea(nullptr, 0, &planes, all, all, all, nullptr).IsRectEmpty());
    EXPECT_TRUE(
        CopyPlanesToPixmapArea(pixels.get(), 0, &planes, all, {8, 0, 15, 3}, all, nullptr).IsRectEmpty());
    EXPECT_EQ(PixelsOf(*pixels), before);
}

TEST(DisplayPixels, WarnOfLostDetail)
{
    constexpr Colour yellow{255, 255, 0};
    constexpr Colour magenta{255, 0, 255};
    constexpr Colour grey{128, 128, 128};
    constexpr int shadows = BF_WARNING_SHADOWS;
    constexpr int highlights = BF_WARNING_HIGHLIGHTS;
    constexpr int gamut = BF_WARNING_OUT_OF_GAMUT;
    struct Case
    {
        int warnings;
        Colour colour; // with 8 bits
        Colour shown;
    };
    const Case cases[] = {
        {highlights, {255, 255, 255}, magenta},
        {highlights, {250, 255, 255}, magenta},
        {highlights, {249, 255, 255}, {249, 255, 255}},
        {highlights, {250, 253, 255}, {250, 253, 255}},
        {shadows, {0, 0, 4}, yellow},
        {shadows, {0, 0, 5}, {0, 0, 5}},
        {shadows, {0, 1, 1}, {0, 1, 1}},
        {shadows | highlights, {255, 255, 255}, {255, 255, 255}},
        {gamut, {100, 0, 80}, grey},
        {gamut, {0, 100, 80}, {0, 100, 80}},
        {gamut, {100, 0, 4}, {100, 0, 4}},
        {gamut, {255, 255, 255}, {255, 255, 255}},
        {gamut, {255, 200, 200}, grey},
        {gamut | shadows, {0, 0, 0}, {0, 0, 0}},
    };
    for (const Case& c : cases) {
        uint32_t pixel = uint32_t(c.colour.r | c.colour.g << 8 | c.colour.b << 16) | 0xFF000000;
        MarkWarnings(reinterpret_cast<unsigned char*>(&pixel), 1, c.warnings);
        EXPECT_EQ((Colour{int(pixel & 255), int(pixel >> 8 & 255), int(pixel >> 16 & 255)}), c.shown)
            << c.warnings << " of " << c.colour.r << ", " << c.colour.g << ", " << c.colour.b;
    }
}

TEST(DisplayPixels, SpreadASmallPictureOverALargeOne)
{
    const auto source = MakeColourful(30, 20);
    const int64_t w = source->width;
    const int64_t h = source->height;
    for (const XpSize size : {XpSize{250, 170}, {10, 7}, {30, 20}, {31, 130}}) {
        for (int orientation = 0; orientation < 4; ++orientation) {
            const auto scaled = MakeColourful(size.w, size.h);
            ScaleRotatePixmapNearest(scaled.get(), source.get(), orientation);
            std::vector<uint32_t> expected;
            for (int y = 0; y < size.h; ++y) {
                for (int x = 0; x < size.w; ++x) {
                    const XpPoint places[] = {
                        {xpint32(x * w / size.w), xpint32(y * h / size.h)},
                        {xpint32(w - 1 - y * w / size.h), xpint32(x * h / size.w)},
                        {xpint32(w - 1 - x * w / size.w), xpint32(h - 1 - y * h / size.h)},
                        {xpint32(y * w / size.h), xpint32(h - 1 - x * h / size.w)},
                    };
                    expected.push_back(PixelAt(*source, places[orientation].x, places[orientation].y));
                }
            }
            EXPECT_EQ(PixelsOf(*scaled), expected) << size.w << " x " << size.h << ", " << orientation;
        }
    }
    XpPixmapNSImageRGBA8 empty;
    ScalePixmapNearest(&empty, source.get());
    ScalePixmapNearest(source.get(), &empty);
}

TEST(DisplayPixels, LeaveFinishedTilesAloneWhenSpread)
{
    const auto source = MakeColourful(30, 20);
    const auto whole = MakeColourful(240, 160);
    const auto before = PixelsOf(*whole);
    ScalePixmapNearest(whole.get(), source.get());

    const std::vector<XpRect> finished = {
        {100, 50, 150, 90}, {0, 0, 64, 64}, {64, 0, 128, 64}, {200, 100, 240, 160}};
    const auto partly = MakeColourful(240, 160);
    ScalePixmapNearest(partly.get(), source.get(), finished);
    int differing = 0;
    for (int y = 0; y < 160; ++y) {
        for (int x = 0; x < 240; ++x) {
            const bool isFinished =
                std::ranges::any_of(finished, [&](const XpRect& rect) { return rect.PtInRect(x, y); });
            const uint32_t expected = isFinished ? before[size_t(y) * 240 + x] : PixelAt(*whole, x, y);
            differing += PixelAt(*partly, x, y) != expected;
        }
    }
    EXPECT_EQ(differing, 0);
}
