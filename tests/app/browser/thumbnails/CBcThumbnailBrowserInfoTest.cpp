#include "CBcThumbnailBrowserInfo.h"

#include "BfThumbnailLayout.h"

#include <gtest/gtest.h>

namespace {

using Range = CBcThumbnailBrowserInfo::Range;

class ThumbnailBrowserInfo : public testing::Test
{
protected:
    ~ThumbnailBrowserInfo() override { BfSetThumbnailLayout(false); }

    CBcThumbnailBrowserInfo m_info;
};

} // namespace

TEST_F(ThumbnailBrowserInfo, FitsTheColumnsIntoTheView)
{
    m_info.Update({1000, 600}, 7);
    EXPECT_EQ(m_info.GetColumnCount(), 4);
    EXPECT_EQ(m_info.GetSize(), (XpSize{998, 634}));
    EXPECT_EQ(m_info.GetOrigin(5), (XpPoint{272, 332}));
    m_info.Update({100, 600}, 0);
    EXPECT_EQ(m_info.GetColumnCount(), 1);
    EXPECT_EQ(m_info.GetRange({0, 0, 100, 600}).last, -1);

    BfSetThumbnailLayout(true);
    m_info.Update({1000, 262}, 7);
    EXPECT_EQ(m_info.GetSize(), (XpSize{1374, 202}));
    EXPECT_EQ(m_info.GetOrigin(5), (XpPoint{990, 20}));
}

TEST_F(ThumbnailBrowserInfo, FindsPictures)
{
    struct Case
    {
        const char* place;
        XpPoint point;
        int grid;
        int strip;
    };
    const Case cases[] = {
        {"first", {30, 30}, 0, 0},
        {"left of it", {29, 50}, -1, -1},
        {"above it", {50, 19}, -1, -1},
        {"its caption", {50, 200}, 0, 0},
        {"last pixel of the second in the grid", {476, 30}, 1, 2},
        {"gap in the grid", {477, 30}, -1, 2},
        {"right of the columns", {1000, 30}, -1, 5},
        {"second row", {50, 332}, 4, -1},
        {"behind the last one", {800, 332}, -1, -1},
    };
    for (const bool isStrip : {false, true}) {
        BfSetThumbnailLayout(isStrip);
        m_info.Update({1050, 600}, 7);
        for (const Case& each : cases)
            EXPECT_EQ(m_info.FindIndex(each.point), isStrip ? each.strip : each.grid) << each.place;
    }
}

TEST_F(ThumbnailBrowserInfo, KnowsWhatIsSeen)
{
    m_info.Update({1000, 600}, 10000);
    EXPECT_EQ(m_info.GetRange({0, 0, 1000, 600}), (Range{0, 7}));
    EXPECT_EQ(m_info.GetRange({0, 302, 1000, 902}), (Range{0, 11})); // with the marks below the first row
    EXPECT_EQ(m_info.GetRange({0, 317, 1000, 917}), (Range{4, 11}));
    EXPECT_EQ(m_info.GetRange({0, 754000, 1000, 755030}), (Range{9984, 9999}));
    BfSetThumbnailLayout(true);
    m_info.Update({1000, 262}, 10000);
    EXPECT_EQ(m_info.GetRange({0, 0, 1000, 262}), (Range{0, 5}));
    EXPECT_EQ(m_info.GetRange({1919030, 0, 1920030, 262}), (Range{9994, 9999}));
}
