#include "VersionIfd.h"

#include "SourceTags.h"
#include "VmUserParameter.h"

#include <gtest/gtest.h>

// Else pasting the settings that a picture has already would add a version.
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
