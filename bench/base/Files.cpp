#include "ScratchFolder.h"
#include "XpDir.h"
#include "XpFile.h"
#include "XpMemoryFile.h"

#include <benchmark/benchmark.h>

#include <string>

namespace {

constexpr int64_t numberCount = 1000000;

// Reads small numbers one after the other, as readers of tags do.
void ReadNumbers(benchmark::State& state, XpAbstractFile& file)
{
    uint16_t number = 0;
    uint64_t sum = 0;
    for (auto _ : state) {
        if (file.Seek(0) != XpOK)
            state.SkipWithError("seek");
        for (int64_t i = 0; i < numberCount; ++i) {
            if (file.ReadUInt16(&number, XpByteOrderBigEndian) != XpOK)
                state.SkipWithError("read");
            sum += number;
        }
    }
    benchmark::DoNotOptimize(sum);
    state.SetItemsProcessed(state.iterations() * numberCount);
}

void TypedReadsFromDisk(benchmark::State& state)
{
    const ScratchFolder folder;
    XpFile file(folder.Write("numbers", std::string(2 * numberCount, 'x')));
    if (file.Open(XpOpenRead) != XpOK)
        state.SkipWithError("open");
    ReadNumbers(state, file);
}
BENCHMARK(TypedReadsFromDisk)->Unit(benchmark::kMillisecond);

void TypedReadsFromMemory(benchmark::State& state)
{
    std::string content(2 * numberCount, 'x');
    XpMemoryFile file(content.data(), int64_t(content.size()), false);
    ReadNumbers(state, file);
}
BENCHMARK(TypedReadsFromMemory)->Unit(benchmark::kMillisecond);

void ListTenThousandFiles(benchmark::State& state)
{
    const ScratchFolder folder;
    for (int i = 0; i < 10000; ++i)
        folder.Write(("IMG_" + std::to_string(i * 7919 % 10000) + ".PNX").c_str(), "");
    for (auto _ : state) {
        int64_t count = 0;
        XpDir dir(folder.GetPath());
        if (dir.BeginEnum(XpDirEnumDirectories | XpDirEnumFiles, "") != XpOK)
            state.SkipWithError("list");
        while (dir.GetNextEntry())
            ++count;
        if (count != 10000)
            state.SkipWithError("entries missing");
    }
}
BENCHMARK(ListTenThousandFiles)->Unit(benchmark::kMillisecond);

} // namespace
