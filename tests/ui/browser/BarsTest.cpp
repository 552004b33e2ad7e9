#include "BrowserCore.h"
#include "CBcThumbnailBrowser.h"
#include "EventLog.h"
#include "FilterBarView.h"
#include "LightboxInforBar.h"
#include "ThumbnailBrowserScrollView.h"
#include "ThumbnailView.h"

#include <QComboBox>
#include <QLabel>
#include <QPushButton>

#include <filesystem>

namespace {

class FilterBarThreads : public BrowserCore
{
protected:
    FilterBarThreads()
    {
        const auto write = [this](const char* name, const char* model) {
            const std::vector<uint8_t> file =
                EncodeJpeg(std::vector<uint8_t>(16 * 16 * 3), 16, 16, 90, {.model = model});
            m_folder.Write(name, {reinterpret_cast<const char*>(file.data()), file.size()});
        };
        write("pictures/a.JPG", "ZOR-9");
        write("pictures/b.JPG", "ZOR-7");
        write("pictures/c.JPG", "ZOR-7");
        m_area.getThumbnailView()->setFilterBar(&m_bar);
        m_bar.resize(1140, 30);
        m_bar.show();
        Open("pictures", 3);
        m_browser.GetItem(0)->SetLabels(4);
        m_browser.GetItem(1)->SetRating(2);
        m_bar.setDrawModelLensName(true); // which the program does when it hears of new names
    }

    void Open(const char* folder, int count)
    {
        m_browser.SetFolder(m_folder / folder);
        WaitFor([&] { return m_browser.GetFolderStatus().state == BC_FOLDER_LOADED; });
        ExpectCount(count);
    }
    void ExpectCount(int count) const
    {
        WaitFor([&] { return m_browser.GetItemCount() == count; });
    }
    void Choose(const char* text)
    {
        const int index = m_list.findText(text);
        ASSERT_GE(index, 0) << text;
        m_list.setCurrentIndex(index);
        emit m_list.activated(index);
    }
    void Press(int x, int releasedAt)
    {
        QWidget* const button = m_bar.childAt(x, 15);
        QTest::mousePress(button, Qt::LeftButton);
        QTest::mouseRelease(button, Qt::LeftButton, {}, button->rect().center() + QPoint(releasedAt - x, 0));
    }
    QString GetCountText() const
    {
        QTest::qWait(1);
        return m_bar.findChildren<QLabel*>().back()->text();
    }

    static constexpr int redButton = 360;
    static constexpr int rawButton = 1140 - 230;

    FilterBarView m_bar;
    ThumbnailBrowserScrollView m_area;
    CBcThumbnailBrowser& m_browser = *m_area.getThumbnailView()->browserController();
    QComboBox& m_list = *m_bar.findChild<QComboBox*>();
};

} // namespace

TEST_F(FilterBarThreads, FiltersAndCounts)
{
    WaitFor([&] { return GetCountText() == "3 pictures"; });
    Choose("One star or more");
    ExpectCount(1);
    WaitFor([&] { return GetCountText() == "1 of 3 pictures"; });
    Choose("ZOR-7"); // instead
    ExpectCount(2);
    Choose("No lens name");
    ExpectCount(3);
    Press(redButton, redButton);
    ExpectCount(1);
    Press(redButton, redButton + 100); // released beside the button, which changes nothing
    EXPECT_TRUE(m_bar.buttonState(0));
    m_bar.findChild<QPushButton*>()->click();
    ExpectCount(3);
    EXPECT_FALSE(m_bar.buttonState(0));
    WaitFor([&] { return GetCountText() == "3 pictures"; });
}

TEST_F(FilterBarThreads, KeepsOnlyRawFilesInTheNextFolder)
{
    m_folder.Write("others/a.KT2", "damaged");
    m_folder.Write("others/b.JPG", "damaged");
    Choose("ZOR-7");
    Press(rawButton, rawButton);
    ExpectCount(0);
    Open("others", 1);
    WaitFor([&] { return m_list.currentIndex() == 0; });
    EXPECT_TRUE(m_bar.isShowRawOnly());
    EXPECT_EQ(GetCountText(), "1 of 2 pictures");
    m_bar.ShowAll();
    ExpectCount(2);
}

TEST_F(FilterBarThreads, ShowsTheChosenNameAlsoWhenItsLastPictureGoes)
{
    const XpString picture = m_folder / "pictures/a.JPG";
    const XpString aside = m_folder / "a.JPG";
    const auto hearOfNames = [&](size_t count) {
        WaitFor([&] { return m_browser.GetModelNames().size() == count; });
        m_bar.setDrawModelLensName(true);
    };
    const auto takeAway = [&] {
        std::filesystem::rename(picture.c_str(), aside.c_str());
        m_browser.RemoveItems({m_browser.GetItem(0)});
        hearOfNames(1);
    };
    const auto countEntries = [&] {
        int count = 0;
        for (int i = 0; i < m_list.count(); ++i)
            count += m_list.itemText(i) == "ZOR-9";
        return count;
    };
    Choose("ZOR-9");
    ExpectCount(1);
    for (int i = 0; i < 2; ++i) {
        takeAway();
        EXPECT_EQ(m_list.currentText(), "ZOR-9");
        EXPECT_EQ(countEntries(), 1);
        std::filesystem::rename(aside.c_str(), picture.c_str());
        m_browser.AddFile(picture);
        hearOfNames(2);
        ExpectCount(1);
        EXPECT_EQ(m_list.currentText(), "ZOR-9");
        EXPECT_EQ(countEntries(), 1);
    }
    takeAway();
    Choose("ZOR-7");
    EXPECT_EQ(m_list.currentText(), "ZOR-7");
    EXPECT_EQ(countEntries(), 0);
    ExpectCount(2);
}

TEST_F(FilterBarThreads, TellsTheMenusWhatIsChosen)
{
    struct Case
    {
        int filterCode;
        const char* name; // of a camera or lens
        int list;
        int section;
        int index;
    };
    const Case cases[] = {
        {FILTER_UNRATED, nullptr, 2, 0, -1},
        {FILTER_RATING_EXACT_5, nullptr, 11, 0, -1},
        {FILTER_LABEL_RED, nullptr, 11, 0, -1}, // has no entry
        {FILTER_MODEL_NAME, "No camera name", 13, 1, 0},
        {FILTER_MODEL_NAME, "zor-7", 15, 1, 2},
        {FILTER_LENS_NAME, "No lens name", 17, 2, 0},
        {FILTER_RATING_ANY, nullptr, 0, 0, -1},
    };
    for (const Case& each : cases) {
        if (each.name)
            m_bar.selectFilterName(each.filterCode, each.name);
        else
            m_bar.selectFilterValue(each.filterCode);
        int section = 0;
        int index = 0;
        m_bar.validateFilter(&section, &index);
        EXPECT_EQ(m_bar.findChild<QComboBox*>()->currentIndex(), each.list) << each.filterCode;
        EXPECT_EQ(section, each.section) << each.filterCode;
        EXPECT_EQ(index, each.index) << each.filterCode;
    }
}

TEST_F(FilterBarThreads, ChangesTheMarksOfTheCurrentPicture)
{
    LightboxInforBar bar;
    bar.resize(800, 30);
    const auto item = m_browser.GetItem(0);
    const auto click = [&](int x) { QTest::mouseClick(&bar, Qt::LeftButton, {}, {x, 15}); };
    click(746); // without a picture
    bar.setCurrentThumbnailItem(item);
    const PassingEventLog log;
    constexpr int thirdStar = 746;
    constexpr int greenLabel = 656;
    click(thirdStar);
    EXPECT_EQ(item->GetRating(), 3);
    click(thirdStar);
    EXPECT_EQ(item->GetRating(), 2);
    click(greenLabel);
    EXPECT_EQ(item->GetLabels(), 6);
    click(20); // its name
    EXPECT_EQ(item->GetRating(), 2);
    // More events come when the program has looked at the folder.
    EXPECT_GE(std::ranges::count(log->TakeCodes(), int{BF_NOTIFY_BROWSER_RATING_CHANGED}), 3);
}
