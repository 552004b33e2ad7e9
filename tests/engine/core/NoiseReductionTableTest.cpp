#include "NoiseReductionTable.h"

#include "Property.h"

#include <gmock/gmock.h>

using namespace quor_velmic;

TEST(NoiseReductionTable, HoldsTheKnownRows)
{
    struct Case
    {
        int modelId, iso, level;
        NoiseReductionRow row;
    };
    const Case cases[] = {
        {257, 100, 3, {1,   1,     512,   3200,  8,   65,  32,  32, 32, 232, 232,
                       232, 16383, 16383, 16383, 128, 128, 128, 16, 16, 16,  16}},
        {262, 1600, 0, {1,    1,   256, 4096, 81,  204, 27,  27,  27,  128, 136, 128, 3072, 3072, 3072,
                        512,  512, 128, 768,  768, 768, 768, 0,   0,   0,   0,   1,   0,    8192, -4,
                        1300, 0,   81,  0,    102, 384, 384, 128, 128, 30,  40,  30,  40,   205}},
        {260, 1600, -1, {1,    1,   40,   2000, 120,  163,  16,  16,  16,  160, 208, 160, 16383, 16383, 16383,
                         768,  768, 1536, 768,  1024, 1024, 768, 0,   0,   0,   0,   1,   0,     8192,  -6,
                         1512, -2,  227,  -1,   283,  205,  205, 128, 128, 30,  50,  30,  50,    205}},
        {273, 12800, -1, {1,    1,   0,   6144, 352,  245,  32,   32,  32,  64, 80, 64, 224, 256,  224,
                          256,  256, 64,  3072, 3072, 3072, 3072, 0,   0,   0,  0,  1,  1,   8192, -7,
                          2222, -1,  179, -1,   231,  307,  307,  128, 128, 30, 40, 30, 40,  205}},
    };
    for (const Case& c : cases)
        EXPECT_EQ(LookupNoiseReductionRow(c.modelId, c.iso, c.level), c.row) << c.modelId;
}

TEST(NoiseReductionTable, ChoosesRowsByIsoAndLevel)
{
    const auto row = [](int modelId, int iso, int level) {
        return LookupNoiseReductionRow(modelId, iso, level);
    };
    EXPECT_EQ(row(257, 1600, -1), row(257, 1600, 1)) << "automatic is level 1";
    EXPECT_NE(row(257, 1600, 1), row(257, 1600, 2));
    EXPECT_EQ(row(257, 800, 1), row(257, 800, 2));
    EXPECT_EQ(row(273, 100, -1), row(273, 200, -1)) << "below the first row";
    EXPECT_EQ(row(273, 200, -1)->at(26), 0);
    EXPECT_FALSE(row(260, 6400, -1)) << "above the last row";
    EXPECT_FALSE(row(257, 1600, 4));
    EXPECT_FALSE(row(257, 1000, 4));
    EXPECT_TRUE(row(257, 800, 4));
    EXPECT_FALSE(row(300, 200, -1)) << "not one of these cameras";
}

TEST(NoiseReductionTable, InterpolatesWithWholeSlopes)
{
    const NoiseReductionRow lower = *LookupNoiseReductionRow(260, 400, -1);
    const NoiseReductionRow upper = *LookupNoiseReductionRow(260, 800, -1);
    const NoiseReductionRow between = *LookupNoiseReductionRow(260, 500, -1);
    EXPECT_EQ(between[26], lower[26]) << "a switch";
    EXPECT_EQ(between[4], lower[4]) << "less than 1 for each ISO";
    ASSERT_EQ(upper[28] - lower[28], 8192);
    EXPECT_EQ(between[28], lower[28] + 100 * (8192 / 400));
}

TEST(NoiseReductionTable, ReplacesWhatTheFileSays)
{
    Property record;
    record.m_modelId = 274;
    record.m_exifIso = 12800;
    record.m_rawNrParam[27] = 77;
    ApplyNoiseReductionTable(record, -1);
    EXPECT_TRUE(record.m_rawNrOn);
    EXPECT_EQ(record.m_rawNrParam[6], 6144);
    EXPECT_EQ(record.m_rawNrParam[31], 64);
    EXPECT_EQ(record.m_rawNrParam[18], 3072);
    EXPECT_EQ(record.m_rawNrParam[27], 77);
    EXPECT_EQ(record.m_tag794B, 8192);
    EXPECT_EQ(record.m_tag7955, 128);
    EXPECT_EQ(record.m_tag7958, 5);
    EXPECT_EQ(record.m_tag7959, 30);
    EXPECT_EQ(record.m_tag795D, 205);
}
