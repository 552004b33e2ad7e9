#include "PropertyTags.h"

#include "OpenTags.h"

#include <gmock/gmock.h>

using namespace quor_velmic;
using testing::Each;
using testing::ElementsAre;

TEST(PropertyTags, ReadsWhatEachFormatHolds)
{
    TagSet tags;
    tags.Set(0x74C5, TagType::SShort, {-5, 6});
    tags.Set(0x7829, TagType::SShort, {7, 8, 9});
    tags.Set(0x787E, TagType::Short, {100, 200, 300});
    tags.Set(0x7882, TagType::SShort, {77});
    tags.Set(0x78A0, TagType::Short, {256});
    tags.Set(0x78D8, TagType::SShort, {-3});
    tags.Set(0x791A, TagType::SShort, {44});
    tags.Set(0x794B, TagType::Short, {11});
    tags.Set(0x795E, TagType::Short, {12});
    const OpenTags directory(tags);

    struct Case
    {
        int formatVersion;
        std::array<int16_t, 2> tag74C5;
        std::array<int16_t, 3> level;
        int nrParam8;
        int dex791A;
        int tag794B;
        int tag795E;
    };
    const Case cases[] = {
        {0x2100, {0, 0}, {100, 100, 100}, 9414, 512, 0, 0},
        {0x3200, {-37, 16}, {100, 100, 100}, 9414, 512, 0, 0},
        {0x3210, {-5, 6}, {100, 100, 100}, 77, 44, 0, 0},
        {0x3220, {-5, 6}, {100, 200, 300}, 77, 44, 11, 0},
        {0x3230, {-5, 6}, {100, 200, 300}, 77, 44, 11, 12},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.formatVersion);
        Property record;
        ReadMainProperties(directory, c.formatVersion, record);
        EXPECT_EQ(record.m_tag74C5, c.tag74C5);
        EXPECT_EQ(record.m_chromaSuppressLevel, c.level);
        EXPECT_EQ(record.m_nrParam[8], c.nrParam8);
        EXPECT_EQ(record.m_dex7909[17], c.dex791A);
        EXPECT_EQ(record.m_tag794B, c.tag794B);
        EXPECT_EQ(record.m_tag795E, c.tag795E);
        EXPECT_THAT(record.m_whiteBalancePresets[8], ElementsAre(7, 8, 9));
        EXPECT_TRUE(record.m_rawNrOn);
        EXPECT_FALSE(record.m_rawNrOn2) << "a missing single value reads as 0";
        EXPECT_EQ(record.m_rawNrParam[18], -3);
    }
}

TEST(PropertyTags, LetsStylesReplaceSharedValues)
{
    TagSet tags;
    tags.SetText(0x7770, "Sepia");
    tags.Set(0x7801, TagType::SShort, {20, 36, 8});
    tags.Set(0x7842, TagType::SShort, {1, 2, 3, 4, 5, 6, 7, 8});
    tags.Set(0x787D, TagType::Short, {0});
    tags.Set(0x7313, TagType::SShort, {1, 2, 3, 4});
    const OpenTags directory(tags);

    struct Case
    {
        int formatVersion;
        int styleMode;
        int tag7801;
        int lut7842;
        int hueTurn;
        int gain;
    };
    for (const Case& c : {Case{0x2100, 17, 20, 0, 0, 9}, Case{0x3200, 17, 24, 0, 0, 9},
                          Case{0x3200, 2, 20, 1, 0, 9}, Case{0x3210, 17, 20, 1, 1, 1}}) {
        SCOPED_TRACE(testing::PrintToString(std::pair(c.formatVersion, c.styleMode)));
        Property record;
        record.m_styleMode = c.styleMode;
        record.m_cameraGains = {9, 9, 9, 9};
        record.m_toneCurve1.fill(5);
        ReadModeProperties(directory, c.formatVersion, record);
        EXPECT_EQ(record.m_tag7801[0], c.tag7801);
        EXPECT_EQ(record.m_lut7842[0], c.lut7842);
        EXPECT_EQ(record.m_flagHueTurnBlock, c.hueTurn);
        EXPECT_EQ(record.m_cameraGains[0], c.gain);
        EXPECT_THAT(record.m_toneCurve1, Each(5)) << "a missing array leaves what was there";
    }
}

// The raw writer brings files of the oldest cameras into the form of the newer ones.
TEST(PropertyTags, FindsValuesOfOldModelsInFilesThatWereSavedAgain)
{
    TagSet tags;
    tags.Set(0x7820, TagType::SShort, {1800, 1024, 1500});
    tags.Set(0x784F, TagType::SShort, {-256, -320});
    tags.Set(0x7850, TagType::Short, {1});
    Property saved;
    saved.m_modelId = 2;
    ReadMainProperties(OpenTags(tags), 0x3210, saved);
    ReadModeProperties(OpenTags(tags), 0x3210, saved);
    EXPECT_THAT(saved.m_whiteBalancePresets[0], ElementsAre(1800, 1024, 1500));
    EXPECT_EQ(saved.m_lutMode, 1);
    EXPECT_THAT(saved.m_lut76C3, ElementsAre(-256, -320));

    tags.Set(0x7480, TagType::Short, {500, 256, 400});
    Property original;
    original.m_modelId = 2;
    ReadMainProperties(OpenTags(tags), 0x2100, original);
    EXPECT_THAT(original.m_whiteBalancePresets[0], ElementsAre(2000, 1024, 1600));
}

TEST(PropertyTags, TakesLensDataThatBelongsTogether)
{
    struct Case
    {
        int formatVersion;
        int greenCount;
        int otherCount;
        int samples;
    };
    for (const Case& c : {Case{0x3230, 3, 6, 3}, Case{0x3230, 3, 7, 3}, Case{0x3230, 3, 8, 0},
                          Case{0x3230, 1, 2, 0}, Case{0x3230, -3, -6, 0}, Case{0x3220, 3, 6, 0}}) {
        TagSet tags;
        tags.Set(0x7982, TagType::SShort, {c.greenCount, 1, 2, 3});
        tags.Set(0x7980, TagType::SShort, {c.otherCount, 4, 5, 6, 7, 8, 9});
        Property record;
        ReadMainProperties(OpenTags(tags), c.formatVersion, record);
        EXPECT_EQ(record.m_distortionCount, c.samples) << c.greenCount << " " << c.otherCount;
        if (c.samples) {
            EXPECT_THAT(record.m_distortionA, ElementsAre(1, 2, 3));
            EXPECT_THAT(record.m_distortionB, ElementsAre(4, 5, 6));
            EXPECT_THAT(record.m_distortionC, ElementsAre(7, 8, 9));
        }
    }
}

TEST(PropertyTags, ReplacesWindowsThatNobodyCanUse)
{
    struct Case
    {
        std::array<uint8_t, 2> size;
        uint8_t weight;
        bool isKept;
    };
    for (const Case& c : {Case{{3, 17}, 9, true}, Case{{15, 15}, 9, true}, Case{{16, 16}, 9, false},
                          Case{{255, 1}, 9, false}, Case{{0, 9}, 9, false}, Case{{5, 5}, 0, false}}) {
        Property record;
        record.m_dexGridSize = c.size;
        record.m_dexGrid.fill(c.weight);
        LimitProperties(record);
        EXPECT_EQ(record.m_dexGridSize == c.size, c.isKept) << testing::PrintToString(c.size);
        EXPECT_EQ(record.m_dexGrid[0], c.isKept ? c.weight : 128);
    }
}

TEST(PropertyTags, GivesTheWriterWhatItRead)
{
    TagSet tags;
    tags.Set(0x7312, TagType::SShort, {-1, 2, 3, 4});
    tags.Set(0x78BD, TagType::Short, {65535, 3});
    tags.Set(0x78D2, TagType::Short, {1});
    tags.Set(0x78D4, TagType::Short, {40000});
    tags.Set(0x782D, TagType::SShort, {1100, 1024, 2900});
    Property record;
    ReadMainProperties(OpenTags(tags), 0x3230, record);
    EXPECT_THAT(GetPropertyValues(record, 0x7312), ElementsAre(-1, 2, 3, 4));
    EXPECT_THAT(GetPropertyValues(record, 0x78BD), ElementsAre(65535, 3));
    EXPECT_THAT(GetPropertyValues(record, 0x78D4), ElementsAre(40000));
    EXPECT_THAT(GetPropertyValues(record, 0x782D), ElementsAre(1100, 1024, 2900));
    EXPECT_THAT(GetPropertyValues(record, 0x7771), ElementsAre(-1));
    EXPECT_THAT(GetPropertyValues(record, 0x7770), ElementsAre());
}
