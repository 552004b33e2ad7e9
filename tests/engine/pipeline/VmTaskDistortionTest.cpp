#include "VmTaskDistortion.h"

#include "PlainDistortion.h"
#include "StagePixels.h"
#include "VmPNX.h"
#include "VmParameter.h"
#include "VmRenderRequest.h"
#include "VmTile.h"

#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <random>
#include <vector>

using namespace quor_velmic;

TEST(VmTaskDistortion, EqualsThePlainFormulaInEveryInstructionSet)
{
    struct Case
    {
        const char* name;
        int left, top; // of the result
        double centreX, centreY;
        int count;
        double bend;   // of the last factor
        double fringe; // of red and blue against green
        double fillScale;
        int ring; // that the source has around the result
        int brightest;
    };
    const Case cases[] = {
        {"corner of a large picture", -10, -10, 3024, 2012, 16, 0.06, 0.0005, 0.96, 60, 65535},
        {"corner far from the centre", 5900, 3900, 3024, 2012, 16, -0.05, 0.0003, 1.04, 60, 12000},
        {"flat and clipped", 700, 1500, 3024, 2012, 11, 0.04, 0, 0.98, 40, 0},
        {"around the centre", 40, 30, 100, 60, 6, 0.1, 0.01, 0.95, 12, 16383},
        {"around half a pixel", 40, 30, 100.5, 60.25, 2, 0.1, 0, 1, 12, 16383},
        {"soft and dark", 900, 700, 3024, 2012, 11, 0.04, 0.0003, 0.98, 40, 2},
        {"nothing moves", 40, 30, 100, 60, 4, 0, 0, 1, 0, 16383},
        {"nothing moves, with more around", 40, 30, 100, 60, 4, 0, 0, 1, 3, 16383},
        {"only green stays", 40, 30, 100, 60, 4, 0, 0.01, 1, 12, 16383},
        {"a hair beside whole pixels", 40, 30, 100, 60, 4, 0, 0, 1 - 0x1p-53, 12, 2},
        {"source too small", 40, 30, 100, 60, 9, 0.3, 0.1, 1.1, 0, 16383},
        {"wild", 40, 30, 100, 60, 5, 40, 7, -9, 0, 16383},
    };
    std::mt19937 random(77);
    for (const auto& c : cases) {
        constexpr int width = 147, height = 71;
        const int w = width + 2 * c.ring, h = height + 2 * c.ring;
        std::vector<uint16_t> source(3 * w * h);
        for (auto& sample : source)
            sample = c.brightest ? random() % (c.brightest + 1) : 8191;
        std::array<std::vector<double>, 3> factors;
        for (int i = 0; i < c.count; ++i) {
            const double part = double(i) / (c.count - 1);
            for (int colour = 0; colour < 3; ++colour)
                factors[colour].push_back((1 + c.bend * part * part) * (1 + (colour - 1) * c.fringe * part));
        }

        VmDistortionJob job{};
        job.sourceStride = w;
        job.sourceLeft = c.left - c.ring;
        job.sourceTop = c.top - c.ring;
        job.sourceWidth = w;
        job.sourceHeight = h;
        job.targetStride = width;
        job.left = c.left;
        job.top = c.top;
        job.width = width;
        job.height = height;
        job.centreX = c.centreX;
        job.centreY = c.centreY;
        job.count = c.count;
        job.fillScale = c.fillScale;
        std::vector<double> row(VmDistortionRowLength(width));
        job.row = row.data();
        std::vector<uint16_t> target(3 * width * height);
        for (int colour = 0; colour < 3; ++colour) {
            job.source[colour] = source.data() + colour * w * h;
            job.target[colour] = target.data() + colour * width * height;
            job.factors[colour] = factors[colour].data();
        }
        WithEveryKernelSet([&] {
            std::ranges::fill(target, 1);
            VM_KERNEL(VmCorrectDistortion)(job);
            for (int colour = 0; colour < 3; ++colour)
                for (int y = 0; y < height; ++y)
                    for (int x = 0; x < width; ++x)
                        ASSERT_EQ(job.target[colour][y * width + x],
                                  CorrectPlainly(job, colour, c.left + x, c.top + y))
                            << c.name << ", colour " << colour << " at " << x << ", " << y;
        });
    }
}

TEST(VmTaskDistortion, LeavesTheAreaThatLaterStagesNeed)
{
    VmPNX image;
    image.m_width = 200;
    image.m_height = 120;
    VmParameter parameter;
    VmRenderRequest request;
    request.image = &image;
    request.requestWord = VmImageTypePNX | VmRenderModeFull;
    VmTaskDistortion stage(nullptr);
    stage.SetDownstreamMargin(10);

    const auto makeTile = [&] {
        VmTile tile({0, 0, 99, 79}, nullptr, &parameter);
        auto set = std::make_unique<VmPlanarSet>();
        EXPECT_EQ(set->Create(VmPlanarFormatRGB, 140, 120), VmErrorNone);
        for (int colour = 0; colour < 3; ++colour)
            for (int y = 0; y < 120; ++y)
                for (int x = 0; x < 140; ++x)
                    set->GetPlanar(colour)->GetRow(y)[x] = uint16_t(colour * 20000 + y * 140 + x);
        const VmRectT<int> rect(-20, -20, 119, 99);
        tile.SetPlanarSet(std::move(set), &rect);
        tile.workRect = {4, 4, 135, 115};
        return tile;
    };

    auto tile = makeTile();
    ASSERT_EQ(stage.Execute(&tile, &request), VmErrorNone);
    EXPECT_EQ(tile.setRect, VmRectT<int>(-20, -20, 119, 99)) << "without lens data";
    EXPECT_EQ(tile.workRect, VmRectT<int>(6, 6, 133, 113));

    parameter.distortion.red = parameter.distortion.green = parameter.distortion.blue = {1, 1, 1};
    tile = makeTile();
    ASSERT_EQ(stage.Execute(&tile, &request), VmErrorNone);
    EXPECT_EQ(tile.setRect, VmRectT<int>(-12, -12, 111, 91));
    EXPECT_EQ(tile.workRect, VmRectT<int>(2, 2, 121, 101));
    for (int colour = 0; colour < 3; ++colour)
        for (int y = 0; y < 104; ++y)
            for (int x = 0; x < 124; ++x)
                ASSERT_EQ(tile.planarSet->GetPlanar(colour)->GetRow(y)[x],
                          colour * 20000 + (y + 8) * 140 + x + 8);
}
