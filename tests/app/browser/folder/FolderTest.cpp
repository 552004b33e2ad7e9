#include "BcFolderViewController.h"
#include "BcLatestJob.h"
#include "BfConfiguration.h"
#include "BfNotificationManager.h"
#include "BfStringsManager.h"
#include "CBcDBManager.h"
#include "ListFolderFiles.h"
#include "ScratchFolder.h"
#include "WaitFor.h"
#include "XpLocale.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sys/stat.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

class Cache : public testing::Test
{
protected:
    Cache()
    {
        setenv("XDG_CONFIG_HOME", m_home.GetPath(), 1);
        (void)m_strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml");
    }
    ~Cache() override { unsetenv("XDG_CONFIG_HOME"); }

    // Returns the folder as if all its pictures had just been read.
    BcFolderContent ReadAll() const
    {
        BcFolderContent content = CBcDBManager::ReadFolder(m_folder.GetPath());
        content.knownAt = XpDateTime::GetCurrentTime();
        for (BcFolderContent::Picture& picture : content.pictures) {
            BcProperties properties{{"File type", "JPEG"}, {"Lens Name", picture.path + " 'x'); --"}};
            picture.properties = std::make_shared<const BcProperties>(properties);
        }
        return content;
    }
    // The remembered lens of each picture; "-" where nothing is known.
    std::string GetLenses() const
    {
        std::string lenses;
        for (const BcFolderContent::Picture& picture : CBcDBManager::ReadFolder(m_folder.GetPath()).pictures)
            lenses +=
                std::string(picture.properties ? picture.properties->find("Lens Name")->second : "-") + "\n";
        return lenses;
    }

    const ScratchFolder m_home;
    const ScratchFolder m_folder;
    BfStringsManager m_strings;
};

} // namespace

TEST(ListFolderFiles, GivesThePicturesByName)
{
    const ScratchFolder folder;
    for (const char* name :
         {"b.jpeg", "a.JPG", "10:30.Tif", "d.png", ".e.JPG", "f", "g.JPG/h.JPG", "i.jfif", "j.ktf"})
        folder.Write(name, "");
    // Reading these would never end.
    ASSERT_EQ(mkfifo(folder / "pipe.JPG", 0600), 0);
    ASSERT_EQ(symlink("/dev/zero", folder / "zero.JPG"), 0);
    ASSERT_EQ(symlink("g.JPG", folder / "folder.JPG"), 0);
    EXPECT_EQ(ListFolderFiles(folder.GetPath()),
              (std::vector{folder / "10:30.Tif", folder / "a.JPG", folder / "b.jpeg", folder / "i.jfif"}));
    EXPECT_EQ(ListFolderFiles(folder / "missing"), std::nullopt);
}

TEST_F(Cache, KnowsThePicturesThatAreStillThere)
{
    for (const char* name : {"1.JPG", "2.JPG", "3.JPG"})
        m_folder.Write(name, "");
    EXPECT_EQ(GetLenses(), "-\n-\n-\n");
    BcFolderContent content = ReadAll();
    content.pictures[2].properties = nullptr; // couldn't be read
    ASSERT_TRUE(CBcDBManager::WriteFolder(content));
    const std::string lens = std::string(m_folder / "2.JPG") + " 'x'); --\n";
    fs::remove((m_folder / "1.JPG").c_str());
    m_folder.Write("0.JPG", "");
    EXPECT_EQ(GetLenses(), "-\n" + lens + "-\n");
    EXPECT_EQ(CBcDBManager::ReadFolder(m_folder.GetPath()).knownAt, content.knownAt);

    constexpr time_t in2100 = 4102444800; // the clock was set back since
    content.knownAt = XpDateTime(in2100);
    ASSERT_TRUE(CBcDBManager::WriteFolder(content));
    EXPECT_EQ(GetLenses(), "-\n-\n-\n");
    EXPECT_EQ(CBcDBManager::ReadFolder(m_folder.GetPath()).knownAt, content.knownAt);
}

TEST_F(Cache, KnowsNothingOfAnotherFolderAtTheSamePath)
{
    m_folder.Write("1.JPG", "");
    ASSERT_TRUE(CBcDBManager::WriteFolder(ReadAll()));
    const ScratchFolder other;
    other.Write("1.JPG", "");
    const std::string path(m_folder.GetPath());
    fs::rename(path, path + " before");
    fs::rename(other.GetPath().c_str(), path);
    EXPECT_EQ(GetLenses(), "-\n");
    fs::remove_all(path);
    fs::rename(path + " before", path);
    EXPECT_NE(GetLenses(), "-\n");
}

TEST_F(Cache, KnowsNoTextsWithNumbersInAnotherForm)
{
    m_folder.Write("1.JPG", "");
    const XpLocale locale = XpGetLocale();
    XpSetLocale({".", locale.dateTimeFormat, "en"});
    ASSERT_TRUE(CBcDBManager::WriteFolder(ReadAll()));
    XpSetLocale({",", locale.dateTimeFormat, "de"});
    EXPECT_EQ(GetLenses(), "-\n");
    XpSetLocale({".", locale.dateTimeFormat, "en"});
    EXPECT_NE(GetLenses(), "-\n");
    XpSetLocale(locale);
}

TEST_F(Cache, IsNoObstacleWhenItIsDamagedOrCannotBeWritten)
{
    m_folder.Write("1.JPG", "");
    ASSERT_TRUE(CBcDBManager::WriteFolder(ReadAll()));
    const XpString file = CBcDBManager::GetDBFileName(m_folder.GetPath());
    const std::string whole = ReadWholeFile(file);
    const std::string damaged[] = {"", "no database", whole.substr(0, whole.size() / 2),
                                   whole.substr(0, 4096) + std::string(whole.size() - 4096, 'x')};
    for (const std::string& content : damaged) {
        fs::remove(file.c_str());
        m_home.Write(file.c_str() + m_home.GetPath().GetLength() + 1, content);
        EXPECT_EQ(GetLenses(), "-\n");
        EXPECT_TRUE(CBcDBManager::WriteFolder(ReadAll()));
        EXPECT_NE(GetLenses(), "-\n");
    }
    fs::remove_all(m_home.GetPath().c_str());
    std::ofstream(m_home.GetPath().c_str()) << "a file in its place";
    EXPECT_FALSE(CBcDBManager::WriteFolder(ReadAll()));
    EXPECT_EQ(GetLenses(), "-\n");
}

TEST_F(Cache, LeavesLinksAndPipesInItsPlaceAlone)
{
    m_folder.Write("1.JPG", "");
    ASSERT_TRUE(CBcDBManager::WriteFolder(ReadAll()));
    const XpString file = CBcDBManager::GetDBFileName(m_folder.GetPath());
    const XpString other = m_home.Write("other", ReadWholeFile(file));
    const std::function<int()> placings[] = {[&] { return symlink(other, file); },
                                             [&] { return mkfifo(file, 0600); }};
    for (const auto& place : placings) {
        fs::remove(file.c_str());
        ASSERT_EQ(place(), 0);
        EXPECT_EQ(GetLenses(), "-\n");
        BcFolderContent content = ReadAll();
        content.pictures.push_back(content.pictures[0]);
        EXPECT_FALSE(CBcDBManager::WriteFolder(content));
    }
    EXPECT_TRUE(fs::is_fifo(file.c_str()));
}

TEST_F(Cache, ForgetsTheFoldersWrittenLongestAgo)
{
    m_folder.Write("1.JPG", "");
    ASSERT_TRUE(CBcDBManager::WriteFolder(ReadAll()));
    const fs::path file = CBcDBManager::GetDBFileName(m_folder.GetPath()).c_str();
    const fs::path older = file.parent_path() / "older.qmxdb";
    const fs::path oldest = file.parent_path() / "oldest.qmxdb";
    fs::copy(file, older);
    fs::copy(file, oldest);
    fs::last_write_time(older, fs::last_write_time(file) - std::chrono::hours(1));
    fs::last_write_time(oldest, fs::last_write_time(file) - std::chrono::hours(2));
    CBcDBManager::ForgetOldFolders(fs::file_size(file) * 2);
    EXPECT_FALSE(fs::exists(oldest));
    EXPECT_TRUE(fs::exists(older));
    CBcDBManager::ForgetOldFolders(fs::file_size(file));
    EXPECT_FALSE(fs::exists(older));
    EXPECT_NE(GetLenses(), "-\n");
}

TEST_F(Cache, BelongsToOneFolderExactly)
{
    EXPECT_TRUE(std::string(CBcDBManager::GetDBFileName("/photos/trip"))
                    .ends_with("/Quor Corporation/Luvara/4.0/qmxdb/6a7ee05fdb04293569facb58b1fca7c7.qmxdb"));
    EXPECT_FALSE(CBcDBManager::GetDBFileName("/photos/trip") == CBcDBManager::GetDBFileName("/photos/Trip"));
}

TEST(FolderViewController, KeepsTheLayoutToReturnTo)
{
    BfConfiguration configuration;
    BcFolderViewController::SetDefaultMode(2);
    BcFolderViewController::SetDefaultMode(3);
    EXPECT_EQ(BcFolderViewController::GetDefaultMode(), 2);
    configuration.SetDefaultMode(5);
    EXPECT_EQ(BcFolderViewController::GetDefaultMode(), 1);
}

TEST(FolderViewControllerThreads, LoadsOnlyTheLastFolderOfABurst)
{
    struct Browser : IBfNotificationObserver
    {
        void Update(const XpSharedPtr<BfNotification>& notification) override
        {
            const std::lock_guard lock(mutex);
            if (const auto* path = notification->GetValueOf<XpString>())
                folders += std::string(*path) + " ";
        }
        std::string GetFolders()
        {
            const std::lock_guard lock(mutex);
            return folders;
        }
        std::mutex mutex;
        std::string folders;
    };
    BfNotificationManager manager;
    Browser browser;
    manager.AddObserver(&browser);
    {
        BcFolderViewController controller;
        for (int i = 0; i < 100; ++i)
            controller.RequestFolder(std::to_string(i).c_str());
        controller.RequestFolder("/last/");
        EXPECT_STREQ(controller.GetFolder(), "/last");
        EXPECT_TRUE(WaitFor([&] { return browser.GetFolders().ends_with("/last "); }));
        EXPECT_LT(browser.GetFolders().size(), 30); // a busy computer takes one burst for several
        EXPECT_TRUE(WaitFor([&] {
            controller.RequestFolder("/"); // clicks that don't end
            return browser.GetFolders().ends_with(" / ");
        }));
    }
    manager.Stop();
}

TEST(LatestJobThreads, DoesNotWaitForAHangingOne)
{
    std::atomic<bool> isCardBack = false;
    std::atomic<bool> wasStopped = false;
    std::atomic<bool> isNextDone = false;
    BcLatestJob jobs;
    jobs.Start([&](const std::stop_token& stop) {
        isCardBack.wait(false);
        wasStopped = stop.stop_requested();
    });
    jobs.Start([&](const std::stop_token&) {
        isNextDone = true;
        isNextDone.notify_one();
    });
    isNextDone.wait(false);
    EXPECT_FALSE(wasStopped);
    isCardBack = true;
    isCardBack.notify_one();
    while (!wasStopped)
        std::this_thread::yield();
}
