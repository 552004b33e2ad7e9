#include "VersionIfd.h"

#include "SourceTags.h"
#include "VmUserParameter.h"

#include <gtest/gtest.h>

// Pasting the settings that a picture already has must not add a version.
TEST(VersionIfd, KnowsCopiedCurvesAgain)
{
    quor_velmic::VmUserParameter settings, copied;
    for (int i = 1; i < 511; ++i) {
        const double level = i / 511.0;
        settings.toneCurves[0].AddPoint({level, level});
        const float copy = float(level); // as settings are copied
        copied.toneCurves[0].AddPoint({copy, copy});
    }
    EXPECT_TRUE(PNXWriter::AreStoredAlike(settings, copied));
}

// Programs that add the points one by one would exchange two at one place, and turn the curve round.
TEST(VersionIfd, StoresNoTwoPointsAtOnePlace)
{
    quor_velmic::VmUserParameter settings;
    settings.toneCurves[0].SetPoints(
        {{0, 0}, {0.0005, 0.1}, {0.5, 0.2}, {0.501, 0.8}, {0.9995, 0.9}, {1, 1}});
    const std::vector<uint8_t> block = PNXWriter::VersionBlock(settings, {});
    TIFFTagParser::TIFFSourceAccessorMemory source(block);
    PNXWriter::TagTable version;
    ASSERT_TRUE(version.Read(source, 0));
    EXPECT_EQ(version.Find(0x9000)->value,
              quor_velmic::Numbers(0x9000, quor_velmic::TIFF_SHORT, {0, 1, 256, 257, 510, 511}).value);
}

// Other programs read these numbers in 16 bits.
TEST(VersionIfd, StoresTheShadingInShortNumbers)
{
    quor_velmic::VmUserParameter settings;
    settings.shadingCorrection.Set(70, -30, 40);
    const std::vector<uint8_t> block = PNXWriter::VersionBlock(settings, {});
    TIFFTagParser::TIFFSourceAccessorMemory source(block);
    PNXWriter::TagTable version;
    ASSERT_TRUE(version.Read(source, 0));
    EXPECT_EQ(version.Find(0x8030)->type, quor_velmic::TIFF_SHORT);
    EXPECT_EQ(version.Find(0x8031)->type, quor_velmic::TIFF_SLONG) << "would lose its sign";
    EXPECT_EQ(version.Find(0x8032)->type, quor_velmic::TIFF_SHORT);
}
