#include "PictureFile.h"
#include "Scene.h"
#include "ScratchFolder.h"
#include "XpImageIo.h"

#include <benchmark/benchmark.h>

namespace {

// A camera's picture of 24 megapixels, with a thumbnail.
const std::vector<uint8_t>& LargeJpeg()
{
    static const std::vector<uint8_t> file = [] {
        PictureInformation information;
        information.thumbnail = EncodeJpeg(AsRgb8(StillLife, 160, 120), 160, 120, 70);
        return EncodeJpeg(AsRgb8(StillLife, 6000, 4000), 6000, 4000, 92, information);
    }();
    return file;
}

const std::vector<uint8_t>& LargeTiff()
{
    static const std::vector<uint8_t> file = EncodeTiff(AsRgb8(StillLife, 6000, 4000), 6000, 4000);
    return file;
}

template <class Operation>
void OnFile(benchmark::State& state, const char* name, const std::vector<uint8_t>& bytes,
            const Operation& operation)
{
    const ScratchFolder folder;
    const XpString path = folder.Write(name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    for (auto _ : state) {
        if (!operation(*XpImageIo::CreateByPathname(path), path)) {
            state.SkipWithError("no picture");
            return;
        }
    }
}

void EmbeddedThumbnail(benchmark::State& state)
{
    OnFile(state, "a.jpg", LargeJpeg(),
           [](XpImageIo& codec, const XpString& path) { return codec.LoadThumbnail(path) != nullptr; });
}
BENCHMARK(EmbeddedThumbnail)->Unit(benchmark::kMicrosecond);

bool DecodeThumbnail(XpImageIo& codec, const XpString& path)
{
    return codec.LoadScaled(path, {160, 160}, nullptr, true, true) != nullptr;
}

void DecodedThumbnail(benchmark::State& state)
{
    OnFile(state, "a.jpg", LargeJpeg(), &DecodeThumbnail);
}
BENCHMARK(DecodedThumbnail)->Unit(benchmark::kMillisecond);

void DecodedTiffThumbnail(benchmark::State& state)
{
    OnFile(state, "a.tif", LargeTiff(), &DecodeThumbnail);
}
BENCHMARK(DecodedTiffThumbnail)->Unit(benchmark::kMillisecond);

void WholePicture(benchmark::State& state)
{
    OnFile(state, "a.jpg", LargeJpeg(), [](XpImageIo& codec, const XpString& path) {
        return codec.Load(path, 1, nullptr, true, true) != nullptr;
    });
}
BENCHMARK(WholePicture)->Unit(benchmark::kMillisecond);

} // namespace
