#include "ScratchFolder.h"
#include "XpFile.h"
#include "XpImageIoJpegYCbCr.h"
#include "XpImageIoTiff.h"
#include "XpJpegWriter.h"
#include "XpMemoryFile.h"
#include "XpResize.h"

#include <benchmark/benchmark.h>

// A picture of 24 megapixels with smooth areas, edges and some grain.
template <class Pixmap>
static const Pixmap& Picture()
{
    static const Pixmap& picture = []() -> Pixmap& {
        static Pixmap made;
        if (made.Create(6000, 4000) != XpOK)
            std::abort();
        uint32_t grain = 1;
        for (xpint32 y = 0; y < made.height; ++y) {
            for (xpint32 x = 0; x < made.width * Pixmap::components; ++x) {
                grain = grain * 1664525 + 1013904223;
                const uint32_t level =
                    60 + (x / 40 + y / 17) % 100 + (x / 900 + y / 300) % 2 * 60 + (grain >> 30);
                made.Row(y)[x] =
                    typename Pixmap::Component(sizeof(made.Row(y)[x]) == 1 ? level : level * 257);
            }
        }
        return made;
    }();
    return picture;
}

static void EncodeJpegOnly(benchmark::State& state)
{
    const auto& picture = Picture<XpPixmapYCbCr8>();
    for (auto _ : state) {
        XpMemoryFile file;
        XpJpegWriter writer(&file);
        bool isWritten = writer.Start(XpJpegInput::YCbCr, picture.width, picture.height, 90) == XpOK;
        for (xpint32 y = 0; y < picture.height; ++y)
            isWritten = isWritten && writer.WriteRow(picture.Row(y)) == XpOK;
        if (!isWritten || writer.Finish() != XpOK)
            state.SkipWithError("not written");
    }
}
BENCHMARK(EncodeJpegOnly)->Unit(benchmark::kMillisecond);

// To be compared with EncodeJpegOnly: tags, thumbnail and the picture for screens are the difference.
static void ExportJpeg(benchmark::State& state)
{
    const auto& picture = Picture<XpPixmapYCbCr8>();
    for (auto _ : state) {
        XpMemoryFile file;
        XpRect crop;
        if (XpImageIoJpegYCbCr(false, 90, "Luvara")
                .Save(&picture, {}, &file, nullptr, &crop, 0, nullptr, false, nullptr) != XpOK)
            state.SkipWithError("not written");
    }
}
BENCHMARK(ExportJpeg)->Unit(benchmark::kMillisecond);

template <class Pixmap>
static void ExportTiff(benchmark::State& state)
{
    const auto& picture = Picture<Pixmap>();
    const ScratchFolder folder;
    for (auto _ : state) {
        XpFile file(folder / "a.tif");
        XpRect crop;
        if (file.Open(XpOpenWrite) != XpOK)
            state.SkipWithError("not opened");
        const int bits = 8 * sizeof(typename Pixmap::Component);
        if (XpImageIoTiff(false, bits, "Luvara")
                .Save(&picture, {}, &file, nullptr, &crop, 0, nullptr, nullptr) != XpOK)
            state.SkipWithError("not written");
    }
}
BENCHMARK(ExportTiff<XpPixmapRGB8>)->Unit(benchmark::kMillisecond);
BENCHMARK(ExportTiff<XpPixmapRGB16>)->Unit(benchmark::kMillisecond);

static void ResizeToScreen(benchmark::State& state)
{
    const auto& picture = Picture<XpPixmapNSImageRGBA8>();
    for (auto _ : state) {
        XpPixmapNSImageRGBA8 screen;
        if (screen.Create(1620, 1080) != XpOK || ResizePixmap(&screen, &picture) != XpOK)
            state.SkipWithError("not resized");
    }
}
BENCHMARK(ResizeToScreen)->Unit(benchmark::kMillisecond);
