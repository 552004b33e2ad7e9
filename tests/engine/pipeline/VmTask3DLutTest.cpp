#include "VmTask3DLut.h"

#include "PlainPixels.h"

using namespace quor_velmic;

TEST(VmTask3DLut, EqualsThePlainInterpolation)
{
    auto table = std::make_shared<VmLut3D>();
    std::mt19937 random(9);
    for (int i1 = 0; i1 < 33; ++i1)
        for (int i2 = 0; i2 < 33; ++i2)
            for (int i0 = 0; i0 < 33; ++i0)
                table->SetNode(i0, i1, i2, {int16_t(random()), {int16_t(random()), int16_t(random())}});
    VmParameter parameter;
    parameter.mainLut = table;

    VmTask3DLut stage(nullptr);
    // Contrast and odd camera curves can bring the luminance out of the table's range.
    const std::array<SampleRange, 3> ranges{SampleRange{-900, 18000}, {-32768, 32767}, {-32768, 32767}};
    ExpectPixels(stage, {}, &parameter, ranges,
                 [&](Pixel in, int, int) { return LookUpPlainly(*table, in); });
}
