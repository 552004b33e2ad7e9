#include "ScratchFolder.h"
#include "XpIniDict.h"
#include "XpStringsManager.h"

#include <benchmark/benchmark.h>

namespace {

// A table of the size of the program's own: 40 sections of 25 texts.
void LookUpText(benchmark::State& state)
{
    XpIniDict root;
    for (int section = 0; section < 40; ++section) {
        XpString key;
        key.Format("Section%d", section);
        (void)root.AddElement(key, XpIniNodeDict);
        for (int i = 0; i < 25; ++i) {
            XpString path;
            path.Format("%s/%d", key.c_str(), i);
            (void)root.AddElement(path, XpIniNodeString, reinterpret_cast<uintptr_t>("a text"));
        }
    }
    const ScratchFolder folder;
    XpStringsManager table;
    if (root.SaveToFile(folder / "Strings.xml") != XpOK || table.LoadFromFile(folder / "Strings.xml") != XpOK)
        return state.SkipWithError("no table");
    const bool byPath = state.range(0);
    for (auto _ : state)
        benchmark::DoNotOptimize(byPath ? table.GetString("Section17/12")
                                        : table.GetString("Section17", "12"));
}
BENCHMARK(LookUpText)->ArgName("byPath")->Arg(0)->Arg(1);

} // namespace
