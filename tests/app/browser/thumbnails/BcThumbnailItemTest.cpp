#include "BcThumbnailItem.h"

#include "BcLabelInfo.h"
#include "BcLbViewController.h"
#include "BcPixmapButtonManager.h"
#include "BcPreviewCache.h"
#include "BfOperationSettings.h"
#include "BfView.h"
#include "CBcThumbnailBrowser.h"
#include "CBcThumbnailImageLoader.h"
#include "CBcThumbnailPropertyLoader.h"
#include "CameraPictures.h"
#include "EventLog.h"
#include "FailingDisk.h"
#include "Hang.h"
#include "ScratchFolder.h"
#include "WaitFor.h"
#include "XpImageIo.h"
#include "XpImageProperty.h"
#include "XpProcessorCount.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sys/stat.h>
#include <utime.h>

namespace {

namespace fs = std::filesystem;

XpPixmapNSImageRGBA8NonPremultiplied* LoadMark(const char*)
{
    auto image = std::make_unique<XpPixmapNSImageRGBA8NonPremultiplied>();
    return image->Create(13, 13) == XpOK ? image.release() : nullptr;
}

class ThumbnailItem : public testing::Test
{
protected:
    ThumbnailItem()
    {
        setenv("XDG_CACHE_HOME", m_home.GetPath(), 1);
        setenv("XDG_RUNTIME_DIR", m_home.GetPath(), 1);
        XpSetNamedImageLoader(LoadMark);
        m_labelButtons = std::make_unique<BcPixmapButtonManager>(2);
        m_rateButtons = std::make_unique<BcPixmapButtonManager>(0);
        XpSetNamedImageLoader(nullptr);
    }
    ~ThumbnailItem() override { BcLabelInfo::GetInstance().Close(); }

    XpSharedPtr<BcThumbnailItem> MakeItem(const char* name, const std::string& content = {}) const
    {
        const XpString path = content.empty() ? m_folder / name : m_folder.Write(name, content);
        return std::make_shared<BcThumbnailItem>(path, 0, m_labelButtons.get(), m_rateButtons.get());
    }

    static uint32_t ReadRating(const XpString& path)
    {
        uint32_t rating = 99;
        (void)XpImageIo::CreateByPathname(path)->GetRating(path, &rating);
        return rating;
    }

    const ScratchFolder m_home;
    const ScratchFolder m_folder;
    std::unique_ptr<BcPixmapButtonManager> m_labelButtons;
    std::unique_ptr<BcPixmapButtonManager> m_rateButtons;
};

} // namespace

// A picture takes clicks before its thumbnail is there, as its marks are shown already.
TEST_F(ThumbnailItem, TakesClicksOnItsMarks)
{
    const auto item = MakeItem("a.JPG", MakeJpeg(60, 40));
    for (int i = 0; i < 3; ++i)
        item->m_labelButtons[size_t(i)].SetPosition({15 * i, 0});
    for (int i = 0; i < 5; ++i)
        item->m_rateButtons[size_t(i)].SetPosition({15 * i, 15});
    struct Case
    {
        XpPoint point;
        int stars, labels;
    };
    for (const Case& c :
         {Case{{31, 16}, 3, 0}, Case{{31, 16}, 2, 0}, Case{{61, 16}, 5, 0}, Case{{16, 1}, 5, 2},
          Case{{1, 1}, 5, 6}, Case{{16, 1}, 5, 4}, Case{{1, 16}, 1, 4}, Case{{1, 16}, 0, 4}}) {
        EXPECT_TRUE(item->ClickButtonAt(c.point));
        EXPECT_EQ(item->GetRating(), c.stars);
        EXPECT_EQ(item->GetLabels(), c.labels);
    }
    EXPECT_FALSE(item->ClickButtonAt({14, 1}));
    xpint8u rate = 9;
    xpint8u color = 9;
    EXPECT_EQ(BcLabelInfo::GetInstance().GetRateAndColor(item->GetPath(), &rate, &color), XpOK);
    EXPECT_EQ(rate, 0);
    EXPECT_EQ(color, 4);
}

TEST_F(ThumbnailItem, WritesNewStarsIntoTheFile)
{
    const auto item = MakeItem("a.PNX", MakeRaw());
    item->SetRating(7);
    (void)BcLabelInfo::GetInstance().Save();
    EXPECT_EQ(item->GetRating(), 5);
    EXPECT_EQ(ReadRating(item->GetPath()), 5u);
    const fs::path path = item->GetPath().c_str();
    const auto longAgo = fs::last_write_time(path) - std::chrono::hours(1);
    fs::last_write_time(path, longAgo);
    item->SetRating(5);
    (void)BcLabelInfo::GetInstance().Save();
    EXPECT_EQ(fs::last_write_time(path), longAgo) << "it holds them already";
}

// As on a server whose disk is full. The file was read before the program knew that the stars are for it.
TEST_F(ThumbnailItem, ShowsStarsThatAreStillToBeWritten)
{
    const ScratchFolder disk("/dev/shm"); // where files can hang
    const XpString path = disk.Write("a.PNX", MakeRaw());
    BcThumbnailItem item(path, 0, m_labelButtons.get(), m_rateButtons.get());
    item.SetProperties(std::make_shared<BcProperties>(BcProperties{{"Rating", "0"}}));
    {
        const Hang hang(path, true);
        BcLabelInfo::GetInstance().SetRate(path, 3);
        EXPECT_EQ(item.GetRating(), 3);
    }
    EXPECT_TRUE(WaitFor([&] { return !BcLabelInfo::GetInstance().AreStarsDue(path); }));
    EXPECT_EQ(item.GetRating(), 3);
}

// Cameras write-protect the pictures that their owner marks there.
TEST_F(ThumbnailItem, KeepsTheStarsOfWriteProtectedFiles)
{
    EventLog log;
    BfNotificationManager manager;
    manager.AddObserver(&log);
    const auto item = MakeItem("a.PNX", MakeRaw());
    const char* const path = item->GetPath();
    fs::permissions(path, fs::perms(0444));
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    item->SetRating(3);
    EXPECT_EQ(labels.Save(), XpOK);
    const auto shownAgain = MakeItem("a.PNX");
    CBcThumbnailPropertyLoader::LoadItem(*shownAgain);
    EXPECT_EQ(shownAgain->GetRating(), 3);
    EXPECT_EQ(ReadRating(path), 0U);
    EXPECT_EQ(std::ranges::count(log.TakeCodes(), int{BF_NOTIFY_SHOW_MESSAGE}), 0);

    fs::permissions(path, fs::perms(0644));
    labels.Follow(m_folder.GetPath(), {"a.PNX"});
    EXPECT_TRUE(WaitFor([&] { return ReadRating(path) == 3; }));
}

TEST_F(ThumbnailItem, TurnsThePictureInItsFile)
{
    struct Case
    {
        int before;
        bool isLeft;
        int after;
        const char* name = "a.JPG";
    };
    BcPreviewCache cache;
    for (const Case& c : {Case{1, true, 8}, Case{6, true, 1}, Case{1, false, 6}, Case{2, true, 5},
                          Case{9, true, 9}, Case{1, true, 8, "a.PNX"}}) {
        const bool isRaw = std::string_view(c.name).ends_with("PNX");
        const auto item = MakeItem(c.name, isRaw ? MakeRaw() : MakeJpeg(60, 40, c.before));
        EXPECT_EQ(item->CanRotate(), c.before != c.after);
        cache.Outdate(item->GetPath());
        item->LoadThumbnail();
        const auto isWide = [&] { return item->GetImageRect().Width() > 200; };
        const bool wasWide = isWide();
        if (c.isLeft)
            item->RotateLeft();
        else
            item->RotateRight();
        EXPECT_EQ(isWide(), wasWide) << "shown until there is a new one";
        item->LoadThumbnail();
        EXPECT_EQ(isWide() == wasWide, c.before == c.after);
        XpImageProperty property;
        ASSERT_TRUE(property.Open(item->GetPath()));
        EXPECT_EQ(property.GetOrientation(), c.after);
    }
    EXPECT_FALSE(MakeItem("b.JPG", "no picture")->CanRotate());
}

TEST_F(ThumbnailItem, LiesInTheMiddleOfItsPlace)
{
    BcPreviewCache cache;
    const auto item = MakeItem("a.JPG", MakeJpeg(400, 300, 1, false));
    item->SetCellOrigin({30, 332});
    EXPECT_EQ(item->GetImageRect(), XpRect(30, 332, 234, 484));
    item->LoadThumbnail();
    EXPECT_EQ(item->GetImageRect(), XpRect(31, 332, 233, 484));
    EXPECT_TRUE(item->HitTest({233, 484}));
    EXPECT_FALSE(item->HitTest({30, 340}));
}

TEST_F(ThumbnailItem, IsLookedAtAgainWhenItsDiskHasFailed)
{
    EventLog log;
    BfNotificationManager manager;
    manager.AddObserver(&log);
    BcPreviewCache cache;
    for (const auto& item : {MakeItem("a.JPG", MakeJpeg(600, 400, 1, false)), MakeItem("a.PNX", MakeRaw())}) {
        SCOPED_TRACE(item->GetPath());
        {
            const FailingDisk disk(item->GetPath(), 300);
            item->LoadThumbnail();
            EXPECT_FALSE(item->GetPreview()) << "no half picture";
            EXPECT_TRUE(item->m_bBroken) << "for now";
            CBcThumbnailPropertyLoader::LoadItem(*item);
            EXPECT_TRUE(item->GetProperties()->empty()) << "nothing that is to be remembered";
        }
        const XpSharedPtr<const BcPreview> preview = item->LoadThumbnail();
        EXPECT_TRUE(preview);
        EXPECT_FALSE(item->m_bBroken);
        CBcThumbnailPropertyLoader::LoadItem(*item);
        EXPECT_GT(item->GetDateTaken().GetYear(), 2000);
    }
}

// A server hiccups, or another program just replaces the file.
TEST_F(ThumbnailItem, RemembersNothingWrongAfterAFailedLook)
{
    const auto describe = [](const BcThumbnailItem& item) {
        return item.GetProperty("Date taken") + " " + item.GetProperty("Rating");
    };
    for (const auto& item : {MakeItem("a.JPG", MakeJpeg(600, 400)), MakeItem("a.PNX", MakeRaw())}) {
        fs::last_write_time(item->GetPath().c_str(),
                            fs::file_time_type::clock::now() - std::chrono::hours(1));
        CBcThumbnailPropertyLoader::LoadItem(*item);
        EXPECT_FALSE(item->GetProperties()->empty());
        const XpString whole = describe(*item);
        for (int after = 0;; ++after) {
            const FailingOpening disk(item->GetPath(), after);
            CBcThumbnailPropertyLoader::LoadItem(*item);
            EXPECT_TRUE(item->GetProperties()->empty() || describe(*item) == whole) << after;
            if (!disk.HasFailed())
                break;
        }
    }
}

TEST_F(ThumbnailItem, HasTheBestDateThatIsKnown)
{
    const auto makeScan = [](const char* taken, const char* dateTime) {
        XpTiffTagManager tags;
        tags.Clear();
        XpTiffTagIFD& ifd = *tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
        ifd.SetAscii(306, dateTime);
        ifd.SetUndefined(272, std::string(60000, 'A').data(), 60000);
        auto exif = std::make_unique<XpTiffTagDataIFD>(uint16_t{34665});
        exif->AddIFD(std::make_unique<XpTiffTagIFD>())->SetAscii(36867, taken);
        ifd.AddTag(std::move(exif));
        XpMemoryFile file;
        const int64_t size = tags.Write(&file);
        return std::string(file.GetBuffer(), size_t(size));
    };
    constexpr const char* none = "0000:00:00 00:00:00";
    const std::tuple<const char*, const char*, int> cases[] = {
        {"2001:02:03 04:05:06", "2011:12:13 14:15:16", 2001},
        {none, "2011:12:13 14:15:16", 2011},
        {none, none, 1998}, // the date of the file itself
    };
    for (const auto& [taken, dateTime, year] : cases) {
        const auto item = MakeItem("a.TIF", makeScan(taken, dateTime));
        const utimbuf changed{894438489, 894438489};
        ASSERT_EQ(utime(item->GetPath(), &changed), 0);
        CBcThumbnailPropertyLoader::LoadItemProperties(*item);
        EXPECT_EQ(item->GetDateTaken().GetYear(), year);
        EXPECT_LT(item->GetProperty("Model Name").GetLength(), 2000) << "a folder may have thousands of them";
    }
}

TEST_F(ThumbnailItem, IsBrokenOnlyWhenItsFileIsThere)
{
    EventLog log;
    BfNotificationManager manager;
    manager.AddObserver(&log);
    BcPreviewCache cache;
    const auto broken = MakeItem("a.JPG", "no picture");
    const auto missing = MakeItem("b.JPG");
    const auto leadingNowhere = MakeItem("c.JPG");
    fs::create_symlink("gone.JPG", (m_folder / "c.JPG").c_str());
    std::stop_source ending;
    ending.request_stop();
    broken->LoadThumbnail(ending.get_token());
    EXPECT_FALSE(broken->m_bBroken) << "nobody has looked";
    for (const auto& item : {broken, missing, broken})
        item->LoadThumbnail();
    EXPECT_TRUE(broken->m_bBroken);
    EXPECT_FALSE(missing->m_bBroken);
    EXPECT_EQ(log.TakeCodes(), std::vector<int>{BF_NOTIFY_BROWSER_THUMBNAIL_LOADED});
    leadingNowhere->LoadThumbnail();
    EXPECT_TRUE(leadingNowhere->m_bBroken);
    m_folder.Write("gone.JPG", MakeJpeg(60, 40));
    EXPECT_TRUE(leadingNowhere->LoadThumbnail()) << "its picture is back";
    (void)log.Take();

    m_folder.Write("a.JPG", MakeJpeg(60, 40));
    broken->DropThumbnail();
    broken->LoadThumbnail();
    EXPECT_TRUE(broken->GetPreview());
    const auto events = log.Take();
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(*events.front()->GetValueOf<XpSharedPtr<BcThumbnailItem>>(), broken);
}

using ThumbnailLoaderThreads = ThumbnailItem;

TEST_F(ThumbnailLoaderThreads, LoadWhatIsOnTheScreen)
{
    auto items = std::make_shared<BcThumbnailItems>();
    for (int i = 0; i < 24; ++i) {
        XpString name;
        name.Format("%02d.JPG", i);
        items->push_back(i == 6 ? MakeItem(name)
                                : MakeItem(name, i == 5 ? "no picture" : MakeJpeg(60, 40, 1, i % 2 == 0)));
    }
    const auto isSharp = [&](int i) {
        const auto preview = (*items)[size_t(i)]->GetPreview();
        return preview && preview->isSharp;
    };
    const auto isLoaded = [&](int first, int last) {
        for (int i = first; i <= last; ++i)
            if (!isSharp(i) && i != 6 && !(*items)[size_t(i)]->m_bBroken)
                return false;
        return true;
    };
    BcPreviewCache cache(int64_t{408} * 272 * 4 * 4); // has room for fewer than are on the screen
    CBcThumbnailImageLoader loader;
    loader.SetItems(items);
    loader.SetVisibleRange(4, 13);
    loader.SetVisibleRange(4, 24);
    loader.SetEnabled(true); // though the list ends at 23
    loader.SetEnabled(false);
    loader.SetVisibleRange(4, 13);
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_FALSE((*items)[4]->GetPreview());

    loader.SetEnabled(true);
    EXPECT_TRUE(WaitFor([&] { return isLoaded(4, 13); }));
    EXPECT_TRUE((*items)[5]->m_bBroken);
    EXPECT_FALSE((*items)[3]->GetPreview());
    EXPECT_FALSE((*items)[14]->GetPreview());

    const uint32_t before = (*items)[8]->GetPreview()->id;
    m_folder.Write("08.JPG", MakeJpeg(40, 60));
    (*items)[8]->DropThumbnail();
    EXPECT_TRUE(WaitFor([&] { return (*items)[8]->GetPreview()->id > before + 1 && isSharp(8); }));

    for (int first = 0; first < 14; ++first) // scrolls
        loader.SetVisibleRange(first, first + 10);
    EXPECT_TRUE(WaitFor([&] { return isLoaded(13, 23); }));
    EXPECT_TRUE(WaitFor([&] { return !isSharp(4) && !isSharp(8); })) << "they keep nothing else";
}

TEST_F(ThumbnailLoaderThreads, TryADiskAgainThatHasFailed)
{
    setenv("XDG_CONFIG_HOME", m_home.GetPath(), 1);
    BfOperationSettings settings;
    settings.SetViewMode(BF_VIEW_MODE_LIGHTBOX);
    BfNotificationManager manager;
    BcPreviewCache cache;
    BcLbViewController lightbox;
    const std::unique_ptr<CBcThumbnailBrowser, decltype(&ReleaseViewPeer)> browser(new CBcThumbnailBrowser,
                                                                                   ReleaseViewPeer);
    {
        const FailingDisk disk(m_folder.Write("a.JPG", MakeJpeg(600, 400, 1, false)), 300);
        browser->SetVisibleRange(0, 0);
        browser->SetFolder(m_folder.GetPath());
        ASSERT_TRUE(WaitFor([&] { return browser->GetItem(0) && browser->GetItem(0)->m_bBroken; }));
        EXPECT_TRUE(WaitFor(
            [&] { return lightbox.GetDocument() && lightbox.GetDocument()->GetError() == XpErrFileRead; }));
    }
    const XpSharedPtr<BcThumbnailItem> item = browser->GetItem(0);
    EXPECT_TRUE(WaitFor([&] { return item->GetPreview() && !item->m_bBroken; }));
    EXPECT_TRUE(WaitFor([&] { return item->GetDateTaken().GetYear() > 2000; }));
    EXPECT_TRUE(WaitFor([&] { return lightbox.GetDocument()->GetNavigatorPixmap() != nullptr; }));
    manager.Stop();
}

TEST_F(ThumbnailLoaderThreads, LoadWhatLiesOnOtherDisksThanOneThatHangs)
{
    auto hanging = std::make_shared<BcThumbnailItems>();
    for (unsigned i = 0; i < XpGetProcessorCount() + 1; ++i) {
        XpString name;
        name.Format("%02d.JPG", int(i));
        ASSERT_EQ(mkfifo(m_folder / name, 0600), 0); // answers when somebody writes into the pipe
        hanging->push_back(MakeItem(name));
    }
    const auto others = std::make_shared<BcThumbnailItems>(1, MakeItem("a.JPG", MakeJpeg(60, 40)));
    BcPreviewCache cache;
    CBcThumbnailImageLoader loader;
    loader.SetItems(hanging);
    loader.SetVisibleRange(0, xpint32(hanging->size()) - 1);
    loader.SetEnabled(true);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));

    for (const auto& item : *hanging)
        item->m_bListed = false;
    loader.SetItems(others);
    loader.SetVisibleRange(0, 0);
    EXPECT_TRUE(WaitFor([&] { return others->front()->GetPreview() != nullptr; }));

    std::vector<std::fstream> answers; // the loader waits until these are closed, at the end of the test
    for (const auto& item : *hanging) {
        answers.emplace_back(item->GetPath().c_str());
        fs::remove(item->GetPath().c_str()); // so that the loader doesn't try again
    }
}
