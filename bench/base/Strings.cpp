#include "XpString.h"

#include <benchmark/benchmark.h>

#include <vector>

namespace {

const XpString path("/home/anna/Pictures/2009/summer/IMG_4711.KT2");

void CopyString(benchmark::State& state)
{
    for (auto _ : state) {
        XpString copy = path;
        benchmark::DoNotOptimize(copy);
    }
}
BENCHMARK(CopyString)->Threads(1)->Threads(8);

void MakeEmptyString(benchmark::State& state)
{
    for (auto _ : state) {
        XpString empty;
        benchmark::DoNotOptimize(empty);
    }
}
BENCHMARK(MakeEmptyString);

void MakeStringFromText(benchmark::State& state)
{
    for (auto _ : state) {
        XpString text(path.c_str());
        benchmark::DoNotOptimize(text);
    }
}
BENCHMARK(MakeStringFromText);

void CompareStrings(benchmark::State& state)
{
    const XpString other(path.c_str());
    for (auto _ : state) {
        benchmark::DoNotOptimize(path == other);
        benchmark::DoNotOptimize(path < other);
    }
}
BENCHMARK(CompareStrings);

void AppendHundredTimes(benchmark::State& state)
{
    for (auto _ : state) {
        XpString text;
        for (int i = 0; i < 100; ++i)
            text += "IMG_";
        benchmark::DoNotOptimize(text);
    }
}
BENCHMARK(AppendHundredTimes);

void FormatNumber(benchmark::State& state)
{
    XpString text;
    for (auto _ : state) {
        text.Format("%s %d %.1f", "f", 1600, 2.8);
        benchmark::DoNotOptimize(text);
    }
}
BENCHMARK(FormatNumber);

void FormatLocalizedNumber(benchmark::State& state)
{
    XpString text;
    for (auto _ : state) {
        text.FormatLocalized("%s %d %.1f", "f", 1600, 2.8);
        benchmark::DoNotOptimize(text);
    }
}
BENCHMARK(FormatLocalizedNumber);

} // namespace
