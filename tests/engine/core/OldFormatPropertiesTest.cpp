#include "OldFormatProperties.h"

#include "OpenTags.h"
#include "Property.h"

#include <gmock/gmock.h>

#include <algorithm>

using namespace quor_velmic;
using testing::ElementsAre;

namespace {

Property ReadOld(const TagSet& main, const TagSet& mode, int modelId, int defaultColorMode = 2)
{
    Property record;
    record.m_modelId = modelId;
    record.m_colorMode = 2;
    record.m_cfaPattern = {1, 0, 2, 1};
    ReadOldFormatProperties(OpenTags(main), OpenTags(mode), defaultColorMode, record);
    return record;
}

// `count` knots that lie on a straight line.
std::vector<int64_t> Line(int count, int step)
{
    std::vector<int64_t> knots(count);
    for (int i = 0; i < count; ++i)
        knots[i] = int64_t{i + 1} * step;
    return knots;
}

} // namespace

TEST(OldFormatProperties, BringsValuesToTheNewScales)
{
    TagSet main;
    main.Set(0x7300, TagType::Short, {10, 11, 12, 13});
    main.Set(0x7301, TagType::Short, {128});
    main.Set(0x7302, TagType::Short, {300, 310});
    main.Set(0x7303, TagType::Short, {400, 410, 420, 430});
    main.Set(0x7307, TagType::Short, {1600, 320, 0, 0});
    main.Set(0x7308, TagType::SShort, {0xF0, 2, 3, 4, 500, 6, 7, 8});
    TagSet mode;
    mode.Set(0x7600, TagType::Short, {1, 2, 3, 0x7FFF, 4, 5, 6, 0x4000, 7, 8, 9, 0x3FFF});
    mode.Set(0x7609, TagType::Short, {0x00F0, 1, 0x0180});
    mode.Set(0x7651, TagType::Short, {6});
    mode.Set(0x7652, TagType::Short, {240});
    mode.Set(0x76C7, TagType::Short, {1, 2, 3, 4});
    mode.Set(0x76C8, TagType::Short, {255, 0, 0, 0});

    const Property record = ReadOld(main, mode, 2);
    EXPECT_THAT(record.m_levels7310, ElementsAre(10, 11, 13, 12));
    EXPECT_EQ(record.m_level7311, 256);
    EXPECT_THAT(record.m_asShotGains, ElementsAre(1200, 1240, 1024, 1024));
    EXPECT_THAT(record.m_cameraGains, ElementsAre(1600, 1640, 1680, 1720));
    EXPECT_THAT(record.m_colorMatrix, ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9));
    EXPECT_THAT(record.m_colorMatrixOffsets, ElementsAre(-1, -16384, 16383));
    EXPECT_THAT(record.m_lut7841, ElementsAre(-128, 16, 24, 32, 4000, 48, 56, 64));
    EXPECT_THAT(record.m_lut7842, ElementsAre(-128, 8, -1024, 0, 0, 0, 0, 0));
    EXPECT_THAT(record.m_lut7848, ElementsAre(100, 20, 0, 0));
    EXPECT_THAT(record.m_lut784E, ElementsAre(64, -64, 128, 0, 192, 0, 256, 0));
    EXPECT_THAT(record.m_chromaSuppressLevel, ElementsAre(512, 512, 512));
    EXPECT_THAT(record.m_chromaSuppressGain, ElementsAre(15360, 15360, 15360));
    EXPECT_EQ(record.m_nrParam[8], 7934);
    EXPECT_EQ(record.m_rawNrParam[26], 11);
    EXPECT_THAT(ReadOld(main, mode, 256).m_asShotGains, ElementsAre(1600, 1640, 1680, 1720));
}

TEST(OldFormatProperties, MixesTheChromaTableOfOtherStyles)
{
    TagSet main;
    main.Set(0x7307, TagType::Long, {1 << 14, 0, 0, 1 << 13});
    TagSet mode;
    mode.Set(0x7609, TagType::Short, {10, 0, 0, 0, 300, 0, 0, 0});
    mode.Set(0x760A, TagType::Short, {0xFFFE, 0, 0, 0, 100, 0, 0, 0});
    mode.Set(0x760D, TagType::Short, {0, 0, 0, 0, 0xFFFE, 0, 0, 0});
    EXPECT_THAT(ReadOld(main, mode, 2, 9).m_lut7841, ElementsAre(64, 0, 0, 0, 8 * 399, 0, 0, 0));
}

TEST(OldFormatProperties, DrawsToneCurvesThroughTheirKnots)
{
    // Knots lie 8 apart up to 256, then 16, 32, 64 and 128.
    std::vector<int64_t> knots;
    int64_t x = 0;
    for (const int64_t step : {8, 8, 16, 32, 64, 128}) {
        for (int i = 0; i < 16; ++i)
            knots.push_back(x += step);
    }
    TagSet mode;
    mode.Set(0x7631, TagType::Short, knots);
    mode.Set(0x7633, TagType::Short, Line(80, 12));
    const Property record = ReadOld(TagSet(), mode, 2);
    for (int i = 0; i < 512; ++i)
        ASSERT_EQ(record.m_toneCurve1[i], 8 * i);
    for (int i = 0; i < 512; ++i)
        ASSERT_EQ(record.m_toneCurve2[i], i < 4 ? 3 * i : std::min(12 + 3 * (i - 4), 960)) << i;
}
