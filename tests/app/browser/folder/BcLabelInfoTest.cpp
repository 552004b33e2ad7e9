#include "BcLabelInfo.h"

#include "ChildProcess.h"
#include "EventLog.h"
#include "ScratchFolder.h"
#include "WaitFor.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

#include <gtest/gtest.h>

#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

// What the file says: stars and colours as one number, -1 for a picture without an entry.
int ReadLabel(const ScratchFolder& folder, const char* name)
{
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    labels.Close();
    (void)labels.Open(XpGetDirectory(folder / name));
    xpint8u rate = 0;
    xpint8u color = 0;
    return labels.GetRateAndColor(folder / name, &rate, &color) == XpOK ? rate * 10 + color : -1;
}

void Label(const ScratchFolder& folder, const char* name, int rate, int color)
{
    BcLabelInfo::GetInstance().SetEntry(folder / name, xpint8u(rate), xpint8u(color), false);
}

class LabelInfo : public testing::Test
{
protected:
    LabelInfo()
    {
        for (const char* name : {"1.JPG", "2.JPG", "3.JPG", "a/b.JPG"})
            m_folder.Write(name, name);
    }
    ~LabelInfo() override { m_labels.Close(); }

    void Rename(const char* from, const char* to) const
    {
        fs::rename((m_folder / from).c_str(), (m_folder / to).c_str());
    }

    const ScratchFolder m_folder;
    const XpString m_file = m_folder / "QMXLabelInfo.xml";
    BcLabelInfo& m_labels = BcLabelInfo::GetInstance();
};

} // namespace

TEST_F(LabelInfo, StaysWithItsFolderWhenTheNextOneHasTheSameNames)
{
    const ScratchFolder next;
    next.Write("1.JPG", "");
    EXPECT_EQ(m_labels.Open(m_folder.GetPath()), XpErrIni);
    EXPECT_EQ(m_labels.Open(next.GetPath() + "/"), XpErrIni);
    Label(m_folder, "1.JPG", 5, 4);
    m_labels.SetEntry("1.JPG", 1, 0, false); // a bare name belongs to the folder opened last
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder, "1.JPG"), 54);
    EXPECT_EQ(ReadLabel(next, "1.JPG"), 10);
}

TEST_F(LabelInfo, LeavesUntouchedFoldersAlone)
{
    (void)m_labels.Open(m_folder.GetPath());
    m_labels.SetEntry(m_folder / "1.JPG", 3, 0, true); // the stars that the picture itself holds
    Label(m_folder, "2.JPG", 0, 0);
    m_labels.Prune(m_folder.GetPath());
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_FALSE(fs::exists(m_file.c_str()));
}

TEST_F(LabelInfo, KeepsWhatOthersWriteIntoTheFile)
{
    (void)m_labels.Open(m_folder.GetPath());
    Label(m_folder, "1.JPG", 1, 0);
    m_folder.Write("QMXLabelInfo.xml",
                   "<plist><dict><key>Version</key><integer>7</integer>"
                   "<key>2.JPG</key><dict><key>Rate</key><integer>99</integer>"
                   "<key>Color</key><integer>12</integer><key>Note</key><string>sharp</string>"
                   "</dict></dict></plist>");
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder, "1.JPG"), 10);
    EXPECT_EQ(ReadLabel(m_folder, "2.JPG"), 54); // as much as there is
    Label(m_folder, "2.JPG", 2, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    const std::string content = ReadWholeFile(m_file);
    EXPECT_NE(content.find("sharp"), content.npos);
    EXPECT_NE(content.find("Version"), content.npos);
}

TEST_F(LabelInfo, FollowsPicturesThatGetOtherNames)
{
    if (XpGetFileIdentity(m_folder.GetPath()).IsEmpty())
        GTEST_SKIP() << "this volume can't tell its files apart";
    Label(m_folder, "1.JPG", 1, 0);
    Label(m_folder, "2.JPG", 2, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    // Numbered anew: each name but the last belongs to another picture now.
    Rename("3.JPG", "4.JPG");
    Rename("2.JPG", "3.JPG");
    Rename("1.JPG", "2.JPG");
    EXPECT_EQ(ReadLabel(m_folder, "1.JPG"), -1);
    EXPECT_EQ(ReadLabel(m_folder, "2.JPG"), 10);
    EXPECT_EQ(ReadLabel(m_folder, "3.JPG"), 20);
    EXPECT_EQ(ReadLabel(m_folder, "4.JPG"), -1);

    // A new file under an old name has nothing to do with it.
    fs::remove((m_folder / "2.JPG").c_str());
    m_folder.Write("5.JPG", "new");
    EXPECT_EQ(ReadLabel(m_folder, "5.JPG"), -1);
}

TEST_F(LabelInfo, GoOnWithThePictureInAnotherFile)
{
    Label(m_folder, "1.JPG", 4, 1);
    Label(m_folder, "3.JPG", 2, 0);
    m_labels.HandOn(m_folder / "1.JPG", m_folder / "2.JPG");
    m_labels.HandOn(m_folder / "1.JPG", m_folder / "3.JPG");
    m_labels.HandOn(m_folder / "1.JPG", m_folder / "a/b.JPG");
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder, "1.JPG"), 41);
    EXPECT_EQ(ReadLabel(m_folder, "2.JPG"), 41);
    EXPECT_EQ(ReadLabel(m_folder, "3.JPG"), 20) << "has its own";
    EXPECT_EQ(ReadLabel(m_folder, "a/b.JPG"), 41);
}

TEST_F(LabelInfo, WaitForPicturesThatAreOnTheirWay)
{
    fs::create_directory((m_folder / "new").c_str());
    const XpString path = m_folder / "new/1.JPG";
    m_labels.SetEntry(path, 5, 0, false);
    EXPECT_EQ(m_labels.Save(), XpOK);
    for (const char* other : {"new/2.JPG", "new/3.JPG"}) { // the user looks into the folder meanwhile
        (void)m_labels.Open(m_folder / "new");
        m_labels.Prune(m_folder / "new");
        m_labels.SetEntry(m_folder / other, 1, 0, false);
        EXPECT_EQ(m_labels.Save(), XpOK);
        m_folder.Write(other, "");
    }
    m_labels.Close();
    (void)m_labels.Open(m_folder / "new");
    xpint8u rate = 0;
    xpint8u color = 0;
    EXPECT_EQ(m_labels.GetRateAndColor(path, &rate, &color), XpOK);
    EXPECT_EQ(rate, 5);
}

TEST_F(LabelInfo, ForgetsPicturesOnlyWhenTheyAreReallyGone)
{
    for (const char* name : {"1.JPG", "2.JPG", "3.JPG"})
        Label(m_folder, name, 3, 0);
    m_labels.Close(); // another run of the program
    fs::remove((m_folder / "1.JPG").c_str());
    m_labels.Prune(m_folder.GetPath());
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder, "1.JPG"), 30); // that alone writes nothing
    m_labels.Prune(m_folder.GetPath());
    Label(m_folder, "2.JPG", 4, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder, "1.JPG"), -1);
    EXPECT_EQ(ReadLabel(m_folder, "3.JPG"), 30);

    m_labels.Close();
    m_labels.Prune(m_folder / "missing");
    fs::remove((m_folder / "2.JPG").c_str());
    fs::remove((m_folder / "3.JPG").c_str());
    m_labels.Prune(m_folder.GetPath());
    EXPECT_FALSE(fs::exists(m_file.c_str()));
}

TEST_F(LabelInfo, KeepsADamagedFileBesideTheNewOne)
{
    m_folder.Write("QMXLabelInfo.xml", "<plist><dict><key>1.JPG</key>");
    EXPECT_EQ(ReadLabel(m_folder, "1.JPG"), -1);
    Label(m_folder, "2.JPG", 2, 1);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder, "2.JPG"), 21);
    EXPECT_EQ(ReadWholeFile(m_file + ".damaged"), "<plist><dict><key>1.JPG</key>");
}

TEST_F(LabelInfo, ChangesOnlyWhatTheUserHasChanged)
{
    // Another program has given the colour meanwhile.
    (void)m_labels.Open(m_folder.GetPath());
    m_folder.Write("QMXLabelInfo.xml",
                   "<plist><dict><key>1.JPG</key><dict><key>Rate</key><integer>1</integer>"
                   "<key>Color</key><integer>4</integer></dict></dict></plist>");
    Label(m_folder, "1.JPG", 5, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder, "1.JPG"), 54);
}

TEST_F(LabelInfo, UsesNoLinkAndNoPipe)
{
    fs::create_directory_symlink(m_folder.GetPath().c_str(), (m_folder / "link").c_str());
    m_labels.SetEntry(m_folder / "link/1.JPG", 2, 0, false); // but into a folder that is one
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder, "1.JPG"), 20);
    fs::remove(m_file.c_str());

    const XpString other = m_folder.Write("precious", "");
    fs::create_symlink(other.c_str(), m_file.c_str());
    Label(m_folder, "1.JPG", 5, 0);
    EXPECT_NE(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadWholeFile(other), "");

    fs::remove(m_file.c_str());
    ASSERT_EQ(mkfifo(m_file, 0600), 0); // nobody ever writes into it
    EXPECT_NE(m_labels.Save(), XpOK);
}

TEST_F(LabelInfo, KeepsWhatItCannotWriteUntilItCan)
{
    ChildProcess program([&] {
        fs::permissions(m_folder.GetPath().c_str(), fs::perms(0777));
        fs::create_directory((m_folder / "card").c_str());
        fs::permissions((m_folder / "card").c_str(), fs::perms(0555));
        ChildProcess::GiveUpRoot();
        m_labels.SetEntry(m_folder / "card/1.JPG", 5, 0, false);
        const bool isRefused = m_labels.Save() != XpOK;
        fs::rename((m_folder / "card").c_str(), (m_folder / "pulled out").c_str());
        fs::create_directory((m_folder / "card").c_str());
        m_labels.SetEntry(m_folder / "card/2.JPG", 4, 0, false);
        return isRefused && m_labels.Save() == XpOK ? 0 : 1;
    });
    EXPECT_EQ(program.Wait(), 0);
    const std::string content = ReadWholeFile(m_folder / "card/QMXLabelInfo.xml");
    EXPECT_NE(content.find("1.JPG"), content.npos);
    EXPECT_NE(content.find("2.JPG"), content.npos);
}

TEST_F(LabelInfo, AreWrittenAtTheEndWhenThatFailedBefore)
{
    ChildProcess program([&] {
        m_labels.SetEntry(m_folder / "card/1.JPG", 5, 0, false);
        if (m_labels.Save() != XpOK)
            fs::create_directory((m_folder / "card").c_str()); // it is put in again
        std::exit(0);
        return 0;
    });
    (void)program.Wait();
    EXPECT_NE(ReadWholeFile(m_folder / "card/QMXLabelInfo.xml").find("1.JPG"), std::string::npos);
}

TEST_F(LabelInfo, DoNotWaitForTheDiskOfAnotherFolder)
{
    const ScratchFolder disk("/dev/shm");
    // Whoever opens the file waits until it is closed here.
    const int file = open(disk.Write("QMXLabelInfo.xml", ""), O_RDWR);
    std::signal(SIGIO, SIG_IGN);
    ASSERT_EQ(fcntl(file, F_SETLEASE, F_WRLCK), 0);
    Label(disk, "b.JPG", 3, 0);
    Label(m_folder, "1.JPG", 5, 4);
    EXPECT_TRUE(WaitFor([&] { return fs::exists(m_file.c_str()); }));
    close(file);
    EXPECT_EQ(m_labels.Save(), XpOK);
}

TEST_F(LabelInfo, AreOnTheDiskSoonEvenIfTheUserNeverPauses)
{
    Label(m_folder, "1.JPG", 5, 4);
    for (int i = 0; i < 600 && !fs::exists(m_file.c_str()); ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
        Label(m_folder, "2.JPG", i % 5, 0);
    }
    EXPECT_NE(ReadWholeFile(m_file).find("1.JPG"), std::string::npos);
}

TEST_F(LabelInfo, AreWholeWhereverAProgramIsKilled)
{
    const auto name = [](int i) {
        XpString text;
        text.Format("%03d.JPG", i);
        return text;
    };
    int count = 0;
    for (int round = 0; round < 10; ++round) {
        ChildProcess program([&] {
            for (int i = count;; ++i) {
                Label(m_folder, name(i), 5, 7);
                (void)m_labels.Save();
            }
            return 0;
        });
        std::this_thread::sleep_for(std::chrono::milliseconds(20 + round));
        program.Kill();
        for (int i = 0; i < count; ++i)
            ASSERT_EQ(ReadLabel(m_folder, name(i)), 57) << i;
        while (ReadLabel(m_folder, name(count)) == 57)
            ++count;
        m_labels.Close();
    }
    EXPECT_GT(count, 0);
}

TEST_F(LabelInfo, OfTwoProgramsAreBothKept)
{
    const auto label = [&](int first) {
        for (int i = first; i < 40; i += 2) {
            XpString name;
            name.Format("%d.JPG", i);
            Label(m_folder, name, i % 5 + 1, 0);
            if (m_labels.Save() != XpOK)
                return 1;
        }
        return 0;
    };
    ChildProcess other([&] { return label(0); });
    EXPECT_EQ(label(1), 0);
    EXPECT_EQ(other.Wait(), 0);
    for (int i = 0; i < 40; ++i) {
        XpString name;
        name.Format("%d.JPG", i);
        EXPECT_EQ(ReadLabel(m_folder, name), (i % 5 + 1) * 10) << i;
    }
}

TEST_F(LabelInfo, TellTheUserOnceEachTimeTheyCannotBeSavedAnyMore)
{
    EventLog log;
    BfNotificationManager notifications;
    notifications.AddObserver(&log);
    const auto save = [&](int rate) {
        Label(m_folder, "1.JPG", rate, 0);
        (void)m_labels.Save();
        return log.TakeCodes();
    };
    for (const int rate : {1, 3}) {
        fs::create_symlink("elsewhere", m_file.c_str()); // through which nothing is written
        EXPECT_EQ(save(rate), std::vector<int>{BF_NOTIFY_SHOW_MESSAGE});
        EXPECT_EQ(save(rate + 1), std::vector<int>{});
        fs::remove(m_file.c_str());
        EXPECT_EQ(save(rate), std::vector<int>{});
        fs::remove(m_file.c_str());
    }
    notifications.Stop();
}

TEST(LabelInfoThreads, EditsDuringSavesAndLoadsAreKept)
{
    const ScratchFolder folder;
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    {
        std::atomic<bool> isDone = false;
        std::jthread saver([&] {
            while (!isDone)
                (void)labels.Save();
        });
        std::jthread loader([&] {
            while (!isDone)
                (void)labels.Open(folder.GetPath());
        });
        for (int i = 0; i < 300; ++i) {
            XpString name;
            name.Format("%d.JPG", i % 30);
            Label(folder, name, i / 30 % 5 + 1, 1);
            std::this_thread::yield();
        }
        isDone = true;
    }
    for (int i = 0; i < 30; ++i) {
        XpString name;
        name.Format("%d.JPG", i);
        EXPECT_EQ(ReadLabel(folder, name), 51) << i;
    }
    labels.Close();
}
