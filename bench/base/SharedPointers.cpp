#include "XpSharedPtr.h"

#include <benchmark/benchmark.h>

namespace {

void MakeSharedPointer(benchmark::State& state)
{
    for (auto _ : state) {
        XpSharedPtr<int> pointer(new int(1));
        benchmark::DoNotOptimize(pointer);
    }
}
BENCHMARK(MakeSharedPointer);

const XpSharedPtr<int> shared(new int(1));

void CopySharedPointer(benchmark::State& state)
{
    for (auto _ : state) {
        XpSharedPtr<int> copy = shared;
        benchmark::DoNotOptimize(copy);
    }
}
BENCHMARK(CopySharedPointer)->Threads(1)->Threads(8);

} // namespace
