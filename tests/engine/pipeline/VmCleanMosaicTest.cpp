#include "VmCleanMosaic.h"

#include "VmSourceArea.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <thread>
#include <vector>

using namespace quor_velmic;

namespace {

VmRawNoiseFilter MakeFilter()
{
    VmRawNoiseColour colour{};
    colour.noise = 150;
    colour.noiseTo = 4000;
    colour.noiseSlope = 80;
    colour.ownTo = 2000;
    colour.ownSlope = 32;
    colour.detailGain = 180;
    colour.detailLimit = 1000;
    VmRawNoiseFilter filter{};
    filter.strength = 50;
    filter.green = filter.others[0] = filter.others[1] = colour;
    return filter;
}

} // namespace

// Several threads cut out tiles everywhere, also outside the picture, and need the same blocks at once.
TEST(VmCleanMosaicThreads, GivesEveryTileWhatItWouldFilterByItself)
{
    VmPlanar source;
    ASSERT_EQ(source.Allocate(801, 603), VmErrorNone); // cells that are cut in half
    std::mt19937 random(3);
    std::generate_n(source.buffer, source.byteLength / 2, [&] { return uint16_t(3000 + random() % 400); });
    const VmRawNoiseFilter filter = MakeFilter();
    VmCleanMosaic mosaic;
    mosaic.Create(source, filter);

    const auto cutTiles = [&](int seed) {
        std::mt19937 places(seed);
        for (int i = 0; i < 6; ++i) {
            const int left = int(places() % 450) * 2 - 60;
            const int top = int(places() % 350) * 2 - 60;
            const VmRectT<int> area(left, top, left + 99, top + 59);
            VmPlanar tile;
            ASSERT_EQ(tile.Allocate(area.GetWidth(), area.GetHeight()), VmErrorNone);
            mosaic.Cut(area, tile);

            auto wider = area;
            wider.Inflate(VmRawNoiseReach);
            VmPlanar alone;
            ASSERT_EQ(alone.Allocate(wider.GetWidth(), wider.GetHeight()), VmErrorNone);
            VmCutMosaic(source, wider, alone);
            VmRectT<int> cells(0, 0, alone.width - 1, alone.height - 1);
            cells.Deflate(VmRawNoiseReach);
            ASSERT_EQ(VmCleanMosaic::ReduceNoise(filter, alone, cells), VmErrorNone);
            for (int y = 0; y < tile.height; ++y)
                ASSERT_TRUE(std::equal(tile.GetRow(y), tile.GetRow(y) + tile.width,
                                       alone.GetRow(cells.top + y) + cells.left))
                    << "row " << top + y << " from " << left;
        }
    };
    std::vector<std::jthread> threads;
    for (int seed = 0; seed < 4; ++seed)
        threads.emplace_back(cutTiles, seed);
}
