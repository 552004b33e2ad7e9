#include "BcThumbnailFilter.h"

#include "BfStringsManager.h"
#include "Labels.h"
#include "ScratchFolder.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

namespace {

struct Picture
{
    const char* name;
    int rating;
    int labels;
    const char* model;
    const char* date;
};

class ThumbnailFilter : public testing::Test
{
protected:
    ThumbnailFilter() { setenv("XDG_RUNTIME_DIR", m_folder.GetPath(), 1); }
    ~ThumbnailFilter() override { BcLabelInfo::GetInstance().Close(); }

    BcThumbnailItems MakeItems(const std::vector<Picture>& pictures) const;

    const ScratchFolder m_folder;
};

BcThumbnailItems ThumbnailFilter::MakeItems(const std::vector<Picture>& pictures) const
{
    BcThumbnailItems items;
    for (const Picture& picture : pictures) {
        const XpString path = m_folder / picture.name;
        items.push_back(std::make_shared<BcThumbnailItem>(path, xpint32(items.size()), nullptr, nullptr));
        GiveLabel(path, picture.rating, picture.labels);
        items.back()->ArrangeMarks(true, true);
        items.back()->SetProperties(std::make_shared<const BcProperties>(
            BcProperties{{"Model Name", picture.model}, {"Lens Name", ""}, {"Date taken", picture.date}}));
    }
    return items;
}

std::string GetNames(const BcThumbnailItems& items)
{
    std::string names;
    for (const auto& item : items)
        names += std::string(item->GetFileName()).substr(0, 1);
    return names;
}

} // namespace

TEST_F(ThumbnailFilter, ShowsWhatTheMenusAskFor)
{
    BfStringsManager strings;
    ASSERT_EQ(strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml"), XpOK);
    const BcThumbnailItems items = MakeItems({{"a.JPG", 0, 4, "ZOR-9", ""},
                                              {"b.PNX", 1, 2, "", ""},
                                              {"c.JPG", 3, 1, "zor-9", ""},
                                              {"d.pnx", 5, 6, "ZOR-7", ""}});
    struct Case
    {
        std::vector<xpint32> codes;
        const char* name;
        const char* shown;
    };
    const Case cases[] = {
        {{}, "", "abcd"},
        {{FILTER_UNRATED}, "", "a"},
        {{FILTER_RATING_EXACT_1 + 2}, "", "c"},
        {{FILTER_RATING_EXACT_5}, "", "d"},
        {{FILTER_RATING_AT_LEAST_1}, "", "bcd"},
        {{FILTER_RATING_AT_LEAST_4}, "", "d"},
        {{FILTER_UNRATED, FILTER_RATING_ANY}, "", "abcd"},
        {{10}, "", ""}, // a code that nothing passes
        {{FILTER_LABEL_RED}, "", "ad"},
        {{FILTER_LABEL_RED, FILTER_LABEL_BLUE}, "", "acd"}, // any of them
        {{FILTER_LABEL_RED, FILTER_LABEL_GREEN, FILTER_LABEL_RED_OFF}, "", "bd"},
        {{FILTER_LABEL_BLUE, FILTER_RATING_AT_LEAST_1, FILTER_NONE}, "", "abcd"},
        {{FILTER_LABEL_GREEN, FILTER_RATING_EXACT_1}, "", "b"},
        {{FILTER_RAW_ONLY, FILTER_NONE}, "", "bd"}, // the raw filter stays on
        {{FILTER_RAW_ONLY, FILTER_RAW_OFF}, "", "abcd"},
        {{FILTER_MODEL_NAME}, "ZOR-9", "a"},
        {{FILTER_MODEL_NAME}, "", "b"},
        {{FILTER_MODEL_NAME}, strings.GetString("MenuThumbnail/Tool/FindNoModelName"), "b"},
        {{FILTER_LENS_NAME}, strings.GetString("MenuThumbnail/Tool/FindNoLensName"), "abcd"},
    };
    for (const Case& test : cases) {
        BcThumbnailFilter filter;
        for (const xpint32 code : test.codes)
            filter.Apply(code, test.name);
        BcThumbnailItems shown = items;
        std::erase_if(shown, [&](const auto& item) { return !filter.Passes(*item); });
        EXPECT_EQ(GetNames(shown), test.shown) << "codes " << testing::PrintToString(test.codes) << test.name;
    }
}

TEST_F(ThumbnailFilter, SortsByEachKeyAndKeepsTheOrderOfEquals)
{
    BcThumbnailItems items = MakeItems({{"d.JPG", 1, 0, "B", "2024:01:02 10:00:00"},
                                        {"B.JPG", 2, 0, "a", "not known"},
                                        {"a.JPG", 1, 0, "b", "2023:12:31 23:59:59"},
                                        {"c.JPG", 0, 0, "", "2024:01:02 09:59:59"}});
    const int64_t sizes[] = {int64_t{5} << 32, 7, -1, 8};
    for (size_t i = 0; i < items.size(); ++i)
        items[i]->m_fileSize = sizes[i];
    struct Case
    {
        xpint32 key;
        const char* ascending;
        const char* descending;
    };
    const Case cases[] = {
        {SORT_BY_FOLDER, "dBac", "dBac"}, {SORT_BY_NAME, "aBcd", "dcBa"},
        {SORT_BY_SIZE, "aBcd", "dcBa"},   {SORT_BY_DATE_TAKEN, "Bacd", "dcaB"},
        {SORT_BY_MODEL, "cBda", "daBc"},  {SORT_BY_RATING, "cdaB", "Bdac"},
        {SORT_BY_LENS, "dBac", "dBac"},   {99, "dBac", "dBac"},
    };
    for (const Case& test : cases) {
        for (const bool isAscending : {true, false}) {
            BcThumbnailItems sorted = items;
            SortThumbnailItems(sorted, test.key, isAscending);
            EXPECT_EQ(GetNames(sorted), isAscending ? test.ascending : test.descending) << "key " << test.key;
        }
    }
}
