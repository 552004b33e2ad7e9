#include "PictureFile.h"
#include "Scene.h"
#include "ScratchFolder.h"
#include "XpImageProperty.h"

#include <benchmark/benchmark.h>

// A folder's worth of camera files.
static void ProbeThousandFiles(benchmark::State& state)
{
    const ScratchFolder folder;
    const std::vector<uint8_t> jpeg =
        EncodeJpeg(AsRgb8(StillLife, 600, 400), 600, 400, 90, PictureInformation{});
    std::vector<XpString> paths;
    for (int i = 0; i < 1000; ++i) {
        XpString name;
        name.Format("%04d.jpg", i);
        paths.push_back(folder.Write(name, {reinterpret_cast<const char*>(jpeg.data()), jpeg.size()}));
    }
    for (auto _ : state) {
        for (const XpString& path : paths) {
            XpImageProperty property;
            if (!property.Open(path))
                state.SkipWithError("not read");
        }
    }
}
BENCHMARK(ProbeThousandFiles)->Unit(benchmark::kMillisecond);
