#include "BfDisplayPixels.h"

#include "BfQuarterTurn.h"

#include <algorithm>
#include <bit>
#include <vector>

#if defined(__SSE2__)
#include <emmintrin.h>
#endif

using namespace quor_velmic;

namespace {

// A pixel of the display as one number: R, G, B, A from the lowest byte on.
using Pixel = uint32_t;
static_assert(std::endian::native == std::endian::little);
constexpr Pixel opaque = 0xFF000000;

// Planes hold 14 bits, windows show 8.
Pixel MakePixel(uint16_t r, uint16_t g, uint16_t b)
{
    return (r >> 6 & 255U) | (g >> 6 & 255U) << 8 | (b >> 6 & 255U) << 16 | opaque;
}

void PackPixels(const uint16_t* r, const uint16_t* g, const uint16_t* b, int count, Pixel* out)
{
    for (int x = 0; x < count; ++x)
        out[x] = MakePixel(r[x], g[x], b[x]);
}

// As PackPixels, but past the processor's caches: the display is too large for them, and would first be read
// from memory only to be overwritten.
void StreamPixels(const uint16_t* r, const uint16_t* g, const uint16_t* b, int count, Pixel* out)
{
    int x = 0;
#if defined(__SSE2__)
    const auto load = [&x](const uint16_t* samples) {
        return _mm_loadu_si128(reinterpret_cast<const __m128i*>(samples + x));
    };
    const __m128i low = _mm_set1_epi16(0xFF);
    const __m128i high = _mm_slli_epi16(low, 8);
    x = std::min(count, int(-(reinterpret_cast<uintptr_t>(out) / sizeof(Pixel)) & 3)); // aligns the rest
    PackPixels(r, g, b, x, out);
    for (; x + 8 <= count; x += 8) {
        const __m128i red = _mm_and_si128(_mm_srli_epi16(load(r), 6), low);
        const __m128i green = _mm_and_si128(_mm_slli_epi16(load(g), 2), high);
        const __m128i blue = _mm_and_si128(_mm_srli_epi16(load(b), 6), low);
        const __m128i redGreen = _mm_or_si128(red, green);
        const __m128i blueAlpha = _mm_or_si128(blue, high);
        auto* const target = reinterpret_cast<__m128i*>(out + x);
        _mm_stream_si128(target, _mm_unpacklo_epi16(redGreen, blueAlpha));
        _mm_stream_si128(target + 1, _mm_unpackhi_epi16(redGreen, blueAlpha));
    }
    _mm_sfence(); // other threads may read them from here on
#endif
    PackPixels(r + x, g + x, b + x, count - x, out + x);
}

Pixel* PixelRow(const XpPixmapNSImageRGBA8& pixmap, xpint32 y)
{
    return reinterpret_cast<Pixel*>(pixmap.Row(y));
}

// Where a result lies, in the planes and in the shown area, after both were limited to that area.
struct Placement
{
    const VmPlanarSet& planes;
    int planeLeft;
    int planeTop;
    VmRectT<int> rect;

    // `pack` is PackPixels or StreamPixels.
    template <class Pack>
    void PackRow(int y, int left, int count, Pixel* out, Pack pack) const
    {
        const auto row = [&](int plane) {
            return planes.GetPlanar(plane)->GetRow(planeTop + y - rect.top) + planeLeft + left - rect.left;
        };
        pack(row(0), row(1), row(2), count, out);
    }
};

void CopyUpright(const XpPixmapNSImageRGBA8& pixels, const Placement& from, int top, int bottom)
{
    for (int y = top; y <= bottom; ++y)
        from.PackRow(y, from.rect.left, from.rect.GetWidth(), PixelRow(pixels, y) + from.rect.left,
                     StreamPixels);
}

void CopyTurned(const XpPixmapNSImageRGBA8& pixels, int orientation, const Placement& from, int top,
                int bottom)
{
    const BfTurnedPlaces places(pixels.width, pixels.height, orientation);
    // In small squares, so that each cache line of both pictures is used up while it is in the cache.
    constexpr int side = 32;
    Pixel square[side][side];
    Pixel* const target = PixelRow(pixels, 0) + places.first;
    for (int y0 = top; y0 <= bottom; y0 += side) {
        const int rows = std::min(side, bottom + 1 - y0);
        for (int x0 = from.rect.left; x0 <= from.rect.right; x0 += side) {
            const int columns = std::min(side, from.rect.right + 1 - x0);
            for (int y = 0; y < rows; ++y)
                from.PackRow(y0 + y, x0, columns, square[y], PackPixels);
            for (int x = 0; x < columns; ++x)
                for (int y = 0; y < rows; ++y)
                    target[(x0 + x) * places.right + (y0 + y) * places.below] = square[y][x];
        }
    }
}

Pixel Warn(Pixel pixel, int warnings)
{
    const int r = pixel & 255;
    const int g = pixel >> 8 & 255;
    const int b = pixel >> 16 & 255;
    const auto count = [&](auto test) { return test(r) + test(g) + test(b); };
    const bool isBright =
        count([](int v) { return v >= 250; }) == 3 && count([](int v) { return v >= 254; }) >= 2;
    if (warnings & BF_WARNING_OUT_OF_GAMUT) {
        const bool isTooStrong = !isBright && count([](int v) { return v == 255; }) > 0;
        const bool isTooWeak = (g == 0 && b >= 5) || (b == 0 && g >= 5);
        return isTooStrong || isTooWeak ? opaque | 0x808080 : pixel;
    }
    if (warnings & BF_WARNING_SHADOWS) {
        const bool isDark =
            count([](int v) { return v <= 4; }) == 3 && count([](int v) { return v == 0; }) >= 2;
        return isDark ? opaque | 0x00FFFF : pixel;
    }
    return isBright ? opaque | 0xFF00FF : pixel;
}

// Darkens what lies outside the aspect rectangle.
void Darken(const XpPixmapNSImageRGBA8& pixels, const XpRect& rect, const XpRect& aspectRect)
{
    XpRect inside;
    inside.IntersectRect(rect, aspectRect);
    if (inside == rect)
        return;
    const auto darken = [](Pixel pixel) { return (pixel >> 1 & 0x7F7F7F) | opaque; };
    for (int y = rect.top; y < rect.bottom; ++y) {
        Pixel* const row = PixelRow(pixels, y);
        const bool isCrossing = y >= inside.top && y < inside.bottom;
        const int left = isCrossing ? inside.left : rect.right;
        const int right = isCrossing ? inside.right : rect.right;
        std::transform(row + rect.left, row + left, row + rect.left, darken);
        std::transform(row + right, row + rect.right, row + right, darken);
    }
}

} // namespace

XpRect CopyPlanesToPixmapArea(XpPixmapNSImageRGBA8* pixels, int orientation, const VmPlanarSet* planes,
                              VmRectT<int> planeRect, const VmRectT<int>& imageRect, const VmRectT<int>& clip,
                              const XpRect* aspectRect)
{
    if (!pixels || !pixels->buffer || !planes)
        return {};
    for (int i = 0; i < 3; ++i)
        if (!planes->GetPlanar(i))
            return {};
    // After a turn that found no memory the pixmap still lies the other way.
    const bool isSideways = orientation & 1;
    if ((isSideways ? pixels->height : pixels->width) != clip.GetWidth() ||
        (isSideways ? pixels->width : pixels->height) != clip.GetHeight())
        return {};

    VmRectT<int> rect = imageRect;
    rect.OffsetRect(-clip.left, -clip.top);
    planeRect.left += std::max(-rect.left, 0);
    planeRect.top += std::max(-rect.top, 0);
    rect = {std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, clip.GetWidth() - 1),
            std::min(rect.bottom, clip.GetHeight() - 1)};
    if (rect.IsEmpty())
        return {};

    const auto shown = [&](int top, int bottom) {
        XpRect turned(rect.left, top, rect.right + 1, bottom + 1);
        turned.RotateQuadrant(orientation, clip.GetWidth(), clip.GetHeight());
        return turned;
    };
    const Placement from{*planes, planeRect.left, planeRect.top, rect};
    // The engine's tiles are small and come on many threads. A JPEG or TIFF picture comes in one piece.
    constexpr int rowsOfOneThread = 512;
    VmForRows(rect.top, rect.bottom, rowsOfOneThread, [&](int top, int bottom) {
        if (orientation == 0)
            CopyUpright(*pixels, from, top, bottom);
        else
            CopyTurned(*pixels, orientation, from, top, bottom);
        if (aspectRect)
            Darken(*pixels, shown(top, bottom), *aspectRect);
    });
    const XpRect written = shown(rect.top, rect.bottom);
    pixels->GetPrivateHandle()->SetProfile(XpDisplayProfile::WorkingSpace);
    pixels->NotifyUpdatedInRect(written);
    return written;
}

void MarkWarnings(unsigned char* pixels, int count, int warnings)
{
    auto* const first = reinterpret_cast<Pixel*>(pixels);
    std::transform(first, first + count, first, [&](Pixel pixel) { return Warn(pixel, warnings); });
}

namespace {

// The parts of a row that lie outside of all the rectangles.
class FreeParts
{
public:
    FreeParts(std::span<const XpRect> finished, xpint32 width) : m_finished(finished), m_width(width) {}

    template <class Use>
    void ForEach(xpint32 y, Use use)
    {
        m_taken.clear();
        for (const XpRect& rect : m_finished)
            if (rect.top <= y && y < rect.bottom)
                m_taken.emplace_back(rect.left, rect.right);
        std::ranges::sort(m_taken);
        xpint32 left = 0;
        for (const auto& [takenLeft, takenRight] : m_taken) {
            if (left < takenLeft)
                use(left, takenLeft);
            left = std::max(left, takenRight);
        }
        if (left < m_width)
            use(left, m_width);
    }

private:
    std::span<const XpRect> m_finished;
    xpint32 m_width;
    std::vector<std::pair<xpint32, xpint32>> m_taken;
};

void Scale(const XpPixmapNSImageRGBA8* destination, const XpPixmapNSImageRGBA8* source, int orientation,
           std::span<const XpRect> finished)
{
    if (!destination || !source || !destination->bytes || !source->bytes)
        return;
    // The place in the source is the sum of one part for the column and one for the row.
    const BfTurnedPlaces places(source->width, source->height, -orientation);
    const bool isSideways = orientation & 1;
    const int64_t width = isSideways ? source->height : source->width;
    const int64_t height = isSideways ? source->width : source->height;
    std::vector<int32_t> columns(size_t(destination->width));
    for (int64_t x = 0; x < destination->width; ++x)
        columns[size_t(x)] = int32_t(x * width / destination->width * places.right);

    VmForRows(0, destination->height - 1, 64, [&](int top, int bottom) {
        std::vector<Pixel> line(columns.size());
        FreeParts parts(finished, destination->width);
        int64_t shownRow = -1;
        for (int y = top; y <= bottom; ++y) {
            // When the source is smaller, several rows show the same one of its rows.
            if (const int64_t sourceRow = y * height / destination->height; sourceRow != shownRow) {
                shownRow = sourceRow;
                const Pixel* from = PixelRow(*source, 0) + places.first + sourceRow * places.below;
                std::ranges::transform(columns, line.begin(), [&](int32_t column) { return from[column]; });
            }
            Pixel* const row = PixelRow(*destination, y);
            parts.ForEach(y, [&](int left, int right) {
                std::copy(line.begin() + left, line.begin() + right, row + left);
            });
        }
    });
    destination->GetPrivateHandle()->SetProfile(source->GetPrivateHandle()->GetProfile());
    destination->NotifyUpdated();
}

} // namespace

void ScalePixmapNearest(XpPixmapNSImageRGBA8* destination, const XpPixmapNSImageRGBA8* source,
                        std::span<const XpRect> finished)
{
    Scale(destination, source, 0, finished);
}

void ScaleRotatePixmapNearest(XpPixmapNSImageRGBA8* destination, const XpPixmapNSImageRGBA8* source,
                              int orientation)
{
    Scale(destination, source, orientation, {});
}
